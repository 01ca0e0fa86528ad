/** With the real renderer. The recognition is scripted, except in one test. */
import { afterEach, expect, test, vi } from 'vitest'
import { type MadePage, pdfOf } from '../../../../../test/support/materials/pdf-maker'
import { SAMPLE_WORDS, sampleBytes } from '../../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../../test/support/patience'
import { bodyOf } from '../../material-reading'
import { chatReaderTools } from '../../tools'
import type { OcrFailure, OcrOutcome } from '../../tools/picture-tools'
import type { ReaderTools } from '../../tools/reader-tools'
import type { BoundedRunResult } from '../../tools/runners/bounded-run'
import { readPdf } from './read-pdf'

// A reading starts several programs, which a busy machine makes slow.
vi.setConfig({ testTimeout: 90_000 })

/**
 * The tools as the program uses them. The tests replace single ones and leave the rest real.
 */
const real = chatReaderTools()
const engine = { engine: 'scripted', durationMs: 0 }
const SEEN: OcrOutcome = { ...engine, status: 'complete', lines: ['seen'], text: 'seen' }
const unseen = (reason: OcrFailure): OcrOutcome => ({ ...engine, status: 'unavailable', reason })
const WRITTEN: MadePage = { text: 'words' }
/**
 * The same item each time, not copies, so pages made this way are alike in everything.
 */
const times = <Item>(length: number, item: Item) => Array.from({ length }, () => item)

/**
 * Gives a reading 60 seconds, pictures, and no members behind it, unless a test says otherwise.
 * `tools` is spread last and so replaces the scripted recognition too. The deadline is a point in
 * time taken from Date.now(), which matters to the tests that fake the clock: they must fake it
 * before this runs.
 */
function read(
  pages: readonly MadePage[],
  tools: Partial<ReaderTools> = {},
  { ms = 60_000, pictures = true, othersFollow = false } = {},
) {
  return readPdf(
    pdfOf(pages),
    Date.now() + ms,
    { ...real, recognizeText: async () => SEEN, ...tools },
    { pictures, othersFollow },
  )
}

/**
 * The renderer really runs, and only the ending it reports is changed. This holds for every run
 * that goes through the runner.
 */
const renderingEnds = (ending: Partial<BoundedRunResult>): Partial<ReaderTools> => ({
  runner: async (request) => ({ ...(await real.runner(request)), ...ending }),
})

// Undoes the clock of recognisingIn, which would otherwise stand still for the tests that follow.
afterEach(() => {
  vi.useRealTimers()
})

test('a scan is recognised', async () => {
  const reading = await readPdf(sampleBytes('scanned.pdf'), farDeadline(), real)
  expect(reading.text).toMatch(/^\[page 1; OCR\]\n/)
  expect(reading.text).toContain(SAMPLE_WORDS.en)
  expect(reading.tool).toBe(`${real.pdfWords.tool}+${real.ocrTool}`)
})

// The outcomes are handed out one a call, so pages 2, 3 and 4 get them in that order. If page 1
// were recognised too, all would move up by one and the blocks below would not match.
test('each page has its block and its picture, and only a page without text is recognised', async () => {
  const outcomes = [SEEN, unseen('recognition_failed'), unseen('timeout')]
  const reading = await read([WRITTEN, {}, {}, {}], { recognizeText: async () => outcomes.shift() ?? SEEN })
  const unread = '[NO EXTRACTABLE TEXT: page content unread]'
  expect(bodyOf(reading)).toBe(
    `[page 1]\nwords\n\n[page 2; OCR]\nseen\n\n[page 3]\n${unread}\n\n[page 4]\n${unread}`,
  )
  // A page on which nothing could be recognised adds no line of its own, while a timeout does.
  expect(reading.limitations).toEqual([
    real.pdfWords.limitation,
    'Page 4: OCR could not read text (timeout).',
    expect.stringMatching(/^Scanned pages: /),
    expect.stringMatching(/^Page images kept for all 4 pages /),
  ])
  expect(reading.pictures?.map(({ label }) => label)).toEqual(['page 1', 'page 2', 'page 3', 'page 4'])
})

