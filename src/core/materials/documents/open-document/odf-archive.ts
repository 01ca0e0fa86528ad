/** Opens an OpenDocument package: of the kind that its name claims, not encrypted, and without a DTD. */
import { runInSlices } from '../../../tasks/steps'
import { containerError } from '../../containers/container-error'
import { find } from '../../containers/long-text'
import { elements } from '../../containers/xml-elements'
import { assertNoDoctype, partText } from '../../containers/xml-text'
import { openZip, type ZipArchive } from '../../containers/zip'
import { MIB, type ZipLimits } from '../../containers/zip-format'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'

/** Only a few parts are read. The pictures may be of any size, since they are not unpacked. */
const LIMITS: ZipLimits = Object.freeze({
  maxEntries: 2_000,
  maxTotalUncompressed: Number.POSITIVE_INFINITY,
  maxEntryBytes: 32 * MIB,
})
const MAX_MIMETYPE_BYTES = 256
const MANIFEST = 'META-INF/manifest.xml'
const CONTENT = 'content.xml'

/** By extension, the last word of the media type. */
export const ODF_KINDS: ReadonlyMap<string, 'spreadsheet' | 'presentation' | 'text'> = new Map([
  ['ods', 'spreadsheet'],
  ['ots', 'spreadsheet'],
  ['odp', 'presentation'],
  ['otp', 'presentation'],
  ['odt', 'text'],
] as const)

export async function odfArchive(
  bytes: Uint8Array,
  format: string,
): Promise<{ archive: ZipArchive; content: string }> {
  try {
    const archive = await openZip(bytes, LIMITS)
    if (!(await isOfFormat(archive, format))) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
    if (await isEncrypted(archive)) throw new ChatReadRefusal('encrypted')
    const content = await partText(archive, CONTENT)
    await runInSlices(assertNoDoctype(content, CONTENT))
    return { archive, content }
  } catch (error) {
    throw containerError(error)
  }
}

/** A document and its template pass for each other. */
async function isOfFormat(archive: ZipArchive, format: string): Promise<boolean> {
  const kind = ODF_KINDS.get(format)
  if (!kind) return false
  const declared = archive.has('mimetype')
    ? (await partText(archive, 'mimetype', MAX_MIMETYPE_BYTES)).trim()
    : await typeInManifest(archive)
  return declared.replace(/-template$/, '') === `application/vnd.oasis.opendocument.${kind}`
}

/** Files that were packed anew by hand often lack the member that names their type. */
async function typeInManifest(archive: ZipArchive): Promise<string> {
  if (!archive.has(MANIFEST)) return ''
  const entries = await runInSlices(elements(await partText(archive, MANIFEST), 'file-entry'))
  const root = entries.find(({ attributes }) => attributes.get('manifest:full-path') === '/')
  return root?.attributes.get('manifest:media-type') ?? ''
}

/** OpenDocument's encryption leaves the flags of the ZIP file clear; only the manifest shows it. */
async function isEncrypted(archive: ZipArchive): Promise<boolean> {
  if (!archive.has(MANIFEST)) return false
  const manifest = await partText(archive, MANIFEST)
  return (await runInSlices(find(manifest, /<manifest:encryption-data[\s/>]/))) !== undefined
}
