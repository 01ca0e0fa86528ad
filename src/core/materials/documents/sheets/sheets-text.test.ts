/*
 * Runs `sheetsText` to its end on sheets built by hand, then compares the lines of the body, or
 * the notes, with what is written out here. The same cells can be given in both forms: alone they
 * stay a small spreadsheet with a line for each cell, and with `MANY` behind them the total passes
 * the limit, so that they are written row by row. `linesOf` hides that helper sheet again. Tests
 * of notes, cuts and unread sheets call `sheetsText` directly, since `linesOf` keeps only the
 * body.
 */
import { expect, it } from 'vitest'
import { runSteps } from '../../../tasks/steps'
import { sheetsText } from './sheets-text'

const cell = (ref: string, value?: string, formula?: string) => ({ ref, value, formula })
/** Makes a spreadsheet large. */
const MANY = { name: 'Many', cells: Array.from({ length: 5_001 }, (_, row) => cell(`A${row + 1}`, '1')) }

function linesOf(cells: readonly ReturnType<typeof cell>[], others = [MANY]): readonly string[] {
  const stored = { sheets: [{ name: 'S', cells }, ...others], truncated: false }
  // The first line is the heading "[sheet] S", which no expectation repeats.
  const [, ...lines] = runSteps(sheetsText(stored, 'cells')).body.split('\n')
  // Cuts at the heading of the helper sheet. Any `others` must therefore hold a sheet named
  // "Many": without that heading `indexOf` gives -1, and the slice would silently drop the last
  // line.
  return others.length > 0 ? lines.slice(0, lines.indexOf('[sheet] Many')) : lines
}

/**
 * C1 is left out on purpose. D1 stands two columns behind B1, so two tabs part "Rent" from "250".
 */
const ENTRY = [cell('A1', '2024-01-05'), cell('B1', 'Rent'), cell('D1', '250')]

it('gives a small spreadsheet cell by cell', () => {
  expect(linesOf(ENTRY, [])).toEqual(['[S!A1] 2024-01-05', '[S!B1] Rent', '[S!D1] 250'])
})

// Each case has a title, the cells of sheet S and its expected lines. A row shares a line when its
// last column is less than twice its number of cells away from the start. N2 is 13 columns from A,
// too far for two cells, but one from M, so that row begins at M2. I1 is 8 from A1, its own start,
// so both cells get lines. For filled formulas the row is taken off each reference: A1 in row 1
// and A2 in row 2 both become A0, while $C$9 stays, so the second is a repeat.
it.each([
  ['an empty cell keeps its tab', ENTRY, ['[S!A1:D1] 2024-01-05\tRent\t\t250']],
  [
    'rows begin in one column, so that their tabs line up',
    [...ENTRY, cell('B2', 'Food'), cell('C2', '12'), cell('D2', '238')],
    ['[S!A1:D1] 2024-01-05\tRent\t\t250', '[S!A2:D2] \tFood\t12\t238'],
  ],
  [
    'a row far from that column begins at its own',
    [cell('A1', 'Title'), cell('M2', 'a'), cell('N2', 'b')],
    ['[S!A1] Title', '[S!M2:N2] a\tb'],
  ],
  [
    'a row that is mostly empty stays as it is in a small one',
    [cell('A1', 'Sum'), cell('I1', '7', 'SUM(I2:I9)')],
    ['[S!A1] Sum', '[S!I1] formula=SUM(I2:I9); cached=7'],
  ],
  [
    'a formula stands only for a value that is missing',
    [cell('A1', '7', 'B2*2'), cell('B1', undefined, 'B2*3'), cell('C1', '', '""'), cell('D1', '9')],
    ['[S!A1:D1] 7\tformula=B2*3; cached=UNCALCULATED\t\t9'],
  ],
  [
    'a formula that fills a column stands there once',
    [
      ...[cell('A1', 'x'), cell('B1', undefined, 'A1*$C$9*2')],
      ...[cell('A2', 'x'), cell('B2', undefined, 'A2*$C$9*2')],
      ...[cell('A3', 'x'), cell('B3', undefined, 'A3*$C$9*3')],
      ...[cell('A4', 'x'), cell('B4', undefined, '')],
      ...[cell('A5', 'x'), cell('B5', undefined, 'SUM(B1:B4)')],
    ],
    [
      '[S!A1:B1] x\tformula=A1*$C$9*2; cached=UNCALCULATED',
      '[S!A2:B2] x\tUNCALCULATED',
      '[S!A3:B3] x\tformula=A3*$C$9*3; cached=UNCALCULATED',
      '[S!A4:B4] x\tUNCALCULATED',
      '[S!A5:B5] x\tformula=SUM(B1:B4); cached=UNCALCULATED',
    ],
  ],
  [
    'a formula stands again below another one, and texts in it are no references',
    [
      ...[cell('A1', 'x'), cell('B1', undefined, 'A1*2'), cell('C1', undefined, 'SUMIF(D:D,"P1")')],
      ...[cell('A2', 'x'), cell('B2', undefined, 'A2*3'), cell('C2', undefined, 'SUMIF(D:D,"P2")')],
      ...[cell('A3', 'x'), cell('B3', undefined, 'A3*2'), cell('C3', undefined, "'Q3'!A$1")],
      ...[cell('A4', 'x'), cell('B4', undefined, 'A4*2'), cell('C4', undefined, "'Q4'!A$1")],
    ],
    [
      '[S!A1:C1] x\tformula=A1*2; cached=UNCALCULATED\tformula=SUMIF(D:D,"P1"); cached=UNCALCULATED',
      '[S!A2:C2] x\tformula=A2*3; cached=UNCALCULATED\tformula=SUMIF(D:D,"P2"); cached=UNCALCULATED',
      "[S!A3:C3] x\tformula=A3*2; cached=UNCALCULATED\tformula='Q3'!A$1; cached=UNCALCULATED",
      "[S!A4:C4] x\tUNCALCULATED\tformula='Q4'!A$1; cached=UNCALCULATED",
    ],
  ],
  [
    'what would part cells or rows is a blank',
    [cell('A1', 'a\tb\r\nc'), cell('B1', 'd')],
    ['[S!A1:B1] a b c\td'],
  ],
  [
    'a text longer than any cell stays as written',
    [cell('A1', 'a\t'.repeat(140_000)), cell('B1', 'b')],
    [`[S!A1:B1] ${'a\t'.repeat(140_000)}\tb`],
  ],
  [
    'cells out of order are in no row together',
    [cell('B1', 'b'), cell('A1', 'a'), cell('?', 'x')],
    ['[S!A1:B1] \tb', '[S!A1] a', '[S!?] x'],
  ],
])('gives a large spreadsheet row by row: %s', (_, cells, lines) => expect(linesOf(cells)).toEqual(lines))

