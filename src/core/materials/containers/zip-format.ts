/** The records, limits and the one error of the ZIP reader. */

export type ZipLimits = {
  readonly maxEntries: number
  /** What the declared sizes of all members may add up to. */
  readonly maxTotalUncompressed: number
  /** The cap of one read, unless the read names its own. */
  readonly maxEntryBytes: number
  /** Members of these names are as good as not there: neither counted nor found. */
  readonly passedOver?: RegExp
  /**
   * Files that a user has packed may be links, and have names that begin with a slash. The container of a document is
   * refused for either.
   */
  readonly ofUserFiles?: boolean
  /** What the names are in that are not in UTF-8. */
  readonly nameCharset?: string | undefined
}

export const MIB = 1_048_576

export const ZIP_LIMITS: ZipLimits = Object.freeze({
  maxEntries: 20_000,
  maxTotalUncompressed: 512 * MIB,
  maxEntryBytes: 64 * MIB,
})

/** One member, as the central directory describes it. */
export type ZipEntry = {
  /** Several may read the same where nobody knows what old names are in. */
  readonly name: string
  /** Its data is the path that it leads to. */
  readonly isLink: boolean
  readonly method: typeof STORED | typeof DEFLATED
  readonly compressedSize: number
  readonly size: number
  readonly crc: number
  /** Of the member's local header. */
  readonly offset: number
}

export const STORED = 0
export const DEFLATED = 8

export const LOCAL_HEADER = 0x04034b50
export const CENTRAL_HEADER = 0x02014b50
export const END_OF_CENTRAL_DIRECTORY = 0x06054b50

type ZipErrorCode =
  | 'not_zip'
  | 'truncated'
  | 'unsupported'
  | 'entry_limit'
  | 'encrypted'
  | 'unsafe_entry'
  | 'size_limit'
  | 'missing_entry'
  | 'crc_mismatch'

export class ZipError extends Error {
  override readonly name = 'ZipError'

  constructor(
    readonly code: ZipErrorCode,
    detail: string,
  ) {
    super(`${code}: ${detail}`)
  }
}

export function beginsLikeZip(bytes: Uint8Array): boolean {
  return bytes.length >= 4 && Buffer.from(bytes.subarray(0, 4)).readUInt32LE() === LOCAL_HEADER
}

/** What stands in the place of the signature, fit for a message. */
export function quotedSignature(bytes: Uint8Array): string {
  return JSON.stringify(String.fromCharCode(...bytes.subarray(0, 4)))
}