// A failed recognition counts as an answer: the page was tried, and another reading would hardly
// find more. A timeout leaves a limitation behind, and that makes the reading partial. The written
// page keeps the PDF from being refused as one without text.
test.each([
  ['recognition_failed', false],
  ['timeout', true],
] as const)('with a page whose recognition ends in %s, partial is %s', async (reason, partial) => {
  const reading = await read(
    [WRITTEN, {}],
    { recognizeText: async () => unseen(reason) },
    { pictures: false },
  )
  expect(reading.partial).toBe(partial)
})

// Without any text, a reading survives only if a page that is to be pictured has ink on it. With
// pictures turned off there is no such page, hence NO_TEXT. A timeout is judged before the ink,
// since the page might have held words after all.
test('a PDF that is only a photo is kept as its picture, and an empty sheet is not', async () => {
  const wordless = { recognizeText: async () => unseen('recognition_failed') }
  const { text, pictures } = await read([{ ink: 0.5 }], wordless)
  expect({ text, pages: pictures?.map(({ label }) => label) }).toEqual({ text: '', pages: ['page 1'] })
  await expect(read([{ ink: 0.5 }], wordless, { pictures: false })).rejects.toThrow('NO_TEXT')
  const slow = { recognizeText: async () => unseen('timeout') }
  await expect(read([{ ink: 0.5 }], slow)).rejects.toThrow('TIMEOUT')
})

// The spaces in front of 2024 must survive, as they alone show that it heads the second column.
// Here six points make one character: x 200 lies 150 points right of "Rent" and lands at column
// 25, x 302 at column 42.
test('a table may begin with an empty cell', async () => {
  const letters = [
    { text: '2024', at: [200, 700] },
    { text: '2025', at: [302, 700] },
    { text: 'Rent', at: [50, 680] },
    { text: '250', at: [200, 680] },
    { text: '260', at: [302, 680] },
  ] as const
  expect(bodyOf(await read([{ letters }], {}, { pictures: false })).split('\n')).toEqual([
    '[page 1]',
    '                         2024             2025',
    'Rent                     250              260',
  ])
})

// The 19 bytes of the printer's line are cut off before the file is written for the tools. Bytes
// without a PDF header near their beginning are refused.
test('what stands in front of a PDF is passed over', async () => {
  const printed = Buffer.concat([Buffer.from('@PJL SET COPIES=1\r\n'), pdfOf([WRITTEN])])
  expect(bodyOf(await readPdf(printed, farDeadline(), real, { pictures: false }))).toBe('[page 1]\nwords')
  await expect(readPdf(Buffer.from('words'), farDeadline(), real)).rejects.toThrow('FAILED')
})

// The page has no text layer, so its block begins with what was recognised, and there is no plain
// `[page 1]` above it.
test('what is filled into a scanned form is kept as it was typed, beside what is recognised', async () => {
  const body = bodyOf(await read([{ field: '250' }], {}, { pictures: false }))
  expect(body).toBe('[page 1; OCR]\nseen\n[filled in on page 1]\n250')
})

/**
 * A page with a text layer and a scan as well. It is not blank, so it goes through
 * readPrintedScans and not through the recognition of blank pages.
 */
const PRINTED: MadePage = { text: 'Scanned by A', scan: 'written' }
/** No two look the same. */
const TEN_PRINTED = times(10, PRINTED).map((page, at) => ({ ...page, ink: (at + 1) / 100 }))

const recognising = (text: string): Partial<ReaderTools> => ({
  recognizeText: async () => ({ ...SEEN, text }),
})

// For such a page both blocks are written, the text layer first. A recognised scan is enough to
// add the name of the recognition to `tool`.
test('what was scanned stands below what was printed on the scan', async () => {
  const { text, tool } = await read([PRINTED, WRITTEN], recognising('The rent\nis due'))
  expect(text).toMatch(/^\[page 1]\nScanned by A\n\[page 1; OCR]\nThe rent\nis due\n\n\[page 2]\nwords\n\n/)
  expect(tool).toBe(`${real.pdfWords.tool}+${real.ocrTool}`)
})

const unread = 'Pages 1: only the text layer was read; the picture that fills the page is unread.'

// Whether the scan fails to be drawn, times out or finds no time left, the text layer is returned
// and the page is listed as unread. That makes the reading partial.
test.each([
  ['is not drawn', { drawScans: () => Promise.reject(new Error('broken')) }, 60_000],
  ['is not recognised in time', { recognizeText: async () => unseen('timeout') }, 60_000],
  ['comes too late', {}, 12_000],
])('a scan that %s costs nothing of the text layer', async (_, tools, ms) => {
  const reading = await read([PRINTED], tools, { ms })
  expect(bodyOf(reading)).toBe('[page 1]\nScanned by A')
  expect(reading).toMatchObject({ partial: true, limitations: expect.arrayContaining([unread]) })
})

