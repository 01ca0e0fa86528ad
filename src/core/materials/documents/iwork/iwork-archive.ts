/** Opens a Pages, Numbers or Keynote file, and makes sure that it is one and is not locked. */
import { containerError } from '../../containers/container-error'
import { openZip, type ZipArchive } from '../../containers/zip'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'

const IWORK_LIMITS = Object.freeze({
  maxEntries: 5_000,
  maxTotalUncompressed: 512 * 1024 * 1024,
  maxEntryBytes: 64 * 1024 * 1024,
})

const PASSWORD_ENTRY = /(?:^|\/)\.iwph$|\.iwpv2$/
const INDEXES = [
  'Index/Document.iwa',
  'Index.zip',
  'index.xml',
  'index.apxl',
  'index.xml.gz',
  'index.apxl.gz',
]
const PREVIEW_PDFS = ['QuickLook/Preview.pdf', 'preview.pdf']

export async function iworkArchive(bytes: Uint8Array): Promise<ZipArchive> {
  const archive = await openZip(bytes, IWORK_LIMITS).catch((error: unknown) => {
    throw containerError(error)
  })
  if ([...archive.names()].some((name) => PASSWORD_ENTRY.test(name))) throw new ChatReadRefusal('encrypted')
  if (!INDEXES.some((name) => archive.has(name))) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return archive
}

/** The PDF of its pages that the application saved inside the file, if it did. */
export async function storedPreview(archive: ZipArchive): Promise<Buffer | null> {
  const name = PREVIEW_PDFS.find((each) => archive.has(each))
  if (name === undefined) return null
  return await archive.read(name).catch((cause: unknown) => {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause })
  })
}
