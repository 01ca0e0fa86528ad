/**
 * Whether it matters how far the merged cells of a sheet reach. Reports merge cells in each row only to make them wide,
 * over columns in which nothing else begins.
 */
import { type CellPlace, placeOf } from './cell-reference'

/** By a number the next higher one. */
type Successors = ReadonlyMap<number, number>

export class MergedReach {
  private readonly columns: Successors
  private readonly rows: Successors

  /** `places`: of the cells that hold something. */
  constructor(places: readonly CellPlace[]) {
    this.columns = successorsIn(places.map(({ column }) => column))
    this.rows = successorsIn(places.map(({ row }) => row))
  }

  matters(first: CellPlace, last: string): boolean {
    const end = placeOf(last)
    const isWithin = (next: number | undefined, most: number) => next !== undefined && next <= most
    return (
      end === undefined ||
      isWithin(this.columns.get(first.column), end.column) ||
      isWithin(this.rows.get(first.row), end.row)
    )
  }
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
