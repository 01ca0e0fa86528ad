/*
 * Checks both clipboard forms that copiedText makes from parsed Markdown. The table of cases
 * compares plain text in each row and rich text only where the row gives some; the last test looks
 * at rich text alone. Both share one resolver, which decides which links get an address.
 */
import { expect, it } from 'vitest'
import { DOUBT_SIGN } from '../../../shared/markdown/doubt-lines'
import { readMarkdown } from '../prose/markdown'
import { copiedText } from './copied-text'

/**
 * Only S1 has an address, so the link to S9 must come out as its bare label.
 */
const resolve = (target: string) => (target === 'S1' ? 'https://a.example/?x=1&y=2' : null)

it.each([
  ['**Yes.** See [A](S1), [B](S9) [S2]', 'Yes. See A (https://a.example/?x=1&y=2), B [2]', null],
  ['a\nb\n\n### C', 'a\nb\n\nC', '<p>a<br>b</p><h3>C</h3>'],
  ['a&#10;&#x2028;b', 'a  b', null],
  ['- a\n  - b\n- c\n\n3. d\n4. e', '- a\n  - b\n- c\n\n3. d\n4. e', null],
  [
    '3. a\n\n5. b\n6. c',
    '3. a\n5. b\n6. c',
    '<ol start="3"><li><p>a</p></li><li value="5"><p>b</p></li><li><p>c</p></li></ol>',
  ],
  ['1. a\n   - x\n   1. y\n1. b\n1. c', '1. a\n   - x\n   1. y\n2. b\n3. c', null],
  ['|a|b|\n|-|-|\n|1 < 2|`x`|', 'a\tb\n1 < 2\tx', null],
  [
    `- a\n\n  ${DOUBT_SIGN}GPT: b  \n  Claude: c\n- ▲ DAX`,
    '- a\n  ▲ GPT: b\n  Claude: c\n- ▲ DAX',
    '<ul><li><p>a</p><p><small>▲ GPT: b<br>Claude: c</small></p></li><li><p>▲ DAX</p></li></ul>',
  ],
  ['> Hi,\n>\n> *Ann*', 'Hi,\n\nAnn', '<blockquote><p>Hi,</p><p><em>Ann</em></p></blockquote>'],
  [
    '```js\nif (a && b)\n\n  c()\n```',
    'if (a && b)\n\n  c()',
    '<pre><code>if (a &#38;&#38; b)\n\n  c()\n</code></pre>',
  ],
])('copies %j as it is read', (markdown, plain, html) => {
  const copied = copiedText(readMarkdown(markdown), resolve)
  expect(copied.plain).toBe(plain)
  // A null in the row means that its rich text is not compared.
  if (html !== null) expect(copied.html).toBe(html)
})

// The words `<b>` must arrive escaped, as text and not as a tag.
it('makes links, tables and lists of rich text, and no markup of the words', () => {
  const { html } = copiedText(readMarkdown('[A](S1) <b>\n\n|a|\n|-|\n|1|\n\n2. x'), resolve)
  expect(html).toBe(
    '<p><a href="https://a.example/?x=1&#38;y=2">A</a> &#60;b&#62;</p>' +
      '<table><tr><th>a</th></tr><tr><td>1</td></tr></table><ol start="2"><li><p>x</p></li></ol>',
  )
})
