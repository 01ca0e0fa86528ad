/*
 * Checks which reader `extractChatBinary` ends up using, and which error gets out when none
 * succeeds. A stub extractor that rejects with a chosen code drives the fallback cases. For
 * packages built in memory, the shape of `further` tells the routes apart: an empty array comes
 * from the reader child, undefined from a read in this process.
 */
import { expect, test } from 'vitest'
import { odfPackage, officePackage, workbookPackage } from '../../../../test/support/materials/packages'
import { SAMPLE_WORDS, sampleBytes } from '../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../test/support/patience'
import { type ExtractionCode, ExtractionError } from '../read-errors'
import { chatReaderTools } from '../tools'
import { extractChatBinary } from './dispatch'

const failing = (code: ExtractionCode) => () => Promise.reject(new ExtractionError(code))
/** Makes a part large. */
const PADDING = `<!--${' '.repeat(1_100_000)}-->`

// Only ATTACHMENT_EXTRACTOR_UNAVAILABLE leads on to `readPdf` or `readOffice`; a timeout must come
// out unchanged, since a second reader would run past the deadline.
test.each(['lease.pdf', 'lease.docx'])('%s falls to the own reader only for a missing tool', async (name) => {
  const read = (code: ExtractionCode) =>
    extractChatBinary(sampleBytes(name), name, farDeadline(), failing(code))
  expect((await read('ATTACHMENT_EXTRACTOR_UNAVAILABLE')).text).toContain(SAMPLE_WORDS.en)
  await expect(read('ATTACHMENT_EXTRACTION_TIMEOUT')).rejects.toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
})

// `systemDecodes` is asked only after an avif has failed, so the png keeps its own error, and the
// txt is refused before any reader is chosen.
test.each([
  ['a.avif', false, 'image_undecodable'],
  ['a.avif', true, 'ATTACHMENT_EXTRACTION_FAILED'],
  ['a.png', false, 'ATTACHMENT_EXTRACTION_FAILED'],
  ['a.txt', true, 'ATTACHMENT_EXTRACTION_FAILED'],
])('a broken %s, its format known: %s, ends in %s', async (name, known, message) => {
  const tools = { ...chatReaderTools(), systemDecodes: async () => known }
  await expect(extractChatBinary(Buffer.from('x'), name, farDeadline(), undefined, tools)).rejects.toThrow(
    message,
  )
})

// The stub would reject with ATTACHMENT_NO_TEXT, so getting the timeout instead proves that the
// deadline is checked before the extractor is called.
test('no reader runs after the deadline', async () => {
  const reading = extractChatBinary(Buffer.from('x'), 'a.doc', Date.now(), failing('ATTACHMENT_NO_TEXT'))
  await expect(reading).rejects.toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
})

test.each([
  ['xlsx', workbookPackage(['<c t="str"><v>250 €</v></c>']), 'bundled-ooxml'],
  ['docx', officePackage('docx', '<w:p><w:t>250 €</w:t></w:p>'), 'bundled-ooxml'],
  [
    'ods',
    odfPackage(
      'spreadsheet',
      '<table:table><table:table-row><table:table-cell><text:p>250 €</text:p></table:table-cell></table:table-row></table:table>',
    ),
    'bundled-odf',
  ],
])('a %s of its own is read by the child, and one in an archive is not', async (format, bytes, tool) => {
  const name = `a.${format}`
  const alone = await extractChatBinary(bytes, name, farDeadline())
  expect(alone).toMatchObject({ tool, further: [] })
  expect(alone.text).toMatch(/250 €\n\nEXTRACTION LIMITATIONS/)
  // `pictures: false` is what `extractChatBinary` passes for archive members, and it keeps a small
  // package out of the child.
  const member = await extractChatBinary(bytes, name, farDeadline(), undefined, undefined, {
    pictures: false,
  })
  expect(member).toEqual({ ...alone, further: undefined })
})

const LINE = '<w:p><w:t>250 €</w:t></w:p>'
const BY_CHILD = { further: [] }
// Padding of 1,100,000 spaces sends a package to the child whatever the part is called, but not
// when it sits in a jpeg; a nested docx does so even when empty.
test.each([
  ['docx', 'one large part', officePackage('docx', PADDING + LINE), BY_CHILD],
  [
    'odp',
    'one large part',
    odfPackage('presentation', `${PADDING}<draw:page><text:p>250 €</text:p></draw:page>`),
    BY_CHILD,
  ],
  ['docx', 'a large part of any name', officePackage('docx', LINE, { 'word/chunk.bin': PADDING }), BY_CHILD],
  ['docx', 'another Word file in it', officePackage('docx', LINE, { 'x/a.docx': '' }), BY_CHILD],
  ['docx', 'a photo', officePackage('docx', LINE, { 'word/media/a.jpeg': PADDING }), { further: undefined }],
])('a %s in an archive with %s is read where it can do no harm', async (format, _, bytes, where) => {
  const name = `a.${format}`
  const reading = await extractChatBinary(bytes, name, farDeadline(), undefined, undefined, {
    pictures: false,
  })
  // `toMatchObject` wants an expected key to be present even if its value is undefined, so the
  // spread supplies `further` where the reading has none.
  expect({ further: undefined, ...reading }).toMatchObject(where)
  expect(reading.text).toMatch(/250 €\n\nEXTRACTION LIMITATIONS/)
})
