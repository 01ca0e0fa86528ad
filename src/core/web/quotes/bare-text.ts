/**
 * The last way to compare a page with a quote: both without hyphens and footnote signs. A sign that points at a note,
 * or a hyphen that divides a word at a line's end, belongs to the setting of the page, and a quote may leave it out.
 * Every other hyphen must stand in both. A dash must too, but between letters the spaces around it make no difference.
 */
import type { Steps } from '../../tasks/steps'
import type { LineBreak } from './edges'
import { type MatchText, MatchTextWriter } from './match-text'
import { withStruckPrices } from './reduced-prices'

export type BareText = {
  /** As it was folded, where any dash is a hyphen. */
  readonly folded: string
  /** The map leads into `folded`. */
  readonly bare: MatchText
}

/**
 * "[12]", "[3, 4]", the "[^iv]" of office files, "[note 1]", "[a]", "[citation needed]" and "[update]". A
 * page may list numbers without end, but no sign does.
 */
const SIGN = [
  String.raw`\[ ?\d{1,3}(?:[,;-] ?\d{1,3}){0,30} ?\]`,
  String.raw`\[\^[\w*]{1,9}\]`,
  // Struck words.
  '(?<!~)~~[^~]{1,500}~~(?!~)',
  String.raw`(?<=[^ ])\[(?:[a-z]|(?:note|nb|n|anm\.|nota|注|注釈|註) ?\d{1,3}|[a-z ]{3,24} needed|update)\](?!\p{L})`,
].join('|')
/**
 * It makes no difference whether these are there: the comma that parts thousands, the stars of bold type in a text file,
 * and quotation marks, which change within others. 2**10 is no 210, and 5" are no 5'.
 */
const OPTIONAL = [
  String.raw`(?<=\d),(?=\d{3}(?!\d))`,
  String.raw`(?<![\d*])\*{1,3}|\*{1,3}(?![\d*])`,
  String.raw`(?<!\d)(?:"|(?<!\p{L})'|'(?!\p{L}))`,
].join('|')
/** Read only where one of these begins, or a space before a hyphen or a sign. */
const SETTING = new RegExp(`${OPTIONAL}| ?- ?| ?(?:${SIGN})(?:,? ?(?:${SIGN})){0,30}`, 'uy')
const AFTER_STRUCK = /^~[\p{L}\p{N}\p{Sc}]/u
const BETWEEN_LETTERS = /^\p{L}{2}$/u
const SIGNS = /(?:, ?)?\[[^\]]*\]|~~[^~]*~~/g
const SLICE_UNITS = 8192
/** More than this between two characters of a sentence is none of its setting. */
const LONGEST_SETTING = 500

/** What is left of a footnote's raised number in a text that was copied without its look, as in "rents rose.3 Then". */
const GLUED_NUMBER = /(?<=\p{L}[.,;:!?"')]{0,3})\d{1,3}(?![\p{L}\p{N}])/gu
const GLUED = Object.freeze({ most: 8, leadChars: 12 })

/**
 * The quote with signs where the page has them and the quote only their numbers, and with the marks of struck prices;
 * null for none. Both are folded.
 */
export function* withSigns(quote: string, page: string): Steps<string | null> {
  const priced = yield* withStruckPrices(quote, page)
  const pieces: string[] = []
  let copied = 0
  for (const { 0: number, index } of [...priced.matchAll(GLUED_NUMBER)].slice(0, GLUED.most)) {
    const lead = priced.slice(Math.max(0, index - GLUED.leadChars), index)
    yield
    if (!page.includes(`${lead}[${number}]`)) continue
    pieces.push(priced.slice(copied, index), `[${number}]`)
    copied = index + number.length
  }
  const signed = pieces.join('') + priced.slice(copied)
  return signed === quote ? null : signed
}

export function* bareTextSteps(folded: string): Steps<BareText> {
  const output = new MatchTextWriter(folded.length, true)
  let nextPause = SLICE_UNITS
  for (let at = 0; at < folded.length; ) {
    const skipped = settingAt(folded, at)
    if (skipped === 0) output.add(folded.charAt(at), at)
    at += skipped || 1
    if (at < nextPause) continue
    nextPause = at + SLICE_UNITS
    yield
  }
  return { folded, bare: output.finish() }
}

function settingAt(folded: string, at: number): number {
  const first = folded.charAt(at)
  const sign = first === ' ' ? folded.charAt(at + 1) : first
  if (!`-[,*~"'`.includes(sign)) return 0
  SETTING.lastIndex = at
  const length = SETTING.exec(folded)?.[0].length ?? 0
  // The space before struck words stays where none follows them.
  return first === ' ' && AFTER_STRUCK.test(folded.slice(at + length - 1, at + length + 1)) ? 0 : length
}

/**
 * Whether the quote, which stands at `found` in the bare page, has the hyphens and signs that it must. For a place of
 * the folded page, `lineBreakAt` tells how a hyphen ends the line before it, and `partsWords` whether a hyphen is a dash.
 */
export function settingAgrees(
  page: BareText,
  found: number,
  quote: BareText,
  lineBreakAt: (place: number) => LineBreak | null,
  partsWords: (place: number) => boolean,
): boolean {
  const { text, map } = quote.bare
  const last = text.length - 1
  const head = quote.folded.slice(0, map[0])
  const tail = quote.folded.slice((map[last] ?? 0) + 1)
  if (!page.folded.startsWith(head, (page.bare.map[found] ?? 0) - head.length)) return false
  if (!page.folded.startsWith(tail, (page.bare.map[found + last] ?? 0) + 1)) return false
  for (let at = 1; at < text.length; at += 1) {
    if (settingLength(page, found + at) > LONGEST_SETTING) return false
    const inQuote = settingBefore(quote, at)
    const inPage = settingBefore(page, found + at)
    if (inQuote === inPage) continue
    const hyphen = inPage.replace(SIGNS, '')
    if (inQuote === hyphen || (inQuote === '' && hyphen === ' ')) continue
    const isSpacedOtherwise =
      inQuote.trim() === '-' && hyphen.trim() === '-' && BETWEEN_LETTERS.test(text.slice(at - 1, at + 1))
    if (isSpacedOtherwise && partsWords(page.folded.indexOf('-', page.bare.map[found + at - 1]))) continue
    const lineBreak = hyphen === '- ' ? lineBreakAt(page.bare.map[found + at] ?? 0) : null
    if (lineBreak === null || !(inQuote === '-' || (inQuote === '' && lineBreak === 'in_word'))) return false
  }
  return true
}

function settingLength({ bare }: BareText, at: number): number {
  return (bare.map[at] ?? 0) - (bare.map[at - 1] ?? 0) - 1
}

/** What was taken out before a unit of the bare text. It makes no difference whether a sign stands apart. */
function settingBefore({ folded, bare }: BareText, at: number): string {
  return folded.slice((bare.map[at - 1] ?? 0) + 1, bare.map[at]).replace(/^[, ]$|[*"']| (?=\[|~~[^ ])/g, '')
}
