/**
 * How far merged cells reach, where that says something. Reports merge cells in each row only to make them wide, over
 * columns in which nothing else begins. There it would take the room of other rows.
 */
import type { Steps } from '../../../tasks/steps'
import { type CellPlace, placeOf } from './cell-reference'

type PerhapsMerged = { readonly ref: string; readonly mergedTo?: string }
/** By a number the next higher one. */
type Successors = ReadonlyMap<number, number>

/** So many merged cells of a sheet take little room, and are told whatever they cover. */
const FEW_MERGED = 100

/** `cells`: those of a sheet that hold something. */
export function* withoutMereWidth<Cell extends PerhapsMerged>(
  cells: readonly Cell[],
): Steps<readonly Cell[]> {
  if (cells.filter(({ mergedTo }) => mergedTo).length <= FEW_MERGED) return cells
  const places: CellPlace[] = []
  for (const { ref } of cells) {
    const place = placeOf(ref)
    if (place) places.push(place)
    yield
  }
  const columns = successorsIn(places.map(({ column }) => column))
  const rows = successorsIn(places.map(({ row }) => row))
  const telling: Cell[] = []
  for (const cell of cells) {
    const first = placeOf(cell.ref)
    const last = placeOf(cell.mergedTo ?? '')
    const isOnlyWide =
      first &&
      last &&
      (columns.get(first.column) ?? Infinity) > last.column &&
      (rows.get(first.row) ?? Infinity) > last.row
    telling.push(isOnlyWide ? { ...cell, mergedTo: undefined } : cell)
    yield
  }
  return telling
}

function successorsIn(numbers: readonly number[]): Successors {
  const successors = new Map<number, number>()
  let last = Number.NEGATIVE_INFINITY
  for (const number of Float64Array.from(new Set(numbers)).sort()) {
    successors.set(last, number)
    last = number
  }
  return successors
}
