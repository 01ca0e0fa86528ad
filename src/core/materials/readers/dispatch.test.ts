import { expect, test } from 'vitest'
import { SAMPLE_WORDS, sampleBytes } from '../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../test/support/patience'
import { type ExtractionCode, ExtractionError } from '../read-errors'
import { chatReaderTools } from '../tools'
import { extractChatBinary } from './dispatch'

const failing = (code: ExtractionCode) => () => Promise.reject(new ExtractionError(code))

test.each(['lease.pdf', 'lease.docx'])('%s falls to the own reader only for a missing tool', async (name) => {
  const read = (code: ExtractionCode) =>
    extractChatBinary(sampleBytes(name), name, farDeadline(), failing(code))
  expect((await read('ATTACHMENT_EXTRACTOR_UNAVAILABLE')).text).toContain(SAMPLE_WORDS.en)
  await expect(read('ATTACHMENT_EXTRACTION_TIMEOUT')).rejects.toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
})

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

test('no reader runs after the deadline', async () => {
  const reading = extractChatBinary(Buffer.from('x'), 'a.doc', Date.now(), failing('ATTACHMENT_NO_TEXT'))
  await expect(reading).rejects.toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
})
