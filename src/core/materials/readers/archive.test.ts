import { expect, test } from 'vitest'
import { sampleBytes } from '../../../../test/support/materials/sample-files'
import { zipOf } from '../../../../test/support/materials/zip'
import { farDeadline } from '../../../../test/support/patience'
import { bodyOf, type MaterialReading } from '../material-reading'
import { ChatReadRefusal, ExtractionError } from '../read-errors'
import { chatReaderTools } from '../tools'
import { archiveText } from './archive'
import { extractChatBinary } from './dispatch'

const read = (zip: Buffer, member: MaterialReading | Error = new Error('not a document')) =>
  archiveText(
    zip,
    farDeadline(),
    () => (member instanceof Error ? Promise.reject(member) : Promise.resolve(member)),
    chatReaderTools().guessEncoding,
  )

test.each([
  ['docs/', '', 'Skipped unsafe or private member "docs/".'],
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
  expect(bodyOf(reading)).toBe('ARCHIVE MEMBER "src/Makefile"\nall:')
})

test('members whose names are in another code page are all read, markup as it is', async () => {
  const named = (hex: string, data: string) => ({ name: Buffer.from(`${hex}2e68746d`, 'hex'), data })
  const reading = await read(zipOf([named('b1a8b8e6', '<b>one'), named('cafdbedd', '<b>two')]))
  expect(reading.text).toMatch(/<b>one.*<b>two.*Only listed, supported archive members were read\.$/s)
  expect(reading.partial).toBe(false)
})

test('a picture gives only its text, and nothing is read past the text limit', async () => {
  const zip = zipOf({ 'a.png': 'x', 'long.txt': 'x'.repeat(4_000_000), 'late.txt': 'x' })
  const { limitations, image } = await read(zip, { text: '', tool: 'ocr', image: Uint8Array.of(1) })
  expect(image).toBeUndefined()
  expect(limitations).toEqual([
    '"a.png": a picture inside an archive reaches the seats as its OCR text only.',
    'Skipped empty member "a.png".',
    'Skipped member "late.txt": text limit reached.',
  ])
})

test.each([
  ['a wrong checksum', [{ name: 'a.txt', data: 'x', crc: 1 }], 'ATTACHMENT_EXTRACTION_FAILED'],
  ['a password', [{ name: 'a.txt', flags: 1 }], 'encrypted'],
  ['101 entries', Array.from({ length: 101 }, (_, n) => ({ name: `${n}/` })), 'ATTACHMENT_EXTRACTION_LIMIT'],
  ['nothing to read', [{ name: 'a.exe' }], 'ATTACHMENT_NO_TEXT'],
  ['a slow member', [{ name: 'a.txt', data: 'x' }, { name: 'a.pdf' }], 'ATTACHMENT_EXTRACTION_TIMEOUT'],
])('an archive with %s fails as a whole', async (_, members, message) => {
  const late = new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
  await expect(read(zipOf(members), late)).rejects.toThrow(message)
})

test('a PDF inside an archive keeps no page pictures', async () => {
  const reading = await extractChatBinary(
    zipOf({ 'a/b.PDF': sampleBytes('lease.pdf') }),
    'a.zip',
    farDeadline(),
  )
  expect(reading.limitations?.at(-1)).toMatch(/^"a\/b\.PDF": Inside an archive: no page images/)
})
