/** Where characters, words and fields stand on a page, and how they stand to each other. */

/** In points, upwards and to the right, as the page is shown. */
export type Box = readonly [left: number, bottom: number, right: number, top: number]
export type Placed = { readonly text: string; readonly box: Box }

/** A wider gap, in heights of a line, parts two words, two cells or two columns. A blank takes a quarter. */
export const GAP = Object.freeze({ word: 0.15, cell: 0.6, column: 1.5 })

/** Whether two characters or lines stand at one height. */
export function isBeside(a: Placed, b: Placed): boolean {
  return Math.abs(middle(a) - middle(b)) < Math.min(height(a), height(b)) / 2
}

/** Whether `b` stands more than so many heights to the right of `a`. Some fonts make a hyphen as low as its stroke. */
export function isFarBehind(a: Placed, b: Placed, heights: number): boolean {
  return b.box[0] - a.box[2] > heights * Math.max(height(a), height(b))
}

export function middle({ box }: Placed): number {
  return (box[1] + box[3]) / 2
}

export function height({ box }: Placed): number {
  return box[3] - box[1]
}

/** What stands at one height, from the top down. */
export function rowsByHeight(pieces: readonly Placed[]): readonly (readonly Placed[])[] {
  const rows: Placed[][] = []
  for (const piece of pieces.toSorted((a, b) => middle(b) - middle(a))) {
    const row = rows.at(-1)
    if (row?.[0] && isBeside(row[0], piece)) row.push(piece)
    else rows.push([piece])
  }
  return rows
}

export function around(a: Box, b: Box): Box {
  return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[2], b[2]), Math.max(a[3], b[3])]
}

/** A box of the page as it is stored, turned with the page by so many quarters to the right. */
export function turned(box: Box, quarters: number): Box {
  if (quarters % 4 === 0) return box
  const [left, bottom, right, top] = box
  switch (quarters % 4) {
    case 1:
      return [bottom, -right, top, -left]
    case 2:
      return [-right, -top, -left, -bottom]
    default:
      return [-top, left, -bottom, right]
  }
}
