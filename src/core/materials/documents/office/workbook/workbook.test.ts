/*
 * Packs small workbooks in memory, reads them through `readXlsxWorkbook` and compares the cells
 * that come back, so the whole path from the zip to the cell text is run, not single functions.
 * Most expectations are strings of a cell's place and its value, which `cellsOf` makes; where
 * `mergedTo`, `truncated` or the reader's limits matter, the workbook is read directly. Number
 * formats go through `formatted`, which puts one number under a format of its own. No state is
 * shared between the cases.
 */
import { describe, expect, it } from 'vitest'
import { officePackage, workbookPackage } from '../../../../../../test/support/materials/packages'
import { openZip } from '../../../containers/zip'
import { readXlsxWorkbook } from '.'

/**
 * The cells of all sheets follow one another, without the name of their sheet. A cell whose value
 * is undefined gives its place and a trailing space, so "no value" and an empty text look the same
 * here.
 */
async function cellsOf(workbook: Buffer): Promise<string[]> {
  const { sheets } = await readXlsxWorkbook(await openZip(workbook))
  return sheets.flatMap(({ cells }) => cells.map(({ ref, value = '' }) => `${ref} ${value}`))
}

/** A sheet with one number in the cell A1, whose format is given by its number or its code. */
function formatted(value: string, format: number | string, workbook = ''): Buffer {
  // A number names a built-in format directly. A code gets the id 164, which ties the `xf` to the
  // `numFmt` that carries it.
  const id = typeof format === 'number' ? format : 164
  const code = String(format).replaceAll('"', '&quot;')
  // The cell has `s="1"`, so only the second `xf` within `cellXfs` is right. The `xf` of
  // `cellStyleXfs` and the `numFmt` of `dxfs` are bait: the latter repeats the id 164 with another
  // code, and a reader that took either would fail the table below.
  const styles = `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="${code}"/></numFmts>
    <cellStyleXfs><xf numFmtId="9"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="${id}"/></cellXfs>
    <dxfs><dxf><numFmt numFmtId="164" formatCode="only where a condition holds"/></dxf></dxfs></styleSheet>`
  return officePackage('xlsx', `${workbook}<sheet name="S" sheetId="1"/>`, {
    'xl/worksheets/sheet1.xml': `<row r="1"><c r="A1" s="1"><v>${value}</v></c></row>`,
    'xl/styles.xml': styles,
  })
}

