import { expect, test } from 'vitest'
import { SAMPLE_WORDS, sampleBytes } from '../../../../../../../test/support/materials/sample-files'
import { zipOf } from '../../../../../../../test/support/materials/zip'
import { odtText } from './odt'
import { oldWordText } from './old-word'
import { rtfText } from './rtf'

const rtf = (body: string) => rtfText(Buffer.from(`{\\rtf1 ${body}}`, 'latin1'))
const FONTS = String.raw`{\fonttbl{\f0\fcharset0 Times;}{\f1\fcharset134{\*\panose 02}\'cb\'ce;}{\f2\fcharset204 Arial;}}`

test.each([
  [
    'the code page of each font',
    String.raw`${FONTS}\f0 caf\'e9 {\f1\'d7\'e2\'bd\'f0}{\f2\'e4\'e0}\'e9`,
    'café 租金даé',
  ],
  ['the code page of the document, with a plain second byte', String.raw`\ansicpg932 \'83A\'95\\`, 'ア表'],
  [
    'Unicode numbers without their substitutes',
    "\\u31199?{\\uc2\\u-28207\\'bd\\'f0}\\u-10179?\\u-8704?!",
    '租金😀!',
  ],
  ['tables and escapes', String.raw`a\cell\{b\}\cell\row c\tab\\\par`, 'a\t{b}\nc\t\\'],
  ['a cell of two paragraphs', String.raw`\intbl a\par b\cell c\cell\row\pard d\par e`, 'a b\tc\nd\ne'],
  [
    'the columns after a merged cell, and in a row that begins farther to the right',
    String.raw`\trowd\cellx2000\cellx3000 a\cell b\cell\row\trowd\cellx1000\cellx2010\cellx3000 c\cell\cell d\cell\row\trowd\trleft2000\cellx3000 e\cell\row`,
    'a\t\tb\nc\t\td\n\t\te',
  ],
  [
    'the columns after a very narrow cell',
    String.raw`\trowd\cellx70\cellx900\cellx2000 a\cell b\cell c\cell\row\trowd\cellx900\cellx2000 d\cell e\cell\row`,
    'a\tb\tc\nd\t\te',
  ],
  [
    'the columns of a table in the middle of the page',
    String.raw`\trowd\trqc\cellx-99\cellx900 a\cell b\cell\row\trowd\trqc\cellx900\cellx2000 c\cell d\cell\row`,
    'a\tb\nc\t\td',
  ],
  [
    'a table in a cell, after the row of which it is a part',
    String.raw`\trowd\cellx5\cellx900\intbl a\par\pard\intbl\itap2 b\nestcell c\nestcell{\*\nesttableprops\trowd\cellx300\cellx600\nestrow}\pard\intbl\cell d\cell\row`,
    'a\td\nb\tc',
  ],
  ['raised digits', String.raw`10{\super 3} 2{\up6 nd} {\super 2\nosupersub 5}`, '10³ 2nd ²5'],
  ['a mark for the optional in the middle of a group', String.raw`{\b\*\cs7\i The rent}{\*\x y}`, 'The rent'],
  ['the end of a column', String.raw`10\column 20`, '10\n20'],
  [
    'what was typed in the font for symbols, or inserted from it',
    String.raw`{\fonttbl{\f3\fcharset2{\*\panose 05}Symbol;}}5 {\f3 m}g \u-3987 ?{\f3\u-3920 ?} {\field{\*\fldinst SYMBOL 177 \\f "Symbol" \\s 12}{\fldrslt\f3 \'b1}}2`,
    '5 μg \uf06d° ±2',
  ],
  [
    'the boxes of a form',
    String.raw`{\fonttbl{\f3\fcharset2 Wingdings;}}{\f3\'fe} yes {\f3 o} no {\field{\*\fldinst SYMBOL 82 \\f "Wingdings 2"}}`,
    '☑ yes ☐ no ☑',
  ],
  [
    'struck words, but no hidden ones',
    String.raw`are {\strike n\'f6}{\b\strike t} due{\v secret}\par\striked1 149\striked0  99`,
    'are ~~nöt~~ due\n~~149~~ 99',
  ],
  ['a footnote apart', String.raw`250{\*\footnote page {\b 1}2}7`, '250 page 12 7'],
  ['a footnote in a table', String.raw`\intbl 250{\footnote\pard a\par b}\cell 7\cell\row`, '250 a b\t7'],
  ['a link by its words', String.raw`{\field{\*\fldinst HYPERLINK "x"}{\fldrslt here}}`, 'here'],
  ['no deleted text and no comment', String.raw`pay {\deleted 100}250{\*\annotation why}`, 'pay 250'],
  ['no picture, whatever its bytes', String.raw`a{\pict\bin3 }}{}b`, 'ab'],
  [
    'headers and footers around the body in which they stand, each once and without the number of a page',
    String.raw`due {\header\pard Muster GmbH\par}{\headerf Muster GmbH}{\footer IBAN\cell DE02\cell\row}{\footerl 2}250`,
    '[header]\nMuster GmbH\ndue 250\n[footer]\nIBAN\tDE02',
  ],
  ['a text box once', String.raw`{\shp{\*\shpinst{\sp{\sn x}}{\shptxt box}}{\shprslt box}}`, 'box'],
])('RTF: %s', (_, body, text) => {
  expect(rtf(body)).toBe(text)
})

