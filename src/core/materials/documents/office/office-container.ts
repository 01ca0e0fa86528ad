/** The check that every Word, Excel and PowerPoint file passes before any reader, ours or pandoc, sees it. */
import { sumOf } from '../../../../shared/basics/sum-of'
import { containerError } from '../../containers/container-error'
import { parseUntil } from '../../containers/parse-until'
import { assertNoDoctype } from '../../containers/xml-text'
import { openZip, type ZipArchive } from '../../containers/zip'
import { MIB, type ZipEntry, type ZipLimits } from '../../containers/zip-format'
import { assertBefore } from '../../deadline'
import {
  isEncryptedOoxml,
  type OoxmlFamily,
  type OoxmlVariant,
  ooxmlVariant,
  variantsOf,
} from '../../office-variants'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'
import { strictPartSteps } from '../../strict-text'
import { PICTURES } from '../package-parts'
import { precheckOfficeBuffer } from './precheck'

export { containerError as officeError }

/** The pictures in a file may be of any size, since no part of such a name is ever unpacked. */
const OFFICE_LIMITS: Partial<ZipLimits> = Object.freeze({
  maxTotalUncompressed: Number.POSITIVE_INFINITY,
  maxEntryBytes: 16 * MIB,
  passedOver: PICTURES,
})
/** What all parts that are read may come to. */
const MAX_READ_BYTES = 64 * MIB
/** Parts may lie elsewhere than usual; a file without any is one without text. */
const UNUSUAL = ['no_worksheets', 'no_slides']

export type OfficePackage = {
  readonly archive: ZipArchive
  /** What its parts come to, without the pictures. */
  readonly readBytes: number
  readonly mainPart: string
  /** By what the package declares, whatever the file's ending. */
  readonly variant: OoxmlVariant
}

export async function checkOfficeContainer(
  bytes: Uint8Array,
  format: string,
  deadline: number,
): Promise<ZipArchive> {
  return (await openOfficePackage(bytes, format, deadline)).archive
}

export async function openOfficePackage(
  bytes: Uint8Array,
  format: string,
  deadline: number,
): Promise<OfficePackage> {
  assertBefore(deadline)
  const family = ooxmlVariant(format)?.family
  if (!family) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  if (isEncryptedOoxml(bytes)) throw new ChatReadRefusal('encrypted')
  try {
    const archive = await openZip(bytes, OFFICE_LIMITS)
    const declared = await declaredPackage(bytes, family)
    // The parts of a workbook are checked as they are read: piece by piece, no further than needed, and most are not.
    const parts = family === 'xlsx' ? [] : archive.entries.filter(({ name }) => /\.(?:xml|rels)$/i.test(name))
    const readBytes = sumOf(parts, ({ size }) => size)
    if (readBytes > MAX_READ_BYTES) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
    for (const part of parts) await checkedPartText(archive, part, deadline)
    return { archive, readBytes, ...declared }
  } catch (error) {
    throw containerError(error)
  }
}

/** A part as well-formed text without a DTD. */
export async function checkedPartText(
  archive: ZipArchive,
  part: string | ZipEntry,
  deadline: number,
): Promise<string> {
  assertBefore(deadline)
  const xml = await parseUntil(deadline, strictPartSteps(await archive.read(part)))
  await parseUntil(deadline, assertNoDoctype(xml, typeof part === 'string' ? part : part.name))
  return xml
}

async function declaredPackage(
  bytes: Uint8Array,
  family: OoxmlFamily,
): Promise<Pick<OfficePackage, 'mainPart' | 'variant'>> {
  const variants = variantsOf(family)
  const mainContentType = variants.map((each) => each.contentType)
  const check = await precheckOfficeBuffer(bytes, family, { mainContentType, limits: OFFICE_LIMITS })
  const { flags, reasons, mainPart } = check
  const variant = variants.find((each) => each.contentType === check.mainContentType)
  const isSound = reasons.every(({ code }) => UNUSUAL.includes(code))
  if (!isSound || !mainPart || !variant || (flags.includes('vba_project') && !variant.macros)) {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause: reasons[0] ?? flags })
  }
  return { mainPart, variant }
}
