/** Puts the other seat's version beside the author's words, where a short remark reads well. */
import { type Replacement, withoutMarks } from './marks'
import type { Placed } from './placing'
import type { Sheet } from './regions'

/** A longer remark is a statement of its own, which stands below the reply with what its author says to it. */
const REMARK_MAX = 30
/** How far the text around it is looked at. */
const NEAR = 40

/** What a figure ends with where the next word is not its unit. */
const ENDS_PHRASE = /(?:[\p{L}%°\p{Sc}]|\p{L} \p{N}{4})$/u
/** A bare number before a full stop may be a day, as in "11. Januar". */
const DAY = /(?<![\p{N}.,:])\p{N}{1,2}$/u
/** A figure or a sign of money, to which what follows belongs. */
const OPENS_PHRASE = /[\p{N}\p{Sc}][ \u00a0]?$/u
/** Behind them the clause, or the cell of a table, goes no further. */
const CLOSES = /^[*_~`"”’]*(?:$|\n| *\||[.,;:!?)\]…](?![ \u00a0]?\p{N})|[、。，；：！？）】」])/u
const GOES_ON = /^[*_~]*(?:[ \u00a0](?!\p{N})|\p{Script=Han})/u

/**
 * The remark behind the passage, as in "23:10 (GPT: 22:50)"; null where it would part a phrase, or stand in an address or
 * in what the user takes over, such as a letter or code.
 */
export function besidePassage(place: Placed, reviewer: string): (Replacement & { sheet: Sheet }) | null {
  const { sheet, whole, start, end, fresh } = place
  const part = withSign(sheet, { start, end, fresh })
  const shown = [part, whole].find((each) => hasRoom(sheet, each))
  if (shown === undefined) return null
  // In no language but that of the answer, which need not be the window's.
  const isHan = /\p{Script=Han}/u.test(sheet.text)
  const version = withoutMarks(shown.fresh).trim()
  const said = isHan ? `${reviewer}：${version}` : `${reviewer}: ${version}`
  const line = sheet.text.slice(sheet.text.lastIndexOf('\n', shown.end - 1) + 1, shown.end)
  const isInBrackets = /[(（][^()（）]*$/.test(line)
  const [before, behind] = isInBrackets ? [isHan ? '；' : '; ', ''] : isHan ? ['（', '）'] : [' (', ')']
  return { sheet, start: shown.end, end: shown.end, fresh: before + said + behind }
}

/** A figure with the sign of money that stands before it. */
function withSign({ text }: Sheet, part: Replacement): Replacement {
  if (!/^\p{N}/u.test(part.fresh)) return part
  const [sign = ''] = /\p{Sc}$/u.exec(text.slice(Math.max(0, part.start - 1), part.start)) ?? []
  return { start: part.start - sign.length, end: part.end, fresh: sign + part.fresh }
}

function hasRoom({ text, regions }: Sheet, { start, end, fresh }: Replacement): boolean {
  const old = text.slice(start, end)
  if (old.trim() === '' || fresh.trim() === '' || Math.max(widthOf(old), widthOf(fresh)) > REMARK_MAX)
    return false
  if (/[\n|()（）]/.test(old + fresh)) return false
  if (regions.some((region) => region.start < end && start < region.end)) return false
  if (OPENS_PHRASE.test(text.slice(Math.max(0, start - 2), start))) return false
  const behind = text.slice(end, end + NEAR)
  if (DAY.test(old) && /^\. ?\p{L}/u.test(behind)) return false
  return CLOSES.test(behind) || (/\p{N}/u.test(old) && ENDS_PHRASE.test(old) && GOES_ON.test(behind))
}

/** A Chinese character says as much as two letters at least. */
function widthOf(words: string): number {
  return words.length + (words.match(/\p{Script=Han}/gu)?.length ?? 0)
}