const merged = (ref: string, mergedTo: string) => ({ ...cell(ref, 'x'), mergedTo })

// The small form puts the reach into the label, the large one behind the value, because there the
// label already spans the row. The covered cells still count as columns: from B2 to E2 there are
// three tabs.
it('tells how far a merged cell reaches', () => {
  const leave = [
    merged('A1', 'Z1'),
    cell('A2', 'Eva'),
    merged('B2', 'D2'),
    cell('E2', 'y'),
    merged('Z3', 'Z4'),
  ]
  expect(linesOf(leave, [])).toEqual([
    '[S!A1:Z1, merged] x',
    '[S!A2] Eva',
    '[S!B2:D2, merged] x',
    '[S!E2] y',
    '[S!Z3:Z4, merged] x',
  ])
  expect(linesOf(leave)).toEqual([
    '[S!A1] x [merged to Z1]',
    '[S!A2:E2] Eva\tx [merged to D2]\t\t\ty',
    '[S!Z3] x [merged to Z4]',
  ])
})

// The 101 merges in rows 2 to 102 cover A and B of one row each and lose their mark. A1 to C1,
// with filled cells below it in column C, and A200 to B201, which takes two rows, keep theirs.
it('tells of many merged cells only how far they reach over others', () => {
  const wide = Array.from({ length: 101 }, (_, row) => [
    merged(`A${row + 2}`, `B${row + 2}`),
    cell(`C${row + 2}`, 'y'),
  ])
  const report = [merged('A1', 'C1'), ...wide.flat(), merged('A200', 'B201'), cell('C201', 'y')]
  const lines = linesOf(report)
  expect([lines[0], lines[1], ...lines.slice(-2)]).toEqual([
    '[S!A1] x [merged to C1]',
    '[S!A2:C2] x\t\ty',
    '[S!A200] x [merged to B201]',
    '[S!C201] y',
  ])
  // These 205 cells alone are still a small spreadsheet, and the mark is gone from A2 in that form
  // too.
  expect(linesOf(report, []).slice(0, 2)).toEqual(['[S!A1:C1, merged] x', '[S!A2] x'])
})

// With `truncated` set, the last sheet that holds cells is the last one reached. The empty sheet
// in front of it still gets its heading, while the one behind it is listed as unread.
it('names the sheets that were not reached', () => {
  const empty = { name: 'Empty', cells: [] }
  const read = (truncated: boolean) =>
    runSteps(sheetsText({ sheets: [empty, MANY, empty], truncated }, 'cells'))
  // Drops the note on row by row writing, which comes first because 5,001 cells make a large
  // spreadsheet.
  expect(read(true).notes.slice(1)).toEqual([
    'Truncated: remaining cells unread after 5001 cells.',
    'Unread sheets: "Empty".',
  ])
  expect(read(true).body.match(/^\[sheet\] .*/gm)).toEqual(['[sheet] Empty', '[sheet] Many'])
  // Only that note is left: nothing was cut, and a single sheet with content needs no list of
  // names.
  expect(read(false).notes).toHaveLength(1)
})

it('names the sheets that hold something, for a seat that is shown only the first', () => {
  const sheets = ['Jan', 'Feb'].map((name) => ({ name, cells: ENTRY }))
  const notesOn = (names: number) =>
    runSteps(
      sheetsText(
        { sheets: [...sheets.slice(0, names), { name: 'Empty', cells: [] }], truncated: false },
        'cells',
      ),
    ).notes
  expect([notesOn(2), notesOn(1)]).toEqual([['Sheets: "Jan", "Feb".'], []])
})

// The reader reports nothing left over here, so the cut comes from the room for text alone. A line
// takes a little over 32,000 characters, so a body above 15,900,000 needs at least 497 rows, and
// the note must count below 500. The sheet behind is not begun once a row was left out.
it('ends a spreadsheet of long texts at the last row that has room', () => {
  const long = Array.from({ length: 5_001 }, (_, row) => cell(`A${row + 1}`, 'x'.repeat(32_000)))
  const { body, notes, truncated } = runSteps(
    sheetsText({ sheets: [{ name: 'Long', cells: long }, MANY], truncated: false }, 'cells'),
  )
  expect(body.length).toBeGreaterThan(15_900_000)
  expect([truncated, ...notes.slice(1)]).toEqual([
    true,
    expect.stringMatching(/^Truncated: remaining cells unread after 49\d cells\.$/),
    'Unread sheets: "Many".',
  ])
})
