/** Whether a file begins the way its ending promises, before any tool is started on it. */
import { CFB, isEncryptedOoxml, ooxmlVariant } from '../office-variants'
import { ChatReadRefusal, ExtractionError } from '../read-errors'

const COMPOUND_FORMATS = ['doc', 'xls', 'ppt', 'dot', 'xlt', 'pot', 'pps']

export function assertMagic(bytes: Buffer, format: string): void {
  if (ooxmlVariant(format) !== null && isEncryptedOoxml(bytes)) throw new ChatReadRefusal('encrypted')
  const signature = signatureOf(format)
  if (!bytes.subarray(0, signature.length).equals(signature)) {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  }
}

function signatureOf(format: string): Uint8Array {
  if (format === 'rtf') return Buffer.from('{\\rtf')
  return COMPOUND_FORMATS.includes(format) ? CFB : Buffer.from('PK\x03\x04')
}
