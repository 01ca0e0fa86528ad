/*
 * Pins down what extractHtml gives for small pieces of HTML: the text, what a page says of itself,
 * and its pictures. Tables of cases hold a name, the markup and the exact result. wholePageText
 * keeps titles and navigation, so it has tests of its own, but for merged cells both readers must
 * give the same lines. Only the test of limits drives extractHtmlSteps by hand, because
 * extractHtml runs through the pauses unseen.
 */
import { expect, test } from 'vitest'
import { EXTRACT_LIMITS, extractHtml, extractHtmlSteps, extractPlain, isSignInTitle } from './extract'
import { pageImageUrls } from './pictures/picture-addresses'
import { wholePageText } from './whole-page-text'

/**
 * Equal lengths make a tie possible: plain A and B have 80 letters each, so the first article
 * stays, while B with one more b has 81 and wins.
 */
const [A, B] = ['a'.repeat(80), 'b'.repeat(80)]
const paragraphs = (count: number) => `<p>${A}</p>`.repeat(count)

// The comparison is exact, blanks and line breaks included, so each case also fixes how its pieces
// are set apart. A strike or raised sign left open must end with its paragraph or cell. Struck
// text is marked anew on each line, but struck neighbours on one line share one pair of marks.
test.each([
  ['the longest article', `<article>${A}</article><article>${B}b</article>`, `${B}b`],
  ['the first of equal articles', `<article>${A}</article><article>${B}</article>`, A],
  ['nested articles as one', `x<article>${A}<article>b</article></article>`, `${A}\nb`],
  ['the full main element', `<main></main><p>x<article>x</article><main>${A}</main>`, A],
  [
    'the story that is no article, without the comment that is',
    `<main>${paragraphs(3)}</main><article>${B}</article>`,
    `${A}\n\n${A}\n\n${A}`,
  ],
  [
    'the body when the only article is a comment',
    `${A}<p>${A}<p>${A}<article>${B}</article>`,
    [A, A, A, B].join('\n'),
  ],
  [
    'an article of its own, not one that wraps the teasers of others',
    `<article>${A}</article><article>${`<article>${B}</article>`.repeat(2)}</article>`,
    A,
  ],
  ['the body when an article is never closed', `x<body>y<article>${A}</body>z`, `y\n${A}`],
  ['nothing dropped', 'a<nav>x<nav>x</nav>x</nav><svg/>b<template>x</template><script>x</script>', 'ab'],
  ['a head left open', '<head><title>x</title><p>a', 'a'],
  ['a nav left open', 'a<nav>x<p>x', 'a'],
  ['a drawing left open', 'a<svg><g>x<p>b', 'a\nb'],
  ['table rows', '<tr><td>a</td><td>b</td></tr>', '| a | b'],
  [
    'raised digits',
    '10<sup>6</sup> or <a href=#1>20 m<sup>2</sup></a>, the 1<sup>st</sup>',
    '10⁶ or 20 m², the 1st',
  ],
  [
    'footnote signs',
    'a<sup><a href=#1>1</a></sup> b<a href=/x#2><sup>2</sup></a> c<sup><a href=#3><i>[</i>3<i>]</i></a></sup>',
    'a[1] b[2] c[3]',
  ],
  [
    'formulas',
    `<math>
      <semantics><mfrac><mi>a</mi><msup><mn>10</mn><mrow><mn>6</mn></mrow></msup></mfrac><mo>=</mo><mn>2</mn>
      <annotation>\\frac{a}{10^6}=2</annotation></semantics>
    </math> is it`,
    'a/10⁶=2 is it',
  ],
  [
    'formulas with brackets, roots and bars',
    `<math><mn>2</mn><mfenced><mi>x</mi></mfenced><mo>=</mo><msqrt><mn>16</mn><mo>+</mo><mn>9</mn></msqrt><mo>=</mo>
      <mfrac><mrow><mn>12</mn><mo>+</mo><mn>6</mn></mrow><mn>3</mn></mfrac></math>, <math><mroot><mn>8</mn><mn>3</mn></mroot></math>`,
    '2(x)=√(16+9)=(12+6)/3, ³√8',
  ],
  [
    'all of a formula left open, but for its source',
    '<p>so <math><mfrac><mrow><mi>a</mi><mo>+</mo><mn>1</mn></mrow><mn>2</mn><p>b <math><semantics><mi>x</mi><annotation>src</semantics></math> c<p>d',
    'so (a+1)/2\nb x c\nd',
  ],
  [
    'struck words',
    '<p>Pets are <s>no<b>t</b> </s>allowed <del>149.00</del> 99.00<p><strike>a<br>b',
    'Pets are ~~not~~ allowed ~~149.00~~ 99.00\n~~a~~\n~~b~~',
  ],
  ['a long struck text', `<s>${'a '.repeat(40_000)}</s>b`, `~~${'a '.repeat(40_000)}~~b`],
  ['struck paragraphs', '<del><p>a</p><p>b</p></del>c', '~~a~~\n\n~~b~~\nc'],
  [
    'words struck by their own style, and no others',
    `<p>Was <span style="color: red; text-decoration: line-through">$<span>149</span></span> now $99
     <p STYLE='TEXT-DECORATION-LINE:line-through'>7<p>8<br style="text-decoration:line-through">9
     <p style="text-decoration: underline" title="text-decoration: line-through">10`,
    'Was ~~$149~~ now $99\n\n~~7~~\n8\n9\n\n10',
  ],
  [
    'a struck row, also where end tags are missing',
    '<table><tr style="text-decoration:line-through"><td>1<td>2<tr><td>3<tr style="text-decoration:line-through"><td>4</table><p>5',
    '| ~~1~~ | ~~2~~\n| 3\n| ~~4~~\n\n5',
  ],
  [
    'all that stands in a struck division',
    '<div style="text-decoration:line-through">a<div>b</div><s>c</s>d</div>e',
    '~~a~~\n~~b~~\n~~cd~~\ne',
  ],
  ['a strike left open', '<p><s>149<p>99<table><tr><td><del>7<td>8', '~~149~~\n99\n\n| ~~7~~ | 8'],
  [
    'words without their readings',
    '<ruby>租<rp>(<rt>zū<rp>)</ruby>金<ruby>上<rt>shàng</rt>涨</ruby>',
    '租金上涨',
  ],
  ['a raised sign left open', 'a<sup>1<p>2', 'a¹\n2'],
  ['tidy lines', '<b>a</b>b &nbsp;\tc\u3000d \r\n e<p><p><p>f', 'ab c\u3000d\ne\n\nf'],
])('the text: %s', (_, html, text) => expect(extractHtml(html).text).toBe(text))

