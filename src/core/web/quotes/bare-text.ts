/**
 * The last way to compare a page with a quote: both without hyphens and footnote signs. A sign that points at a note,
 * or a hyphen that divides a word at a line's end, belongs to the setting of the page, and a quote may leave it out.
 * Every other hyphen must stand in both.
 */
import type { Steps } from '../../tasks/steps'
import type { LineBreak } from './edges'
import { type MatchText, MatchTextWriter } from './match-text'

export type BareText = {
  /** As it was folded, where any dash is a hyphen. */
  readonly folded: string
  /** The map leads into `folded`. */
  readonly bare: MatchText
}

/** Read only where a hyphen or a sign begins. A page may list numbers without end, but no sign does. */
const SETTING = /- ?|(?: ?\[ ?\d{1,3}(?:[,;-] ?\d{1,3}){0,30} ?\]){1,30}/y
const SIGNS = /\[[^\]]*\]/g
const SLICE_UNITS = 8192
/** More than this between two characters of a sentence is none of its setting. */
const LONGEST_SETTING = 500

export function* bareTextSteps(folded: string): Steps<BareText> {
  const output = new MatchTextWriter(folded.length)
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
  if (first !== '-' && first !== '[' && (first !== ' ' || folded.charAt(at + 1) !== '[')) return 0
  SETTING.lastIndex = at
  return SETTING.exec(folded)?.[0].length ?? 0
}

/**
 * Whether the quote, which stands at `found` in the bare page, has the hyphens and signs that it must.
 * `lineBreakAt` tells how a hyphen ends the line before a place of the folded page.
 */
export function settingAgrees(
  page: BareText,
  found: number,
  quote: BareText,
  lineBreakAt: (place: number) => LineBreak | null,
): boolean {
  const { text, map } = quote.bare
  const isWhole = map[0] === 0 && map[text.length - 1] === quote.folded.length - 1
  if (!isWhole) return false
  for (let at = 1; at < text.length; at += 1) {
    if (settingLength(page, found + at) > LONGEST_SETTING) return false
    const inQuote = settingBefore(quote, at)
    const inPage = settingBefore(page, found + at)
    if (inQuote === inPage) continue
    const hyphen = inPage.replace(SIGNS, '')
    if (inQuote === hyphen) continue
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
  return folded.slice((bare.map[at - 1] ?? 0) + 1, bare.map[at]).replaceAll(' [', '[')
}
