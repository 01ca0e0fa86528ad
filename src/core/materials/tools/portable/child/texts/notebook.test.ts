/*
 * Checks notebookText on notebooks built in memory, so no file is read. Small helpers build cells
 * and outputs, and textOf wraps them in a notebook and keeps only the text. Tests that need the
 * picture count, the older form or a null result call notebookText themselves.
 */
import { expect, test } from 'vitest'
import { notebookText } from './notebook'

const PNG = 'iVBORw0KGgo'.repeat(100)
const code = (source: unknown, ...outputs: object[]) => ({ cell_type: 'code', source, outputs })
const words = (source: unknown, more = {}) => ({ cell_type: 'markdown', source, ...more })
const shown = (data: object) => ({ output_type: 'display_data', data })
const textOf = (...cells: object[]) =>
  notebookText(JSON.stringify({ cells, metadata: {}, nbformat: 4 }))?.text

test('a notebook is its text, its code and its results, with a note in place of each picture', () => {
  const cells = [
    words(['# Rents\n', 'by year']),
    code(
      ['rents.plot()\n', 'rents'],
      { output_type: 'stream', name: 'stdout', text: ['two rows\n'] },
      shown({ 'image/png': PNG, 'text/plain': ['<Figure size 640x480 with 1 Axes>'] }),
      { output_type: 'execute_result', data: { 'text/plain': '   rent\n0  250', 'text/html': '<table>' } },
    ),
    code('1/0', {
      output_type: 'error',
      traceback: ['\x1b[0;31mZeroDivisionError\x1b[0m', 'division by zero'],
    }),
    code([]),
  ]
  expect(notebookText(JSON.stringify({ cells }))).toEqual({
    text: `# Rents
by year

[code]
rents.plot()
rents

[result]
two rows
<Figure size 640x480 with 1 Axes>
[picture 1: not read]
   rent
0  250

[code]
1/0

[result]
ZeroDivisionError
division by zero`,
    pictures: 1,
  })
})

test.each([
  [
    'pasted into the text',
    words(`a ![b](data:image/png;base64,${PNG}) c`),
    'a ![b]([picture 1: not read]) c',
  ],
  [
    'attached to it',
    words('a', { attachments: { 'b.png': { 'image/png': PNG } } }),
    'a\n\n[picture 1: not read]',
  ],
  [
    'that a page would draw',
    code('', shown({ 'application/vnd.plotly.v1+json': {}, 'text/html': '<script>draw()</script>' })),
    '[result]\n[picture 1: not read]',
  ],
])('a picture %s is noted', (_, cell, text) => expect(textOf(cell)).toBe(text))

// The plain form matches "<…>", so the page's text replaces it. As that leaves some text and no
// image type is present, no picture is noted.
test('a result that is only shown as a page gives the text of that page', () => {
  const table = shown({
    'text/plain': '<Styler at 0x7f>',
    'text/html': '<style>td {}</style><p>Rent: 250</p>',
  })
  expect(textOf(code('', table))).toBe('[result]\nRent: 250')
})

test('a notebook of the older form is read, and any other file is none', () => {
  const cells = [
    { cell_type: 'code', input: ['1 + 1'], outputs: [{ output_type: 'pyout', text: ['2'], png: PNG }] },
  ]
  expect(notebookText(JSON.stringify({ worksheets: [{ cells }] }))?.text).toBe(
    '[code]\n1 + 1\n\n[result]\n2\n[picture 1: not read]',
  )
  // The first is valid JSON of the wrong shape, the second breaks off and fails to parse; both
  // must give null instead of throwing.
  expect([notebookText('{"cells": 5}'), notebookText('{"cells"')]).toEqual([null, null])
})
