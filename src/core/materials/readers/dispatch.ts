/** Hands a picture, an archive or a document to the reader of its format. */
import { extname } from 'node:path'
import { CHAT_MATERIAL_PACKAGE_EXTENSIONS, chatMaterialKind } from '../../../shared/material-limits'
import { assertBefore } from '../deadline'
import { readIwork } from '../documents/iwork/read-iwork'
import { hasLargePart, readLargePackage } from '../documents/large-package'
import { readLegacyOffice } from '../documents/legacy/read-legacy-office'
import { checkOfficeContainer } from '../documents/office/office-container'
import { officeText } from '../documents/office/office-text'
import { readOdf } from '../documents/open-document/open-document'
import { readWithPandoc } from '../documents/pandoc-reader'
import { readPdf } from '../documents/pdf/read-pdf'
import { readSvg } from '../documents/svg/read-svg'
import { readWithTextutil } from '../documents/text-document-reader'
import type { DocumentReader, MaterialReading, ReaderOptions } from '../material-reading'
import { ooxmlVariant } from '../office-variants'
import { readChatImage } from '../pictures/read-image'
import { ChatReadRefusal, ExtractionError, failedWith } from '../read-errors'
import { EXTRACTION_LIMITS } from '../read-limits'
import { chatReaderTools } from '../tools'
import type { ReaderTools } from '../tools/reader-tools'
import { archiveText } from './archive'

const LEGACY = ['doc', 'dot', 'xls', 'xlt', 'ppt', 'pot', 'pps', 'xlsb']
const ODF = ['ods', 'ots', 'odp', 'otp']

/** Lower-case and without the dot; empty for a name that has none. */
export function extension(fileName: string): string {
  return extname(fileName).slice(1).toLowerCase()
}

/** `name` may be a path inside an archive. `extract` reads documents in place of the program's own readers. */
export async function extractChatBinary(
  bytes: Buffer,
  name: string,
  deadline: number,
  extract?: DocumentReader,
  tools: ReaderTools = chatReaderTools(),
  options: ReaderOptions = {},
): Promise<MaterialReading> {
  assertBefore(deadline)
  const format = extension(name)
  const kind = chatMaterialKind(name)
  if (kind === 'image') return await readPicture(bytes, format, deadline, tools, options)
  if (kind === 'archive') {
    const readMember = (member: Buffer, path: string, until: number) =>
      extractChatBinary(member, path, until, extract, tools, { pictures: false })
    return await archiveText(bytes, deadline, readMember, tools.guessEncoding)
  }
  if (kind !== 'document') throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')

  try {
    return await (extract ?? chatDocumentReader(tools, options))(bytes, format, deadline)
  } catch (error) {
    if (!failedWith(error, 'ATTACHMENT_EXTRACTOR_UNAVAILABLE')) throw error
    if (format === 'pdf' && extract !== undefined) return await readPdf(bytes, deadline, tools, options)
    if (ooxmlVariant(format) !== null) return await officeText(bytes, format, deadline)
    throw error
  }
}

export function chatDocumentReader(tools: ReaderTools = chatReaderTools(), options: ReaderOptions = {}) {
  return async (
    bytes: Buffer,
    format: string,
    deadline: number = Date.now() + EXTRACTION_LIMITS.fileMs,
  ): Promise<MaterialReading> => {
    const variant = ooxmlVariant(format)
    if (format === 'pdf') return await readPdf(bytes, deadline, tools, options)
    if ((variant !== null || ODF.includes(format)) && (await hasLargePart(bytes, format))) {
      return await readLargePackage(bytes, format, deadline, tools)
    }
    if (variant?.family === 'xlsx') return await officeText(bytes, format, deadline)
    if (variant !== null) return await readWithPandoc(bytes, format, deadline, tools, checkOfficeContainer)
    if (LEGACY.includes(format)) return await readLegacyOffice(bytes, format, deadline, tools)
    if (ODF.includes(format)) return await readOdf(bytes, format, deadline)
    if (CHAT_MATERIAL_PACKAGE_EXTENSIONS.includes(format)) {
      return await readIwork(bytes, format, deadline, tools, options)
    }
    if (format === 'rtf' || format === 'odt') return await readWithTextutil(bytes, format, deadline, tools)
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  }
}

export async function readPicture(
  bytes: Buffer,
  format: string,
  deadline: number,
  tools: ReaderTools,
  { pictures = true }: ReaderOptions = {},
): Promise<MaterialReading> {
  if (format === 'svg') return await readSvg(bytes, deadline, tools)
  try {
    // One slow photo must not cost an archive the picture itself.
    return await readChatImage(bytes, format, deadline, tools, { mayLackText: !pictures })
  } catch (error) {
    // Not every system knows this format; the file may well be sound.
    const mayBeUnknown = format === 'avif' && failedWith(error, 'ATTACHMENT_EXTRACTION_FAILED')
    if (mayBeUnknown && !(await tools.systemDecodes(format, deadline))) {
      throw new ChatReadRefusal('image_undecodable')
    }
    throw error
  }
}