test('an RTF file that is cut short does not pass for whole', () => {
  expect(() => rtf('{half')).toThrow('cut short')
})

test('an old Word file keeps a non-breaking hyphen, and an optional one leaves no trace', async () => {
  expect((await oldWordText(sampleBytes('hyphens.doc'))).trim()).toBe('10\u201120 payments, undefined')
})

test('an old Word file keeps the columns of its tables, the letters that are spread out and the raised digits', async () => {
  expect((await oldWordText(sampleBytes('table.doc'))).split('\n')).toEqual([
    ...['Spread out 10³', 'Berth\t\tDue', 'Mooring\t250 a month\t1 May', 'Storage\t\t2 May'],
  ])
})

test('an old Word file keeps what was typed in the font for symbols, or inserted from it', async () => {
  const typed = sampleBytes('signs.doc')
  expect((await oldWordText(typed)).trim()).toBe('5 μg at rest')
  // Word itself writes a bracket for a sign, and its place in the font elsewhere.
  const inserted = typed
    .toString('latin1')
    .replace('\x6d\xf0', '(\0')
    .replace('\x4f\x4a\x04\0\x51\x4a\x04\0', '\x09\x6a\x04\0\xb1\xf0\0\0')
  expect((await oldWordText(Buffer.from(inserted, 'latin1'))).trim()).toBe('5 ±g at rest')
})

test('an old Word file has its headers and footers around it, each once', async () => {
  expect((await oldWordText(sampleBytes('invoice.doc'))).split('\n')).toEqual([
    ...['[header]', 'Muster GmbH, Invoice 2024-17', 'The rent is 250 a month.', 'Thank you.'],
    ...['[footer]', 'IBAN DE02 1203 0000'],
  ])
})

test('an old Word file may name its streams in lower case', async () => {
  const file = sampleBytes('lease.doc').toString('latin1')
  const names = ['WordDocument', '1Table'].map((name) => Buffer.from(name, 'utf16le').toString('latin1'))
  const renamed = names.reduce((text, name) => text.replace(name, name.toLowerCase()), file)
  expect(renamed).not.toBe(file)
  expect(await oldWordText(Buffer.from(renamed, 'latin1'))).toContain(SAMPLE_WORDS.en)
})

test('OpenDocument text keeps lines, cells and footnotes, and leaves out what was deleted or remarked', async () => {
  const content = `<office:text>
    <text:tracked-changes><text:p>deleted</text:p></text:tracked-changes>
    <text:h>A<text:s text:c="2"/>&amp;<text:tab/>B</text:h>
    <text:p>250<text:note><text:note-citation>1</text:note-citation><text:p>note</text:p></text:note> due<office:annotation><text:p>why</text:p></office:annotation></text:p>
    </office:text>`
  expect(await odtText(odtOf(content))).toBe('A  &\tB\n250[^1] due\n[^1]: note')
})

