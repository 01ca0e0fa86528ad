import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, describe, expect, it } from 'vitest'
import { DOUBT_SIGN } from '../../../shared/markdown/doubt-lines'
import { LinkScope } from '../../state/question/link-scope'
import '../../texts/i18n'
import { readLine } from './blocks'
import { ChatProse } from './chat-prose'
import { ConclusionText } from './conclusion-text'
import { inline } from './inline'
import { readMarkdown } from './markdown'
import { tableAt } from './pipe-table'
import { SummaryText } from './summary-text'

afterEach(cleanup)

/** Without attributes. Every target leads to a page, so whatever is taken for a link shows as one. */
const pageOf = (target: string) => (target.startsWith('https:') ? target : 'https://page.example/')
const shapeOf = (node: ReactNode) =>
  renderToStaticMarkup(<LinkScope value={pageOf}>{node}</LinkScope>).replace(/<(\w+) [^>]*>/g, '<$1>')

it.each([
  ['1) Freezing', 'Yes.', 'is-numbered', '<b>1) Freezing:</b> Yes.'],
  ['It keeps well.', 'For a month.', '', '<b>It keeps well.</b> For a month.'],
  ['2) 保存多久', '一个月。', 'is-numbered', '<b><span>2) 保存多久：</span></b><span>一个月。</span>'],
])('the point %j reads as one text', (heading, text, look, drawn) => {
  const point = <SummaryText summary={{ lead: 'Yes.', points: [{ heading, text }] }} />
  expect(shapeOf(point)).toContain(`<li>${drawn}</li>`)
  expect(renderToStaticMarkup(point)).toContain(`"chat-verdict__points${look && ` ${look}`}"`)
})

it('draws what the other AI says small, and no line that a reply has written like it', () => {
  const text = `Up:\n\n▲ DAX 1.2 %\n\n${DOUBT_SIGN}GPT: **0.2** %`
  const small =
    '<p dir="auto" class="chat-prose__doubt"><span data-dot="warn">GPT: <strong>0.2</strong> %</span></p>'
  expect(renderToStaticMarkup(<ChatProse text={text} />)).toContain(`<p dir="auto">▲ DAX 1.2 %</p>${small}`)
  const point = { heading: '1) DAX', text: `1.2 %\n\n${DOUBT_SIGN}GPT: 0.2 %` }
  expect(shapeOf(<SummaryText summary={{ lead: 'Up.', points: [point] }} />)).toContain(
    '<b>1) DAX:</b> 1.2 %<div><p><span>GPT: 0.2 %</span></p></div></li>',
  )
})

it.each([
  ['I don’t', 'I don’t', '<div lang="en"'],
  ['他说“好”', '<span lang="zh">他说“好”</span>', '<div lang="zh"'],
  ['An em dash is “破折号” in Chinese', 'An em dash is “破折号” in Chinese', '<div lang="en"'],
  ['用 React 的 useEffect', '<span lang="zh">用 React 的 useEffect</span>', '<div lang="zh"'],
  ['“42”', '“42”', '<div class'],
])('%s is set in the marks of its own language, whatever the window’s', (text, line, whole) => {
  expect(renderToStaticMarkup(inline(text))).toBe(line)
  expect(renderToStaticMarkup(<ChatProse text={text} />)).toContain(whole)
})

describe('a line', () => {
  it('leaves no gap behind full-width punctuation, whatever follows', () => {
    const line = '**先数。** 看 3 天。 [S2]（约 `a， b` 杯）'
    const drawn = '<strong>先数。</strong>看 3 天。[2]（约 <code>a， b</code> 杯）'
    expect(shapeOf(<ChatProse text={`${line}\n${line}`} />)).toBe(`<div><p>${drawn}<br/>${drawn}</p></div>`)
    expect(shapeOf(<ChatProse text={line.replace('， ', ' ')} />)).toContain(
      '<strong>先数。</strong>看 3 天。[2]',
    )
  })

  it.each([
    ['a **b `c`** d [S12]', 'a <strong>b <code>c</code></strong> d [12]'],
    ['*Not* **a *b* c**, VAT* and fee*', '<em>Not</em> <strong>a <em>b</em> c</strong>, VAT* and fee*'],
    ['P*r*(1+r)**n, 3万*12*2年, 2 ** 3 ** 4', 'P*r*(1+r)**n, 3万*12*2年, 2 ** 3 ** 4'],
    ['`**a**` **open', '<code>**a**</code> **open'],
    ['[trial]( S1 ) [none](S0)', '<a>trial</a> [none](S0)'],
    ['See https://a.example/x?!', 'See <a>https://a.example/x</a>?!'],
    [
      '[a](https://a.example/x_(y)) https://a.example/x_(y)[S1]）**好**',
      '<a>a</a> <a>https://a.example/x_(y)</a><span>[1]）</span><strong>好</strong>',
    ],
    ['见https://a.example/x。好', '见<a>https://a.example/x</a>。好'],
    ['[go](javascript:alert(1)) ![x](data:text/html,y)', '[go](javascript:alert(1)) ![x](data:text/html,y)'],
    ['**<script>x</script>**', '<strong>&lt;script&gt;x&lt;/script&gt;</strong>'],
  ])('draws %s', (text, shape) => expect(shapeOf(inline(text))).toBe(shape))

  it('hands cites to their renderer, also inside bold but not inside code', () => {
    const drawn = inline('[S0] **x[S3]** `[S4]`', true, (id) => <i>{id}</i>)
    expect(shapeOf(drawn)).toBe('<i>S0</i> <strong>x<i>S3</i></strong> <code>[S4]</code>')
  })

  it('keeps a stop with the cite before it', () => {
    const drawn = inline('是[S1][S2]。好[S3]”， x[S4] (y)', true, (id) => <i>{id}</i>)
    expect(shapeOf(drawn)).toBe(
      '是<i>S1</i><span><i>S2</i>。</span>好<span><i>S3</i>”，</span>x<i>S4</i> (y)',
    )
  })
})