// Day 1 lies before the phantom 29 February 1900 and is shifted by a day: 30 December 1899 + 1 + 1
// is 1 January 1900. Day 61 needs no shift and gives 1 March. The number 1500 under `[<1000]0"
// g";0.0," kg"` falls to the second section, whose digits end in a comma; its unit would be wrong
// beside the stored number, so 1500 stands alone. `7.0000000000000007E-2` is first shortened to
// 0.07, and moving the point then gives exactly 7 %.
it.each([
  ['45352', 14, '2024-03-01'],
  ['45352.604166666664', 22, '2024-03-01T14:30:00'],
  ['45352.5', 14, '2024-03-01T12:00:00'],
  ['0.60416666666666663', 20, '14:30:00'],
  ['1', 14, '1900-01-01'],
  ['61', 14, '1900-03-01'],
  ['45352', 'yyyy"年"m"月"d"日"', '2024-03-01'],
  ['45352', '[$-409]mmmm\\ d\\,\\ yyyy;@', '2024-03-01'],
  ['45352', 58, '2024-03-01'],
  ['45352', 'aaa', '2024-03-01'],
  ['45352', '[$-804]aaaa;@', '2024-03-01'],
  ['7', '(aaa)', '7'],
  ['7', 'dddd', '7'],
  ['1.5208333333333333', '[h]:mm', '36:30:00'],
  ['-5', 14, '-5'],
  ['45352', '0" days"', '45352 days'],
  ['250', '#,##0\\ "Mio. €"', '250 Mio. €'],
  ['5', '"KW "00', 'KW 05'],
  ['19', '0.0"%"', '19%'],
  ['-5', '0" t";[Red]\\-0" t"', '-5 t'],
  ['-5', '0" t";(0)', '-5'],
  ['0', '_-* 0\\ "t"_-;_-* "-"??\\ "t"_-', '0 t'],
  ['1', '[=1]0" year";0" years"', '1 year'],
  ['2', '[=1]0" year";0" years"', '2 years'],
  ['1500', '[<1000]0" g";0.0," kg"', '1500'],
  ['125000', '0!.0000"万"', '125000'],
  ['1', '"yes";;"no"', '1'],
  ['45352', '[Red]#,##0;"due "d', '45352'],
  ['45352', 'General', '45352'],
  ['7.0000000000000007E-2', 10, '0.07 (7%)'],
  ['0.12345678', '0%', '0.12345678 (12.345678%)'],
  ['39.990000000000002', 2, '39.99'],
  ['1067', '00000', '1067 (01067)'],
  ['950', '00\\-000', '950 (00-950)'],
  ['612345678', '0#" "##" "##" "##" "##', '612345678 (06 12 34 56 78)'],
  ['1067', '[$-407]00000', '1067 (01067)'],
  ['950', '[>99999]00000\\-0000;00000', '950'],
  ['80331', '00000', '80331'],
  ['1.5', '00', '1.5'],
  ['2026.0', 'General', '2026'],
  ['1067.0', '00000', '1067 (01067)'],
  ['5.0', '"KW "00', 'KW 05'],
  ['250.50', '#,##0', '250.50'],
  ['12345678901234567', 1, '12345678901234567'],
  ['1249.995', '#,##0.00\\ [$€-407]', '1249.995 €'],
  ['1250', '"US$"#,##0', '1250 US$'],
  ['1250', '_("$"* #,##0_)', '1250 $'],
  ['1250', '#,##0 "CHF"', '1250 CHF'],
  ['1250', '[$лв.-402]#,##0', '1250 лв.'],
  ['1250', '#,##0.00\\ _€', '1250'],
  ['12500', '0!.0,"万元"', '12500'],
  ['250', '[$€-2]0.0"m"', '€250m'],
  ['25000000', '0.0,,[$M€]', '25000000'],
  ['25000000', '"$"0.0,,', '25000000 $'],
  ['45352', 'd'.repeat(255), '2024-03-01'],
  ['45352', 'd'.repeat(256), '45352'],
])('reads the number %s with the format %s as %s', async (stored, format, read) => {
  expect(await cellsOf(formatted(stored, format))).toEqual([`A1 ${read}`])
})

describe('formulas of which none has a result but 0', () => {
  // Written as `0.0`, since a zero is told by its number and not by its spelling. Where it is kept
  // it reads as "0".
  const zero = '<f>B1</f><v>0.0</v>'
  it.each([
    ['were never calculated', '', `<c>${zero}</c><c><f/><v>0</v></c><c><f>B1</f></c>`, ['', '', '']],
    ['were never calculated where the 0 is a text', '', `<c t="str">${zero}</c>`, ['']],
    ['were never calculated, as the workbook says', '<calcPr fullCalcOnLoad="1"/>', `<c>${zero}</c>`, ['']],
    ['are right where a program has calculated', '<calcPr calcId="1"/>', `<c>${zero}</c>`, ['0']],
    [
      'are right beside a truth value',
      '',
      `<c>${zero}</c><c t="b"><f>1&gt;2</f><v>0</v></c>`,
      ['0', 'FALSE'],
    ],
    ['are right beside an empty text', '', `<c>${zero}</c><c t="str"><f>""</f><v></v></c>`, ['0', '']],
    ['are no typed 0', '', `<c>${zero}</c><c><v>0</v></c>`, ['', '0']],
  ])('%s', async (_, workbook, cells, values) => {
    // The first sheet holds just the zero formula, and what is tested stands in the second.
    // Whether zeros count is decided for the workbook as a whole, so a result in the second sheet
    // also keeps the 0 of the first.
    const sheets = '<sheet name="S" sheetId="1"/><sheet name="T" sheetId="2"/>'
    const parts = { 'xl/worksheets/sheet1.xml': `<c>${zero}</c>`, 'xl/worksheets/sheet2.xml': cells }
    const read = await cellsOf(officePackage('xlsx', sheets + workbook, parts))
    // `values[0]` stands twice because each list of cells begins with the same zero formula that
    // fills the first sheet.
    expect(read.map((cell) => cell.split(' ')[1])).toEqual([values[0], ...values])
  })
})

