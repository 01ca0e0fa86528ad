/** Puts what the one would write and what the other one would beside each other. */
import { withoutAddresses, withoutLinks } from '../web-addresses'
import { isStatement } from './cut-down'
import { LINE_MARK } from './marks'
import { lineStartOf, type Placed, type Replacement, sheetWith, versionsOf } from './placing'
import { shortened, withoutCellEnds } from './quoting'
import type { Sheet, Span } from './sheet'

/** Of a longer version only the beginning stands there. */
const REMARK_MAX = 120

/** The end of a line or cell, a link, a tag or a character reference, with which a page could speak for the author. */
const UNFIT = /[\n\r|]|\]\(|<[/!?]?[a-z]|&#?\w+;/i
/** With these a step would begin as a heading, a quote or a list. */
const BLOCK_MARK = /^\s*(?:[-*+•>]|#{1,6})\s/
const WHOLE_BRACKETS = /^[^()（）]*(?:[(（][^()（）]*[)）][^()（）]*)*/

/** What parts the words from those beside them. */
const PARTING = /^[\s,;，；、]+|(?<![\s,;，；、])[\s,;，；、]+$/g

/** A number that may be a day, as in "11. Januar", cannot be parted from its point. */
const DAY = /(?<![\p{N}.,:])\p{N}{1,2}\. \p{L}$/u

/** `tells`: it leaves out nothing of the other version but the end of a long one. */
type Remark = Replacement & { readonly tells: boolean }

/**
 * The other version behind the passage, as in "23:10 (GPT: 22:50)"; null where it would stand in an address or in what the
 * user takes over, such as a letter or code. No other words stand in the sentence, which may be in any language.
 */
export function besidePassage(place: Placed, speaker: string, isChinese: boolean): Remark | null {
  const { sheet } = place
  const { text, regions } = sheet
  const span = spanOf(place)
  if (span === null || regions.some((region) => liesInside(region, span))) return null
  const [passage, fresh] = asOneCell(text, span, versionsOf(place, span))
  // What would go takes the blank behind it along, and what is added may begin with one.
  const lineStart = lineStartOf(text, span.end)
  const end = lineStart + text.slice(lineStart, span.end).trimEnd().length
  if (UNFIT.test(passage) || DAY.test(text.slice(Math.max(0, end - 3), end + 3))) return null
  // A line of its own would bring its mark along.
  const added = fresh.startsWith('\n') ? fresh.replace(LINE_MARK, '') : fresh
  const words = withoutLinks(added).replace(PARTING, '')
  const version = isStatement(words) ? words.replace(/[.。]$/, '') : words
  const fit = fitPart(version)
  const told = beginningOf(fit, fit !== version)
  if (told === '') return null
  const [colon, joint, open, close, blank] = isChinese
    ? ['：', '；', '（', '）', '']
    : [': ', '; ', '(', ')', ' ']
  const said = speaker + colon + told
  const bracket = open + said + close
  const endsBrackets = /^[*~]*[)）]/.test(text.slice(end, end + 4))
  const parted = end === lineStart ? bracket + blank : blank + bracket
  const remark = { start: end, end, fresh: endsBrackets ? joint + said : parted }
  return sheetWith(sheet, remark) && { ...remark, tells: fit === version }
}

/**
 * The new words in the place of the passage, which stands behind them as what its `author` says, if that is given. Null where
 * it has no place there, and for words that one model alone would bring in and that could lead the reader elsewhere.
 */
export function beforePassage(given: Placed, author: string | null, isChinese: boolean): Replacement | null {
  const place = author === null ? given : withLine(given)
  const { sheet, changed, start, end, fresh, whole } = place
  const isInPlace = spanOf(place) !== null && !sheet.text.slice(start, end).includes('|')
  const isUnfit = UNFIT.test(fresh) || BLOCK_MARK.test(fresh) || withoutAddresses(fresh) !== fresh
  if (!isInPlace || isUnfit) return null
  if (author === null) return { start, end, fresh }
  const moved = changed.text.length - sheet.text.length
  const past = start + fresh.length
  const back: Placed = {
    sheet: changed,
    changed: sheet,
    start,
    end: past,
    fresh: sheet.text.slice(start, end),
    whole: { start: whole.start, end: whole.end + moved },
    isAddition: fresh.trim() === '',
  }
  const remark = besidePassage(back, author, isChinese)
  if (remark === null) return null
  if (place !== given) return { start, end, fresh: remark.fresh.trim() }
  const [from, to] = [Math.min(start, remark.start), Math.max(past, remark.start)]
  const words = [changed.text.slice(from, remark.start), remark.fresh, changed.text.slice(remark.start, to)]
  return { start: from, end: to - moved, fresh: words.join('') }
}

/** A line that would go stays, with the number of an item, for its author's words. */
function withLine(place: Placed): Placed {
  const { sheet, start, end, fresh } = place
  const line = sheet.text.slice(start, end)
  const isWhole =
    lineStartOf(sheet.text, start) === start && (line.endsWith('\n') || end === sheet.text.length)
  if (fresh !== '' || !isWhole) return place
  const [mark = ''] = LINE_MARK.exec(line) ?? []
  const words = { start: start + mark.length, end: start + line.trimEnd().length, fresh }
  const changed = sheetWith(sheet, words)
  return changed ? { ...place, ...words, changed } : place
}

/** Behind the last word of a quote one is still in it. */
function liesInside({ kind, start, end }: Sheet['regions'][number], span: Span): boolean {
  return start < span.end && span.start < end + Number(kind === 'quote')
}

/** As much of the version as can stand in brackets. */
function fitPart(version: string): string {
  const [line = ''] = version.split(UNFIT, 1)
  const [plain = ''] = withoutAddresses(line).split('[…]', 1)
  const [whole = ''] = WHOLE_BRACKETS.exec(plain) ?? []
  return whole
}

/** Where something is left out, the end shows it. */
function beginningOf(words: string, goesOn: boolean): string {
  if (!goesOn && widthOf(words) <= REMARK_MAX) return words
  const beginning = shortened(words, Math.floor((REMARK_MAX * words.length) / widthOf(words)))
  return beginning === '' || beginning.endsWith('…') ? beginning : `${beginning}…`
}

const SIGNS = /(?<![\p{L}\p{N}])[-−+±\p{Sc}]+$/u
const UNIT = /^[%‰°\p{Sc}]\p{Script=Latin}?/u

/**
 * Of the passage the line or cell that differs, up to the end of its clause, and with a figure its sign, its currency or its
 * "%"; of an addition its place. Null where the number of an item would change.
 */
function spanOf({ sheet: { text }, start, end, isAddition, ...place }: Placed): Span | null {
  const whole = isAddition ? { start, end } : place.whole
  const before = text.slice(0, start).split(/[|\n]/).at(-1) ?? ''
  const behind = text.slice(end, whole.end).split(/[|\n，；]|[,;]\s/, 1)[0] ?? ''
  const [line = ''] = text.slice(start - before.length).split('\n', 1)
  const words = start - before.length + line.length - line.replace(LINE_MARK, '').trimStart().length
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