it.each([
  ['## Costs', 'heading', ['Costs']],
  ['####### Costs', 'paragraph', ['####### Costs']],
  ['1. Test at 3.5 bar. 2. Buy', 'numbered', ['Test at 3.5 bar.', 'Buy']],
  ['1、买 2、卖', 'numbered', ['买', '卖']],
  ['Do this: 1. Test 2. Buy', 'paragraph', ['Do this: 1. Test 2. Buy']],
  ['• a', 'bullets', ['a']],
])('reads the line %j as %s', (text, kind, lines) => {
  expect(readLine(text)).toEqual({ kind, lines })
})

describe('several lines', () => {
  it.each([
    [
      'Python',
      '```python\ndef f(x):\n    return x**2  # **now** [S1]\n• x\n```',
      '<figure><figcaption>python<button>Copy code</button></figcaption>' +
        '<pre><code>def f(x):\n    return x**2  # **now** [S1]\n• x</code></pre></figure>',
    ],
    ['a heading above text', '### Costs\nare *low*', '<p><b>Costs</b></p><p>are <em>low</em></p>'],
    ['single line breaks', 'a\r\nb', '<p>a<br/>b</p>'],
    [
      'lists within a list under an intro line',
      'Do:\n- a\n  - b [S1]\n    1. c\n- d',
      '<p>Do:</p><ul><li><p>a</p><ul><li><p>b [1]</p><ol><li><p>c</p></li></ol></li></ul></li><li><p>d</p></li></ul>',
    ],
    [
      'typographic bullets',
      'Do:\n• a\n  • b',
      '<p>Do:</p><ul><li><p>a</p><ul><li><p>b</p></li></ul></li></ul>',
    ],
    [
      'boxes to tick off, but not code or a cite',
      '- [ ] **a**\n- [x] b\n- `[ ] c`\n- [S1] d',
      '<ul><li><p>☐ <strong>a</strong></p></li><li><p>☑ b</p></li><li><p><code>[ ] c</code></p></li><li><p>[1] d</p></li></ul>',
    ],
    ['items of one line', '1) a 2) b\n\nc', '<ol><li>a</li><li>b</li></ol><p>c</p>'],
    [
      'items that only mention a number',
      '1. Take version 2. It runs.\n2. Go',
      '<ol><li><p>Take version 2. It runs.</p></li><li><p>Go</p></li></ol>',
    ],
    [
      'steps that count on right below a heading, but no year',
      '**Today**\n1. a\n\n**Tomorrow**\n2. b\n3. c\n\nIn\n2027. d',
      '<p><strong>Today</strong></p><ol><li><p>a</p></li></ol>' +
        '<p><strong>Tomorrow</strong></p><ol><li><p>b</p></li><li><p>c</p></li></ol><p>In<br/>2027. d</p>',
    ],
    [
      'a requested text, with a quote in it, and a rule',
      '> a\n> > b\n\n---',
      '<figure><button>Copy</button><blockquote><p>a</p><blockquote><p>b</p></blockquote></blockquote></figure><hr>',
    ],
    [
      'the message to send in a step',
      '1. Write:\n   > a',
      '<ol><li><p>Write:</p><figure><button>Copy</button><blockquote><p>a</p></blockquote></figure></li></ol>',
    ],
    [
      'bold text beside Chinese punctuation',
      '**注意：**看**“这里”**吧\n2 ** 3 ** 4',
      '<p><strong>注意：</strong>看<strong>“这里”</strong>吧<br/>2 ** 3 ** 4</p>',
    ],
    [
      'stars that multiply',
      '0.045*20*1000 = 900\nP*r*(1+r)**n / ((1+r)**n - 1)\n**S**tart *now*',
      '<p>0.045*20*1000 = 900<br/>P*r*(1+r)**n / ((1+r)**n - 1)<br/><strong>S</strong>tart <em>now</em></p>',
    ],
    [
      'markup, and the words of link definitions',
      '<b>x</b> &lt;\n[S1]: https://a.example',
      '<p>&lt;b&gt;x&lt;/b&gt; &lt;<br/><span>[1]:</span> <a>https://a.example</a></p>',
    ],
    [
      'the lines of a cell',
      'a|b\n-|-\n1<br>2<BR />3|`<br>`',
      '<div><div><table><thead><tr><th><span>a</span></th><th><span>b</span></th></tr></thead>' +
        '<tbody><tr><td>1<br/>2<br/>3</td><td><code>&lt;br&gt;</code></td></tr></tbody></table></div></div>',
    ],
    ['no picture', '![plan](https://a.example/x.png)\nb', '<p><a>plan</a><br/>b</p>'],
  ])('show %s', (_, text, shape) => {
    expect(shapeOf(<ChatProse text={text} />).replace(/<svg>.*<\/svg>/, '')).toBe(`<div>${shape}</div>`)
  })
})