it('says that a picture or linked data in a cell is unread, and leaves the errors of other formulas', async () => {
  const cell = (formula: string) => `<c t="e" vm="1">${formula}<v>#VALUE!</v></c>`
  const shared = (id: number, formula: string) => `<f t="shared" si="${id}">${formula}</f>`
  // The first four are unread: no formula at all, an `IMAGE` formula, a shared one, and a cell
  // that only names the shared number 0. The other four stay errors: `MYIMAGE` has no word
  // boundary before `IMAGE`, the shared formula 1 gives no picture, and the last cell has no `vm`.
  const cells = [
    ...[cell(''), cell('<f>_xlfn.IMAGE(B1)</f>'), cell(shared(0, '_xlfn.IMAGE(B1)')), cell(shared(0, ''))],
    ...[
      cell('<f>MYIMAGE(B1)</f>'),
      cell(shared(1, 'A1+1')),
      cell(shared(1, '')),
      '<c t="e"><v>#VALUE!</v></c>',
    ],
  ]
  const unread = '[picture or linked data, unread]'
  const read = await cellsOf(workbookPackage([`<row>${cells.join('')}</row>`]))
  // Cuts off the place and the space, such as "A1 ". This holds only while the columns have one
  // letter.
  expect(read.map((text) => text.slice(3))).toEqual([...Array(4).fill(unread), ...Array(4).fill('#VALUE!')])
})

it('tells how far merged cells reach, also of a sheet that is cut', async () => {
  const rows = '<row><c><v>1</v></c><c><v>2</v></c></row><row><c><v>3</v></c></row>'
  const merged = ['A1:A2', 'B1:D1', 'A2:A2'].map((range) => `<mergeCell ref="${range}"/>`)
  const workbook = workbookPackage([
    `<sheetData>${rows}</sheetData><mergeCells>${merged.join('')}</mergeCells>`,
  ])
  const reach = async (maxCells: number) =>
    (await readXlsxWorkbook(await openZip(workbook), { maxCells })).sheets[0]?.cells.map(
      ({ mergedTo }) => mergedTo,
    )
  // With a budget of one cell the reader stops at B1, yet the merged ranges behind the rows are
  // still found, so A1 reaches to A2. A range of a single cell, `A2:A2`, gives undefined.
  expect([await reach(3), await reach(1)]).toEqual([['A2', 'D1', undefined], ['A2']])
})

it('reads truth values as words', async () => {
  const cells = '<c r="A1" t="b"><v>1</v></c><c r="B1" t="b"><f>A1&lt;0</f><v>0</v></c>'
  expect(await cellsOf(workbookPackage([cells]))).toEqual(['A1 TRUE', 'B1 FALSE'])
})

it('counts days from 1904 where the workbook does', async () => {
  // The 1904 calendar begins 1462 days later, so 43890 is the same day as 45352 in the table
  // above.
  expect(await cellsOf(formatted('43890', 14, '<workbookPr date1904="1"/>'))).toEqual(['A1 2024-03-01'])
})

it('counts the places of cells that have none', async () => {
  // The empty row still counts as row 2. A stated place resets the count, so the cell behind C9 is
  // D9 and the row behind 9 is 10.
  const rows = `<row><c><v>1</v></c><c><v>2</v></c></row><row/><row r="9"><c r="C9"><v>3</v></c><c><v>4</v></c></row>
    <row><c t="inlineStr"><is><t>5</t></is></c></row>`
  expect(await cellsOf(workbookPackage([rows]))).toEqual(['A1 1', 'B1 2', 'C9 3', 'D9 4', 'A10 5'])
})

it('reads a text as it is shown: with raised digits and what XML cannot hold, without its pronunciation', async () => {
  // In the last string `_x000D_` is a control character and is dropped, while `_x005F_` becomes an
  // underscore. The `_x0041_` that this forms must stay, since the text is replaced in one pass
  // only.
  const strings =
    '<si><r><t>250 m</t></r><r><rPr><vertAlign val="superscript"/></rPr><t>2</t></r><r><rPr><x:vertAlign val="superscript"/></rPr><t>3</t></r></si><si><r><t>東京</t></r><rPh><t>トウキョウ</t></rPh></si><si><t>a_x000D_&#10;b_x005F_x0041_</t></si>'
  const cells = [0, 1, 2].map((index) => `<c t="s"><v>${index}</v></c>`).join('')
  const workbook = workbookPackage([cells], { 'xl/sharedStrings.xml': strings })
  expect(await cellsOf(workbook)).toEqual(['A1 250 m²³', 'B1 東京', 'C1 a\nb_x0041_'])
})