const menu = (entries: number) => '<li>• <a href=/x>News</a></li>'.repeat(entries)
const entries = (count: number) => Array(count).fill('• News').join('\n\n')

// Where the entries stand decides: four beside the story go, the same four inside its division
// stay. Thirty entries hold 180 characters against the 80 of the story, and then nothing is left
// out.
test.each([
  ['no menu around the story', `<ul>${menu(4)}</ul><div>${A}</div>${menu(4)}`, A],
  ['the links within it', `<div>${A}${menu(4)}</div>`, `${A}\n${entries(4)}`],
  ['a few links in a row', `${menu(1)}<div>${A}</div>`, `${entries(1)}\n\n${A}`],
  ['no site footer', `<div>${A}</div><footer>${'<p>Imprint</p>'.repeat(4)}</footer>`, A],
  ['all of a page that is made of links', `<div>${A}</div>${menu(30)}`, `${A}\n\n${entries(30)}`],
])('a body that holds no article: %s', (_, html, text) => expect(extractHtml(html).text).toBe(text))

// Thirteen characters repeated 30,000 times make 390,000, several times CHARS_PER_STEP, so
// decodeEntitySteps has to cut. Each cut falls before an ampersand, between the a and the b of one
// line, where neither a character may be lost nor a break added.
test('a long text reads the same wherever it is cut into slices', () => {
  expect(extractHtml('a&amp;b \r\n\r\n '.repeat(30_000)).text).toBe(Array(30_000).fill('a&b').join('\n\n'))
})

