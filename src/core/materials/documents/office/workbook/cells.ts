/** The cells of a sheet as they are met. What the shared strings among them say is filled in once it is known. */
import { withStrikes } from '../../../../html/struck-words'
import type { Steps } from '../../../../tasks/steps'
import { ElementScan, firstInner } from '../../../containers/xml-elements'
import { decodeXml } from '../../../containers/xml-text'
import { inLook, type Look } from '../../look'
import type { StoredCell } from '../../sheets/sheets-text'
import { type CellFormat, PLAIN } from './cell-formats'
import { CellPlaces, lastCells } from './cell-places'
import { type Calendar, numberText } from './number-text'
import { RichValues, UNREAD_VALUE } from './rich-values'
import { type SharedStrings, stringText, unescaped } from './strings'

/** `formula` is empty in a cell that shares the formula of another. */
export type XlsxCell = StoredCell & { readonly type: string; readonly look?: Look | undefined }
type OpenCell = { -readonly [Key in keyof XlsxCell]: XlsxCell[Key] }

/** How the workbook says that its cells are to be read. */
type CellRules = { readonly formats: readonly CellFormat[]; readonly calendar: Calendar }

/** Nearly all cells are written like this, and a scan for each element in them would take longer than all the rest. */
const USUAL_CONTENT = /^(?:<f>([^<]*)<\/f>)?<v>([^<]*)<\/v>$/

/**
 * How many cells may still be read, over all sheets. Forms are full of cells that have only a frame or a colour;
 * these are `scanned` and cost little.
 */
export type CellBudget = { cells: number; scanned: number }

export class SheetCells {
  private readonly found: OpenCell[] = []
  /** There is a cell beyond the budget. */
  truncated = false
  /** Some formula has another result than 0. */
  hasResults = false
  private readonly zeros: OpenCell[] = []
  private readonly places = new CellPlaces()
  private readonly richValues = new RichValues()

  constructor(
    private readonly budget: CellBudget,
    private readonly rules: CellRules,
  ) {}

  get cells(): readonly XlsxCell[] {
    return this.found
  }

  /** Reads on in the next piece of the sheet. None is enough, since merged cells are listed behind the last row. */
  *read(xml: string): Steps<false> {
    const behind = this.truncated ? xml : yield* this.readCells(xml)
    const lasts = yield* lastCells(behind)
    if (lasts.size === 0) return false
    for (const cell of this.found) {
      cell.mergedTo = lasts.get(cell.ref)
      yield
    }
    return false
  }

  /** Gives what stands behind the last cell that was read. */
  private *readCells(xml: string): Steps<string> {
    const scan = new ElementScan(xml, 'c', { withInner: true })
    let passed = 0
    for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
      const { attributes, inner = '' } = tag
      const isEmpty = inner.trim() === ''
      this.truncated = this.budget.scanned-- <= 0 || (!isEmpty && this.budget.cells-- <= 0)
      if (this.truncated) break
      yield* this.places.pass(xml.slice(passed, tag.start))
      passed = tag.end + inner.length
      const ref = this.places.take(attributes.get('r'))
      if (isEmpty) continue
      const type = attributes.get('t') ?? 'n'
      const format = this.rules.formats[Number(attributes.get('s') ?? 0)]
      const [formula, stored] = yield* contentOf(type, inner, format?.look)
      const isRich = type === 'e' && attributes.has('vm') && (yield* this.richValues.isIn(inner, formula))
      const value = isRich ? UNREAD_VALUE : this.valueOf(type, stored, format)
      const isHidden = this.places.isHidden(ref)
      const cell: OpenCell = { ref, type, formula, value, look: format?.look, isHidden }
      this.found.push(cell)
      if (formula === undefined || value === undefined) continue
      if (type !== 'b' && stored?.trim() && Number(stored) === 0) this.zeros.push(cell)
      else this.hasResults = true
    }
    const behind = xml.slice(passed)
    yield* this.places.pass(behind)
    return behind
  }

  /** Scripts calculate nothing and store a 0 for each formula. It is no result. */
  dropZeros(): void {
    for (const cell of this.zeros) cell.value = undefined
  }

  private valueOf(type: string, stored: string | undefined, format?: CellFormat): string | undefined {
    // Programs that calculate nothing write an empty value, too. Only as a text it is a result.
    if (!stored) return type === 'str' ? stored : undefined
    switch (type) {
      case 'n':
        return inCell(numberText(stored, format?.number ?? PLAIN, this.rules.calendar), format)
      case 'b':
        return stored.trim() === '0' ? 'FALSE' : 'TRUE'
      case 'str':
        return inCell(unescaped(stored), format)
      default:
        return stored
    }
  }

  /** The places of the shared strings that the cells name. */
  *namedStrings(): Steps<number[]> {
    const places: number[] = []
    for (const { type, value = '' } of this.found) {
      if (type === 's' && value) places.push(Number.parseInt(value, 10))
      yield
    }
    return places
  }

  *fillIn(strings: SharedStrings): Steps<void> {
    for (const cell of this.found) {
      if (cell.type === 's' && cell.value)
        cell.value = (yield* strings.at(Number.parseInt(cell.value, 10), cell.look)) ?? cell.value
      yield
    }
  }
}

function inCell(text: string, format: CellFormat | undefined): string {
  return withStrikes(inLook(text, format?.look))
}

/** The formula and the value as stored, each if there is one. */
function* contentOf(
  type: string,
  inner: string,
  look: Look | undefined,
): Steps<readonly [formula: string | undefined, value: string | undefined]> {
  const [isUsual, usualFormula, usualValue] = USUAL_CONTENT.exec(inner) ?? []
  const formula = isUsual ? usualFormula : yield* firstInner(inner, 'f')
  const value = isUsual ? usualValue : yield* firstInner(inner, 'v')
  return [
    formula && (yield* decodeXml(formula)),
    type === 'inlineStr'
      ? yield* stringText((yield* firstInner(inner, 'is')) ?? '', look)
      : value && (yield* decodeXml(value)),
  ]
}
