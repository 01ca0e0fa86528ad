import { gzipSync } from 'node:zlib'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { farDeadline } from '../../../../test/support/patience'
import {
  articlePage,
  redirectTo,
  type SiteReply,
  type StandInSites,
  startSites,
} from '../../../../test/support/servers/sites'
import { createFetchChain } from '../fetch-chain'
import { SOURCE_LIMITS } from '../source-record'
import { apiGet, pace } from './api-get'
import { waybackLookupUrl } from './archive'
import { feedItemFor } from './feed-item'
import { officialApiFor } from './official-apis'

/**
 * Must reach MIN_READABLE_CHARS, since findAlternate discards a shorter reading and the tests
 * would then see no alternate.
 */
const TEXT = 'Rents in the old town rose by a tenth last year, and the council expects them to rise further.'
const PAGE = 'https://news.example.com/rents'

let sites: StandInSites
beforeEach(async () => {
  sites = await startSites()
})
afterEach(() => sites.close())

/**
 * The chain itself has alternates switched on; the second argument is the choice of a single
 * question, which can still turn them off.
 */
function read(address: string, alternate = true) {
  return createFetchChain(sites.deps, SOURCE_LIMITS, { robots: true, alternates: true })(address, {
    alternate,
  })
}

// Each row holds a page, the address to ask, a canned answer and the expected text, undefined
// where the answer does not hold the page. The arXiv row shows that the version and the file
// ending are dropped, and that the title comes from the entry and not from the feed around it.
test.each([
  [
    'https://zh.m.wikipedia.org/wiki/A_b',
    'https://zh.wikipedia.org/api/rest_v1/page/html/A_b',
    '<title>T</title><body>x',
    'x',
  ],
  [
    'https://www.arxiv.org/pdf/hep-th/9901001v2.pdf',
    'https://export.arxiv.org/api/query?id_list=hep-th%2F9901001',
    '<title>feed</title><entry><title>T\n &amp; U</title><summary> x </summary><name>A</name><name>B</name></entry>',
    'T & U\n\nA, B\n\nx',
  ],
  [
    'https://pubmed.ncbi.nlm.nih.gov/12/',
    'https://eutils.ncbi.nlm.nih.gov/entrez/eutils/efetch.fcgi?db=pubmed&id=12&rettype=abstract&retmode=text&tool=palimore',
    ' a\n\n\nb',
    'a\n\nb',
  ],
  [
    'https://doi.org/10.1000%2Fx',
    'https://api.crossref.org/works/10.1000%2Fx',
    '{"message":{"title":["T"],"abstract":"<jats:p>x</jats:p>"}}',
    'T\n\nDOI 10.1000/x\n\nx',
  ],
  [
    'https://press.example.com/j/doi/abs/10.1000/x/',
    'https://api.crossref.org/works/10.1000%2Fx',
    '[]',
    undefined,
  ],
  [
    'https://math.stackexchange.com/questions/7/slug',
    'https://api.stackexchange.com/2.3/questions/7?site=math&filter=withbody',
    '{"items":[{"title":"T&#39;s","body":"<p>x</p>"}]}',
    "T's\n\nx",
  ],
  [
    'https://superuser.com/questions/7',
    'https://api.stackexchange.com/2.3/questions/7?site=superuser&filter=withbody',
    '{"items":[]}',
    undefined,
  ],
  [
    'https://news.ycombinator.com/item?id=8',
    'https://hn.algolia.com/api/v1/items/8',
    '{"title":"T","text":null,"children":[{"text":"<i>x</i>"},1]}',
    'T\n\nx',
  ],
])('the interface for %s', async (page, url, body, text) => {
  const api = officialApiFor(page)
  expect([api?.url, (await api?.read(body))?.text]).toEqual([url, text])
})

// The second host ends in wikipedia.org without a dot before it, so it is a different domain. The
// last path has a broken percent escape, which must give null and not an exception.
test.each([
  'https://arxiv.org/list/cs',
  'https://en.notwikipedia.org/wiki/A',
  'https://example.com/questions/7',
  'https://doi.org/10.%',
])('%s has no interface', (page) => expect(officialApiFor(page)).toBeNull())

/**
 * Three RSS items whose text is their index, then an Atom entry that keeps its address in an
 * attribute and its markup escaped.
 */
const FEED = ['/?p=1', '/?p=2&amp;utm_source=rss', '/a/?from=rss']
  .map(
    (path, index) =>
      `<item><link>https://b.com${path}</link><description><![CDATA[<p>${index}</p>]]></description></item>`,
  )
  .join('')
  .concat(
    '<entry><title>T</title><link href="https://b.com/atom"/><content type="html">&lt;b&gt;3</content></entry>',
  )

// Item 1 matches although each side carries a different tracking parameter. /?p=3 shares its path
// with two items but not its query. /a has no query, so its path alone finds item 2.
test.each([
  ['/?p=2&fbclid=x#top', '1'],
  ['/?p=3', undefined],
  ['/a', '2'],
  ['/atom', 'T\n\n3'],
])('the feed item for %s', async (path, text) => {
  expect((await feedItemFor(FEED, `https://b.com${path}`))?.text).toBe(text)
})

