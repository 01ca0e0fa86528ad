/** Hands a picture, an archive or a document to the reader of its format. */
import { extname } from 'node:path'
import { ownValue } from '../../../shared/basics/own-value'
import { keysOf, tableOf } from '../../../shared/basics/tables'
import {
  type ArchiveExtension,
  chatMaterialKind,
  type DocumentExtension,
} from '../../../shared/material-limits'
import { assertBefore } from '../deadline'
import { readIwork } from '../documents/iwork/read-iwork'
import { isLargePackage, readLargePackage } from '../documents/large-package'
import { readLegacyOffice } from '../documents/legacy/read-legacy-office'
import { isXmlWorkbook } from '../documents/magic'
import { checkOfficeContainer } from '../documents/office/office-container'
import { officeText } from '../documents/office/office-text'
import { readOdf } from '../documents/open-document/open-document'
import { readWithPandoc } from '../documents/pandoc-reader'
import { readPdf } from '../documents/pdf/read-pdf'
import { readSvg } from '../documents/svg/read-svg'
import { readWithTextutil } from '../documents/text-document-reader'
import { readXmlWorkbook } from '../documents/xml-workbook'
import type { DocumentReader, MaterialReading, ReaderOptions } from '../material-reading'
import { OOXML_VARIANTS, ooxmlVariant } from '../office-variants'
import { readChatImage } from '../pictures/read-image'
import { ChatReadRefusal, ExtractionError, failedWith } from '../read-errors'
import { EXTRACTION_LIMITS } from '../read-limits'
import { chatReaderTools } from '../tools'
import type { ReaderTools } from '../tools/reader-tools'
import { archiveText } from './archive'

type Reader = (
  bytes: Buffer,
  format: string,
  deadline: number,
  tools: ReaderTools,
  options: ReaderOptions,
) => Promise<MaterialReading>

/**
 * Leaves a package to the reader child, so that one made to hang or to eat memory costs that file and not the program.
 * Small ones inside an archive are read here: a process for each would take too long.
 */
const inChild =
  (read: Reader): Reader =>
  async (bytes, format, deadline, tools, options) =>
    options.pictures !== false || (await isLargePackage(bytes))
      ? await readLargePackage(bytes, format, deadline, tools)
      : await read(bytes, format, deadline, tools, options)

const readOffice = inChild(officeText)
const readSheetsOrSlides = inChild(readOdf)

const readXmlSheets = inChild(readXmlWorkbook)
const readXls: Reader = (bytes, format, deadline, tools, options) =>
  isXmlWorkbook(bytes)
    ? readXmlSheets(bytes, format, deadline, tools, options)
    : readLegacyOffice(bytes, format, deadline, tools)

/** With pandoc where it is there; `extractChatBinary` turns to our own reader where it is not. */
const readWordOrSlides: Reader = async (bytes, format, deadline, tools) =>
  (await isLargePackage(bytes))
    ? await readLargePackage(bytes, format, deadline, tools)
    : await readWithPandoc(bytes, format, deadline, tools, checkOfficeContainer)

/** Whatever can be attached must have a reader here, or this does not compile. */
const DOCUMENT_READERS: Readonly<Record<DocumentExtension, Reader>> = {
  pdf: (bytes, _, deadline, tools, options) => readPdf(bytes, deadline, tools, options),
  rtf: (bytes, _, deadline, tools) => readWithTextutil(bytes, 'rtf', deadline, tools),
  odt: (bytes, _, deadline, tools) => readWithTextutil(bytes, 'odt', deadline, tools),
  ...tableOf(keysOf(OOXML_VARIANTS), (format) =>
    OOXML_VARIANTS[format].family === 'xlsx' ? readOffice : readWordOrSlides,
  ),
  ods: readSheetsOrSlides,
  ots: readSheetsOrSlides,
  odp: readSheetsOrSlides,
  otp: readSheetsOrSlides,
  doc: readLegacyOffice,
  dot: readLegacyOffice,
  xls: readXls,
  xlt: readLegacyOffice,
  xlsb: readLegacyOffice,
  ppt: readLegacyOffice,
  pot: readLegacyOffice,
  pps: readLegacyOffice,
  pages: readIwork,
  numbers: readIwork,
  key: readIwork,
}

const ARCHIVE_READERS: Readonly<Record<ArchiveExtension, typeof archiveText>> = { zip: archiveText }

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
  const readArchive = ownValue(ARCHIVE_READERS, format)
  if (readArchive !== undefined) {
    const readMember = (member: Buffer, path: string, until: number, isLast: boolean) =>
      extractChatBinary(member, path, until, extract, tools, { pictures: false, othersFollow: !isLast })
    return await readArchive(bytes, deadline, readMember, tools)
  }
  if (kind !== 'document') throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')

  try {
    return await (extract ?? chatDocumentReader(tools, options))(bytes, format, deadline)
  } catch (error) {
    if (!failedWith(error, 'ATTACHMENT_EXTRACTOR_UNAVAILABLE')) throw error
    if (format === 'pdf' && extract !== undefined) return await readPdf(bytes, deadline, tools, options)
    if (ooxmlVariant(format) !== null) return await readOffice(bytes, format, deadline, tools, options)
    throw error
  }
}

export function chatDocumentReader(tools: ReaderTools = chatReaderTools(), options: ReaderOptions = {}) {
  return async (
    bytes: Buffer,
    format: string,
    deadline: number = Date.now() + EXTRACTION_LIMITS.fileMs,
  ): Promise<MaterialReading> => {
    const read = ownValue(DOCUMENT_READERS, format)
    if (read === undefined) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
    return await read(bytes, format, deadline, tools, options)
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
    // One slow photo must not cost an archive or a page the picture itself.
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
