/*
 * Builds small zip files in memory, puts them through `archiveText` and checks the text, its order
 * and the notes on what was left out. Text and HTML members are read by `archiveText` itself; the
 * other kinds go to a member reader, which most tests replace with a stub. That stub gets the
 * bytes, the name, the time by which it must end and whether it may take all that is left. The
 * tests of time set the clock by hand and must give the real one back.
 */
import iconv from 'iconv-lite'
import { expect, onTestFinished, test, vi } from 'vitest'
import { sampleBytes } from '../../../../test/support/materials/sample-files'
import { zipOf } from '../../../../test/support/materials/zip'
import { farDeadline } from '../../../../test/support/patience'
import { type MaterialReading, textPieces } from '../material-reading'
import { ChatReadRefusal, ExtractionError } from '../read-errors'
import { chatReaderTools } from '../tools'
import { archiveText } from './archive'
import { extractChatBinary } from './dispatch'

/**
 * An `Error` as `member` makes the stub reject, anything else is its reading. By default it
 * rejects, so text that still comes out did not pass through it.
 */
const read = (zip: Buffer, member: MaterialReading | Error = new Error('not a document')) =>
  archiveText(
    zip,
    farDeadline(),
    () => (member instanceof Error ? Promise.reject(member) : Promise.resolve(member)),
    chatReaderTools(),
  )

// Credential names are compared in lower case, and the kind comes from the last part of the path,
// so the dot in `a.b` gives README no extension. The refusal as `encrypted` costs only the member
// here, while a password on the zip itself fails the whole archive.
test.each([
  ['.git/a.txt', 'x', 'Skipped unsafe or private member ".git/a.txt".'],
  ['app/Credentials.json', 'x', 'Skipped unsafe or private member "app/Credentials.json".'],
  ['inner.zip', 'x', 'Skipped unsupported member "inner.zip".'],
  ['a.b/README', 'x', 'Skipped unsupported member "a.b/README".'],
  ['a.txt', '\x01', 'Could not read member "a.txt"; no content from it was used.'],
  ['a.docx', 'x', 'Could not read member "a.docx"; no content from it was used.'],
])('%s is left out with a note, and the rest is read', async (name, data, note) => {
  const reading = await read(
    zipOf({ [name]: data, 'src/Makefile': 'all:' }),
    new ChatReadRefusal('encrypted'),
  )
  expect(reading).toMatchObject({ limitations: [note], partial: true })
  expect(textPieces(reading).join('')).toBe(
    `ARCHIVE MEMBER "src/Makefile"\nall:\n\nEXTRACTION LIMITATIONS\n${note}`,
  )
})

// The file type bits 0o120000 in the mode mark a symbolic link, whose data is the path it points
// to. The leading slash of the other name is dropped from its label.
test('a link costs only itself', async () => {
  const members = [
    { name: 'latest.txt', data: '/etc/hosts', mode: 0o120755 },
    { name: '/plan.txt', data: 'At nine.' },
  ]
  const reading = await read(zipOf(members))
  expect(reading).toMatchObject({ limitations: ['Skipped unsupported member "latest.txt".'], partial: true })
  expect(textPieces(reading).join('')).toMatch(/^ARCHIVE MEMBER "plan.txt"\nAt nine\.\n\nEXTRACTION/)
})

// These entries have to go before names are judged: `.DS_Store` and `._plan.txt` begin with a dot
// and would otherwise each leave a note about a private member.
test('what a Mac adds to a zip leaves the reading whole, without a word', async () => {
  const added = ['trip/', 'trip/.DS_Store', '__MACOSX/', '__MACOSX/trip/', '__MACOSX/trip/._plan.txt']
  const members = {
    ...Object.fromEntries(added.map((name) => [name, ''])),
    'trip/plan.txt': 'Leave at nine.',
  }
  const reading = await read(zipOf(members))
  expect(reading).toMatchObject({
    limitations: ['Only listed, supported archive members were read.'],
    partial: false,
  })
  expect(textPieces(reading).join('')).toMatch(/^ARCHIVE MEMBER "trip\/plan.txt"\nLeave at nine\.\n/)
})