// With pictures off and members to follow, all the time is kept back from printed scans, so the
// first reading leaves its scan unread. The last member has nobody to wait for and keeps nothing
// back.
test('inside an archive a printed scan takes no time from the members behind it', async () => {
  const [first, last] = await Promise.all(
    [true, false].map((othersFollow) =>
      read([PRINTED], recognising('The rent is due'), { pictures: false, othersFollow }),
    ),
  )
  expect(first?.limitations).toContain(unread)
  expect(last?.text).toContain('The rent is due')
})

// Pages passed over are no loss, so `partial` stays false, unlike with unread ones. Their line is
// the second, right after that of the text layer. The colon ends the list of numbers, so the match
// fails if a further page is passed over.
test.each([
  ['a misread caption', 'Scamed by A\n~ 一', 'Pages 5, 6, 7, 8, 9, 10: '],
  ['the same sign', 'Scanned by A\nHarbour Museum Eastport', 'Pages 9, 10: '],
])('after four photos with no more than %s the others are passed over', async (_, seen, passedOver) => {
  const { partial, limitations } = await read(TEN_PRINTED, recognising(seen))
  expect(partial).toBe(false)
  expect(limitations?.[1]).toContain(passedOver)
})

// The text changes by nothing but the number of the week, from 1 to 10, and this must be enough to
// count as new.
test('scans of one form that differ only in short numbers are not passed over', async () => {
  let week = 0
  const recognizeText = async () => ({ ...SEEN, text: `Timesheet of Mira Holt, week ${++week}` })
  const { limitations } = await read(TEN_PRINTED, { recognizeText })
  expect(limitations?.join()).not.toContain("not OCR'd")
})

// Eight is twice the four photos after which the pages above are passed over. The scan behind them
// still gets its turn.
test('a scan behind photos on which nothing is written is recognised', async () => {
  const photos = times<MadePage>(8, { ...PRINTED, scan: 'even' })
  expect((await read([...photos, PRINTED], recognising('The rent is due'))).text).toContain('The rent is due')
})

// Three ways in which a typed value can be stored: as a regular field, as an entry with its type,
// name and value, and as nothing more than what is shown on the page.
test.each<[string, (value: string) => MadePage]>([
  ['that has its record', (field: string) => ({ ...WRITTEN, field })],
  [
    'whose record was lost',
    (shown: string) => ({ ...WRITTEN, fields: [{ entries: `/FT /Tx /T (a) /V (${shown})`, shown }] }),
  ],
  ['whose names were lost', (shown: string) => ({ ...WRITTEN, fields: [{ shown }] })],
])('the picture of a form %s shows what was filled in', async (_, filled) => {
  const { pictures = [] } = await read(['250', '250', '900'].map(filled))
  // Compared as base64, since two buffers with the same bytes are still different objects. Two
  // forms with 250 must look alike and the one with 900 must not, which proves that the value
  // itself is drawn.
  const [first, same, other] = pictures.map(({ png }) => Buffer.from(png).toString('base64'))
  expect([same === first, other === first, pictures.length]).toEqual([true, false, 3])
})

// Twenty pictures are kept of 25 pages. Page 25 is blank and goes first, page 23 has the most ink,
// and the 18 places left go to pages 1 to 18. The note lists them in the order of the pages, not
// in that of the choice.
test('of many pages the blank ones are pictured first, then the most inked, then the earliest', async () => {
  const pages = [...times(22, WRITTEN), { ...WRITTEN, ink: 0.5 }, WRITTEN, {}]
  const first = Array.from({ length: 18 }, (_, at) => at + 1).join(', ')
  expect((await read(pages)).limitations?.at(-1)).toContain(`kept for pages ${first}, 23, 25 of 25 `)
})