// Only the facts that a case names are compared. A blank title gives way to the next one, and the
// date 199 is passed over for 1999. The last two cases stand on both sides of SIGN_IN_WALL_CHARS:
// 599 letters are a wall, 600 are not.
test.each([
  ['<title> </title><title>A &amp;\n B</title><title>C</title>', { title: 'A & B' }],
  [
    '<meta name=author content=A><meta property=og:site_name content=B><meta name=og:site_name content=C>',
    { publisher: 'B' },
  ],
  ['<meta property="" name=author content=A>', { publisher: null }],
  ['<time pubdate datetime=2020><meta name=DC.date content=2021>', { publishedAt: '2021' }],
  [
    '<time pubdate><time itemprop=datePublished datetime=2020>"datePublished":"1999"',
    { publishedAt: '2020' },
  ],
  [
    '<script>"datePublished":"199","datePublished" : "1999"</script>',
    { publishedAt: '1999', hadScripts: true },
  ],
  [`<title>Sign in</title><body>${'a'.repeat(599)}`, { signInWall: true }],
  [`<title>Sign in</title><body>${'a'.repeat(600)}`, { signInWall: false }],
])('what a page says of itself (%#)', (html, facts) => expect(extractHtml(html)).toMatchObject(facts))

test('sign-in titles are told by whole words', () => {
  // The first three must match and the others must not, so the order counts for the slice below.
  // In "Design in" and "Blogin" a letter stands right before sign or log, so there is no word
  // boundary; "Log up" fails because up goes with sign only.
  const titles = ['Log-In | Shop', 'SignUp', '请登录', 'Design in Europe', 'Blogin', 'Log up']
  expect(titles.filter(isSignInTitle)).toEqual(titles.slice(0, 3))
})

test('limits of size and time; a pause is not counted', () => {
  const small = { ...EXTRACT_LIMITS, maxChars: 3 }
  // The limit itself is still allowed: three characters pass, four throw.
  expect(extractHtml('abc', small).text).toBe('abc')
  expect(() => extractHtml('abcd', small)).toThrow('extraction limit: too_long')
  expect(() => extractPlain('abcd', small)).toThrow('extraction limit: too_long')

  let time = 0
  // Each look at this clock moves it by 2001 ms. WorkTime reads 2001 when it is made and may work
  // until 4001; its first check reads 4002 and throws.
  const racing = () => {
    time += 2001
    return time
  }
  expect(() => extractHtml('a', { ...EXTRACT_LIMITS, now: racing })).toThrow('extraction limit: too_slow')
  const steps = extractHtmlSteps('<p>a'.repeat(50_000), { ...EXTRACT_LIMITS, now: () => time })
  let pauses = 0
  // The clock stands still during a step and moves 5000 ms between two, more than the whole
  // allowance of 2000. It passes because spend adds each pause to the deadline; otherwise the
  // first check after a pause would throw.
  for (; !steps.next().done; pauses += 1) time += 5000
  // The 200,000 characters hold three stretches of CHECK_EVERY, so scanning pauses at most three
  // times and a fourth pause has to come from tidying.
  expect(pauses).toBeGreaterThan(3)
})

const share = (address: string) => `<meta property="og:image" content="${address}">`
/**
 * The title supplies the subject that pictures are matched with: Aero has to match Ærø, and 港口 a
 * part of 港口建设. Its last part, the name of the site, must not count.
 */
const article = (inside: string) =>
  `<title>Ærø harbours 港口建设 - Seaweek</title><article>${inside}</article>`

