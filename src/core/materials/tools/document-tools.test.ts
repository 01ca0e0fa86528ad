/** What both implementations promise. It runs against the one that this machine has. */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { pdfOf } from '../../../../test/support/materials/pdf-maker'
import { SAMPLE_WORDS, sampleBytes, sampleFile } from '../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../test/support/patience'
import { chatReaderTools } from '.'
import { withChatFile } from './extraction-file'

const tools = chatReaderTools()
/**
 * The file exists just while the action runs, so the path must not be used after it.
 */
const pagesOf = (pdf: Buffer, maxChars = 1_000) =>
  withChatFile(pdf, 'pdf', (path) => tools.pdfPages(path, farDeadline(), maxChars))

test('a PDF gives its words in English and Chinese', async () => {
  const { count, pages } = await pagesOf(sampleBytes('lease.pdf'))
  expect(count).toBe(1)
  for (const words of Object.values(SAMPLE_WORDS)) expect(pages[0]).toContain(words)
})

// The limit is checked between pages, not within one: the empty first page leaves room, the second
// is taken with all its 7 characters though 2 are allowed, and the third is counted but not read.
test('pages are taken whole until the limit is reached, and all are counted', async () => {
  const { count, pages } = await pagesOf(pdfOf([{}, { text: 'one\ntwo' }, { text: 'three' }]), 2)
  expect({ count, pages: pages.map((page) => page.trim()) }).toEqual({ count: 3, pages: ['', 'one\ntwo'] })
})

// The glyphs alone must give an empty page. Beside real text, `stringContaining` leaves open what
// becomes of them.
test('only what can be seen and understood is read', async () => {
  const halfOnTheSheet = { text: 'seen\nhidden', size: [600, 65] } as const
  const { pages } = await pagesOf(
    pdfOf([halfOnTheSheet, { glyphs: '7KH5HQW' }, { text: 'The rent', glyphs: '7K' }]),
  )
  expect(pages.map((page) => page.trim())).toEqual(['seen', '', expect.stringContaining('The rent')])
})

// A value on a page with text joins that text. On a page without any, the text stays empty and the
// value goes to `filledIn` under the page's number, counted from 1.
test('what is filled into a form is read with its page', async () => {
  const { pages, filledIn } = await pagesOf(
    pdfOf([{ text: 'Rent', field: '250' }, { field: '900' }, { text: 'end' }]),
  )
  expect({ pages, filledIn }).toEqual({ pages: ['Rent\n250', '', 'end'], filledIn: { 2: '900' } })
})

test('scans are told from typed pages, and drawn once if they show more than their text layer', async () => {
  const printed = (scan: 'written' | 'even', text: string) => ({ scan, text })
  const pages = [
    printed('written', 'by A'),
    { text: 'typed' },
    printed('written', 'by B'),
    printed('even', 'by A'),
  ]
  // All calls share one file, and the check for the drawing is made before the folder is removed.
  await withChatFile(pdfOf(pages), 'pdf', async (path) => {
    expect(await tools.scansAmong(path, [1, 2, 3, 4], farDeadline())).toEqual([1, 3, 4])
    // The answer has one place for each page asked for: a path, or null where nothing is drawn.
    // Page 3 repeats the scan of page 1 with another text, and page 4 is an even one.
    const [first, ...others] = await tools.drawScans(path, [1, 3, 4], farDeadline())
    expect([existsSync(first ?? ''), ...others]).toEqual([true, null, null])
  })
})

// The last column is a part of the error's message, since `toThrow` looks for a substring.
test.each([
  ['locked', sampleBytes('locked.pdf'), 'encrypted'],
  ['cut', sampleBytes('lease.pdf').subarray(0, 2_000), 'ATTACHMENT_EXTRACTION_FAILED'],
  ['empty', pdfOf([]), 'ATTACHMENT_EXTRACTION_FAILED'],
])('a PDF that is %s is not read', async (_, pdf, message) => {
  await expect(pagesOf(pdf)).rejects.toThrow(message)
})

test.each(['doc', 'rtf', 'odt'] as const)('a %s file gives its words, within a cap', async (format) => {
  const read = (maxBytes: number) =>
    tools.documentText(sampleFile(`lease.${format}`), format, farDeadline(), maxBytes)
  const text = await read(10_000)
  for (const words of Object.values(SAMPLE_WORDS)) expect(text).toContain(words)
  // A cap equal to the size of the text is already refused. It is counted in bytes, and a Chinese
  // character takes more than one of them in UTF-8.
  await expect(read(Buffer.byteLength(text))).rejects.toThrow('ATTACHMENT_EXTRACTION_LIMIT')
})

test('a reader is stopped at its deadline', async () => {
  // The deadline is a point in time, not a duration. The test relies on the reader needing more
  // than 10 ms.
  await expect(tools.pdfPages(sampleFile('lease.pdf'), Date.now() + 10, 10)).rejects.toThrow('TIMEOUT')
})