// `main.js` stands last in the zip but is read first. The 4 other filled files and modules 0 to 94
// then use up the 100 places, 1 + 4 + 95, which leaves modules 95 to 99.
test('what tools have put into a project takes no room from the project itself', async () => {
  const modules = Array.from({ length: 100 }, (_, at) => [`app/node_modules/m${at}/index.js`, 'module'])
  const filled = ['__pycache__/a.json', 'package-lock.json', 'pnpm-lock.yaml', 'lib/site-packages/a.py']
  const { limitations, ...reading } = await read(
    zipOf({
      ...Object.fromEntries([...filled.map((name) => [`app/${name}`, 'filled']), ...modules]),
      'app/src/main.js': 'main',
    }),
  )
  expect(textPieces(reading).join('')).toMatch(/^ARCHIVE MEMBER "app\/src\/main.js"\nmain\n/)
  expect(limitations).toEqual(
    [95, 96, 97, 98, 99].map((at) => expect.stringContaining(`m${at}/index.js": only 100 members`)),
  )
})

const encoded = (names: readonly string[], charset: string) =>
  zipOf(names.map((name) => ({ name: iconv.encode(name, charset), data: 'x' })))
const namesIn = (reading: MaterialReading) =>
  [
    ...textPieces(reading)
      .join('')
      .matchAll(/^ARCHIVE MEMBER "(.*)"$/gm),
  ].map(([, name]) => name)

// The hidden name must be decoded before it is split and judged: a backslash is a separator only
// where it is a character of its own, not the second byte of another. A name that also passes as
// UTF-8 still has to follow the charset of its neighbours.
test.each([
  // "图片" is also UTF-8.
  ['gb18030', ['合同/租赁合同.txt', '合同/买卖合同.txt', '图片/1.txt'], '合同/.env'],
  // The second byte of 表, ソ and 予 is a backslash.
  ['shift_jis', ['資料/一覧表.txt', '資料/ソース.txt', '資料/予算.txt'], '資料\\.ssh\\a.txt'],
  ['big5', ['文件/功能說明.txt', '文件/租賃契約書.txt'], '文件/credentials'],
])('names from Windows in East Asia are told apart: %s', async (charset, names, hidden) => {
  const reading = await read(encoded([...names, hidden], charset))
  expect(namesIn(reading)).toEqual(names)
  expect(reading.limitations).toEqual([`Skipped unsafe or private member "${hidden.replaceAll('\\', '/')}".`])
})

// A guess outside the East Asian list and a failed guess both end as no charset. The byte for ü in
// cp850 is not valid UTF-8 and becomes U+FFFD, but the member is still read.
test.each([
  ['the guess is Western', async () => 'windows-1252'],
  ['no guess can be had', () => Promise.reject(new Error('no child'))],
])('names in an old encoding read as UTF-8 where %s', async (_, guessEncoding) => {
  const zip = encoded(['Kündigung.txt'], 'cp850')
  const reading = await archiveText(zip, farDeadline(), () => Promise.reject(), {
    ...chatReaderTools(),
    guessEncoding,
  })
  expect(namesIn(reading)).toEqual(['K\ufffdndigung.txt'])
})