// Addresses are expected as the page writes them, in its order. Share pictures count without
// naming the subject; those in an article need it in the file name or the alternative text. A page
// taken for a list gives none, unless og:type calls it an article.
test.each([
  [
    'share pictures need no subject',
    `${share('/1x2.jpg')}<meta name=twitter:image content=/b.jpg>`,
    ['/1x2.jpg', '/b.jpg'],
  ],
  [
    'no logo or generic share picture',
    `${share('/brand-assets/x.png')}<meta name=twitter:image content=/ShareImage.png>`,
    [],
  ],
  [
    'one size of a picture',
    `${share('/lighthouse-large.jpg')}<meta name=twitter:image content=/lighthouse_small.jpg>`,
    ['/lighthouse-large.jpg'],
  ],
  [
    'pictures of the subject',
    article(
      '<img src=/cat.jpg><img src=/1.jpg alt=Aero><img src="data:x" data-src=/oldHarbour2.jpg><img src=/3.jpg alt=港口><img src=/aero.jpg>',
    ),
    ['/1.jpg', '/oldHarbour2.jpg', '/3.jpg'],
  ],
  [
    'not by credit or site name',
    `<link rel=canonical href=https://seaweek.com/a>${article('<img src=/1.jpg alt="Credit: harbours"><img src=/seaweek.jpg>')}`,
    [],
  ],
  [
    'not small, drawn or a teaser',
    article(
      '<img src=/aero.jpg width=100%><img src=/aero.SVG?x><a href=/next><img src=/aero1.jpg></a><a href=/big.JPG><img src=/aero2.jpg></a>',
    ),
    ['/aero2.jpg'],
  ],
  [
    'a teaser under a relative canonical address',
    `<link rel=canonical href=/a>${article('<a href=/next><img src=/aero.jpg></a>')}`,
    [],
  ],
  ['not of the next story', article('<h1>a</h1><h1>b</h1><img src=/aero.jpg>'), []],
  ['none of a list of articles', share('/a.jpg') + '<article></article>'.repeat(10), []],
  ['none of a declared list', `${share('/a.jpg')}<script>"@type": ["Thing", "collectionPage"]</script>`, []],
  [
    'an article is no list',
    `${share('/a.jpg')}<meta property=og:type content=Article>"@type":"CollectionPage"`,
    ['/a.jpg'],
  ],
])('pictures: %s', (_, html, images) => expect(extractHtml(html).images).toEqual(images))

test('picture addresses become absolute https, and a front page has none', () => {
  // The first two differ only in their fragment and become one address, and http turns into https.
  // An address with a user name and one under ftp are dropped.
  const images = ['a.jpg#1', 'a.jpg#2', 'http://c.com/b.jpg', 'https://u@c.com/c.jpg', 'ftp://c.com/d.jpg']
  expect(pageImageUrls(images, 'https://s.com/news/')).toEqual([
    'https://s.com/news/a.jpg',
    'https://c.com/b.jpg',
  ])
  for (const page of ['http://s.com/news/', 'https://s.com/', 'https://s.com/en-US/index.html']) {
    expect(pageImageUrls(images, page)).toEqual([])
  }
})

test('plain text is tidied, and the whole text of a document leaves out templates only', () => {
  expect(extractPlain('\r\n a  b \r\n\r\n\r\nc\rd\n\n').text).toBe('a b\n\nc\nd')
  const html = '<head><title>T</title></head>a<nav>n</nav><template><p>x</template>&lt;10<sup>3</sup>'
  expect(wholePageText(html)).toBe('T\na\nn\n<10³')
})

test('an attached page has a formula once, and the struck words of a cell in one pair of marks', () => {
  const formula =
    '<math><semantics><msqrt><mn>9</mn></msqrt><annotation>\\sqrt 9</annotation></semantics></math>'
  expect(wholePageText(`${formula} is 3<table><tr><td><s>no\nmore</s><td>7`)).toBe(
    '√9 is 3\n\n| ~~no more~~ | 7',
  )
})

test('an attached page keeps raised digits apart from the number before them', () => {
  // Run together, 10 and its exponent would read 103, and 250 with its sign 2501. The last raised
  // sign is left open and must not raise the 7 of the next paragraph.
  expect(wholePageText('<p>10<sup>3</sup> and 250<sup><a>1</a></sup>0 <sup>2<p>7')).toBe('10³ and 250¹0 ²\n7')
})