test('requests to one interface line up, and one that could not start in time reserves nothing', async () => {
  // The clock stands at 0 and the sleep returns at once, so the recorded arguments are the waits
  // that were asked for.
  const sleep = vi.fn(async (_ms: number) => {})
  const ask = (deadlineAt: number) =>
    pace(
      'paced.example.com',
      { minIntervalMs: 3000, publishedAt: '' },
      { ...sites.deps, now: () => 0, sleep },
      deadlineAt,
    )
  // The first call takes slot 0 and moves the next to 3000. A deadline of 3999 allows a start up
  // to 2999, so that call fails and leaves 3000 free. With 4000 the limit is exactly 3000, which
  // is accepted, and the last call gets 6000.
  expect(await Promise.all([ask(10_000), ask(3999), ask(4000), ask(10_000)])).toEqual([
    true,
    false,
    true,
    true,
  ])
  expect(sleep.mock.calls.flat()).toEqual([3000, 6000])
})

// The number is how many requests reach the sites. A page that redirects to itself is asked once
// and then for three redirects; localhost is refused before a second request goes out. The zeros
// pack into a small gzip body, so only the unpacked size exceeds the limit.
test.each<[SiteReply, string, number]>([
  [redirectTo(PAGE), 'redirect_limit', 4],
  [redirectTo('http://localhost/'), 'hostname_local: localhost', 1],
  [{ body: Buffer.alloc(2_000_001) }, 'alternate over 2 MB', 1],
  [
    { headers: { 'content-encoding': 'gzip' }, body: gzipSync(Buffer.alloc(2_000_001)) },
    'alternate decompressed',
    1,
  ],
])('a request fails within its bounds (%#)', async (reply, detail, requests) => {
  sites.serve(PAGE, reply)
  expect(await apiGet(PAGE, sites.deps, farDeadline())).toMatchObject({ failed: { detail } })
  expect(sites.requests).toHaveLength(requests)
})

test('a site that declines is replaced by its interface, when the question has room', async () => {
  const page = 'https://en.wikipedia.org/wiki/Rent'
  sites.serve(page, { status: 403 })
  sites.serve(
    'https://en.wikipedia.org/api/rest_v1/page/html/Rent',
    articlePage({ title: 'Rent', paragraphs: [TEXT] }),
  )
  expect(await read(page)).toMatchObject({
    primary: { status: 'blocked_by_site' },
    alternate: { status: 'fetched', via: 'official_api', originalUrl: page, title: 'Rent', text: TEXT },
  })
  // The same refusal without room for an alternate leaves the field unset.
  expect((await read(page, false)).alternate).toBeUndefined()
})

test('an alternate names the address that was redirected to its page', async () => {
  const short = 'https://short.example.com/1'
  const closest = { available: true, timestamp: '20240306080000' }
  sites.serve(short, redirectTo(PAGE))
  sites.serve(PAGE, { status: 502 })
  // Only the redirect's target is known to the archive here, so a lookup of the short address
  // would find nothing.
  sites.serve(waybackLookupUrl(PAGE), { body: JSON.stringify({ archived_snapshots: { closest } }) })
  sites.serve(
    `https://web.archive.org/web/20240306080000id_/${PAGE}`,
    articlePage({ title: 'T', paragraphs: [TEXT] }),
  )
  expect((await read(short)).alternate).toMatchObject({ originalUrl: PAGE, redirectedFrom: short })
})

const feedLink = (href: string) => `<link rel=alternate type=application/rss+xml href=${href}>`

// The third value is the expected source; without it no alternate may appear. Only the first feed
// is tried, so a failing one leads to the archive even though the second would have answered. A
// 404 is below 500 and does not qualify for the archive.
test.each<[string, SiteReply, string?]>([
  ['a shell with a feed', { body: feedLink('/feed') }, 'rss'],
  ['a shell whose first feed fails', { body: feedLink('/none') + feedLink('/feed') }, 'wayback'],
  ['a server error', { status: 502 }, 'wayback'],
  ['a missing page', { status: 404 }],
  ['a refusal', { status: 403 }],
  ['a paywall', { body: `${feedLink('/feed')}<script>isAccessibleForFree:false</script>` }],
])('the alternate of %s', async (_, reply, via = undefined) => {
  // The answer names a private address on purpose: the snapshot's address is built from the
  // timestamp, so this one must have no effect.
  const closest = { available: true, timestamp: '20240306080000', url: 'http://10.0.0.1/' }
  sites.serve(PAGE, reply)
  sites.serve('https://news.example.com/feed', {
    body: `<item><link>${PAGE}</link><description>${TEXT}</description></item>`,
  })
  sites.serve(waybackLookupUrl(PAGE), { body: JSON.stringify({ archived_snapshots: { closest } }) })
  sites.serve(
    `https://web.archive.org/web/20240306080000id_/${PAGE}`,
    articlePage({ title: 'T', paragraphs: [TEXT], picture: '/a.png' }),
  )

  const { alternate } = await read(PAGE)
  // The snapshot has a picture, yet imageUrls stays undefined because the archive branch strips it
  // from the copy.
  expect([alternate?.via, alternate?.text, alternate?.imageUrls]).toEqual([via, via && TEXT, undefined])
  expect(alternate?.detail).toBe(via === 'wayback' ? 'wayback snapshot 2024-03-06' : undefined)
})
