/** Cuts a change down to what differs: what a passage and its new text share at their ends stays as it stands. */
import { FIGURE } from './figures'

/** The part of the passage that goes, and what comes in its place; either may be empty. */
type CutDown = { readonly start: number; readonly end: number; readonly fresh: string }

/** A figure, a word, a run of the same mark, the three points of "…", or a single letter of anything else. */
const PIECE = new RegExp(
  [
    FIGURE,
    String.raw`[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{M}\p{N}]+(?:['’]\p{Script=Latin}+)*`,
    '([*_~`])\\1*',
    String.raw`\.{3}`,
    String.raw`[\s\S]`,
  ].join('|'),
  'gu',
)

export function cutDown(passage: string, text: string, piecesOf = wordsOf): CutDown {
  const [old, fresh] = [piecesOf(passage), piecesOf(text)]
  const shortest = Math.min(old.length, fresh.length)
  let head = 0
  while (head < shortest && old[head] === fresh[head]) head += 1
  let tail = 0
  while (tail < shortest - head && old.at(-1 - tail) === fresh.at(-1 - tail)) tail += 1
  const start = lengthOf(old.slice(0, head))
  const rest = lengthOf(old.slice(old.length - tail))
  return { start, end: passage.length - rest, fresh: text.slice(start, text.length - rest) }
}

/** Whether nothing goes, and the passage goes on. A single word behind the others, such as "not", turns what they say. */
export function isAddition(passage: string, { start, end, fresh }: CutDown): boolean {
  return start === end && /^[\s\p{P}*_`~]*$/u.test(passage.slice(end)) && hasSeveralWords(fresh)
}

export function hasSeveralWords(text: string): boolean {
  return /[\p{L}\p{N}][^\p{L}\p{N}]+[\p{L}\p{N}]|\p{Script=Han}{2}/u.test(text)
}

const COUNTED = new RegExp(String.raw`${FIGURE}\s*\p{L}*`, 'gu')

/** Whether it says more than a word or a figure with what it counts. */
export function isStatement(text: string): boolean {
  return hasSeveralWords(text.replace(COUNTED, ' '))
}

export function wordsOf(text: string): string[] {
  return text.match(PIECE) ?? []
}

function lengthOf(pieces: readonly string[]): number {
  return pieces.reduce((length, piece) => length + piece.length, 0)
}
