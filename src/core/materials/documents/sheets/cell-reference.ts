/** Where a cell stands: "B7" is column 1 of row 7. */

export type CellPlace = { readonly column: number; readonly row: number }

/** 0 is "A", 25 is "Z", 26 is "AA". */
export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter
}

export function cellReference({ column, row }: CellPlace): string {
  return `${columnName(column)}${row}`
}

/** Undefined for a text that is no reference to one cell. */
export function placeOf(reference: string): CellPlace | undefined {
  const [, letters, digits] = /^\$?([A-Z]{1,3})\$?(\d{1,7})$/i.exec(reference) ?? []
  if (!letters || !digits) return undefined
  let column = 0
  for (const letter of letters.toUpperCase()) column = column * 26 + letter.charCodeAt(0) - 64
  return { column: column - 1, row: Number(digits) }
}
