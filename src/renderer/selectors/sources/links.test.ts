/*
 * Checks how cites, entity links and bare addresses are found in a text, which page each may open,
 * and when a link's text hides its real host. Five sources go into one `resolve`, built once when
 * the file loads; the table of targets and the test of entity links both read it. The remaining
 * tests call pure functions on literal texts. No test changes shared state, so their order does
 * not matter.
 */
import { expect, it } from 'vitest'
import { bareView } from '../../../../test/support/questions/question-view'
import type { SourceRecord } from '../../../shared/question/sources'
import type { SourceView } from '../../../shared/question/view'
import { BARE_URL } from '../../../shared/web-addresses'
import { citesAsText, linkResolver, linksAsText, otherHost, splitCites, trimBareUrl } from './links'
import { isAddressOf, matches } from './source-addresses'

/**
 * Builds a fetched source with no final address; `more` is spread last, so it overrides any
 * default, such as the status.
 */
function source(sourceId: string, requestUrl: string, more: Partial<SourceRecord> = {}): SourceView {
  const record: SourceRecord = {
    sourceId,
    requestUrl,
    questionId: 'q1',
    registeredAtVersion: 1,
    finalUrl: null,
    status: 'fetched',
    title: null,
    publisher: null,
    publishedAt: null,
    fetchedAt: '',
    elapsedMs: 0,
    contentType: null,
    snapshotSha256: null,
    snapshotChars: 0,
    truncated: false,
    redirects: [],
    protocolDowngraded: false,
    networkTouched: true,
    aliasUrls: [],
    snapshotPath: null,
    support: [],
    ...more,
  }
  return { record, layers: null }
}

/**
 * Each source stands for one rule: a foreign alias opens the source's page, an original address
 * wins over the final one, a page that timed out gets no link, a script address is no page, and
 * aliases on the source's own site open themselves.
 */
const resolve = linkResolver(
  bareView({
    sources: [
      source('S1', 'https://a.example/x?q=A', { aliasUrls: ['https://alias.example/'] }),
      source('S2', 'https://b.example/', {
        finalUrl: 'https://archive.example/b',
        originalUrl: 'https://b.example/#top',
      }),
      source('S3', 'https://c.example/', { status: 'timeout' }),
      source('S4', 'https://d.example/', { originalUrl: 'javascript:alert(1)' }),
      source('S5', 'https://e.example/~mallory/tool', {
        aliasUrls: ['https://e.example/~maker/tool', 'https://www.e.example/~maker/'],
      }),
    ],
  }),
)

it('splits a text at its cites', () => {
  // Two cites side by side leave an empty piece between them, which is dropped. Five digits or a
  // small "s" make no cite, so they stay in the text.
  expect(splitCites('[S1][S0042] a [S12345] [s1] S2')).toEqual([
    { cite: 'S1' },
    { cite: 'S0042' },
    { text: ' a [S12345] [s1] S2' },
  ])
  expect(splitCites('')).toEqual([])
  expect(citesAsText('So [S3].')).toBe('So [3].')
})

// Host case, closing slashes and the fragment do not matter when a target is looked up, but the
// scheme and the case of the query do: "q=a" does not find "q=A".
it.each([
  ['S1', 'https://a.example/x?q=A'],
  ['HTTPS://A.example/x//?q=A#part', 'https://a.example/x?q=A'],
  ['https://alias.example', 'https://a.example/x?q=A'],
  ['https://archive.example/b', 'https://b.example/#top'],
  ['S5', 'https://e.example/~mallory/tool'],
  ['https://e.example/~maker/tool/', 'https://e.example/~maker/tool'],
  ['https://www.e.example/~maker/', 'https://www.e.example/~maker/'],
  ['https://a.example/x?q=a', null],
  ['http://a.example/x?q=A', null],
  ['S01', null],
  ['S3', null],
  ['S4', null],
  ['javascript:alert(1)', null],
  ['', null],
])('a link to "%s" leads to %s', (target, page) => {
  expect(resolve(target)).toBe(page)
})