// The text layer alone carries these readings, so none of the causes makes them fail. The note on
// pictures is always added last.
test.each([
  ['more than 100 pages', () => read(times(101, WRITTEN)), 'No page images: the PDF has 101 pages'],
  ['an archive around it', () => read([WRITTEN, {}], {}, { pictures: false }), 'Inside an archive: '],
  ['no renderer', () => read([WRITTEN], { pdfrender: null }), 'the page renderer is unavailable.'],
  [
    'a renderer that fails',
    () => read([WRITTEN], renderingEnds({ exitCode: 1 })),
    'No page images could be made.',
  ],
])('with %s the text comes without pictures, and the last line says why', async (_, reading, line) => {
  const { pictures, limitations } = await reading()
  expect(pictures).toBeUndefined()
  expect(limitations?.at(-1)).toContain(line)
})

// The page counts are scripted, while the file itself has one page. Of 10,005 pages 10,001 came
// back, so the cut begins at 10,002. Page 10,001 is blank and has a number higher than the
// renderer can be asked for.
test('pages past the text limit, and a blank page past 10,000, are reported as unread', async () => {
  const pdfPages = async () => ({ count: 10_005, pages: [...times(10_000, 'words'), ' '] })
  const { partial, sameNextTime, limitations } = await read([WRITTEN], { pdfPages })
  expect([partial, sameNextTime]).toEqual([true, false])
  expect(limitations?.slice(1, 3)).toEqual([
    'Truncated: pages 10002-10005 were not read (text limit).',
    "Pages 10001: no text layer and not OCR'd (OCR limit 100 pages or the reading's time budget); their content is unread.",
  ])
  // Here the length is the only thing missing. Another reading would stop at the same place, so
  // `sameNextTime` is true; above, the unread page keeps it false.
  const cut = await read([WRITTEN], { pdfPages: async () => ({ count: 2, pages: ['words'] }) })
  expect([cut.partial, cut.sameNextTime]).toEqual([true, true])
})

/** Recognises a page in `needed` ms, if it is given so many. */
function recognisingIn(needed: number): Partial<ReaderTools> {
  // Only Date is faked, so the programs that really run keep their timers. The clock stands still
  // until a recognition moves it on.
  vi.useFakeTimers({ toFake: ['Date'] })
  return {
    recognizeText: async (_, given = 0) => {
      // A recognition that is cut off uses up just the time it was given, as a real one would.
      vi.setSystemTime(Date.now() + Math.min(needed, given))
      return given < needed ? unseen('timeout') : SEEN
    },
  }
}

// Page 1 takes 30 of the 60 seconds. Page 2 would need all the rest, but time is kept back for the
// pictures, so it times out, and pages 3 and 4 are not begun.
test('when time runs short, what was recognised so far is kept, and all pages have their pictures', async () => {
  const { partial, limitations, pictures } = await read(times(4, {}), recognisingIn(30_000))
  expect(pictures?.length).toBe(4)
  expect(partial).toBe(true)
  expect(limitations?.slice(1, 3)).toEqual([
    'Page 2: OCR could not read text (timeout).',
    expect.stringMatching(/^Pages 3, 4: no text layer/),
  ])
})

// 55 of 60 seconds go to one page. Without a text layer or any page recognised before it, this
// text is all the reading has.
test('the first text of a scan may take the time of the pictures', async () => {
  expect(bodyOf(await read([{}], recognisingIn(55_000)))).toBe('[page 1; OCR]\nseen')
})

/**
 * The rendering is real, and only the name in its report is changed, so that it leads out of the
 * folder of the pages.
 */
const pointingOutside: Partial<ReaderTools> = {
  runner: async (request) => {
    const run = await real.runner(request)
    return { ...run, stdout: run.stdout.replace('page-1.png', '../input.pdf') }
  },
}

// With no text layer to fall back on, each cause ends the reading with its own code. The blank
// page has no ink, so it cannot be kept as a photo either.
test.each([
  ['no renderer', { pdfrender: null }, 60_000, 'UNAVAILABLE'],
  ['too little time', {}, 7_900, 'TIMEOUT'],
  ['nothing to recognise', { recognizeText: async () => unseen('recognition_failed') }, 60_000, 'NO_TEXT'],
  ['a rendering out of time', renderingEnds({ timedOut: true }), 60_000, 'TIMEOUT'],
  ['a rendering over its budget', renderingEnds({ exitCode: 1, stderr: 'Pixel Budget' }), 60_000, 'LIMIT'],
  ['a report that names another file', pointingOutside, 60_000, 'FAILED'],
])('a PDF without text fails with %s', async (_, tools, ms, code) => {
  // A string given to toThrow need only be part of the message, so the end of the code is enough.
  await expect(read([{}], tools, { ms })).rejects.toThrow(code)
})
