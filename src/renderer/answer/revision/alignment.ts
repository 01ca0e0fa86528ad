/** Finds what two lists of texts have in common, and the gaps in which they differ. */
import { foldSpace } from '../../../shared/basics/fold-space'

type Pair = readonly [left: number, right: number]

/** What only the old and only the new list holds, up to the next item of both, which is given in its new form. */
type Gap<Item> = { readonly removed: readonly Item[]; readonly added: readonly Item[]; readonly kept?: Item }

/** 500 sentences a side, compared in a few milliseconds. A conclusion has a handful. */
const MAX_COMPARISONS = 250_000

export const norm = foldSpace

/**
 * A longest common subsequence; blank items never match. Of lists too long to compare each item with each, only
 * what they begin and end with is matched.
 */
export function lcs(left: readonly string[], right: readonly string[]): Pair[] {
  const [before, after] = [left.map(norm), right.map(norm)]
  return before.length * after.length > MAX_COMPARISONS
    ? commonEnds(before, after)
    : longestCommon(before, after)
}

/** The last gap has nothing kept after it. */
export function gapsBetween<Item>(
  before: readonly Item[],
  after: readonly Item[],
  keyOf: (item: Item) => string,
): Gap<Item>[] {
  const pairs: Pair[] = [...lcs(before.map(keyOf), after.map(keyOf)), [before.length, after.length]]
  return pairs.map(([left, right], place) => {
    const [lastLeft, lastRight] = pairs[place - 1] ?? [-1, -1]
    return {
      removed: before.slice(lastLeft + 1, left),
      added: after.slice(lastRight + 1, right),
      kept: after[right],
    }
  })
}

function longestCommon(left: readonly string[], right: readonly string[]): Pair[] {
  const width = right.length + 1
  const lengths = new Uint16Array((left.length + 1) * width)
  const lengthFrom = (i: number, j: number) => lengths[i * width + j] ?? 0
  const match = (i: number, j: number) => left[i] !== '' && left[i] === right[j]
  for (let i = left.length - 1; i >= 0; i -= 1) {
    for (let j = right.length - 1; j >= 0; j -= 1) {
      lengths[i * width + j] = match(i, j)
        ? lengthFrom(i + 1, j + 1) + 1
        : Math.max(lengthFrom(i + 1, j), lengthFrom(i, j + 1))
    }
  }

  const pairs: Pair[] = []
  for (let i = 0, j = 0; i < left.length && j < right.length; ) {
    if (match(i, j)) pairs.push([i++, j++])
    // A tie drops the old item first.
    else if (lengthFrom(i + 1, j) >= lengthFrom(i, j + 1)) i += 1
    else j += 1
  }
  return pairs
}

function commonEnds(left: readonly string[], right: readonly string[]): Pair[] {
  const filled = (items: readonly string[]) => [...items.keys()].filter((place) => items[place] !== '')
  const whileEqual = (lefts: readonly number[], rights: readonly number[]) => {
    const pairs: Pair[] = []
    for (const [place, i] of lefts.entries()) {
      const j = rights[place]
      if (j === undefined || left[i] !== right[j]) break
      pairs.push([i, j])
    }
    return pairs
  }
  const [lefts, rights] = [filled(left), filled(right)]
  const head = whileEqual(lefts, rights)
  const tail = whileEqual(lefts.slice(head.length).reverse(), rights.slice(head.length).reverse())
  return [...head, ...tail.reverse()]
}
