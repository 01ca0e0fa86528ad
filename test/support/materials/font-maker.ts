/** The least TrueType font that can be drawn from, for machines that have none with the characters needed. */

const EM = 1_000

/** Each character is a bar as wide as its square, and as high as the given share of it. */
export function barFont(heights: Readonly<Record<string, number>>): Buffer {
  const characters = Object.keys(heights).sort()
  const glyphs = [Buffer.alloc(0), ...characters.map((each) => bar(EM * (heights[each] ?? 0)))]
  const starts = Array.from(
    { length: glyphs.length + 1 },
    (_, at) => Buffer.concat(glyphs.slice(0, at)).length,
  )
  const groups = characters.flatMap((each, at) => [each.charCodeAt(0), each.charCodeAt(0), at + 1])
  return fontOf({
    // One table of Unicode ranges.
    cmap: [
      shorts(0, 1, 3, 10),
      longs(12),
      shorts(12, 0),
      longs(16 + 4 * groups.length, 0, characters.length, ...groups),
    ],
    glyf: glyphs,
    head: [
      longs(0x10000, 0, 0, 0x5f0f3cf5),
      shorts(0, EM),
      Buffer.alloc(16),
      shorts(0, 0, EM, EM, 0, 8, 2, 1, 0),
    ],
    hhea: [longs(0x10000), shorts(EM, 0, 0, EM), Buffer.alloc(22), shorts(glyphs.length)],
    hmtx: glyphs.map(() => shorts(EM, 0)),
    loca: [longs(...starts)],
    maxp: [longs(0x10000), shorts(glyphs.length, 4, 1), Buffer.alloc(22)],
  })
}

/** One outline of four corners, each given by its distance from the last. */
function bar(height: number): Buffer {
  const onOutline = Buffer.alloc(4, 1)
  return Buffer.concat([
    shorts(1, 0, 0, EM, height, 3, 0),
    onOutline,
    shorts(0, 0, EM, 0, 0, height, 0, -height),
  ])
}

/** Without checksums, which no renderer reads. */
function fontOf(tables: Readonly<Record<string, readonly Buffer[]>>): Buffer {
  const count = Object.keys(tables).length
  const directory = [longs(0x10000), shorts(count, 0, 0, 0)]
  let body = Buffer.alloc(0)
  for (const [tag, parts] of Object.entries(tables)) {
    const table = Buffer.concat(parts)
    directory.push(Buffer.from(tag), longs(0, 12 + 16 * count + body.length, table.length))
    body = Buffer.concat([body, table, Buffer.alloc(-table.length & 3)])
  }
  return Buffer.concat([...directory, body])
}

function shorts(...values: readonly number[]): Buffer {
  return Buffer.from(Int16Array.from(values).buffer).swap16()
}

function longs(...values: readonly number[]): Buffer {
  return Buffer.from(Uint32Array.from(values).buffer).swap32()
}
