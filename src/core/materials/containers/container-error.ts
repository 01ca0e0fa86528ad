/** Turns whatever went wrong inside a container into what the reader of a material reports. */
import { ChatReadRefusal, ExtractionError } from '../read-errors'
import { XmlDeadlineError } from './xml-text'
import { ZipError } from './zip-format'

/**
 * An error already in reportable form comes back as the same object, so passing one through twice
 * changes nothing.
 */
export function containerError(error: unknown): ExtractionError | ChatReadRefusal {
  if (error instanceof ExtractionError || error instanceof ChatReadRefusal) return error
  const options = { cause: error }
  if (error instanceof XmlDeadlineError) return new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT', options)
  const code = error instanceof ZipError ? error.code : undefined
  if (code === 'encrypted') return new ChatReadRefusal('encrypted')
  // Only a `ZipError` carries a code here: its `entry_limit` or `size_limit` becomes the LIMIT
  // error, while other codes, and errors of other kinds, end as FAILED with the cause kept.
  const tooLarge = code === 'entry_limit' || code === 'size_limit'
  return new ExtractionError(
    tooLarge ? 'ATTACHMENT_EXTRACTION_LIMIT' : 'ATTACHMENT_EXTRACTION_FAILED',
    options,
  )
}
