/** The cells of a sheet, read in two steps: which there are, and what they hold once their strings are known. */
import type { Steps } from '../../../../tasks/steps'
import { ElementScan, firstInner } from '../../../containers/xml-elements'
import { decodeXml } from '../../../containers/xml-text'
import type { StoredCell } from '../../sheet-lines'
import { type NumberKind, PLAIN } from './cell-formats'
import { CellPlaces } from './cell-places'
import { type Calendar, numberText } from './number-text'
import { stringText, unescaped } from './strings'

/** `formula` is empty in a cell that shares the formula of another. */
export type XlsxCell = StoredCell & { readonly type: string }

export type RawCell = {
  readonly ref: string
  readonly type: string
  readonly style: number
  /** The markup inside the cell. */
  readonly inner: string
}

/** What the cells of all sheets refer to. */
type Shared = {
  readonly strings: readonly string[]
  readonly formats: readonly NumberKind[]
  readonly calendar: Calendar
}

const STRING_PLACE = /<(?:[\w.-]+:)?v>\s*(\d{1,9})/

/**
 * How many cells may still be read, over all sheets. Forms are full of cells that have only a frame or a colour;
 * these are `scanned` and cost little.
 */
export type CellBudget = { cells: number; scanned: number }

export class SheetCells {
  readonly cells: RawCell[] = []
  /** There is a cell beyond the budget. */
  truncated = false
  private readonly places = new CellPlaces()

  constructor(private readonly budget: CellBudget) {}

  /** Reads on in the next piece of the sheet, and answers whether that was enough. */
  *read(xml: string): Steps<boolean> {
    const scan = new ElementScan(xml, 'c', { withInner: true })
    let passed = 0
    for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
      const { attributes, inner = '' } = tag
      const isEmpty = inner.trim() === ''
      this.truncated = this.budget.scanned-- <= 0 || (!isEmpty && this.budget.cells-- <= 0)
      if (this.truncated) return true
      yield* this.places.pass(xml.slice(passed, tag.start))
      passed = tag.end + inner.length
      const ref = this.places.take(attributes.get('r'))
      if (isEmpty) continue
      const style = Number(attributes.get('s') ?? 0)
      this.cells.push({ ref, type: attributes.get('t') ?? 'n', style, inner })
    }
    yield* this.places.pass(xml.slice(passed))
    return false
  }
}

/** The places of the strings that the cells name. */
export function* namedStrings(cells: readonly RawCell[]): Steps<Set<number>> {
  const places = new Set<number>()
  for (const { type, inner } of cells) {
    const place = type === 's' ? STRING_PLACE.exec(inner)?.[1] : undefined
    if (place !== undefined) places.add(Number(place))
    yield
  }
  return places
}

export function* finishedCells(cells: readonly RawCell[], shared: Shared): Steps<XlsxCell[]> {
  const finished: XlsxCell[] = []
  for (const { ref, type, style, inner } of cells) {
    const cell = yield* readCell(ref, type, inner, shared.strings)
    finished.push(cell.value ? { ...cell, value: valueText(type, cell.value, style, shared) } : cell)
    yield
  }
  return finished
}

function valueText(type: string, value: string, style: number, { formats, calendar }: Shared): string {
  if (type !== 'n') return type === 'str' ? unescaped(value) : value
  return numberText(value, formats[style] ?? PLAIN, calendar)
}

export function* readCell(
  ref: string,
  type: string,
  inner: string,
  sharedStrings: readonly string[],
): Steps<XlsxCell> {
  // Most cells have no formula, and a scan for each of them is a large part of the whole reading.
  const rawFormula = inner.includes('f') ? yield* firstInner(inner, 'f') : undefined
  const formula = rawFormula === undefined ? undefined : yield* decodeXml(rawFormula)
  const stored =
    type === 'inlineStr'
      ? yield* stringText((yield* firstInner(inner, 'is')) ?? '')
      : yield* decodeXml((yield* firstInner(inner, 'v')) ?? '')
  if (stored === '') return { ref, type, formula }
  const shared = type === 's' ? sharedStrings[Number.parseInt(stored, 10)] : undefined
  return { ref, type, formula, value: shared ?? stored }
}
