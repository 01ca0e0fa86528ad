/*
 * Builds small workbooks from strings and compares the lines that `readXmlWorkbook` makes of them.
 * `cell`, `style` and `sheet` write the elements, `read` wraps them in a workbook, and `linesOf`
 * reduces the result of a single sheet to its cells. The whole way is covered, from bytes to text,
 * so a failure may lie in the walk over the tokens, in the formulas or in the shared writing of
 * sheets.
 */
import { describe, expect, it } from 'vitest'
import { farDeadline } from '../../../../../test/support/patience'
import { bodyOf } from '../../material-reading'
import { readXmlWorkbook } from '.'

const cell = (type: string, data: string, attributes = '') =>
  `<Cell ${attributes}><Data ss:Type="${type}">${data}</Data></Cell>`
/**
 * An empty format leaves the `NumberFormat` element out altogether, so that the style keeps what
 * its parent has.
 */
const style = (id: string, format: string, parent = '') =>
  `<Style ss:ID="${id}" ss:Parent="${parent}">${format && `<NumberFormat ss:Format="${format}"/>`}</Style>`
const sheet = (name: string, rows: string) =>
  `<Worksheet ss:Name="${name}"><Table>${rows}</Table></Worksheet>`
const read = (content: string) =>
  readXmlWorkbook(Buffer.from(`<Workbook>${content}</Workbook>`), 'xls', farDeadline())
/**
 * Drops the heading line of the sheet and the "S!" before each reference, which are the same in
 * every case.
 */
const linesOf = async (rows: string, styles = '') =>
  bodyOf(await read(styles + sheet('S', rows)))
    .replaceAll('[S!', '[')
    .split('\n')
    .slice(1)

describe('a workbook in XML', () => {
  // In the first case row 3 spans two more, so the next row is 6, and its empty first cell pushes
  // "c" to B6. In the second, seen from A2, `R[-1]C[2]` is C1 and `R1C3` is $C$1, while `R[-9]C`
  // from B2 would be row -7 and stays as written.
  it.each([
    [
      'gaps and merged cells',
      `<Row ss:Index="3" ss:Span="2">${cell('String', 'a', 'ss:Index="2" ss:MergeAcross="1"')}${cell('String', 'b')}</Row><Row><Cell/>${cell('String', 'c', 'ss:MergeDown="1"')}</Row>`,
      ['[B3:C3, merged] a', '[D3] b', '[B6:B7, merged] c'],
    ],
    [
      'formulas',
      `<Row/><Row>${cell('Number', '3', 'ss:Formula="=R[-1]C[2]*R1C3+SUM(Other!RC[1]:R[3]C[1])&amp;&quot;RC&quot;"')}<Cell ss:Formula="=R[-9]C"/></Row>`,
      ['[A2] formula=C1*$C$1+SUM(Other!B2:B5)&"RC"; cached=3', '[B2] formula=R[-9]C; cached=UNCALCULATED'],
    ],
    [
      'texts as they are shown',
      `<Row>${cell('String', '<B>10</B><Sup>3</Sup> &lt; a&#10;b')}<Cell><Comment><Data>no</Data></Comment></Cell>${cell('Error', '#N/A')}${cell('Boolean', '1')}</Row>`,
      ['[A1] 10³ < a', 'b', '[C1] #N/A', '[D1] TRUE'],
    ],
    [
      'hidden rows',
      `<Row ss:Hidden="1">${cell('Number', '1')}</Row><Row>${cell('Number', '2')}</Row>`,
      ['[A1, hidden] 1', '[A2] 2'],
    ],
    [
      'hidden columns',
      `<Column/><Column ss:Hidden="1" ss:Span="1"/><Row>${cell('Number', '1').repeat(4)}</Row>`,
      ['[A1] 1', '[B1, hidden] 1', '[C1, hidden] 1', '[D1] 1'],
    ],
    [
      'struck cells and words',
      `<Row>${cell('Number', '149', 'ss:StyleID="old"')}${cell('String', 'no <S>pe</S><B><S>ts</S></B>')}</Row>`,
      ['[A1] ~~149 €~~', '[B1] no ~~pets~~'],
    ],
  ])('has its %s', async (_, rows, lines) => {
    // Every case gets this style, but only the struck cell names it.
    const old = `<Style ss:ID="old"><Font ss:StrikeThrough="1"/><NumberFormat ss:Format="0\\ €"/></Style>`
    expect(await linesOf(rows, old)).toEqual(lines)
  })

  it('marks the cells of a hidden sheet', async () => {
    // Takes the place of the closing tag, so the options come after the table: the cells have been
    // read by the time the sheet turns out to be hidden.
    const hidden = '<WorksheetOptions><Visible>SheetHidden</Visible></WorksheetOptions></Worksheet>'
    const old = sheet('Old', `<Row>${cell('Number', '1')}</Row>`).replace('</Worksheet>', hidden)
    const reading = await read(old + sheet('New', `<Row>${cell('Number', '2')}</Row>`))
    expect(bodyOf(reading)).toBe('[sheet] Old\n[Old!A1, hidden] 1\n[sheet] New\n[New!A1] 2')
  })

  // A date is shown by its type whatever the format says, except for durations. The names
  // "Percent" and "Standard" stand for formats and must not be read as patterns.
  it.each([
    ['Number', '0.19', 'Percent', '0.19 (19%)'],
    ['Number', '1310', '#,##0.00\\ &quot;€&quot;', '1310 €'],
    ['Number', '1310', 'Standard', '1310'],
    ['DateTime', '2024-01-31T00:00:00.000', 'Short Date', '2024-01-31'],
    ['DateTime', '2024-01-31T08:30:00.000', '', '2024-01-31T08:30:00'],
    ['DateTime', '1899-12-31T08:30:00.000', 'Short Time', '08:30:00'],
    ['DateTime', '1900-01-01T02:00:00.000', '[h]:mm:ss', '26:00:00'],
  ])('has a %s of %s in the format "%s" as %s', async (type, data, format, shown) => {
    // The cell uses "b", which has no format of its own, so each case also checks that the format
    // comes down from "a".
    const styles = style('a', format) + style('b', '', 'a')
    expect(await linesOf(`<Row>${cell(type, data, 'ss:StyleID="b"')}</Row>`, styles)).toEqual([
      `[A1] ${shown}`,
    ])
  })

  it('leaves a formula and a raised text as written that are longer than any real one', async () => {
    // The formula has 9,000 characters, above the 8,192 up to which references are rewritten;
    // otherwise each "RC" would become "A1".
    const [formula, raised] = ['RC+'.repeat(3_000), '1'.repeat(1_001)]
    const rows = `<Row><Cell ss:Formula="=${formula}"/>${cell('String', `<Sup>${raised}</Sup>`)}</Row>`
    expect(await linesOf(rows)).toEqual([`[A1] formula=${formula}; cached=UNCALCULATED`, `[B1] ${raised}`])
  })

  it('is read up to its last cell that there is room for, and names the sheets behind it', async () => {
    // 5,001 rows of ten make 50,010 cells, ten more than there is room for. The walk ends inside
    // "Long" and never opens "Last", whose name has to come from the second look at the sheets.
    const row = `<Row>${cell('Number', '1').repeat(10)}</Row>`
    const reading = await read(sheet('Long', row.repeat(5_001)) + sheet('Last', row))
    expect(reading).toMatchObject({ partial: true, sameNextTime: true })
    expect(reading.limitations?.slice(-2)).toEqual([
      'Truncated: remaining cells unread after 50000 cells.',
      'Unread sheets: "Last".',
    ])
  })
})
