/*
 * Pins down how the markup of documents and slides becomes lines of plain text. Small helpers
 * build fragments of XML, `linesOf` runs the story reader over them to its end, and each case
 * compares the resulting lines with those expected. The fragments have no declared namespaces and
 * mostly no enclosing document, so the reader has to manage with bare tags. The last test is the
 * exception: it looks at the pauses of the readers of rules and styles, not at their results.
 */
import { expect, it } from 'vitest'
import { runSteps } from '../../../../tasks/steps'
import { readStyles } from '../named-styles'
import { storyLines } from '.'
import { readNumbering } from './read-numbering'
import { Styles } from './styles'

/**
 * Text without content gives one empty line, not an empty list, hence [''] where a row holds
 * nothing.
 */
const linesOf = (xml: string) => runSteps(storyLines(xml)).split('\n')
const run = (text: string, look = '') => `<w:r>${look && `<w:rPr>${look}</w:rPr>`}<w:t>${text}</w:t></w:r>`
const paragraph = (text: string) => `<w:p>${run(text)}</w:p>`
const cell = (inner: string, look = '') => `<w:tc><w:tcPr>${look}</w:tcPr>${inner}</w:tc>`
const row = (...cells: string[]) => `<w:tr>${cells.join('')}</w:tr>`
const EMPTY = cell('<w:p/>')

// Tabs stand for columns, so that a value stays under its heading. "Fee" over three columns is
// followed by three tabs: two for the columns it covers and one before the next cell. The rows of
// an inner table come behind the line of the outer row, whose own cell stays empty.
it.each([
  ['an empty cell', [cell(paragraph('Mooring')), EMPTY, cell(paragraph('250'))], ['Mooring\t\t250']],
  [
    'a merged cell',
    [cell(paragraph('Fee'), '<w:gridSpan w:val="3"/>'), cell(paragraph('300'))],
    ['Fee\t\t\t300'],
  ],
  ['columns left free', ['<w:trPr><w:gridBefore w:val="2"/></w:trPr>', cell(paragraph('9'))], ['\t\t9']],
  [
    'several paragraphs and a tab in a cell',
    [cell(`${paragraph('a')}<w:p>${run('b')}<w:tab/>${run('c')}</w:p>`), cell(paragraph('d'))],
    ['a b c\td'],
  ],
  ['a table in a cell', [cell(row(cell(paragraph('1')), EMPTY)), cell(paragraph('out'))], ['\tout', '1\t']],
  ['a frame around paragraphs', [cell(paragraph('a') + paragraph('b'))], ['a', 'b']],
  ['nothing', [EMPTY, EMPTY], ['']],
])('writes a row with %s as one line, with its columns kept', (_, cells, lines) => {
  expect(linesOf(`<w:tbl>${row(...cells)}</w:tbl>`)).toEqual(lines)
})

// The "hMerge" cell is already covered by the span of 2. Were it counted as well, there would be
// three tabs before the 9.
it('keeps the columns of a table on a slide', () => {
  const cells =
    '<a:tc gridSpan="2"><a:p><a:t>Fee</a:t></a:p></a:tc><a:tc hMerge="1"><a:p/></a:tc><a:tc><a:p><a:t>9</a:t></a:p></a:tc>'
  expect(linesOf(`<a:tbl><a:tr>${cells}</a:tr></a:tbl>`)).toEqual(['Fee\t\t9'])
})

// The box interrupts a paragraph that is still open. Its words join that line, its table waits
// until the paragraph ends, and "C" must not be lost in between.
it('puts a table in a text box behind the paragraph around it, and goes on', () => {
  const table = `<w:tbl>${row(cell(paragraph('1')), cell(paragraph('2')))}</w:tbl>`
  const box = `<w:txbxContent>${paragraph('B')}${table}</w:txbxContent>`
  expect(linesOf(`<w:p>${run('A')}${box}${run('C')}</w:p>${paragraph('D')}`)).toEqual(['A B C', '1\t2', 'D'])
})

// Choice and fallback hold the same sign, so reading both would give "μμ".
it.each([
  ['<w:sym w:font="Symbol" w:char="F06D"/>', run('μ'), 'μ'],
  ['<w16se:symEx w16se:char="1F642"/>', run('🙂'), '🙂'],
])('shows one of two ways of writing the same: case %#', (choice, fallback, line) => {
  const both = `<mc:Choice>${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback>`
  expect(linesOf(`<w:p>${both}</w:p>`)).toEqual([line])
})