// An old name takes 105 to 107 bytes and its line feed one more. So 304 of them make 32,722 bytes,
// and the next 108 would pass 32,768; the sample therefore ends in a line feed, not inside a name.
test('only names that are not in UTF-8 are guessed, from whole ones of 32 KB at most', async () => {
  const old = Array.from({ length: 500 }, (_, at) => iconv.encode(`${'合同'.repeat(25)}${at}.txt`, 'gb18030'))
  const samples: Uint8Array[] = []
  const guessEncoding = async (sample: Uint8Array) => {
    samples.push(sample)
    return 'gb18030'
  }
  const zip = zipOf([{ name: '合同.txt', data: 'x' }, ...old.map((name) => ({ name, data: 'x' }))])
  const reading = await archiveText(zip, farDeadline(), () => Promise.reject(), {
    ...chatReaderTools(),
    guessEncoding,
  })
  expect(namesIn(reading).slice(0, 2)).toEqual(['合同.txt', `${'合同'.repeat(25)}0.txt`])
  expect(samples).toHaveLength(1)
  expect(samples[0]?.length).toBeGreaterThan(32_000)
  expect(samples[0]?.length).toBeLessThanOrEqual(32_768)
  expect(samples[0]?.at(-1)).toBe(0x0a)
})

// Read as UTF-8, both names would turn into the same row of replacement characters, so a member
// must not be found again by its decoded name alone.
test('members whose names are in another code page are all read, markup as it is', async () => {
  const named = (hex: string, data: string) => ({ name: Buffer.from(`${hex}2e68746d`, 'hex'), data })
  const reading = await read(zipOf([named('b1a8b8e6', '<b>one'), named('cafdbedd', '<b>two')]))
  expect(textPieces(reading).join('')).toMatch(
    /<b>one.*<b>two.*Only listed, supported archive members were read\.$/s,
  )
  expect(reading.partial).toBe(false)
})

// The PNG keeps its place ahead of `long.txt`. Behind it, the text limit would already be reached
// and the picture would be skipped as `late.txt` is.
test('a picture without text is kept as a picture, and nothing is read past the text limit', async () => {
  const zip = zipOf({ 'a.png': 'x', 'long.txt': 'x'.repeat(4_000_000), 'late.txt': 'x' })
  const { limitations, pictures } = await read(zip, { text: '', tool: 'ocr', image: Uint8Array.of(1) })
  expect(pictures).toEqual([{ label: 'picture 1 "a.png"', png: Uint8Array.of(1) }])
  expect(limitations).toEqual([
    '"a.png": No text was recognised in this picture.',
    'Skipped member "late.txt": text limit reached.',
  ])
})

// The first two rows fail although the stub is never at fault. In the others no member gives text,
// and the error tells why: a limit or a lack of time goes before plain `ATTACHMENT_NO_TEXT`.
test.each([
  ['a wrong checksum', [{ name: 'a.txt', data: 'x', crc: 1 }], 'ATTACHMENT_EXTRACTION_FAILED'],
  ['a password', [{ name: 'a.txt', flags: 1 }], 'encrypted'],
  ['nothing to read', [{ name: 'a.exe' }], 'ATTACHMENT_NO_TEXT'],
  ['nothing but a large member', [{ name: 'a.txt', size: 30_000_001 }], 'ATTACHMENT_EXTRACTION_LIMIT'],
  ['nothing but a slow member', [{ name: 'a.txt' }, { name: 'a.pdf' }], 'ATTACHMENT_EXTRACTION_TIMEOUT'],
])('an archive with %s fails as a whole', async (_, members, message) => {
  const late = new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
  await expect(read(zipOf(members), late)).rejects.toThrow(message)
})

// The slow member uses one of the 100 places though it gave nothing, the large one uses none: 1 +
// 99 is 100, so `99.txt` is the first without a place.
test('a slow member, one that is too large and one too many cost only themselves', async () => {
  const many = Array.from({ length: 101 }, (_, at) => ({ name: `${at}.txt`, data: 'x' }))
  const large = { name: 'large.txt', size: 30_000_001 }
  const late = new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
  const reading = await read(zipOf([{ name: 'slow.pdf' }, large, ...many]), late)
  const { limitations, partial, sameNextTime } = reading
  expect([partial, sameNextTime]).toEqual([true, false])
  expect(limitations).toEqual([
    'There was no time to read member "slow.pdf"; no content from it was used.',
    'Skipped member "large.txt": too large.',
    'Skipped member "99.txt": only 100 members are read.',
    'Skipped member "100.txt": only 100 members are read.',
  ])
})