it('numbers a list as its author did', () => {
  render(<ChatProse text={'3. Third\n5. Fifth\n   1. a\n   1. b\n6. Sixth\n\n2. Second'} />)
  const [list, inner] = screen.getAllByRole<HTMLOListElement>('list')
  const valuesOf = (of?: HTMLOListElement) =>
    [...(of?.children ?? [])].map((item) => item.getAttribute('value'))
  expect([list?.start, valuesOf(list)]).toEqual([3, [null, '5', null, '2']])
  expect([inner?.start, valuesOf(inner)]).toEqual([1, [null, null]])
})

describe('a table', () => {
  it('loses no cell and fills short rows', () => {
    expect(tableAt(['| a | b | c |', '|:-|:-:|-:|', '| 1 \\| 2 |', '1|2|3|4\\|', 'end'], 0)).toEqual({
      head: ['a', 'b', 'c'],
      align: ['left', 'center', 'right'],
      rows: [
        ['1 | 2', '', ''],
        ['1', '2', '3 | 4|'],
      ],
      end: 4,
    })
  })

  it('stands between the lines around it', () => {
    expect(shapeOf(<ChatProse text={'x\ny\na|b\n-|-\n**1**|[S2]\nz'} />)).toBe(
      '<div><p>x<br/>y</p><div><div><table><thead><tr><th><span>a</span></th><th><span>b</span></th></tr></thead>' +
        '<tbody><tr><td><strong>1</strong></td><td>[2]</td></tr></tbody></table></div></div><p>z</p></div>',
    )
  })

  it('has no header above a column that is not named', () => {
    expect(shapeOf(<ChatProse text={'| | a |\n|-|-|\n| x | 1 |'} />)).toContain(
      '<tr><td></td><th><span>a</span></th></tr>',
    )
  })

  it('never has more cells than its text has characters', () => {
    const text = `${'a|'.repeat(1000)}\n${'-|'.repeat(1000)}\n${'|\n'.repeat(1000)}`
    const [{ children: rows } = { children: [] }, ...rest] = readMarkdown(text)
    expect(rows.flatMap((row) => row.children).length).toBeLessThan(text.length)
    expect([rows.length > 1, rest.length > 0]).toEqual([true, true])
  })
})

// A scan that began again at each character would take billions of steps over these, and time the test out.
it.each([
  '*',
  '**a\n',
  '`',
  '[',
  '[a](',
  'http://a)',
  '[a](http://a/(',
  ' ',
  '.',
  '|',
  '-',
  '\\|',
  'a\\_',
  '(**a',
  '1. ',
  '#',
  'a|\n-|-|\n',
])('reads 100,000 characters of %j', (unit) => {
  const text = `**[a](${unit.repeat(100_000 / unit.length)}x`
  for (const read of [readLine, inline, readMarkdown]) expect(read(`${text}\n${text}`)).not.toEqual([])
})

it('shows five points of a conclusion as written, a table as a table, and the rest on request', () => {
  const texts = ['**as** [S1]', 'a|b\n-|-', 'c', 'd', 'e', 'f', 'g']
  render(
    <ConclusionText summary={{ lead: 'Yes [S1]', points: texts.map((text) => ({ heading: 'H', text })) }} />,
  )
  expect(screen.getByText('Yes [1]')).toBeDefined()
  expect(screen.getAllByRole('listitem')).toHaveLength(5)
  expect(screen.getAllByRole('listitem')[0]?.textContent).toBe('H as [1]')
  expect(screen.getByRole('table')).toBeDefined()

  fireEvent.click(screen.getByRole('button', { name: '2 more points ›', expanded: false }))
  expect(screen.getAllByRole('listitem')).toHaveLength(7)
  expect(screen.getByRole('button', { name: 'Collapse', expanded: true })).toBeDefined()
})