it('writes entity links out, and leaves what is none', () => {
  const written = (text: string) => linksAsText(text, resolve, (name, url) => `${name} <${url}>`)
  // The name "$&" would be expanded if it were used as a replacement string; it survives because a
  // function supplies the replacement. S3 and the unknown address resolve to null and leave their
  // bare names.
  expect(written('[$&]( S2 ), [failed](S3), [far](https://x.example)')).toBe(
    '$& <https://b.example/#top>, failed, far',
  )
  // None of these has the form of an entity link, so even the brackets stay. A link that was
  // recognized but led nowhere would shrink to its name.
  const none = `[a](S0) [a](S01) [a](S10000) [a\nb](S1) [${'a'.repeat(201)}](S1)`
  expect(written(none)).toBe(none)
})

it('ends a bare address where the sentence goes on', () => {
  const found = 'See https://a.example/x?! 或 https://a.example/x_(y)/中文，再看'.match(BARE_URL)
  // The address and its rest together give back the whole match. An empty rest for the second
  // shows that the match had already ended before "，".
  expect(found?.map(trimBareUrl)).toEqual([
    { url: 'https://a.example/x', rest: '?!' },
    { url: 'https://a.example/x_(y)/中文', rest: '' },
  ])
})

it("compares a source's addresses as text or in normal form", () => {
  const written = source('S1', 'https://A.example#part')
  expect([matches(written, 'https://a.example/'), isAddressOf(written, 'https://a.example/')]).toEqual([
    false,
    true,
  ])
})

// Text is cleaned before names are compared: unseen signs go, wide letters and dots become plain
// ones. A missing space, as in "end.Next", also reads as a host and is reported.
it.each([
  ['https://www.bank.example/login', 'https://evil.example/'],
  ['www.bank.example…', 'https://evil.example/'],
  ['Log in at BANK.EXAMPLE', 'https://evil.example/'],
  ['Bank.Example', 'https://evil.example/'],
  ['bank.Com', 'https://evil.example/'],
  ['bank。example', 'https://evil.example/'],
  ['https://bank．example', 'https://evil.example/'],
  ['bank\u200b.example', 'https://evil.example/'],
  ['bank.e\u00adxample', 'https://evil.example/'],
  ['https://bank.example@evil.example/', 'https://evil.example/'],
  ['https://b\u0430nk.example', 'https://b\u0430nk.example/'],
  ['b\u0430nk.example', 'https://b\u0430nk.example/'],
  ['bank\u200a.\u202fexample', 'https://evil.example/'],
  ['bank.Example', 'https://evil.example/'],
  ['The end.Next', 'https://evil.example/'],
  ['bank\u00b7example', 'https://evil.example/'],
  ['bank\u22c5example', 'https://evil.example/'],
  ['bank\ua4f8example', 'https://evil.example/'],
  ['bank\u0660example', 'https://evil.example/'],
  ['bank\u2820example', 'https://evil.example/'],
  ['B\u13aaNK.EXAMPLE', 'https://evil.example/'],
  ['\u13a0\u13bb\u13de.\u13a0\u13ac', 'https://evil.example/'],
])('the text %s does not tell that it opens %s', (text, url) => {
  // URL turns a Cyrillic letter in a host into its ASCII form, so a text that shows the letter
  // differs even from its own address.
  expect(otherHost(text, url)).toBe(new URL(url).host)
})

it.each([
  'https://www.docs.example/a.b/c.html',
  'Docs.example/guide.php',
  'Docs\u200b．Example',
  'Node.js 20.19, as of v1.2',
  '文档。Python。完整指南',
  'What we’re eating – “fresh”、local (2024)',
  'Python教程、Κώδικας und コードGuide',
  'Cafe\u0301 au lait, 20\u202f°C 👍',
  'Python (हिन्दी)',
])('the text %s names no other host', (text) => {
  expect(otherHost(text, 'https://docs.example/')).toBeNull()
})
