/**
 * Office and OpenDocument files in the reader child, and workbooks that are one text. Those that unpack to more than a
 * small text are always read there, since a few kilobytes can hold the event loop and eat all memory.
 */
import { openZip } from '../containers/zip'
import { MIB } from '../containers/zip-format'
import type { MaterialReading } from '../material-reading'
import { textPiecesOf, withChatFile } from '../tools/extraction-file'
import { askChild } from '../tools/portable/ask-child'
import type { ReaderTools } from '../tools/reader-tools'
import { isWordFile, PICTURES } from './package-parts'

const CHILD_ABOVE_BYTES = MIB

/**
 * All parts count, whatever they are called, since the file itself says which are read. How large another Word file is
 * only shows once it is unpacked. If a file that is no package should be one, its reader says what is wrong.
 */
export async function isLargePackage(bytes: Buffer): Promise<boolean> {
  const limits = { maxTotalUncompressed: Number.POSITIVE_INFINITY, passedOver: PICTURES }
  const archive = await openZip(bytes, limits).catch(() => null)
  if (archive === null) return bytes.length > CHILD_ABOVE_BYTES
  return archive.totalUncompressed > CHILD_ABOVE_BYTES || archive.entries.some(({ name }) => isWordFile(name))
}

export function readLargePackage(
  bytes: Buffer,
  format: string,
  deadline: number,
  { runner }: Pick<ReaderTools, 'runner'>,
): Promise<MaterialReading> {
  return withChatFile(bytes, format, async (path) => {
    const { textPath, ...reading } = await askChild(runner, 'readPackage', { path, format }, deadline)
    const [text = '', ...further] = await textPiecesOf(textPath)
    return { ...reading, text, further }
  })
}