test('OpenDocument text has its headers and footers around it, once and if they are shown', async () => {
  const part = (name: string, text: string, look = '') =>
    `<style:${name} ${look}><text:p>${text}</text:p></style:${name}>`
  const page = `${part('header', 'Muster GmbH')}${part('header-left', 'old', 'style:display="false"')}${part('footer', 'IBAN DE02')}`
  const styles = `<style:master-page>${page}</style:master-page><style:master-page>${page}<style:footer-first/></style:master-page>`
  expect(await odtText(odtOf('<text:p>250</text:p>', { 'styles.xml': styles }))).toBe(
    '[header]\nMuster GmbH\n250\n[footer]\nIBAN DE02',
  )
})

test('OpenDocument text keeps the columns of a table, behind empty and merged cells too', async () => {
  const cell = (text: string) => `<table:table-cell><text:p>${text}</text:p></table:table-cell>`
  const row = (...cells: string[]) => `<table:table-row>${cells.join('')}</table:table-row>`
  const covered = '<table:covered-table-cell table:number-columns-repeated="2"/>'
  const rows = [
    row(cell('1'), '<table:table-cell/>', cell('a</text:p><text:p>b')),
    row(cell('2'), covered, cell('c')),
  ]
  expect(await odtText(odtOf(rows.join('')))).toBe('1\t\ta b\n2\t\t\tc')
})

test('OpenDocument text tells raised digits from those on the line', async () => {
  const style = (name: string, position: string) =>
    `<style:style style:name="${name}" style:family="text"><style:text-properties style:text-position="${position}"/></style:style>`
  const span = (name: string, text: string) => `<text:span text:style-name="${name}">${text}</text:span>`
  const note = '<text:note><text:note-citation>1</text:note-citation><text:p>Act of 2008</text:p></text:note>'
  const words = `10${span('up', '3')} ${span('down', '2')}${span('up', `${note}4`)}`
  const content = `${style('up', 'super 58%')}${style('down', 'sub 58%')}<text:p>${words}</text:p>`
  expect(await odtText(odtOf(content))).toBe('10³ 2[^1]⁴\n[^1]: Act of 2008')
})

test('OpenDocument text has struck words, boxes and formulas', async () => {
  const style = (name: string, look: string, family = 'text') =>
    `<style:style style:name="${name}" style:family="${family}"><style:text-properties ${look}/></style:style>`
  const span = (name: string, text: string) => `<text:span text:style-name="${name}">${text}</text:span>`
  const struck = (how: string) => `style:text-line-through-style="${how}"`
  const content = `<style:font-face style:name="W1" svg:font-family="&apos;Wingdings 2&apos;"/>
    ${style('old', struck('solid'))}${style('new', struck('none'))}${style('box', 'style:font-name="W1"')}
    ${style('past', struck('solid'), 'paragraph')}
    <text:p>a ${span('old', 'no')}${span('old', 't ')}b ${span('box', 'R')}</text:p>
    <text:p text:style-name="past">149 ${span('new', '99')}</text:p>
    <text:p><draw:object xlink:href="./Object 1"/> is 5</text:p>`
  const formula =
    '<math:math><math:semantics><math:msqrt><math:mn>25</math:mn></math:msqrt><math:annotation>sqrt 25</math:annotation></math:semantics></math:math>'
  expect(await odtText(odtOf(content, { 'Object 1/content.xml': formula }))).toBe(
    'a ~~not~~ b ☑\n~~149~~ 99\n√25 is 5',
  )
})

