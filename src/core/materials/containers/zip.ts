/** A strict reader of ZIP files held in memory. It writes nothing: member names serve only as keys. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import { constants, crc32, createInflateRaw, inflateRaw } from 'node:zlib'
import { messageOf } from '../../../shared/basics/message-of'
import { sumOf } from '../../../shared/basics/sum-of'
import { runInSlices, type Steps } from '../../tasks/steps'
import { readDirectory } from './zip-directory'
import { LOCAL_HEADER, MIB, STORED, ZIP_LIMITS, type ZipEntry, ZipError, type ZipLimits } from './zip-format'

export interface ZipArchive {
  /** In the order of the central directory, folders included. */
  readonly entries: readonly ZipEntry[]
  readonly totalUncompressed: number
  names(): Set<string>
  /** Here and below, a name that no member has exactly also finds one that differs in letter case only. */
  has(name: string): boolean
  /** The first of them, when several names decode alike. */
  entry(name: string): ZipEntry | undefined
  /** New bytes, checked against the declared size and checksum. A failure leaves the other members readable. */
  read(member: string | ZipEntry, maxBytes?: number): Promise<Buffer>
  /**
   * The bytes as they unpack, of whatever size the member is. Who stops early pays for no more; the size and the
   * checksum are known to be right only at the end.
   */
  pieces(member: string): AsyncGenerator<Buffer, void, void>
}

const LOCAL_HEADER_BYTES = 30
const PIECE_BYTES = 512 * 1024
const inflateOffLoop = promisify(inflateRaw)

/** The bytes must stay unchanged while the archive is in use. Opening and reading fail with a `ZipError`. */
export async function openZip(bytes: Uint8Array, overrides: Partial<ZipLimits> = {}): Promise<ZipArchive> {
  const limits = { ...ZIP_LIMITS, ...overrides }
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  const entries = await runInSlices(readDirectory(buffer, limits))
  const byName = await runInSlices(indexOf(entries, (name) => name))
  const inAnyCase = await runInSlices(indexOf(entries, (name) => name.toLowerCase()))
  const find = (name: string) => byName.get(name) ?? inAnyCase.get(name.toLowerCase())
  const entryNamed = (name: string) => {
    const entry = find(name)
    if (!entry) throw new ZipError('missing_entry', name)
    return entry
  }
  return {
    entries,
    totalUncompressed: sumOf(entries, (entry) => entry.size),
    names: () => new Set(byName.keys()),
    has: (name) => find(name) !== undefined,
    entry: find,
    async read(member, maxBytes = limits.maxEntryBytes) {
      return readEntry(buffer, typeof member === 'string' ? entryNamed(member) : member, maxBytes)
    },
    pieces: (member) => entryPieces(buffer, entryNamed(member)),
  }
}

function* indexOf(
  entries: readonly ZipEntry[],
  keyOf: (name: string) => string,
): Steps<Map<string, ZipEntry>> {
  const index = new Map<string, ZipEntry>()
  for (const entry of entries) {
    const key = keyOf(entry.name)
    if (!index.has(key)) index.set(key, entry)
    yield
  }
  return index
}

async function readEntry(buffer: Buffer, entry: ZipEntry, maxBytes: number): Promise<Buffer> {
  const { name, size } = entry
  if (size > maxBytes) throw new ZipError('size_limit', `${name} is ${size} bytes > ${maxBytes}`)
  const packed = packedData(buffer, entry)
  const data = entry.method === STORED ? await copyOut(packed) : await inflate(packed, entry)
  if (data.length !== size || (await runInSlices(checksumOf(data))) !== entry.crc) throw damaged(name)
  return data
}

async function* entryPieces(buffer: Buffer, entry: ZipEntry): AsyncGenerator<Buffer, void, void> {
  const packed = packedData(buffer, entry)
  let length = 0
  let checksum = 0
  for await (const piece of entry.method === STORED ? storedPieces(packed) : inflatedPieces(packed, entry)) {
    length += piece.length
    if (length > entry.size) break
    checksum = crc32(piece, checksum)
    yield piece
  }
  if (length !== entry.size || checksum !== entry.crc) throw damaged(entry.name)
}

function* storedPieces(stored: Buffer): Generator<Buffer> {
  for (let at = 0; at < stored.length; at += PIECE_BYTES) yield stored.subarray(at, at + PIECE_BYTES)
}

async function* inflatedPieces(packed: Buffer, { name }: ZipEntry): AsyncGenerator<Buffer> {
  const inflater = createInflateRaw({ chunkSize: PIECE_BYTES })
  inflater.end(packed)
  try {
    yield* inflater
  } catch (error) {
    throw new ZipError('crc_mismatch', `${name} does not inflate: ${messageOf(error)}`)
  }
}

function damaged(name: string): ZipError {
  return new ZipError('crc_mismatch', `${name} failed its CRC-32/size check`)
}

/** The local header only locates the data: a program that streams leaves the sizes in it empty. */
function packedData(buffer: Buffer, { name, offset, compressedSize }: ZipEntry): Buffer {
  if (offset + LOCAL_HEADER_BYTES > buffer.length || buffer.readUInt32LE(offset) !== LOCAL_HEADER) {
    throw new ZipError('truncated', `local header of ${name} is missing`)
  }
  const start =
    offset + LOCAL_HEADER_BYTES + buffer.readUInt16LE(offset + 26) + buffer.readUInt16LE(offset + 28)
  const end = start + compressedSize
  if (end > buffer.length) throw new ZipError('truncated', `data of ${name} runs past the end of the file`)
  return buffer.subarray(start, end)
}

async function inflate(packed: Buffer, { name, size }: ZipEntry): Promise<Buffer> {
  try {
    // One chunk that holds everything, since chunks would be joined on the event loop.
    const chunkSize = Math.max(size + 1, constants.Z_MIN_CHUNK)
    return await inflateOffLoop(packed, { chunkSize, maxOutputLength: Math.max(size, 1) })
  } catch (error) {
    throw new ZipError('crc_mismatch', `${name} does not inflate: ${messageOf(error)}`)
  }
}

async function copyOut(stored: Buffer): Promise<Buffer> {
  // Without a turn of the event loop, reading many small members in a row would hold it like one large one.
  await nextTurn()
  return runInSlices(copyOf(stored))
}

function* copyOf(data: Buffer): Steps<Buffer> {
  // Every byte is written below, and zeros for a large member would take one long step.
  const copy = Buffer.allocUnsafeSlow(data.length)
  for (let at = 0; at < data.length; at += MIB) {
    data.copy(copy, at, at, at + MIB)
    yield
  }
  return copy
}

function* checksumOf(data: Buffer): Steps<number> {
  let checksum = 0
  for (let at = 0; at < data.length; at += MIB) {
    checksum = crc32(data.subarray(at, at + MIB), checksum)
    yield
  }
  return checksum
}
