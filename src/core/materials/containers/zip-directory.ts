/** Reads the central directory of a ZIP file, and refuses whatever is unsafe or not handled. No data is touched. */
import { isUtf8 } from 'node:buffer'
import { decodeText } from '../../html/charset'
import type { Steps } from '../../tasks/steps'
import {
  beginsLikeZip,
  CENTRAL_HEADER,
  DEFLATED,
  END_OF_CENTRAL_DIRECTORY,
  quotedSignature,
  STORED,
  ZIP_LIMITS,
  type ZipEntry,
  ZipError,
  type ZipLimits,
} from './zip-format'

const END_RECORD_BYTES = 22
const HEADER_BYTES = 46
const MAX_COMMENT = 65_535
/** What a field holds when its real value is in a ZIP64 record. */
const ZIP64 = Object.freeze({ count: 0xffff, size: 0xffffffff })
const FLAGS = Object.freeze({ encrypted: 1, utf8Name: 0x800 })
/** No path on a Mac is longer, so no such member was ever a file there. */
const MAX_NAME_BYTES = 1_024
const UNIX_MODE = Object.freeze({ fileType: 0xf000, symbolicLink: 0xa000 })

/** In UTF-8, every Chinese, Japanese and Korean character takes three. */
const BEYOND_TWO_BYTES = /[\u0800-\uffff]/

