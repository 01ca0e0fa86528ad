/** The check that every Word, Excel and PowerPoint file passes before any reader, ours or pandoc, sees it. */
import { containerError } from '../../containers/container-error'
import { parseUntil } from '../../containers/parse-until'
import { assertNoDoctype } from '../../containers/xml-text'
import { openZip, type ZipArchive } from '../../containers/zip'
import { MIB, type ZipEntry, type ZipLimits } from '../../containers/zip-format'
import { assertBefore } from '../../deadline'
import { isEncryptedOoxml, type OoxmlVariant, ooxmlVariant } from '../../office-variants'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'
import { utf8Steps } from '../../strict-text'
import { precheckOfficeBuffer } from './precheck'

export { containerError as officeError }

const OFFICE_LIMITS: ZipLimits = Object.freeze({
  maxEntries: 1_000,
  maxTotalUncompressed: 64 * MIB,
  maxEntryBytes: 16 * MIB,
})

export async function checkOfficeContainer(
  bytes: Uint8Array,
  format: string,
  deadline: number,
): Promise<ZipArchive> {
  assertBefore(deadline)
  const variant = variantOf(format)
  if (isEncryptedOoxml(bytes)) throw new ChatReadRefusal('encrypted')
  try {
    const archive = await openZip(bytes, OFFICE_LIMITS)
    await checkPackage(bytes, variant)
    for (const entry of archive.entries) {
      assertBefore(deadline)
      if (!/\.(?:xml|rels)$/i.test(entry.name)) continue
      await parseUntil(deadline, assertNoDoctype(await strictPartText(archive, entry, deadline), entry.name))
    }
    return archive
  } catch (error) {
    throw containerError(error)
  }
}

export function variantOf(format: string): OoxmlVariant {
  const variant = ooxmlVariant(format)
  if (!variant) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return variant
}

export async function strictPartText(
  archive: ZipArchive,
  part: string | ZipEntry,
  deadline: number,
): Promise<string> {
  return parseUntil(deadline, utf8Steps(await archive.read(part)))
}

async function checkPackage(bytes: Uint8Array, { family, contentType, macros }: OoxmlVariant): Promise<void> {
  const { ok, flags, reasons } = await precheckOfficeBuffer(bytes, family, { mainContentType: contentType })
  if (!ok || (flags.includes('vba_project') && !macros)) {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause: reasons[0] ?? flags })
  }
}
