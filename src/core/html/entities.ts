/** Character references of HTML. They are read only with their ";", or a query such as "?b=1&copy=2" would change. */
import { decodeHTMLStrict } from 'entities/decode'
import type { Steps } from '../tasks/steps'

const REFERENCE = /&(?:#x([0-9a-f]+)|#([0-9]+)|[a-z][a-z0-9]{0,31});/iy

/** Far more than is kept of any title, description or address. */
const FIELD_CHARS = 65_536
const CHARS_PER_STEP = 65_536

/** The character of the reference whose ampersand stands at `at`, and the index after it; null for no reference. */
export function entityAt(text: string, at: number): readonly [character: string, end: number] | null {
  REFERENCE.lastIndex = at
  const found = REFERENCE.exec(text)
  if (found === null) return null
  const [reference, hexadecimal, decimal] = found
  const isNumber = hexadecimal !== undefined || decimal !== undefined
  const codePoint = hexadecimal === undefined ? Number(decimal) : Number.parseInt(hexadecimal, 16)
  if (isNumber && !isCharacter(codePoint)) return null
  // Case tells names apart, as in "&Uuml;"; but some are also written in capitals.
  const character = characterOf(reference) ?? characterOf(reference.toLowerCase())
  return character === null ? null : [character, at + reference.length]
}

function characterOf(reference: string): string | null {
  const decoded = decodeHTMLStrict(reference)
  return decoded === reference ? null : decoded
}

function isCharacter(codePoint: number): boolean {
  const isSurrogate = codePoint >= 0xd800 && codePoint <= 0xdfff
  return codePoint >= 1 && codePoint <= 0x10ffff && !isSurrogate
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
