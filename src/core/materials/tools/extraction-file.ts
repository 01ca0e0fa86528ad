/** Hands bytes to a program as a private file, in a folder that is gone afterwards with all that was put there. */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { CHAT_MATERIAL_LIMITS } from '../../../shared/material-limits'
import { ExtractionError } from '../read-errors'
import { EXTRACTION_LIMITS } from '../read-limits'

/** `format`: the ending that the file gets. */
export async function withExtractionFile<Result>(
  bytes: Uint8Array,
  format: string,
  action: (path: string) => Promise<Result>,
  maxInputBytes: number = EXTRACTION_LIMITS.inputBytes,
): Promise<Result> {
  if (bytes.length > maxInputBytes) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  const folder = await mkdtemp(join(tmpdir(), 'kestrane-extract-'))
  try {
    const path = join(folder, `input.${format}`)
    await writeFile(path, bytes, { flag: 'wx', mode: 0o400 })
    return await action(path)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** The same for a file as large as a material may be. */
export function withChatFile<Result>(
  bytes: Uint8Array,
  extension: string,
  action: (path: string) => Promise<Result>,
): Promise<Result> {
  return withExtractionFile(bytes, extension, action, CHAT_MATERIAL_LIMITS.maxFileBytes)
}
