/*
 * Runs the copy listener on small pages and compares the HTML it hands to the clipboard. Each row
 * holds a page with two "|" marks and the HTML expected for what lies between them. The plain text
 * that is set along with it is recorded but not compared.
 */
import { fireEvent } from '@testing-library/react'
import { expect, test } from 'vitest'
import { copySelectionPlainly } from './copy-selection'

/** What is copied of a page whose selection goes from one "|" to the other. */
function copied(page: string): string | undefined {
  // Every "|" becomes a marker element, so a page can use that sign for nothing else.
  document.body.innerHTML = page.replaceAll('|', '<wbr>')
  const range = document.createRange()
  const [start, end] = document.querySelectorAll('wbr')
  if (start === undefined || end === undefined) throw new Error('The page has no selection')
  range.setStartAfter(start)
  range.setEndBefore(end)
  getSelection()?.removeAllRanges()
  getSelection()?.addRange(range)
  const given = new Map<string, string>()
  const stop = copySelectionPlainly()
  // Fired at a marker, the event bubbles to the listener on the document.
  fireEvent.copy(start, { clipboardData: { setData: (type: string, data: string) => given.set(type, data) } })
  // Otherwise the listener would still answer in the next row.
  stop()
  return given.get('text/html')
}

/**
 * These stand behind no flag, so seenText drops all three.
 */
const UNSEEN = '\u{e0070}\u{e0061}\u{e0079}'

// In the cites row, removing "[1]" also trims the blank before it, which turns "so ." into "so.".
test.each([
  [
    'bold words and web links, without the look',
    '<p class="lead" style="color: white">|Take <b class="x">this</b>, see <a class="y" href="https://a.example/" title="a">A</a>.|</p>',
    'Take <b>this</b>, see <a href="https://a.example/">A</a>.',
  ],
  [
    'neither cites nor marks nor links within the window',
    '<div>|<p>It says so <button>[1]</button><button>[2]</button>.</p><p><span class="origin">Both</span></p><a href="#risks">Risks</a>|</div>',
    '<p>It says so.</p><a>Risks</a>',
  ],
  ['words of an item as words', '<ul><li>One |two| three</li></ul>', 'two'],
  ['a part of bold words in bold', '<p><b>One |two| three</b></p>', '<b>two</b>'],
  [
    'items with their list',
    '<ol start="3"><li>One |two</li><li value="5">three| four</li></ol>',
    '<ol start="3"><li>two</li><li value="5">three</li></ol>',
  ],
  [
    'cells with their table',
    '<table><tbody><tr><td>1</td><td data-align="right">|2</td><td></td><td>3|</td></tr></tbody></table>',
    '<table><tbody><tr><td>2</td><td></td><td>3</td></tr></tbody></table>',
  ],
  ['the lines of a message', '<p class="bubble">|a\nb|</p>', 'a<br>b'],
  ['no letters that nobody sees', `<p>|Rest${UNSEEN}.|</p>`, 'Rest.'],
])('copies %s', (_, page, html) => {
  expect(copied(page)).toBe(html)
})
