/**
 * Which element draws which row. A leap of the scroll bar replaces every row at once, and filling the elements that are
 * there costs the page half of what making them anew does.
 */

/** From a row's key to a number that tells its element apart, in the order on screen. */
export type RowElements = ReadonlyMap<string, number>

/**
 * A row keeps its element. While the list scrolls, a new row takes that of one that is gone, but only where no element
 * has to change its place among the others: moving one would cost more, and end a drag. The rows of a new search differ
 * in more than their words, so that new elements are the cheaper ones.
 */
export function rowElements(rows: readonly string[], before: RowElements, isScrolling: boolean): RowElements {
  const shown = new Set(rows)
  const ahead = isScrolling ? [...before] : []
  const elements = new Map<string, number>()
  let unused = Math.max(-1, ...before.values()) + 1

  for (const row of rows) {
    const own = before.get(row)
    const next = ahead[0]
    if (own !== undefined) {
      elements.set(row, own)
      ahead.splice(0, ahead.findIndex(([each]) => each === row) + 1)
    } else if (next !== undefined && !shown.has(next[0])) {
      elements.set(row, next[1])
      ahead.shift()
    } else {
      elements.set(row, unused)
      unused += 1
    }
  }
  return elements
}
