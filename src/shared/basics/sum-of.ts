/** The sum of what `amount` gives for each item; 0 for no items. */
export function sumOf<Item>(items: readonly Item[], amount: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + amount(item), 0)
}

/** Null for no figures at all: nothing known is not the same as zero. */
export function sumOrNull(figures: readonly number[]): number | null {
  return figures.length === 0 ? null : sumOf(figures, (figure) => figure)
}