it('reads cells and words as their font shows them: struck, or as signs', async () => {
  const fonts = '<font/><font><strike/><name val="Arial"/></font><font><name val="Wingdings"/></font>'
  const styles = `<fonts>${fonts}</fonts><cellXfs><xf fontId="0"/><xf fontId="1"/><xf fontId="2"/></cellXfs>`
  // An empty look writes no `rPr` at all. That matters: a run without one takes the look of its
  // cell, and a run with one, even just `<b/>`, does not.
  const run = (look: string, text: string) => `<r>${look && `<rPr>${look}</rPr>`}<t>${text}</t></r>`
  const strings = [
    `${run('<strike val="1"/>', 'no')}${run('<b/><strike/>', 't')}${run('<b/>', ' due')}`,
    `${run('', '149')}${run('<b/>', ' 99')}`,
    '<t>þ</t>',
  ]
  // Pairs of a string's place and a cell's style. Strings 1 and 2 are each named under two styles,
  // which fails if a text is kept by its place alone.
  const shared = [
    [0, 0],
    [1, 0],
    [1, 1],
    [2, 2],
    [2, 0],
  ].map(([place, style]) => `<c t="s" s="${style}"><v>${place}</v></c>`)
  const own = '<c s="1"><v>149</v></c><c s="1" t="inlineStr"><is><t>old</t></is></c>'
  const parts = {
    'xl/styles.xml': `<styleSheet>${styles}</styleSheet>`,
    'xl/sharedStrings.xml': strings.map((string) => `<si>${string}</si>`).join(''),
  }
  expect(await cellsOf(workbookPackage([shared.join('') + own], parts))).toEqual([
    ...['A1 ~~not~~ due', 'B1 149 99', 'C1 ~~149~~ 99', 'D1 ☑', 'E1 þ', 'F1 ~~149~~', 'G1 ~~old~~'],
  ])
})

it('needs no longer for a text that repeats a word of the markup than for any other', async () => {
  // The run around the text keeps it off the short way for plain strings, so the search for looks
  // does go through it. Nothing measures the time; a slow search would show only through the time
  // limit of the test runner.
  const text = 'vertAlign '.repeat(50_000)
  const workbook = workbookPackage([`<c t="inlineStr"><is><r><t>${text}</t></r></is></c>`])
  expect(await cellsOf(workbook)).toEqual([`A1 ${text}`])
})

it('leaves a text as written that is longer than any cell', async () => {
  const text = '_x0041_'.repeat(40_000)
  // The two cells reach `unescaped` by different ways, one as the result of a formula and one as
  // an inline string.
  const cells = `<c t="str"><v>${text}</v></c><c t="inlineStr"><is><t>${text}</t></is></c>`
  expect(await cellsOf(workbookPackage([cells]))).toEqual([`A1 ${text}`, `B1 ${text}`])
})

it('reads no more of a huge workbook than its first cells and their strings need', async () => {
  const row = (string: number) => `<row><c t="s"><v>${string}</v></c></row>`
  const padding = ' '.repeat(1_000)
  // Sheet and strings each come to over 18 million characters, more than one element may hold, so
  // they must be handed on in pieces. The string "late" is at place 18,000, behind "first" and
  // 17,999 others, and the list has to be read to its end for it. The third cell exceeds
  // `maxCells`, which sets `truncated`.
  const sheet = row(18_000) + row(0) + (row(7) + padding).repeat(18_000)
  const strings = `<si><t>first</t></si>${`<si><t>x</t></si>${padding}`.repeat(17_999)}<si><t>late</t></si>`
  const archive = await openZip(workbookPackage([sheet], { 'xl/sharedStrings.xml': strings }))
  const { sheets, truncated } = await readXlsxWorkbook(archive, { maxCells: 2 })
  expect([sheets[0]?.cells.map(({ value }) => value), truncated]).toEqual([['late', 'first'], true])
})

it.each(['\ufeff', ''])('reads parts in UTF-16, with a mark of their order or without: %j', async (mark) => {
  // The bytes are little-endian in both cases; without the mark, the reader has to tell the
  // encoding from the bytes themselves.
  const utf16 = (text: string) => Buffer.from(mark + text, 'utf16le')
  const archive = await openZip(
    workbookPackage([], {
      'xl/workbook.xml': utf16('<workbook><sheet name="S" sheetId="1"/></workbook>'),
      'xl/worksheets/sheet1.xml': utf16('<worksheet><c><v>250</v></c></worksheet>'),
    }),
  )
  const { sheets } = await readXlsxWorkbook(archive)
  expect(sheets[0]?.cells).toMatchObject([{ ref: 'A1', value: '250' }])
})
