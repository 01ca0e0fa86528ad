/** Puts another figure or time beside the one in a text. */
import { areFigures } from './figures'
import { beginsSentence, type Placed, type Replacement, sheetWith, versionsOf, wordsStartOf } from './placing'
import type { Sheet, Span } from './sheet'

/** A number that may be a day, as in "11. Januar", cannot be parted from its point. */
const DAY = /(?<![\p{N}.,:])\p{N}{1,2}\. \p{L}$/u
const SIGNS = /(?<![\p{L}\p{N}])[-−+±\p{Sc}]+$/u
const UNIT = /^[^\S\n]?[%‰°\p{Sc}](?!\p{N})\p{Script=Latin}?/u

/**
 * The other version behind the passage, as in "23:10 (GPT: 22:50)"; null where either says more than that, or it would stand
 * in an address or in what the user takes over, such as a letter or code.
 */
export function besidePassage(place: Placed, speaker: string, isChinese: boolean): Replacement | null {
  const { sheet } = place
  const { text, regions } = sheet
  // The unit is read with its figure, if it was copied.
  const span = [place.whole, place]
    .map((each) => withSigns(text, each))
    .find((each) => isBareIn(text, each) && areFigures(versionsOf(place, each)))
  if (span === undefined || regions.some((region) => liesInside(region, span))) return null
  const { end } = span
  if (DAY.test(text.slice(Math.max(0, end - 3), end + 3))) return null
  const [colon, joint, open, close] = isChinese ? ['：', '；', '（', '）'] : [': ', '; ', ' (', ')']
  const said = speaker + colon + (versionsOf(place, span)[1] ?? '').trim()
  const endsBrackets = /^[*~]*[)）]/.test(text.slice(end, end + 4))
  const remark = { start: end, end, fresh: endsBrackets ? joint + said : open + said + close }
  return sheetWith(sheet, remark) && remark
}

/** A figure with its sign, its currency or its "%". */
function withSigns(text: string, { start, end }: Span): Span {
  const [signs = ''] = SIGNS.exec(text.slice(Math.max(0, start - 4), start)) ?? []
  const [unit = ''] = UNIT.exec(text.slice(end, end + 4)) ?? []
  return { start: start - signs.length, end: end + unit.length }
}

/** The number of an item only counts, and the first word of a sentence has a capital letter though it is no name. */
function isBareIn(text: string, { start, end }: Span): boolean {
  if (start < wordsStartOf(text, start)) return false
  return !/^[\s*~]*\p{L}/u.test(text.slice(start, end)) || !beginsSentence(text, start)
}

/** Behind the last word of a quote one is still in it. */
function liesInside({ kind, start, end }: Sheet['regions'][number], span: Span): boolean {
  return start < span.end && span.start < end + Number(kind === 'quote')
}