const UNSAFE_NAMES: readonly (readonly [RegExp, string])[] = [
  [/^$/, 'empty member name'],
  [/\0/, 'NUL in member name'],
  [/\\/, 'backslash in member name'],
  [/^\//, 'absolute member name'],
  [/(?:^|\/)\.\.(?:\/|$)/, 'traversal in member name'],
  [/^[A-Za-z]:/, 'drive letter in member name'],
]

export function unsafeEntryName(name: string): string | undefined {
  return UNSAFE_NAMES.find(([pattern]) => pattern.test(name))?.[1]
}

/**
 * The offset of the end record, or -1. Its comment ends with the file; or something was added behind it, and the
 * directory that it names shows that it is one.
 */
export function findEndOfCentralDirectory(buffer: Buffer): number {
  const last = buffer.length - END_RECORD_BYTES
  let followed = -1
  for (let at = last; at >= Math.max(0, last - MAX_COMMENT); at--) {
    if (buffer.readUInt32LE(at) !== END_OF_CENTRAL_DIRECTORY) continue
    const commentEnd = at + buffer.readUInt16LE(at + 20)
    if (commentEnd === last) return at
    if (followed === -1 && commentEnd < last && followsDirectory(buffer, at)) followed = at
  }
  return followed
}

function followsDirectory(buffer: Buffer, end: number): boolean {
  const start = buffer.readUInt32LE(end + 16)
  return start + buffer.readUInt32LE(end + 12) === end && buffer.readUInt32LE(start) === CENTRAL_HEADER
}

export function* readDirectory(buffer: Buffer, limits: ZipLimits): Steps<ZipEntry[]> {
  const entries: ZipEntry[] = []
  const rawNames = new Set<string>()
  let total = 0
  for (const header of headersIn(buffer, limits)) {
    const entry = checkedEntry(header, rawNames, limits)
    if (!limits.passedOver?.test(entry.name)) {
      total += entry.size
      entries.push(entry)
    }
    if (total > limits.maxTotalUncompressed) {
      throw new ZipError('size_limit', `uncompressed total exceeds ${limits.maxTotalUncompressed}`)
    }
    yield
  }
  return entries
}

/** The names that are neither marked as UTF-8 nor are, as they are stored. */
export function* undeclaredNames(buffer: Buffer): Steps<Buffer[]> {
  const names: Buffer[] = []
  for (const header of headersIn(buffer, ZIP_LIMITS)) {
    const name = header.subarray(HEADER_BYTES)
    if (!isMarkedUtf8(header) && !isUtf8(name)) names.push(name)
    yield
  }
  return names
}

/** Each header is its fixed fields and the name behind them. */
function* headersIn(buffer: Buffer, limits: ZipLimits): Generator<Buffer> {
  const { count, start, end } = readEndRecord(buffer, limits)
  let rest = buffer.subarray(start, end)
  for (let index = 0; index < count; index++) {
    const header = headerAtStart(rest, index)
    yield header
    const extraAndComment = header.readUInt16LE(30) + header.readUInt16LE(32)
    rest = rest.subarray(header.length + extraAndComment)
  }
}

function readEndRecord(buffer: Buffer, limits: ZipLimits): { count: number; start: number; end: number } {
  if (buffer.length < END_RECORD_BYTES || !beginsLikeZip(buffer)) {
    throw new ZipError('not_zip', `no local file header at offset 0 (got ${quotedSignature(buffer)})`)
  }
  const end = findEndOfCentralDirectory(buffer)
  if (end < 0) throw new ZipError('truncated', 'end of central directory record not found')
  const disk = buffer.readUInt16LE(end + 4)
  const directoryDisk = buffer.readUInt16LE(end + 6)
  const countOnDisk = buffer.readUInt16LE(end + 8)
  const count = buffer.readUInt16LE(end + 10)
  const size = buffer.readUInt32LE(end + 12)
  const start = buffer.readUInt32LE(end + 16)
  if (disk !== 0 || directoryDisk !== 0 || countOnDisk !== count)
    throw new ZipError('unsupported', 'multi-disk archive')
  if (count === ZIP64.count || size === ZIP64.size || start === ZIP64.size)
    throw new ZipError('unsupported', 'ZIP64 archive')
  if (count > limits.maxEntries)
    throw new ZipError('entry_limit', `too many zip entries: ${count} > ${limits.maxEntries}`)
  if (start + size > end) throw new ZipError('truncated', 'central directory extends past the end record')
  return { count, start, end }
}

function headerAtStart(directory: Buffer, index: number): Buffer {
  if (directory.length < HEADER_BYTES || directory.readUInt32LE(0) !== CENTRAL_HEADER) {
    throw new ZipError('truncated', `central directory entry ${index} is malformed`)
  }
  const length = HEADER_BYTES + directory.readUInt16LE(28)
  if (length > directory.length)
    throw new ZipError('truncated', `entry ${index} name runs past the central directory`)
  return directory.subarray(0, length)
}

/** `rawNames`: the names met so far, byte for byte; this entry's is added. */
function checkedEntry(header: Buffer, rawNames: Set<string>, limits: ZipLimits): ZipEntry {
  const nameBytes = header.length - HEADER_BYTES
  if (nameBytes > MAX_NAME_BYTES) throw new ZipError('unsafe_entry', `member name of ${nameBytes} bytes`)
  const name = nameOf(header, limits)
  const quoted = JSON.stringify(name)
  if (header.readUInt16LE(8) & FLAGS.encrypted) throw new ZipError('encrypted', `encrypted member ${quoted}`)

  const compressedSize = header.readUInt32LE(20)
  const size = header.readUInt32LE(24)
  const offset = header.readUInt32LE(42)
  if ([compressedSize, size, offset].includes(ZIP64.size)) throw new ZipError('unsupported', 'ZIP64 member')

  const unsafe = unsafeEntryName(name)
  if (unsafe) throw new ZipError('unsafe_entry', `${unsafe}: ${quoted}`)
  const isLink = (header.readUInt16LE(40) & UNIX_MODE.fileType) === UNIX_MODE.symbolicLink
  if (isLink && !limits.ofUserFiles) throw new ZipError('unsafe_entry', `symlink member ${quoted}`)
  // Different names in another code page often decode to the same row of replacement characters.
  const rawName = header.toString('latin1', HEADER_BYTES)
  if (rawNames.has(rawName)) throw new ZipError('unsafe_entry', `duplicate member ${quoted}`)
  rawNames.add(rawName)

  const method = header.readUInt16LE(10)
  if (method !== STORED && method !== DEFLATED)
    throw new ZipError('unsupported', `compression method ${method} for ${quoted}`)
  return { name, isLink, method, compressedSize, size, crc: header.readUInt32LE(16), offset }
}

function nameOf(header: Buffer, { nameCharset, ofUserFiles }: ZipLimits): string {
  const bytes = header.subarray(HEADER_BYTES)
  const written = bytes.toString()
  // Beside names that are surely in that encoding, "图片" in GBK would pass for "ͼƬ" in UTF-8.
  const isSurelyUtf8 = isMarkedUtf8(header) || (isUtf8(bytes) && BEYOND_TWO_BYTES.test(written))
  const decoded = nameCharset && !isSurelyUtf8 ? decodeText(bytes, nameCharset) : written
  // Some programs on Windows write their own separator, which the format does not allow. Only now can it be told from
  // the second byte of a Japanese or Chinese character.
  const name = decoded.replaceAll('\\', '/')
  return ofUserFiles ? fromPackedFolder(name) : name
}

function isMarkedUtf8(header: Buffer): boolean {
  return (header.readUInt16LE(8) & FLAGS.utf8Name) !== 0
}

/** Some programs begin every name with "/" or "./", and list the packed folder itself by that alone. */
function fromPackedFolder(name: string): string {
  return name.replace(/^(?:\.?\/)+/, '') || './'
}
