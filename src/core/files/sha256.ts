import { createHash } from 'node:crypto'

/** SHA-256 of bytes, or of a text's UTF-8 bytes, as lower-case hexadecimal digits. */
export function sha256Hex(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}

/** Stands for a name or an id where it must not be told, as in a log. */
export function shortHash(text: string): string {
  return sha256Hex(text).slice(0, 16)
}
