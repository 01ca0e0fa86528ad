/** The marks of a Markdown text, paired as the window pairs them. */
import { isFactor, type Sides, sidesOf } from './plain-signs'

/** The place of each character of a mark, with that of its other half, or null where there is none. */
export type Marks = ReadonlyMap<number, number | null>

/** What makes a line an item, a heading, a quote or a row. */
export const LINE_MARK = /^\s*(?:[-*+•–>|]|#{1,6}|\d{1,3}[.)、])\s+/

/** A run of signs that can mark, or the end of the lines that are read as one. */
const RUN = /(?<!\\)(?<sign>[*`]|~(?=~))\k<sign>*|\n(?=[^\S\n]*(?:\n|[-*+>#|]|\d+[.)]))/g

export function marksIn(text: string): Marks {
  const marks = new Map<number, number | null>()
  const open: Record<string, number[]> = { '*': [], '~': [], '`': [] }
  for (const { 0: run, index } of text.matchAll(RUN)) {
    const openers = open[run.charAt(0)]
    if (openers === undefined) {
      for (const each of Object.values(open)) each.length = 0
      continue
    }
    const { can_open, can_close } = sidesOfRun(text, index, run)
    const isMark = (can_open || can_close) && !isFactor(text, index)
    for (let at = index; at < index + run.length; at += 1) {
      const half = can_close && openers.at(-1) !== at - 1 ? openers.pop() : undefined
      if (half !== undefined) marks.set(half, at).set(at, half)
      else if (isMark) marks.set(at, null)
      if (half === undefined && can_open) openers.push(at)
    }
  }
  return marks
}

const IN_WORD = /[^\s\p{P}\p{S}]/u

function sidesOfRun(text: string, start: number, run: string): Sides {
  if (run.startsWith('`')) return { can_open: true, can_close: true }
  const [before, behind] = [text.charAt(start - 1), text.charAt(start + run.length)]
  return sidesOf(text, start, run.length, {
    can_open: /\S/.test(behind) && (IN_WORD.test(behind) || !IN_WORD.test(before)),
    can_close: /\S/.test(before) && (IN_WORD.test(before) || !IN_WORD.test(behind)),
  })
}