test('an attached page has a line for each row of its tables, whatever stands in the cells', () => {
  const row = (...cells: string[]) => `<tr>\n${cells.map((cell) => `<td>\n${cell}</td>`).join('\n')}\n</tr>\n`
  const table = `<table>${row('<p>Rent</p><p>a month</p>', '', '250')}${row('Heat', '<b>7</b>\n%', '')}</table>`
  const lines = ['| Rent a month | | 250', '| Heat | 7 % |']
  const written = (html: string) => wholePageText(html).split(/\n+/)
  expect(written(table)).toEqual(lines)
  // A cell that holds a table cannot stay on one line, so its paragraphs keep their own lines and
  // a lone bar begins the outer row.
  const laidOut = `<table>${row(`<p>one</p><p>two</p>${table}<p>three</p>`)}</table>`
  expect(written(laidOut)).toEqual(['|', 'one', 'two', ...lines, 'three'])
  expect(written(`<table>${row('1', '<pre>a\nb</pre>')}</table>`)).toEqual(['| 1 |', 'a', 'b'])
  expect(written(row('x').repeat(20_000)).every((line) => line === '| x')).toBe(true)
})

/**
 * A cell that begins with a tag goes in as it is. Rows get no end tag, so the next row has to end
 * the one before.
 */
const row = (...cells: string[]) =>
  `<tr>${cells.map((cell) => (cell.startsWith('<') ? cell : `<td>${cell}`)).join('')}`
const spanning = (attributes: string, text: string) => `<td ${attributes}>${text}</td>`

// Empty cells are written only in front of a later cell, so a merge at the end of a row leaves
// none. In the first case North covers rows 2 and 3, which sets free[0] to 4; in row 3 Kiel finds
// 4 > 3, moves to column 1 and gets one empty cell before it. In the last case 999999 is cut to 63
// columns, which puts 62 empty cells between a and b.
test.each([
  [
    'rows below a cell',
    [
      row('Region', 'Shop', 'Costs'),
      row(spanning('rowspan="2"', 'North'), 'Husum', '200'),
      row('Kiel', '300'),
    ],
    ['| Region | Shop | Costs', '| North | Husum | 200', '| | Kiel | 300'],
  ],
  [
    'columns beside a cell, and none at the end of a row',
    [row(spanning('colspan=2', 'Shop'), spanning('colspan=2', 'Costs')), row('1', '2', '3', '4')],
    ['| Shop | | Costs', '| 1 | 2 | 3 | 4'],
  ],
  [
    'a cell that reaches over both, between others',
    [row('a', spanning('rowspan=2 colspan=2', 'b'), 'c'), row('d', 'e'), row('f', 'g')],
    ['| a | b | | c', '| d | | | e', '| f | g'],
  ],
  [
    'no other group of rows, and no other table',
    [
      `<thead>${row(spanning('rowspan=0', 'a'), 'b')}${row('c')}</thead>`,
      row(spanning('rowspan=9', 'd'), `<td><table>${row('e')}</table>`),
      row('f'),
    ],
    ['| a | b', '| | c', '| d |', '| e', '| | f'],
  ],
  [
    'no more columns than a table has, and no count that is none',
    [row(spanning('colspan=999999', 'a'), spanning('colspan=-3 rowspan=x', 'b'), 'c')],
    [`| a${' |'.repeat(62)} | b | c`],
  ],
])('merged cells leave empty ones: %s', (_, rows, lines) => {
  const table = `<table>${rows.join('')}</table>`
  expect(wholePageText(table).split(/\n+/)).toEqual(lines)
  expect(extractHtml(table).text.split(/\n+/)).toEqual(lines)
})

test('a page of merged cells does not grow without bounds', () => {
  // Unbounded, each of the 50,000 rows would get 63 empty cells of two characters, over six
  // million from some 450,000 of markup. LIMITS.empty ends this at 100,000 cells, or 200,000
  // characters, which fits under the bound below.
  const table = row(spanning('rowspan=0 colspan=63', 'a')) + row('b').repeat(50_000)
  expect(wholePageText(table).length).toBeLessThan((5 * table.length) / 4)
})
