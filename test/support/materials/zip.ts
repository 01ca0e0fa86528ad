/** Writes ZIP archives for tests, sound ones and ones that lie. */
import { crc32, deflateRawSync } from 'node:zlib'

export type ZipMember = {
  readonly name: string | Uint8Array
  readonly data?: string | Uint8Array
  /** Deflated unless told otherwise. */
  readonly method?: number
  readonly flags?: number
  /** The Unix mode. */
  readonly mode?: number
  /** Declared in place of the true size. */
  readonly size?: number
  /** Declared in place of the true checksum. */
  readonly crc?: number
}

/** Sizes and checksums stand in the central directory only, as a program writes them that streams. */
export function zipOf(members: Record<string, string | Uint8Array> | ZipMember[], comment = ''): Buffer {
  const list: ZipMember[] = Array.isArray(members)
    ? members
    : Object.entries(members).map(([name, data]) => ({ name, data }))
  const bodies: Buffer[] = []
  const headers: Buffer[] = []
  let offset = 0
  for (const member of list) {
    const { method = 8, flags = 0, mode = 0o100644 } = member
    const name = Buffer.from(member.name)
    const data = Buffer.from(member.data ?? '')
    const packed = method === 8 ? deflateRawSync(data) : data
    const local = Buffer.alloc(30)
    local.writeUInt32LE(0x04034b50, 0)
    local.writeUInt16LE(method, 8)
    local.writeUInt16LE(name.length, 26)
    const central = Buffer.alloc(46)
    central.writeUInt32LE(0x02014b50, 0)
    central.writeUInt16LE(flags, 8)
    central.writeUInt16LE(method, 10)
    central.writeUInt32LE(member.crc ?? crc32(data), 16)
    central.writeUInt32LE(packed.length, 20)
    central.writeUInt32LE(member.size ?? data.length, 24)
    central.writeUInt16LE(name.length, 28)
    central.writeUInt16LE(mode, 40)
    central.writeUInt32LE(offset, 42)
    bodies.push(local, name, packed)
    headers.push(central, name)
    offset += local.length + name.length + packed.length
  }
  const directory = Buffer.concat(headers)
  const end = Buffer.alloc(22)
  end.writeUInt32LE(0x06054b50, 0)
  end.writeUInt16LE(list.length, 8)
  end.writeUInt16LE(list.length, 10)
  end.writeUInt32LE(directory.length, 12)
  end.writeUInt32LE(offset, 16)
  end.writeUInt16LE(Buffer.byteLength(comment), 20)
  return Buffer.concat([...bodies, directory, end, Buffer.from(comment)])
}
