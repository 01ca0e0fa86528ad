/** Formulas name cells by their distance, as in "=RC[-1]*R1C2". They are shown as everywhere else: "B3*$B$1". */
import { type CellPlace, columnName } from '../sheets/cell-reference'

/** The most that Excel takes. What is longer was made to hold the event loop, and stays as written. */
const MAX_FORMULA = 8_192

/** Texts and the names of sheets stand in quotes, and stay. */
const REFERENCE = /"[^"]*"|'[^']*'|(?<![\w.])R(\[-?\d{1,7}\]|\d{1,7})?C(\[-?\d{1,5}\]|\d{1,5})?(?![\w.([])/g

export function withReferences(formula: string, place: CellPlace): string {
  const body = formula.replace(/^=/, '')
  if (body.length > MAX_FORMULA) return body
  return body.replace(REFERENCE, (written, row = '[0]', column = '[0]') => {
    if (!written.startsWith('R')) return written
    const [rowNumber, rowSign] = resolved(row, place.row)
    const [columnNumber, columnSign] = resolved(column, place.column + 1)
    const isCell = rowNumber > 0 && columnNumber > 0
    return isCell ? `${columnSign}${columnName(columnNumber - 1)}${rowSign}${rowNumber}` : written
  })
}

/** "[-1]" is a distance, "1" a place. */
function resolved(written: string, from: number): readonly [number: number, sign: '' | '$'] {
  return written.startsWith('[') ? [from + Number(written.slice(1, -1)), ''] : [Number(written), '$']
}
