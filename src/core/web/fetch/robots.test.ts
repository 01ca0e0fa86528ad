import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  redirectTo,
  type SiteReply,
  type StandInSites,
  startSites,
} from '../../../../test/support/servers/sites'
import { createFetchChain } from '../fetch-chain'
import { SOURCE_LIMITS } from '../source-record'
import { parseRobots, robotsAllows } from './robots-file'

const ALL = 'User-agent: *\n'
const OURS = 'User-agent: PalimoreSourceFetch\n'

// Each row holds a file, the paths it allows and those it refuses. For `/ab*b$`, `/ab` passes
// because nothing is left after the first piece to end in "b", while `/abb` is refused. A rule
// before the first user-agent line belongs to no group and is dropped, and `/p`, allowed and
// disallowed at equal length, stays allowed.
test.each([
  [`\ufeff${ALL}Disallow: / # all`, ['/robots.txt'], ['/', '/a']],
  [`${ALL}Disallow: /\n${OURS}Disallow:`, ['/a'], []],
  [`${OURS}Allow: /\nUser-agent: kestranesourcefetch\nDisallow: /a`, ['/b'], ['/a']],
  ['Disallow: /\nUser-agent: palimoresourcefetch/1.0\nDisallow: /', ['/a'], []],
  [`${OURS}\n# note: x\nUser-agent: other\rDisallow: /`, [], ['/a']],
  [`${OURS}Sitemap: x\nUser-agent: other\nDisallow: /`, [], ['/a']],
  [`${OURS}Crawl-delay: 9\nUser-agent: other\nDisallow: /`, ['/a'], []],
  [`${ALL}Allow: /a/b\nDisallow: /a\nAllow: /p\nDisallow: /p`, ['/a/b/c', '/p'], ['/a/c']],
  [
    `${ALL}Disallow: /*.pdf$\nDisallow: /s?q=\nDisallow: /ab*b$\nDisallow: /x$`,
    ['/y.pdf?d', '/s', '/ab', '/xy'],
    ['/x/y.pdf', '/s?q=1', '/abb', '/x'],
  ],
  [`${ALL}Disallow: /中\nDisallow: /%c3%a9`, [], ['/%e4%b8%ad', '/%C3%A9']],
])('the rules %j', async (text, allowed, refused) => {
  const file = await parseRobots(text)
  for (const path of allowed) expect(await robotsAllows(file, path), path).toBe(true)
  for (const path of refused) expect(await robotsAllows(file, path), path).toBe(false)
})

test('a rule longer than any path is passed over, and the rules around it hold', async () => {
  // The length is checked before escaping, which would turn each "é" into six characters. The
  // slice keeps a failure's output short.
  const { groups } = await parseRobots(`${ALL}Disallow: /${'é'.repeat(200_000)}\nDisallow: /a`)
  expect(groups.flatMap(({ rules }) => rules.map(({ pattern }) => pattern.slice(0, 9)))).toEqual(['/a'])
})

const SITE = 'https://news.example.com'
const ROBOTS = `${SITE}/robots.txt`

let sites: StandInSites
let time = 0
beforeEach(async () => {
  sites = await startSites()
})
afterEach(() => sites.close())

function fetcher() {
  // The clock is a function, so a chain already built sees later changes of `time`.
  const chain = createFetchChain({ ...sites.deps, now: () => time }, SOURCE_LIMITS, {
    robots: true,
    alternates: false,
  })
  return async (path: string) => (await chain(SITE + path, { alternate: false })).primary
}

test('a forbidden path is never asked for, not even after a redirect; the file is read once in ten minutes', async () => {
  sites.serve(ROBOTS, { body: `${ALL}Disallow: /private` })
  sites.serve(`${SITE}/open`, redirectTo('/private/2'))
  const fetchPage = fetcher()
  // Both pages are asked for at once, yet the list below holds a single request for the rules: the
  // second caller joined the first one's fetch.
  for (const outcome of await Promise.all([fetchPage('/private'), fetchPage('/open')])) {
    expect(outcome).toMatchObject({ status: 'robots_disallowed', detail: 'robots.txt disallows this path' })
  }
  expect(sites.requests).toEqual([ROBOTS, `${SITE}/open`])
  // One millisecond past the lifetime, as an age of exactly 600,000 still counts.
  time += 600_001
  await fetchPage('/private')
  expect(sites.requests.slice(2)).toEqual([ROBOTS])
})

// The last column counts requests for robots.txt over two page fetches: 1 when the answer is
// remembered, 6 for a first request and five redirects, 2 when a failure is not kept. No page is
// served here, so a 404 shows that the page itself was asked for.
test.each<[string, SiteReply, object, number]>([
  ['a client error allows', { status: 403 }, { httpStatus: 404 }, 1],
  ['a loop allows', redirectTo(ROBOTS), { httpStatus: 404 }, 6],
  [
    'a server error forbids',
    { status: 503 },
    { status: 'robots_disallowed', detail: 'robots.txt answered HTTP 503' },
    1,
  ],
  [
    'a private address blocks',
    redirectTo('http://10.0.0.1/'),
    { status: 'blocked', refusal: 'ip_private' },
    1,
  ],
  [
    'a broken connection is tried again',
    (response) => response.destroy(),
    { status: 'unreachable', detail: 'robots.txt could not be fetched' },
    2,
  ],
])('%s', async (_, reply, outcome, reads) => {
  sites.serve(ROBOTS, reply)
  const fetchPage = fetcher()
  // The second fetch starts only after the first has ended. Side by side they would share one
  // request, and the broken connection could not show its second try.
  expect([await fetchPage('/a'), await fetchPage('/b')]).toMatchObject([outcome, outcome])
  expect(sites.requests.filter((address) => address === ROBOTS)).toHaveLength(reads)
})