// On a slide, "sym" names a font, while in a document the same local name inserts a sign. Mixing
// them up would put a stray sign into the 250.
it('takes no font of a slide for a sign', () => {
  const look = '<a:rPr><a:latin typeface="Arial"/><a:sym typeface="Arial"/></a:rPr>'
  expect(linesOf(`<a:p><a:r>${look}<a:t>2</a:t></a:r><a:r>${look}<a:t>50</a:t></a:r></a:p>`)).toEqual(['250'])
})

// Both runs name the font, but only the "ü" that stands alone is a tick; the "ü" of "über" stays a
// letter.
it('reads a lone sign of a slide in its font of symbols, and no word beside it', () => {
  const look = '<a:rPr><a:sym typeface="Wingdings"/></a:rPr>'
  const both = `<a:r>${look}<a:t>ü</a:t></a:r><a:r>${look}<a:t> über</a:t></a:r>`
  expect(linesOf(`<a:p>${both}</a:p>`)).toEqual(['✓ über'])
})

const RAISED = '<w:vertAlign w:val="superscript"/>'
// Left on the line, 10³ would read as 103. Letters such as "nd" stay as they are. A look inside
// "pPr" belongs to the paragraph mark and must not raise the 250. On slides a baseline above zero
// raises, and one below zero leaves the digit plain.
it.each([
  [`${run('10')}${run('3', RAISED)}${run(' kg')}`, '10³ kg'],
  [`${run('10')}${run('-12', RAISED)}`, '10⁻¹²'],
  [`${run('May 2')}${run('nd', RAISED)}`, 'May 2nd'],
  [`<w:pPr><w:rPr>${RAISED}</w:rPr></w:pPr>${run('250')}`, '250'],
  ['<a:r><a:rPr baseline="30000"/><a:t>2</a:t></a:r><a:r><a:rPr baseline="-25000"/><a:t>2</a:t></a:r>', '²2'],
  [`<m:e>${run('10')}</m:e><m:sup>${run('6')}</m:sup>`, '10⁶'],
  [`<m:num>${run('1')}</m:num><m:den>${run('2')}</m:den>`, '1/2'],
])('tells raised digits from those on the line: case %#', (runs, line) => {
  expect(linesOf(`<w:p>${runs}</w:p>`)).toEqual([line])
})

const part = (name: string, inner: string) => `<m:${name}>${inner}</m:${name}>`
/**
 * The properties of a formula part: given('d', { begChr: '[' }) makes a "dPr" that holds a
 * "begChr" with the value "[".
 */
const given = (name: string, signs: Record<string, string>) =>
  part(
    `${name}Pr`,
    Object.entries(signs)
      .map(([sign, value]) => `<m:${sign} m:val="${value}"/>`)
      .join(''),
  )
/**
 * One element made of several runs. sum('0') + sum('1') are two elements, between which a
 * separator belongs; sum('x', '+3') is one, without any.
 */
const sum = (...words: string[]) => part('e', words.map((word) => run(word)).join(''))
// On one line, brackets and spaces must keep the value: 12+6/3 would be 14 instead of 6, and 2 1/2
// without its space would be 21/2.
it.each([
  [run('2') + part('d', sum('x', '+3')) + run('=10'), '2(x+3)=10'],
  [part('d', given('d', { begChr: '[', sepChr: ';', endChr: '[' }) + sum('0') + sum('1')), '[0;1['],
  [part('d', given('d', { begChr: '|', endChr: '|' }) + sum('x')), '|x|'],
  [part('rad', `<m:deg/>${sum('16', '+9')}`), '√(16+9)'],
  [part('rad', part('deg', run('3')) + sum('27')), '³√27'],
  [run('2') + part('f', part('num', run('1')) + part('den', run('2'))), '2 1/2'],
  [part('f', part('num', run('1')) + part('den', run('a'))) + run('b'), '1/a b'],
  [part('f', part('num', run('12+6')) + part('den', run('3'))), '(12+6)/3'],
  [part('sSup', sum('x') + part('sup', run('n'))) + run('y'), 'x^n y'],
  [
    part('nary', given('nary', { chr: '∑' }) + part('sub', run('i=1')) + part('sup', run('n')) + sum('i')),
    '∑_(i=1)^n i',
  ],
  [part('m', part('mr', sum('1') + sum('2')) + part('mr', sum('3') + sum('4'))), '1 2; 3 4'],
])('writes a formula on the line: %#', (formula, line) => {
  expect(linesOf(`<w:p>${run('so ')}<m:oMath>${formula}</m:oMath>${run(' is it')}</w:p>`)).toEqual([
    `so ${line} is it`,
  ])
})