// Only `Date` is faked, so that real timers still serve the awaited work. With the clock standing
// still, 52 of the 60 seconds are shared out: half to the first PDF, all to the last. `c.exe`
// cannot be read and gets no share.
test('a slow member leaves time for those after it', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const left: number[] = []
  const readMember = async (_: Buffer, __: string, until: number) => {
    left.push((until - Date.now()) / 1_000)
    return { text: 'x', tool: '' }
  }
  const zip = zipOf({ 'a.pdf': 'x', 'b.pdf': 'x', 'c.exe': 'x' })
  await archiveText(zip, Date.now() + 60_000, readMember, {
    ...chatReaderTools(),
    // Null matches no East Asian charset, so the names stay as they are.
    guessEncoding: async () => null,
  })
  expect(left).toEqual([26, 52])
})

// `c.pdf` is last in the first round and reads its scan at once. `a.pdf` is then read a second
// time, and the new text replaces the old one where it stood; `b.pdf` had nothing waiting.
test('scans that had to wait are read in the time that is left, and their text keeps its place', async () => {
  const readMember = async (_: Buffer, name: string, __: number, isLast: boolean) => ({
    text: isLast ? `${name} and its scan` : name,
    tool: '',
    scansWait: !isLast && name === 'a.pdf',
  })
  const reading = await archiveText(
    zipOf({ 'a.pdf': 'x', 'b.pdf': 'x', 'c.pdf': 'x' }),
    farDeadline(),
    readMember,
    chatReaderTools(),
  )
  const texts = textPieces(reading).filter((piece) => /^[abc]\.pdf/.test(piece))
  expect(texts).toEqual(['a.pdf and its scan', 'b.pdf', 'c.pdf and its scan'])
})

// Each photo uses up all the time it is given, and the lease needs 5 seconds. Behind the twelve
// photos, an even share of 52 seconds among 13 members would leave it only 4.
test('photos take no time from the documents behind them', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const readMember = async (_: Buffer, name: string, until: number) => {
    const end = name.endsWith('.pdf') ? Date.now() + 5_000 : until
    if (end > until) throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
    vi.setSystemTime(end)
    return { text: name, tool: '' }
  }
  const photos = Array.from({ length: 12 }, (_, at) => [`IMG_${at}.JPG`, 'x'])
  const zip = zipOf({ ...Object.fromEntries(photos), 'lease.pdf': 'x' })
  const reading = await archiveText(zip, Date.now() + 60_000, readMember, chatReaderTools())
  expect(textPieces(reading).join('')).toMatch(/^ARCHIVE MEMBER "lease\.pdf"\nlease\.pdf\n/)
})

// Goes through the real dispatch instead of a stub, with the extension in capitals.
test('a PDF inside an archive keeps no page pictures', async () => {
  const reading = await extractChatBinary(
    zipOf({ 'a/b.PDF': sampleBytes('lease.pdf') }),
    'a.zip',
    farDeadline(),
  )
  expect(reading.limitations?.at(-1)).toMatch(/^"a\/b\.PDF": Inside an archive: no page images/)
})

// The `further` pieces must follow their own member's text before the next heading begins.
test('the members in which long documents were read piece by piece are kept whole', async () => {
  const reading = await read(zipOf({ 'a.docx': 'x', 'b.docx': 'x' }), {
    text: 'one',
    further: [' two', ' three'],
    tool: '',
  })
  expect(textPieces(reading).join('')).toMatch(
    /^ARCHIVE MEMBER "a\.docx"\none two three\n\nARCHIVE MEMBER "b\.docx"\none two three\n\nEXTRACTION/,
  )
})
