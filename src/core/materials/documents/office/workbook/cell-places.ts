/** Where the cells of a sheet stand. Many programs leave that out: a cell then follows the one before it, as a row does. */
import type { Steps } from '../../../../tasks/steps'
import { ElementScan, elements } from '../../../containers/xml-elements'
import { cellReference, placeOf } from '../../sheets/cell-reference'
import { HiddenColumns } from '../../sheets/hidden-columns'

const RANGE = /^([A-Z]{1,3}\d{1,7}):([A-Z]{1,3}\d{1,7})$/

export class CellPlaces {
  private row = 0
  private isRowHidden = false
  private hiddenColumns: HiddenColumns | undefined
  private column = 0
  /** The last reference, which is worked out only for a cell or a row without one. */
  private written = ''

  /** The reference of the next cell, given what the file says of it. */
  take(written: string | undefined): string {
    if (written) {
      this.written = written
      return written
    }
    this.moveBehindWritten()
    this.row = Math.max(this.row, 1)
    return cellReference({ column: this.column++, row: this.row })
  }

  /** Whether this cell of the open row is hidden, with its row or with its column. */
  isHidden(reference: string): boolean {
    return this.isRowHidden || (this.hiddenColumns?.has(placeOf(reference)?.column ?? -1) ?? false)
  }

  /** `between`: what stands between one cell and the next. */
  *pass(between: string): Steps<void> {
    if (!between.includes('row')) return
    if (this.row === 0) yield* this.passColumns(between)
    this.moveBehindWritten()
    for (const { attributes } of yield* elements(between, 'row')) {
      this.row = Number(attributes.get('r')) || this.row + 1
      this.column = 0
      this.isRowHidden = isHiding(attributes)
    }
  }

  /** They stand before the first row. */
  private *passColumns(before: string): Steps<void> {
    for (const { attributes } of yield* elements(before, 'col')) {
      if (!isHiding(attributes)) continue
      const first = Number(attributes.get('min')) - 1
      this.hiddenColumns ??= new HiddenColumns()
      this.hiddenColumns.add(first, Number(attributes.get('max')) - first)
    }
  }

  private moveBehindWritten(): void {
    const place = placeOf(this.written)
    if (place) {
      this.row = place.row
      this.column = place.column + 1
    }
    this.written = ''
  }
}

/** The last cell of each merged one, by its first. `behind`: what stands behind the rows of the sheet. */
export function* lastCells(behind: string): Steps<ReadonlyMap<string, string>> {
  const lasts = new Map<string, string>()
  if (!behind.includes('mergeCell')) return lasts
  const scan = new ElementScan(behind, 'mergeCell')
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    const [, first, last] = RANGE.exec(tag.attributes.get('ref') ?? '') ?? []
    if (first && last && first !== last) lasts.set(first, last)
  }
  return lasts
}

function isHiding(attributes: ReadonlyMap<string, string>): boolean {
  return /^(?:1|true)$/.test(attributes.get('hidden') ?? '')
}
