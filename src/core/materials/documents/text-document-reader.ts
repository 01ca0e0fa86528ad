/** RTF and OpenDocument text files, which the system's tool for documents reads whole. */
import { type MaterialReading, withLimitations } from '../material-reading'
import { ExtractionError } from '../read-errors'
import { READER_OUTPUT_BYTES } from '../read-limits'
import { withChatFile } from '../tools/extraction-file'
import type { DocumentTools } from '../tools/reader-tools'
import { assertMagic } from './magic'

export async function readWithTextutil(
  bytes: Buffer,
  format: 'rtf' | 'odt',
  deadline: number,
  tools: DocumentTools,
): Promise<MaterialReading> {
  // Comes first, so that the bytes are checked against the format before the tool is started on
  // them.
  assertMagic(bytes, format)
  // The tool takes a path rather than bytes, so it runs inside the callback that receives one.
  const text = await withChatFile(bytes, format, (path) =>
    tools.documentText(path, format, deadline, READER_OUTPUT_BYTES),
  )
  const body = text.trim()
  // White space alone counts as no text. This is tested on the bare body, before the limitation
  // joins it.
  if (body === '') throw new ExtractionError('ATTACHMENT_NO_TEXT')
  const { tool, limitation } = tools.documentTextWords
  return { text: withLimitations(body, [limitation]), tool, limitations: [limitation] }
}
