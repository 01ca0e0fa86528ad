/** What a picture file costs a seat, told from its first bytes. */
import { closeSync, openSync, readSync } from 'node:fs'

const PNG_HEAD_BYTES = 24
/** One token stands for a square of this edge, in pixels. */
const PATCH_EDGE = 28
/** For a JPEG, and for whatever cannot be read. */
const UNKNOWN_SIZE_TOKENS = 1_568

export function pictureTokens(path: string): number {
  const head = headOf(path)
  if (head?.toString('latin1', 12, 16) !== 'IHDR') return UNKNOWN_SIZE_TOKENS
  return Math.ceil(head.readUInt32BE(16) / PATCH_EDGE) * Math.ceil(head.readUInt32BE(20) / PATCH_EDGE)
}

function headOf(path: string): Buffer | null {
  let file: number | undefined
  try {
    file = openSync(path, 'r')
    const head = Buffer.alloc(PNG_HEAD_BYTES)
    return readSync(file, head) === head.length ? head : null
  } catch {
    // What is wrong with the picture shows when it is sent.
    return null
  } finally {
    if (file !== undefined) closeSync(file)
  }
}
