/** Puts the other seat's version beside the author's words, where both are short. */
import { withoutAddresses } from '../../web-addresses'
import { fitMarks, type Replacement, withoutEmphasis } from './marks'
import type { Placed } from './placing'
import { type Sheet, sheetOf } from './regions'

/** A longer remark is a statement of its own, which stands below the reply with what its author says to it. */
const REMARK_MAX = 30

/** The end of a line or cell, a tag or a character reference, with which a page could speak for the author. */
const UNFIT = /[\n\r|]|<[/!?]?[a-z]|&#?\w+;/i
const HAS_WHOLE_BRACKETS = /^[^()（）[\]]*(?:[(（[][^()（）[\]]*[)）\]][^()（）[\]]*)*$/

/** What makes a line an item or a heading. */
const LINE_MARK = /^\s*(?:[-*+•–]|#{1,6}|\d{1,3}[.)、])\s+/
/** Beside a number that may count an item, or be a day as in "11. Januar"; "|" tells where the remark would stand. */
const COUNTS = /(?<![\p{N}.,:])\p{N}{1,2}(?:\|[.)、]|[.)、]\|)\s*\S/u

/**
 * The remark behind the passage, as in "23:10 (GPT: 22:50)"; null where it would stand in an address or in what the user
 * takes over, such as a letter or code.
 */
export function besidePassage(place: Placed, reviewer: string): (Replacement & { sheet: Sheet }) | null {
  const { sheet, whole } = place
  const { text, regions } = sheet
  const isRow = text.slice(whole.start, whole.end).includes('|')
  const { start, end, fresh } = isRow ? inCell(place) : withSigns(text, whole)
  const passage = text.slice(start, end)
  const line = text.slice(text.lastIndexOf('\n', end - 1) + 1, end)
  const lineMark = (LINE_MARK.exec(line)?.[0] ?? '').slice(Math.max(0, line.length - passage.length))
  const version = fresh.slice(lineMark.length).replace(/^[(（]([^()（）]*)[)）]$/, '$1')
  if (version === '' || Math.max(widthOf(passage), widthOf(version)) > REMARK_MAX) return null
  if (!fresh.startsWith(lineMark) || UNFIT.test(passage + fresh) || !HAS_WHOLE_BRACKETS.test(version))
    return null
  if ([passage, fresh].some((words) => withoutAddresses(words) !== words)) return null
  if (regions.some((region) => region.start < end && start < region.end)) return null
  if (sheetOf(fresh).regions.some(({ kind }) => kind !== 'code')) return null

  const endsBrackets = /[(（][^()（）]*$/.test(line) && /^[*~]*[)）]/.test(text.slice(end, end + 4))
  const seam = `${text.slice(Math.max(0, end - 4), end)}|${text.slice(end, end + 4)}`
  if (!endsBrackets && COUNTS.test(seam)) return null

  // In no language but that of the answer, which need not be the window's.
  const isHan = /\p{Script=Han}/u.test(text)
  const said = reviewer + (isHan ? '：' : ': ') + version
  const [open, close] = endsBrackets ? [isHan ? '；' : '; ', ''] : isHan ? ['（', '）'] : [' (', ')']
  const remark = fitMarks(sheet, { start: end, end, fresh: open + said + close })
  return remark && { sheet, ...remark }
}

/** Of a table's row only the cell that differs. */
function inCell({ sheet: { text }, start, end, fresh }: Placed): Replacement {
  const first = Math.max(...['|', '\n'].map((border) => text.slice(0, start).lastIndexOf(border))) + 1
  const before = text.slice(first, start).trimStart()
  const behind = (/^[^|\n]*/.exec(text.slice(end))?.[0] ?? '').trimEnd()
  const version = withoutEmphasis(before + fresh + behind, false)
  return { start: start - before.length, end: end + behind.length, fresh: version }
}

const SIGNS = /(?<![\p{L}\p{N}])[-−+±\p{Sc}]+$/u
const UNIT = /^[%‰°\p{Sc}]\p{Script=Latin}?/u

/** A figure with its sign, its currency or its "%", where only its digits were copied. */
function withSigns(text: string, { start, end, fresh }: Replacement): Replacement {
  const [signs = ''] = (/^\p{N}/u.test(fresh) && SIGNS.exec(text.slice(Math.max(0, start - 4), start))) || []
  const [unit = ''] = (/\p{N}$/u.test(fresh) && UNIT.exec(text.slice(end, end + 3))) || []
  return { start: start - signs.length, end: end + unit.length, fresh: signs + fresh + unit }
}

/** A Chinese character says as much as two letters at least. */
function widthOf(words: string): number {
  return words.length + (words.match(/\p{Script=Han}/gu)?.length ?? 0)
}
