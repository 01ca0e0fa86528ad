/** Hands bytes to a program as a private file, in a folder that is gone afterwards with all that was put there. */
import { createReadStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CHAT_MATERIAL_LIMITS } from '../../../shared/material-limits'
import { ExtractionError } from '../read-errors'
import { EXTRACTION_LIMITS } from '../read-limits'
import { withPrivateFolder } from './private-folder'

const BYTES_PER_READ = 512 * 1024

/** `format`: the ending that the file gets. */
export async function withExtractionFile<Result>(
  bytes: Uint8Array,
  format: string,
  action: (path: string) => Promise<Result>,
  maxInputBytes: number = EXTRACTION_LIMITS.inputBytes,
): Promise<Result> {
  if (bytes.length > maxInputBytes) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  return await withPrivateFolder('extraction', async (folder) => {
    const path = join(folder, `input.${format}`)
    await writeFile(path, bytes, { flag: 'wx', mode: 0o400 })
    return await action(path)
  })
}

/** The same for a file as large as a material may be. */
export function withChatFile<Result>(
  bytes: Uint8Array,
  extension: string,
  action: (path: string) => Promise<Result>,
): Promise<Result> {
  return withExtractionFile(bytes, extension, action, CHAT_MATERIAL_LIMITS.maxFileBytes)
}

/** A long text that a program left in a file, in pieces: one join of it would hold the event loop. */
export function textPiecesOf(path: string): Promise<string[]> {
  return createReadStream(path, { encoding: 'utf8', highWaterMark: BYTES_PER_READ }).toArray()
}
