/**
 * Text from outside must not close the fenced block that it stands in. Whatever reads like a fence line, in
 * any disguise that a model may see through (full-width letters, blanks of other scripts, characters without
 * a glyph), is replaced before the text is fenced.
 */

export const FENCE_LIKE_REPLACEMENT = '[fence-like text removed]'

/**
 * Characters without a glyph of their own, and the lone halves of surrogate pairs that cutting a text leaves
 * behind: a vendor refuses a whole request over one of those.
 */
const HIDDEN =
  /[\u00AD\u061C\u180E\u200B-\u200F\u202A-\u202E\u2060-\u2064\u2066-\u206F\uFEFF]|\p{Surrogate}/gu

/** The text without hidden characters, and with the marker in the place of every fence-like run. */
export function defuseFenceLike(text: string): string {
  const visible = text.replace(HIDDEN, '')
  const folded = foldForMatching(visible)
  const parts: string[] = []
  let copied = 0
  for (const { 0: word, index } of folded.text.matchAll(FENCE_WORDS)) {
    if (index < copied) continue
    const run = fenceLikeRun(folded.text, word, index, copied)
    if (run === null) continue
    parts.push(visible.slice(folded.offsets[copied], folded.offsets[run.start]), FENCE_LIKE_REPLACEMENT)
    copied = run.end
  }
  return parts.length === 0 ? visible : parts.join('') + visible.slice(folded.offsets[copied])
}

/** The words of our fence lines: around pages, around files, and around the statements to confirm. */
const FENCE_WORDS = /SOURCE|MATERIAL|(?:BEGIN|END)_CQ_STATEMENTS/g
const NONCE_MIN_CHARS = 6

type Run = { readonly start: number; readonly end: number }

/** The fence-like run around the word at `at`, or null when the word stands there in its own right. */
function fenceLikeRun(folded: string, word: string, at: number, from: number): Run | null {
  const afterWord = at + word.length
  if (word.endsWith('STATEMENTS')) {
    return { start: at, end: skip(folded, afterWord, (code) => code === UNDERSCORE || isHexDigit(code)) }
  }
  let start = at
  let signs = 0
  for (let before = at - 1; before >= from && isFill(folded.charCodeAt(before)); before -= 1) {
    if (isSpace(folded.charCodeAt(before))) continue
    start = before
    signs += 1
  }

  const afterId = idEnd(folded, word.charAt(0), afterWord)
  const afterEdge = fenceNonceEnd(folded, afterId ?? afterWord)
  // Drawings speak of a "material M8", and articles have headings of that name.
  const isOwnWord = word === 'MATERIAL' ? signs < 2 || afterEdge === afterWord : signs < 2 && afterId === null
  if (isOwnWord) return null

  let end = word === 'SOURCE' && afterId === null ? afterWord : afterEdge
  for (let at = end; isFill(folded.charCodeAt(at)); at += 1) {
    if (!isSpace(folded.charCodeAt(at))) end = at + 1
  }
  return { start, end }
}

/** Where the id after `from` ends that begins with that letter, or null when none follows. */
function idEnd(folded: string, letter: string, from: number): number | null {
  const id = skip(folded, from, isSpace)
  const digits = id + 1
  const end = skip(folded, digits, isDigit)
  return folded[id] === letter && end > digits ? end : null
}

/** Where a fence line ends that goes on after its id: with nothing, BEGIN or END, and a nonce. */
function fenceNonceEnd(folded: string, afterId: number): number {
  const edge = skip(folded, afterId, isSpace)
  const edgeWord = ['BEGIN', 'END'].find((word) => folded.startsWith(word, edge))
  if (edgeWord === undefined) return afterId
  const afterEdge = edge + edgeWord.length
  const nonce = skip(folded, afterEdge, isSpace)
  const end = skip(folded, nonce, isHexDigit)
  const isNonce = end - nonce >= NONCE_MIN_CHARS && !isLetterOrNumber(folded.charCodeAt(end))
  return isNonce ? end : afterEdge
}

// Loops instead of regular expressions: those keep a note of every character they may have to go back to.
function skip(folded: string, from: number, belongs: (code: number) => boolean): number {
  let at = from
  while (belongs(folded.charCodeAt(at))) at += 1
  return at
}

const UNDERSCORE = 0x5f
const isSpace = (code: number) => code === 0x20 || (code >= 0x09 && code <= 0x0d)
const isFill = (code: number) => code === 0x3d || isSpace(code)
const isDigit = (code: number) => code >= 0x30 && code <= 0x39
const isHexDigit = (code: number) => isDigit(code) || (code >= 0x41 && code <= 0x46)
const isLetterOrNumber = (code: number) =>
  isDigit(code) || (code >= 0x41 && code <= 0x5a) || code === OTHER_LETTER_OR_NUMBER

/** What a character counts as that stands for no single ASCII character. */
const OTHER_LETTER_OR_NUMBER = 0x80
const OTHER = 0x81

/**
 * One character per code point of the text: the upper-case ASCII character that it stands for, or one of the
 * two above. `offsets` leads back to the text and ends with its length.
 */
function foldForMatching(text: string): { readonly text: string; readonly offsets: Uint32Array } {
  const codes = Buffer.allocUnsafe(text.length)
  const offsets = new Uint32Array(text.length + 1)
  let count = 0
  for (let offset = 0; offset < text.length; count += 1) {
    const point = text.codePointAt(offset) ?? 0
    codes[count] = foldedCode(point)
    offsets[count] = offset
    offset += point > 0xffff ? 2 : 1
  }
  offsets[count] = text.length
  return { text: codes.toString('latin1', 0, count), offsets }
}

/** Folded codes by code point, 0 where none was asked for yet: normalising is the costly part. */
let foldedCodes: Uint8Array | undefined

function foldedCode(point: number): number {
  foldedCodes ??= new Uint8Array(0x110000)
  const known = foldedCodes[point]
  if (known) return known
  const code = computeFoldedCode(point)
  foldedCodes[point] = code
  return code
}

function computeFoldedCode(point: number): number {
  const normal = String.fromCodePoint(point).normalize('NFKC')
  const code = normal.charCodeAt(0)
  if (normal.length === 1 && code > 0 && code < 0x80) return normal.toUpperCase().charCodeAt(0)
  return /^[\p{L}\p{N}]/u.test(normal) ? OTHER_LETTER_OR_NUMBER : OTHER
}
