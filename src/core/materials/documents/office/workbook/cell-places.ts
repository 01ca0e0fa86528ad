/** Where the cells of a sheet stand. Many programs leave that out: a cell then follows the one before it, as a row does. */
import type { Steps } from '../../../../tasks/steps'
import { elements } from '../../../containers/xml-elements'
import { cellReference, placeOf } from '../../cell-reference'

export class CellPlaces {
  private row = 0
  /** Whether the row of the next cell is hidden. */
  isHidden = false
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

  /** `between`: what stands between one cell and the next. */
  *pass(between: string): Steps<void> {
    if (!between.includes('row')) return
    this.moveBehindWritten()
    for (const { attributes } of yield* elements(between, 'row')) {
      this.row = Number(attributes.get('r')) || this.row + 1
      this.column = 0
      this.isHidden = /^(?:1|true)$/.test(attributes.get('hidden') ?? '')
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
