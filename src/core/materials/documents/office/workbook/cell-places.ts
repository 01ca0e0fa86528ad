/** Where the cells of a sheet stand. Many programs leave that out: a cell then follows the one before it, as a row does. */
import type { Steps } from '../../../../tasks/steps'
import { elements } from '../../../containers/xml-elements'
import { cellReference, placeOf } from '../../cell-reference'

export class CellPlaces {
  private row = 0
  private column = 0

  /** The reference of the next cell, given what the file says of it. */
  take(written: string | undefined): string {
    const place = (written && placeOf(written)) || { column: this.column, row: Math.max(this.row, 1) }
    this.row = place.row
    this.column = place.column + 1
    return written || cellReference(place)
  }

  /** `between`: what stands between one cell and the next. */
  *pass(between: string): Steps<void> {
    if (!between.includes('row')) return
    for (const { attributes } of yield* elements(between, 'row')) {
      this.row = Number(attributes.get('r')) || this.row + 1
      this.column = 0
    }
  }
}
