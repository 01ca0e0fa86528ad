/**
 * Office and OpenDocument files in the reader child, and workbooks that are one text. Those with a part of many megabytes,
 * or with whole documents in them, are always read there: to make one text of such a part holds the event loop. The cells
 * and strings of a workbook do not count, which are read piece by piece.
 */
import { openZip } from '../containers/zip'
import { MIB, type ZipEntry } from '../containers/zip-format'
import type { MaterialReading } from '../material-reading'
import { ooxmlVariant } from '../office-variants'
import { textPiecesOf, withChatFile } from '../tools/extraction-file'
import { askChild } from '../tools/portable/ask-child'
import type { ReaderTools } from '../tools/reader-tools'

const CHILD_ABOVE_BYTES = 4 * MIB
const READ_WHOLE = Object.freeze({ any: /\.(?:xml|rels)$/i, workbook: /(?:^|\/)(?:workbook|styles)\.xml$/i })

/** What a Word file may have inserted, unlike a document that it only shows as an object. */
const INSERTED = /^word\/(?!embeddings\/).*\.(?:x?html?|mht(?:ml)?|docx)$/i

/** A file that is no package is one part. If it should be one, its reader says what is wrong. */
export async function hasLargePart(bytes: Buffer, format: string): Promise<boolean> {
  const archive = await openZip(bytes, { maxTotalUncompressed: Number.POSITIVE_INFINITY }).catch(() => null)
  const readWhole = ooxmlVariant(format)?.family === 'xlsx' ? READ_WHOLE.workbook : READ_WHOLE.any
  const isLarge = ({ name, size }: ZipEntry) =>
    (size > CHILD_ABOVE_BYTES && readWhole.test(name)) || INSERTED.test(name)
  return archive?.entries.some(isLarge) ?? bytes.length > CHILD_ABOVE_BYTES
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
