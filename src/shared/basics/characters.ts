/** Characters as a search for quoted words sees them: which belong together, and which count as the same. */

const TESTED = 1
const IS_MARK = 2
const NFC_STABLE = 4

/** The flags of each code point that was met; testing them is the costly part of folding. */
const UNIT_CLASS = new Uint8Array(0x10000)
const ASTRAL_CLASS = new Map<number, number>()

/** No script piles up so many marks, and normalising a longer pile takes time in the square of its length. */
const MAX_CLUSTER_UNITS = 64

const LIGATURES = ['ff', 'fi', 'fl', 'ffi', 'ffl', 'st', 'st']

/** Every character that folds to something else, and to what. */
const FOLDS: ReadonlyMap<number, string> = new Map([
  ...foldingTo('', [0xad, ...span(0x200b, 0x200f), 0x2060, 0xfeff, ...span(0xfe00, 0xfe0f)]),
  // What many guides put behind a heading, as a link to it.
  ...foldingTo('', [0xb6]),
  // Marks of direction.
  ...foldingTo('', [0x61c, ...span(0x202a, 0x202e), ...span(0x2066, 0x2069)]),
  ...foldingTo(' ', [...span(0x09, 0x0d), 0x85, 0xa0, 0x1680, ...span(0x2000, 0x200a)]),
  ...foldingTo(' ', [0x2028, 0x2029, 0x202f, 0x205f, 0x3000]),
  ...foldingTo('"', [...span(0x201c, 0x201f), 0xab, 0xbb, ...span(0x300c, 0x300f), 0x301d, 0x301e]),
  ...foldingTo("'", [...span(0x2018, 0x201b), 0x2039, 0x203a, 0x60, 0xb4]),
  ...foldingTo('-', [...span(0x2010, 0x2015), 0x2212]),
  ...span(0xff01, 0xff5e).map((fullWidth) => [fullWidth, String.fromCharCode(fullWidth - 0xfee0)] as const),
  ...span(0x2080, 0x2089).map((lowered, digit) => [lowered, String(digit)] as const),
  ...foldingTo('...', [0x2026]),
  ...LIGATURES.map((letters, index) => [0xfb00 + index, letters] as const),
  // Half-width punctuation; the brackets do not go on to become quotation marks.
  ...[...'。「」、'].map((fullWidth, index) => [0xff61 + index, fullWidth] as const),
])

function span(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, offset) => first + offset)
}

function foldingTo(text: string, codePoints: readonly number[]): (readonly [number, string])[] {
  return codePoints.map((codePoint) => [codePoint, text])
}

function classOf(codePoint: number): number {
  const known = (codePoint > 0xffff ? ASTRAL_CLASS.get(codePoint) : UNIT_CLASS[codePoint]) ?? 0
  if (known & TESTED) return known
  const character = String.fromCodePoint(codePoint)
  const flags =
    TESTED |
    (/\p{M}/u.test(character) ? IS_MARK : 0) |
    (character.normalize('NFC') === character ? NFC_STABLE : 0)
  if (codePoint > 0xffff) ASTRAL_CLASS.set(codePoint, flags)
  else UNIT_CLASS[codePoint] = flags
  return flags
}

/** The end of the cluster at `start`: one code point and the marks that follow it. */
export function clusterEnd(text: string, start: number): number {
  let end = start + unitsAt(text, start)
  while (end < text.length && end - start < MAX_CLUSTER_UNITS && isMarkAt(text, end))
    end += unitsAt(text, end)
  return end
}

function unitsAt(text: string, at: number): number {
  return (text.codePointAt(at) ?? 0) > 0xffff ? 2 : 1
}

function isMarkAt(text: string, at: number): boolean {
  const codePoint = text.codePointAt(at) ?? 0
  return codePoint >= 0x300 && (classOf(codePoint) & IS_MARK) !== 0
}

function foldCodePoint(codePoint: number, character: string): string {
  return FOLDS.get(codePoint) ?? character
}

/** The comparable form of one cluster: empty for an invisible one, a single space for white space. */
export function foldChar(cluster: string): string {
  const first = cluster.codePointAt(0) ?? 0
  if (cluster.length === unitsAt(cluster, 0)) {
    if (first >= 0x21 && first <= 0x7e) return cluster
    if (classOf(first) & NFC_STABLE) return foldCodePoint(first, cluster)
  }
  let folded = ''
  for (const character of cluster.normalize('NFC'))
    folded += foldCodePoint(character.codePointAt(0) ?? 0, character)
  return folded
}

/** CJK letters and punctuation, beside which white space means nothing. */
export function isCjkUnit(unit: number): boolean {
  return (unit >= 0x3000 && unit <= 0x303f) || (unit >= 0xff00 && unit <= 0xffef) || isCjk(unit)
}

/** Letters of the scripts that do not set words apart. */
export function isCjk(codePoint: number): boolean {
  if (codePoint < 0x3040) return false
  return (
    codePoint <= 0x30ff ||
    (codePoint >= 0x3400 && codePoint <= 0x4dbf) ||
    (codePoint >= 0x4e00 && codePoint <= 0x9fff) ||
    (codePoint >= 0xac00 && codePoint <= 0xd7af) ||
    (codePoint >= 0xf900 && codePoint <= 0xfaff) ||
    (codePoint >= 0x20000 && codePoint <= 0x3ffff)
  )
}