const struck = (text: string) => run(text, '<w:strike/>')
const onSlide = (text: string, look: string) => `<a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r>`
// Neighbouring struck runs share one pair of marks, and the space at their end moves outside it.
// Marks do not reach across cells. A value of "0" or "noStrike" switches the look off.
it.each([
  [
    `<w:p>${run('Pets are ')}${struck('no')}${struck('t ')}${run('allowed')}</w:p>`,
    ['Pets are ~~not~~ allowed'],
  ],
  [
    `<w:p>${run('149', '<w:dstrike/>')}</w:p><w:p>${run('99', '<w:strike w:val="0"/>')}</w:p>`,
    ['~~149~~', '99'],
  ],
  [row(cell(`<w:p>${struck('149')}</w:p>`), cell(`<w:p>${struck('99')}</w:p>`)), ['~~149~~\t~~99~~']],
  [
    `<a:p>${onSlide('149', 'strike="sngStrike"')}${onSlide(' 99', 'strike="noStrike"')}</a:p>`,
    ['~~149~~ 99'],
  ],
  [`<w:p>${run('a')}${run('secret', '<w:vanish/>')}${run('b', '<w:vanish w:val="0"/>')}</w:p>`, ['ab']],
])('marks struck words, and leaves out hidden ones: %#', (xml, lines) => {
  expect(linesOf(xml)).toEqual(lines)
})

// The sign may come as a "sym" element or as plain text in that font, where "þ" has the code FE,
// the same place as F0FE.
it.each([
  ['<w:sym w:font="Wingdings" w:char="F0FE"/> <w:sym w:font="Wingdings" w:char="F06F"/>', '☑☐'],
  ['<w:sym w:font="Wingdings 2" w:char="F052"/> <w:sym w:font="Wingdings 2" w:char="F0A3"/>', '☑☐'],
  [run('þ \uf0a8', '<w:rFonts w:ascii="Wingdings"/>') + run(' no'), '☑ ☐ no'],
  ['<a:r><a:rPr><a:latin typeface="Wingdings"/></a:rPr><a:t>ý</a:t></a:r>', '☒'],
])('tells ticked boxes from others: %#', (runs, line) => {
  expect(linesOf(`<w:p>${runs}</w:p>`)).toEqual([line])
})

/**
 * The letter stands in a paragraph of its own, and `more` adds content to that same paragraph.
 */
const letter = (more = '') => `<w:p><w:pPr><w:framePr w:dropCap="drop"/></w:pPr>${run('T')}${more}</w:p>`
it.each([
  ['its word', paragraph('a') + letter() + paragraph('he rent') + paragraph('b'), ['a', 'The rent', 'b']],
  ['no other cell', row(cell(letter()), cell(paragraph('250'))), ['T\t250']],
  ['no text box in it', letter(paragraph('box') + run('due')) + paragraph('b'), ['T box due', 'b']],
])('joins a large first letter to %s', (_, xml, lines) => {
  expect(linesOf(xml)).toEqual(lines)
})

// "checked" goes before "default", and without a value it means ticked. The result of a list
// counts from 0, so 1 is "yes". Each field is used twice, to show that the first leaves nothing
// behind for the second.
it.each([
  ['<w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox>', '☒'],
  ['<w:checkBox><w:default w:val="1"/><w:checked w:val="0"/></w:checkBox>', '☐'],
  ['<w:checkBox><w:default w:val="1"/></w:checkBox>', '☒'],
  ['<w:checkBox/>', '☐'],
  [
    '<w:ddList><w:result w:val="1"/><w:default w:val="0"/><w:listEntry w:val="no"/><w:listEntry w:val="yes"/></w:ddList>',
    'yes',
  ],
])('tells what is ticked or chosen in an old form: case %#', (field, shown) => {
  const begin = `<w:r><w:fldChar w:fldCharType="begin"><w:ffData>${field}</w:ffData></w:fldChar></w:r>`
  expect(linesOf(`<w:p>${run('paid: ')}${begin}${run(', ')}${begin}</w:p>`)).toEqual([
    `paid: ${shown}, ${shown}`,
  ])
})

// A reader that called itself for each level would run out of call stack at this depth.
it('survives tables that are nested without end', () => {
  const deep = 30_000
  const xml =
    '<w:tr><w:tc>'.repeat(deep) + paragraph('x') + '</w:tc></w:tr>'.repeat(deep) + paragraph('after')
  expect(linesOf(xml)).toEqual(['x', 'after'])
})

it('lets others have a turn while it reads the rules and styles of a large file', () => {
  // Spreading a generator collects what it yields and drops what it returns, so the length is the
  // number of pauses: at least one for each of the 2 × 500 tags.
  const pauses = [
    ...readNumbering('<w:num w:numId="1"/>'.repeat(500), new Styles(new Map())),
    ...readStyles('<w:style w:styleId="a"/>'.repeat(500)),
  ]
  expect(pauses.length).toBeGreaterThanOrEqual(1_000)
})
