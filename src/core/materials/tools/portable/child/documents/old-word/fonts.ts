/** Where the main stream tells the place of the list. */
const LIST = 0x112
const NAME = 40

/** The names of the fonts in a Word file of the binary format, by their numbers. */
export function fontNames(main: Buffer, table: Buffer): readonly string[] {
  let at = main.readUInt32LE(LIST)
  if (main.readUInt32LE(LIST + 4) === 0) return []
  const count = table.readUInt16LE(at)
  at += 4
  return Array.from({ length: count }, () => {
    const end = at + 1 + table.readUInt8(at)
    const [name = ''] = table.toString('utf16le', at + NAME, end).split('\0')
    at = end
    return name
  })
}
