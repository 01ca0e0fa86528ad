/**
 * How long pages take to read and quotes to find, and for how long that holds the event loop: for ordinary pages
 * and for pages made to be slow. `PALIMORE_BENCH_PAGE` names an HTML file to read in place of the ordinary one.
 */
import { readFileSync } from 'node:fs'
import { sha256Hex } from '../../src/core/files/sha256'
import { extractHtml } from '../../src/core/html/extract'
import { readPage } from '../../src/core/web/fetch/read-page'
import { parseRobots, robotsAllows } from '../../src/core/web/fetch/robots-file'
import { FoldedPages } from '../../src/core/web/quotes/folded-pages'
import { SOURCE_LIMITS } from '../../src/core/web/source-record'
import { measured } from './measured'
import { holdRow, type Row } from './rows'

const CAP = SOURCE_LIMITS.maxBytes
const SENTENCE = 'Renting costs from 250 a month, and the “new” orders may not last. '
const ORDINARY = `<div class="row"><p>${SENTENCE}<a href="/a?b=1&amp;c=2" title="More">Read&nbsp;on</a> <code>x</code></p>\n  </div>\n`

/**
 * Each maker gets a length in characters, but reading cuts at CAP bytes. The ordinary page
 * therefore stops at 95 percent, since its curly quotes take three bytes each, and the odd spaces
 * at half the length, since a tab of one byte and a space of three average two bytes a character.
 */
const PAGES: Readonly<Record<string, (length: number) => string>> = {
  ordinary: (length) => filled(ORDINARY, length * 0.95),
  'unclosed tags': (length) => filled('<p><b', length),
  'deep nesting': (length) => filled('<article><div>', length),
  'a million attributes': (length) =>
    `<a ${Array.from({ length: length / 5 }, (_, n) => n.toString(36)).join(' ')}`,
  references: (length) => filled('&lt;&#1', length),
  'bare brackets': (length) => filled('<', length),
  'white space': (length) => filled('a \t\r\n', length),
  'one run of white space': (length) => `a${filled('\t\v\n', length - 2)}a`,
  'one line of odd spaces': (length) => `a${filled('\t\u3000', length / 2 - 2)}a`,
  'false ends of a script': (length) => `<script>${filled('</scrip', length - 8)}`,
  'pictures in links': (length) => `<main>${filled('<a href=/b><img src=a>', length - 6)}`,
}

/**
 * None of the quotes stands word for word in its text, so no search can stop early at an exact
 * hit. In the near misses a place agrees for 500 characters before the b fails, which would cost a
 * plain search some 500 comparisons at nearly each of a million places.
 */
const QUOTED: Readonly<Record<string, readonly [text: string, quote: string]>> = {
  English: [SENTENCE, 'The old orders may not last'],
  Chinese: ['租金每月二百五十元起， 新订单未必持久。', '旧订单未必持久'],
  'a pile of marks': ['\u0301\u0323', 'The old orders may not last'],
  'near misses': ['a', `${'a'.repeat(500)}b${'a'.repeat(500)}`],
}

const ROBOTS_RULES: Readonly<Record<string, string>> = {
  'many rules': 'Disallow: /*aaab\n',
  'one line of separators': '\u2028',
}

export async function run(): Promise<Row[]> {
  const file = process.env['PALIMORE_BENCH_PAGE']
  const page = filled(file ? readFileSync(file, 'utf8') : ORDINARY, 500_000)
  const { took } = await measured(async () => extractHtml(page), 9)
  const rows: Row[] = [{ name: 'text of a 500 KB page', value: took, unit: 'ms', limit: 25 }]

  for (const [name, make] of Object.entries(PAGES)) {
    // Linear time gives 1: 10 ms for the tenth and 100 ms for the whole are 100 / 10 / 10.
    // Quadratic time would give 10.
    const tenth = await measured(reading(make(CAP / 10)))
    const whole = await measured(reading(make(CAP)))
    rows.push(holdRow(`at the cap, ${name}`, whole.held), {
      name: '  time per character, against a tenth',
      value: whole.took / tenth.took / 10,
      unit: 'times',
      limit: 2,
    })
  }

  for (const [name, [text, quote]] of Object.entries(QUOTED)) {
    const snapshot = filled(text, 1_000_000)
    // A new FoldedPages for each run, so that no run can profit from what an earlier one kept.
    const search = await measured(() => new FoldedPages(1).locate(sha256Hex(snapshot), snapshot, quote))
    rows.push(holdRow(`quote in 1,000,000, ${name}`, search.held))
  }

  for (const [name, rules] of Object.entries(ROBOTS_RULES)) {
    // The count goes by bytes, and repeat drops its fraction: 512,000 / 17 gives 30,117 rules, and
    // the separator of three bytes fits 170,666 times.
    const text = `User-agent: *\n${rules.repeat(512_000 / Buffer.byteLength(rules))}`
    const verdict = await measured(async () => robotsAllows(await parseRobots(text), `/${'a'.repeat(2000)}`))
    rows.push(holdRow(`robots file, ${name}`, verdict.held))
  }
  return rows
}

/**
 * The page is encoded here, once, outside the time that is measured; the function returned can run
 * repeatedly over the same bytes.
 */
function reading(html: string): () => Promise<unknown> {
  const body = Buffer.from(html).subarray(0, CAP)
  const response = { status: 200, headers: {}, body, truncated: false, bodySkipped: false, remoteAddress: '' }
  return () => readPage(response, 'text/html', CAP, {}, 0, 'https://example.com/a')
}

/**
 * Rounds the repeats up and cuts the surplus: abc for length 10 is repeated four times and cut
 * from 12. The text must not be empty, as the count would be infinite and repeat would throw.
 */
function filled(text: string, length: number): string {
  return text.repeat(Math.ceil(length / text.length)).slice(0, length)
}
