/** Character references. Only numeric ones and a few common names are read, and always with their ";". */
import type { Steps } from '../tasks/steps'

// biome-ignore format: a table
const ENTITIES: ReadonlyMap<string, string> = new Map(Object.entries({
  amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: '\u00a0', hellip: '…', mdash: '—',
  ndash: '–', lsquo: '‘', rsquo: '’', ldquo: '“', rdquo: '”', laquo: '«', raquo: '»', copy: '©',
  reg: '®', trade: '™', middot: '·', bull: '•', times: '×', deg: '°', plusmn: '±', euro: '€',
  pound: '£', yen: '¥', cent: '¢', sect: '§', para: '¶', ensp: '\u2002', emsp: '\u2003', thinsp: '\u2009',
}))

const REFERENCE = /&(?:#x([0-9a-f]+)|#([0-9]+)|([a-z][a-z0-9]{0,31}));/iy

/** Far more than is kept of any title, description or address. */
const FIELD_CHARS = 65_536
const CHARS_PER_STEP = 65_536

/** The character of the reference whose ampersand stands at `at`, and the index after it; null for no reference. */
export function entityAt(text: string, at: number): readonly [character: string, end: number] | null {
  REFERENCE.lastIndex = at
  const found = REFERENCE.exec(text)
  if (found === null) return null
  const [whole, hexadecimal, decimal, name] = found
  const character =
    name === undefined
      ? characterOf(hexadecimal === undefined ? Number(decimal) : Number.parseInt(hexadecimal, 16))
      : ENTITIES.get(name.toLowerCase())
  return character === undefined ? null : [character, at + whole.length]
}

function characterOf(codePoint: number): string | undefined {
  const isSurrogate = codePoint >= 0xd800 && codePoint <= 0xdfff
  return codePoint >= 1 && codePoint <= 0x10ffff && !isSurrogate ? String.fromCodePoint(codePoint) : undefined
}

/** What is no reference stays as written, and nothing is decoded twice. */
export function decodeEntities(text: string): string {
  const pieces: string[] = []
  let copied = 0
  for (let at = text.indexOf('&'); at !== -1; at = text.indexOf('&', at + 1)) {
    const entity = entityAt(text, at)
    if (entity === null) continue
    pieces.push(text.slice(copied, at), entity[0])
    copied = entity[1]
  }
  return copied === 0 ? text : pieces.join('') + text.slice(copied)
}

/** For a text that may be long. It is cut only before an ampersand, so that no reference is cut in two. */
export function* decodeEntitySteps(text: string): Steps<string> {
  let decoded = ''
  let rest = text
  for (let cut = rest.indexOf('&', CHARS_PER_STEP); cut !== -1; cut = rest.indexOf('&', CHARS_PER_STEP)) {
    decoded += decodeEntities(rest.slice(0, cut))
    rest = rest.slice(cut)
    yield
  }
  return decoded + decodeEntities(rest)
}

/** A title or an attribute's value, decoded and trimmed. Of one that is megabytes long only the start is read. */
export function decodeField(value: string): string {
  return decodeEntities(value.trim().slice(0, FIELD_CHARS)).trim()
}
