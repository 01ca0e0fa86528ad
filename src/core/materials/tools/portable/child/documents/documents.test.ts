import { expect, test } from 'vitest'
import { sampleBytes } from '../../../../../../../test/support/materials/sample-files'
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
  ['tables and escapes', String.raw`a\cell\{b\}\cell\row c\tab\\\par`, 'a\t{b}\nc\t\\\n'],
  ['the end of a column', String.raw`10\column 20`, '10\n20'],
  ['a footnote apart', String.raw`250{\*\footnote page {\b 1}2}7`, '250 page 12 7'],
  ['a link by its words', String.raw`{\field{\*\fldinst HYPERLINK "x"}{\fldrslt here}}`, 'here'],
  ['no deleted text and no comment', String.raw`pay {\deleted 100}250{\*\annotation why}`, 'pay 250'],
  ['no picture, whatever its bytes', String.raw`a{\pict\bin3 }}{}b`, 'ab'],
  ['a text box once', String.raw`{\shp{\*\shpinst{\sp{\sn x}}{\shptxt box}}{\shprslt box}}`, '\nbox'],
])('RTF: %s', (_, body, text) => {
  expect(rtf(body)).toBe(text)
})

test('an RTF file that is cut short does not pass for whole', () => {
  expect(() => rtf('{half')).toThrow('cut short')
})

test('an old Word file keeps a non-breaking hyphen, and an optional one leaves no trace', async () => {
  expect((await oldWordText(sampleBytes('hyphens.doc'))).trim()).toBe('10\u201120 payments, undefined')
})

test('OpenDocument text keeps lines, cells and footnotes, and leaves out what was deleted or remarked', async () => {
  const cell = (text: string) => `<table:table-cell><text:p>${text}</text:p></table:table-cell>`
  const content = `<office:text>
    <text:tracked-changes><text:p>deleted</text:p></text:tracked-changes>
    <text:h>A<text:s text:c="2"/>&amp;<text:tab/>B</text:h>
    <text:p>250<text:note><text:note-citation>1</text:note-citation><text:p>note</text:p></text:note>due<office:annotation><text:p>why</text:p></office:annotation></text:p>
    <table:table-row>${cell('1')}<table:table-cell/>${cell('3')}</table:table-row></office:text>`
  const odt = zipOf({ mimetype: 'application/vnd.oasis.opendocument.text', 'content.xml': content })
  expect(await odtText(odt)).toBe('A  &\tB\n250 note due\n1\t\t3\n')
})
