/** Puts the other seat's version beside the author's words. */
import { withoutAddresses } from '../web-addresses'
import { isStatement } from './cut-down'
import { LINE_MARK } from './marks'
import { type Placed, type Replacement, sheetWith, versionsOf } from './placing'
import { withoutCellEnds } from './quoting'
import type { Span } from './sheet'

/** A longer remark is a statement of its own, which stands below the reply with what its author says to it. */
const REMARK_MAX = 120

/** The end of a line or cell, a link, a tag or a character reference, with which a page could speak for the author. */
const UNFIT = /[\n\r|]|\]\(|<[/!?]?[a-z]|&#?\w+;/i
const HAS_WHOLE_BRACKETS = /^[^()（）]*(?:[(（][^()（）]*[)）][^()（）]*)*$/

/** A number that may be a day, as in "11. Januar", cannot be parted from its point. */
const DAY = /(?<![\p{N}.,:])\p{N}{1,2}\. \p{L}$/u

/** `tells`: it gives the other version, and not only the hint that there is one. */
type Remark = Replacement & { readonly tells: boolean }

/**
 * The remark behind the passage, as in "23:10 (GPT: 22:50)"; null where it would stand in an address or in what the user
 * takes over, such as a letter or code. Whoever is in a hurry acts on the step itself: beside a statement, and in the place
 * of a version that is not fit to stand there, it says that more is told below the reply. It is in the reply's language, as
 * far as that is one of the window's.
 */
export function besidePassage(place: Placed, reviewer: string, isChinese: boolean): Remark | null {
  const { sheet } = place
  const { text, regions } = sheet
  const span = spanOf(place)
  if (span === null || regions.some(({ start, end }) => start < span.end && span.start < end)) return null
  const [passage, version] = asOneCell(text, span, versionsOf(place, span))
  // What would go takes the blank behind it along.
  const end = span.start + text.slice(span.start, span.end).trimEnd().length
  if (UNFIT.test(passage) || DAY.test(text.slice(Math.max(0, end - 3), end + 3))) return null
  const [colon, joint, open, close] = isChinese ? ['：', '；', '（', '）'] : [': ', '; ', ' (', ')']
  const hint = joint + (isChinese ? '见下文' : 'see below')
  const tells = isFit(version)
  const told = isStatement(version) ? version.replace(/[.。]$/, '') + hint : version
  const said = reviewer + (tells ? colon + told : (isChinese ? ' 有异议' : ' objects') + hint)
  const endsBrackets = /^[*~]*[)）]/.test(text.slice(end, end + 4))
  const remark = { start: end, end, fresh: endsBrackets ? joint + said : open + said + close }
  return sheetWith(sheet, remark) && { ...remark, tells }
}

function isFit(version: string): boolean {
  return (
    version !== '' &&
    widthOf(version) <= REMARK_MAX &&
    !UNFIT.test(version) &&
    HAS_WHOLE_BRACKETS.test(version) &&
    withoutAddresses(version) === version
  )
}

const SIGNS = /(?<![\p{L}\p{N}])[-−+±\p{Sc}]+$/u
const UNIT = /^[%‰°\p{Sc}]\p{Script=Latin}?/u

/**
 * Of the passage the line or cell that differs, and with a figure its sign, its currency or its "%". Null where the number of
 * an item would change.
 */
function spanOf({ sheet: { text }, whole, start, end }: Placed): Span | null {
  const before = text.slice(0, start).split(/[|\n]/).at(-1) ?? ''
  const behind = text.slice(end, whole.end).split(/[|\n]/, 1)[0] ?? ''
  const line = text.slice(start - before.length)
  const words = text.length - line.replace(LINE_MARK, '').trimStart().length
  if (start < words) return null
  const [first, past] = [Math.max(whole.start, words), end + behind.trimEnd().length]
  const [signs = ''] = SIGNS.exec(text.slice(Math.max(0, first - 4), first)) ?? []
  const [unit = ''] = UNIT.exec(text.slice(past, past + 3)) ?? []
  return { start: first - signs.length, end: past + unit.length }
}

type Versions = ReturnType<typeof versionsOf>

/** Cells of a row that change together are told as one. Outside a table a bar is a sign, as in "ls | wc". */
function asOneCell(text: string, { start }: Span, [old, fresh]: Versions): Versions {
  const line = text.slice(0, start).split('\n').at(-1) ?? ''
  const isAcross = line.trimStart().startsWith('|') && old.includes('|') && !/\n/.test(old + fresh)
  return isAcross ? [withoutCellEnds(`|${old}|`), withoutCellEnds(`|${fresh}|`)] : [old, fresh]
}

/** A Chinese character says as much as two letters at least. */
function widthOf(words: string): number {
  return words.length + (words.match(/\p{Script=Han}/gu)?.length ?? 0)
}