test('OpenDocument text has the looks of named styles, and leaves out what is hidden', async () => {
  const style = (family: string, name: string, look: string, parent = '') =>
    `<style:style style:name="${name}" style:family="${family}" style:parent-style-name="${parent}">${look && `<style:text-properties ${look}/>`}</style:style>`
  const span = (name: string, text: string) => `<text:span text:style-name="${name}">${text}</text:span>`
  const struck = 'style:text-line-through-style="solid"'
  const styles = [
    style('text', 'Old', struck),
    style('text', 'Older', 'fo:color="#ff0000"', 'Old'),
    // Of another family, so that it is another style.
    style('paragraph', 'Old', 'fo:color="#ff0000"'),
    style('text', 'Sign', 'style:text-position="super 58%"'),
    style('paragraph', 'Secret', 'text:display="none"'),
    `<style:header><text:p>${span('Old', '1 Old St')}</text:p></style:header>`,
  ]
  const content = `${style('text', 'T1', '', 'Older')}${style('text', 'T2', 'text:display="none"')}
    ${style('paragraph', 'P1', struck, 'Secret')}${style('text', 'T3', 'text:display="true"')}
    <text:p text:style-name="Old">${span('Older', '149 EUR')} 99 EUR, ${span('T1', '500')} 600${span('Sign', '1')}</text:p>
    <text:p>Delivery is ${span('T2', 'not <text:note><text:note-citation>1</text:note-citation><text:p>n</text:p></text:note>')}included</text:p>
    <text:list><text:list-item><text:p text:style-name="P1">secret</text:p></text:list-item></text:list>
    <text:p text:style-name="P1">a${span('T3', 'shown')}</text:p>
    <text:section text:display="none"><text:p>${span('Old', 'secret')}</text:p></text:section>`
  expect(await odtText(odtOf(content, { 'styles.xml': styles.join('') }))).toBe(
    '[header]\n~~1 Old St~~\n~~149 EUR~~ 99 EUR, ~~500~~ 600¹\nDelivery is included\n~~shown~~',
  )
})

test('OpenDocument text has the numbers of its clauses and headings', async () => {
  const level = (kind: string, at: number, look: string) => `<text:${kind} text:level="${at}" ${look}/>`
  const styles = `<text:outline-style>${level('outline-level-style', 1, 'style:num-format="I"')}</text:outline-style>
    <text:list-style style:name="L">
    ${level('list-level-style-number', 1, 'style:num-format="1" style:num-suffix="."')}
    ${level('list-level-style-number', 2, 'style:num-format="a" text:display-levels="2" style:num-suffix=")"')}
    ${level('list-level-style-bullet', 3, 'text:bullet-char="•"')}</text:list-style>`
  const item = (inner: string, look = '') => `<text:list-item ${look}>${inner}</text:list-item>`
  const list = (inner: string, look = '') => `<text:list ${look}>${inner}</text:list>`
  const words = '<text:p>x</text:p>'
  const heading = '<text:h text:outline-level="1">h</text:h>'
  const content = [
    heading,
    list(
      item(words + words) + item(words + list(item(words) + item(words))),
      'text:style-name="L" xml:id="1"',
    ),
    heading,
    list(item(list(item(words + list(item(words))))), 'text:style-name="L" text:continue-list="1"'),
    list(item(words), 'text:style-name="L" text:continue-numbering="true"'),
    list(item(words, 'text:start-value="7"') + item(words), 'text:style-name="L"'),
    words,
  ]
  expect((await odtText(odtOf(styles + content.join('')))).split('\n')).toEqual([
    ...['I h', '1. x', 'x', '2. x', '2.a) x', '2.b) x', 'II h', '2.c) x', 'x', '3. x', '7. x', '8. x', 'x'],
  ])
})

test('OpenDocument text shows the bullets that carry an answer', async () => {
  const lists = Array.from('✓✗☐+•\uf0b7–', (bullet, at) => [
    `<text:list-style style:name="${at}"><text:list-level-style-bullet text:level="1" text:bullet-char="${bullet}"/></text:list-style>`,
    `<text:list text:style-name="${at}"><text:list-item><text:p>x</text:p></text:list-item></text:list>`,
  ])
  expect(await odtText(odtOf(lists.flat().join('')))).toBe('✓ x\n✗ x\n☐ x\n+ x\nx\nx\n– x')
})

test.each([
  ['Wingdings 2', '\uf050', '✓ x'],
  ['Wingdings', '\uf0a8', '☐ x'],
  // A diamond.
  ['Symbol', '\uf0a8', 'x'],
])('OpenDocument text shows a bullet in its font: %s', async (font, bullet, text) => {
  const list = `<text:list-style style:name="L"><text:list-level-style-bullet text:level="1" text:bullet-char="${bullet}"><style:text-properties style:font-name="${font}"/></text:list-level-style-bullet></text:list-style>
    <text:list text:style-name="L"><text:list-item><text:p>x</text:p></text:list-item></text:list>`
  expect(await odtText(odtOf(list))).toBe(text)
})

function odtOf(content: string, parts = {}): Buffer {
  return zipOf({ mimetype: 'application/vnd.oasis.opendocument.text', 'content.xml': content, ...parts })
}
