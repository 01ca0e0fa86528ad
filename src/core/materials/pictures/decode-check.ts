/** Proves that a picture is what its bytes claim: whole, still, within the limits, and decodable to its size. */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ATTACHMENT_BYTE_LIMITS } from '../../../shared/attachment-kinds'
import { AttachmentValidationError } from '../attachment-errors'
import { EXTRACTION_LIMITS } from '../read-limits'
import type { PictureTools } from '../tools/picture-tools'
import { withPrivateFolder } from '../tools/private-folder'
import { detectedImage, type ImageFacts } from './detected-image'

const PIXEL_LIMIT = 16 * 1024 * 1024

type Decoder = Pick<PictureTools, 'decodePicture'>

export function fail(code: string, name: string): never {
  throw new AttachmentValidationError(code, name)
}

/** The decode check under the caps of one attachment, in time and in bytes. */
export async function checkPictureAttachment(
  bytes: Uint8Array,
  facts: ImageFacts,
  name: string,
  deadline: number,
  tools: Decoder,
): Promise<void> {
  if (Date.now() >= deadline) fail('ATTACHMENT_EXTRACTION_TIMEOUT', name)
  if (bytes.length > ATTACHMENT_BYTE_LIMITS.image) fail('ATTACHMENT_SIZE_LIMIT', name)
  await validateImageBytes(
    bytes,
    facts,
    name,
    Math.min(deadline, Date.now() + EXTRACTION_LIMITS.fileMs),
    tools,
  )
}

/** Throws an `AttachmentValidationError` that names the picture by `name`. */
export async function validateImageBytes(
  bytes: Uint8Array,
  facts: ImageFacts,
  name: string,
  deadline: number,
  tools: Decoder,
): Promise<void> {
  const { width, height } = facts
  if (!facts.complete || width < 1 || height < 1) fail('ATTACHMENT_INVALID_CONTENT', name)
  if (width * height > PIXEL_LIMIT) fail('ATTACHMENT_SIZE_LIMIT', name)
  if (facts.animated) fail('ATTACHMENT_UNSUPPORTED_FORMAT', name)

  const decoded = await decodedFacts(bytes, facts.extension, deadline, tools)
  if (decoded?.complete && decoded.width === width && decoded.height === height) return
  fail(Date.now() >= deadline ? 'ATTACHMENT_EXTRACTION_TIMEOUT' : 'ATTACHMENT_INVALID_CONTENT', name)
}

/** Null when the bytes could not be decoded. */
function decodedFacts(
  bytes: Uint8Array,
  extension: string,
  deadline: number,
  tools: Decoder,
): Promise<ImageFacts | null> {
  return withPrivateFolder('validation', async (folder) => {
    const [source, output] = [join(folder, `source.${extension}`), join(folder, 'decoded.png')]
    try {
      await writeFile(source, bytes, { mode: 0o600 })
      await tools.decodePicture(source, output, deadline)
      return detectedImage(await readFile(output))
    } catch {
      return null
    }
  })
}
