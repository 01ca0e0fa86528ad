/** Draws lists whose items have no identity but their place: the lines of a text, the cells of a row. */
import { Fragment, type ReactNode } from 'react'

export function inOrder<Item>(
  items: readonly Item[],
  draw: (item: Item, place: number) => ReactNode,
): ReactNode[] {
  // biome-ignore lint/suspicious/noArrayIndexKey: the place is all that tells two equal items apart.
  return items.map((item, place) => <Fragment key={place}>{draw(item, place)}</Fragment>)
}
