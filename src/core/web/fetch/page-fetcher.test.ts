import type { ServerResponse } from 'node:http'
import { brotliCompressSync, constants, gzipSync } from 'node:zlib'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Gate } from '../../../../test/support/gate'
import {
  articlePage,
  redirectTo,
  type SiteReply,
  type StandInSites,
  startSites,
} from '../../../../test/support/servers/sites'
import { sha256Hex } from '../../files/sha256'
import type { FetchDeps } from '../network/fetch-deps'
import { inOwnNetwork } from '../network/own-networks'
import { SOURCE_LIMITS, type SourceLimits } from '../source-record'
import { createFetcher } from './page-fetcher'

const SITE = 'https://news.example.com'
const PAGE = `${SITE}/page`
const TEXT = 'Rents in the old town rose by a tenth last year, and the council expects them to rise further.'
const ARTICLE = articlePage({ title: 'Rents', paragraphs: [TEXT], picture: '/chart.png' })
/**
 * Beside the same consent paragraphs, this one makes the page count as fetched, while a mere line
 * of welcome leaves it a consent wall.
 */
const OPENING_HOURS =
  'Mill Lane Bakery is open from Monday to Friday, 6.30 to 18.00, and on Saturday until 13.00. Fresh rolls all day.'
/**
 * Shares words with the consent paragraphs, such as subscription, device and month, yet is content
 * of its own: a page that holds it with CONSENT must still be fetched.
 */
const TARIFF =
  'A subscription for one device costs 12.99 € a month. After 20 GB of data its settings allow a speed of 64 kbit/s.'
/**
 * The paragraphs stay unclosed, which HTML allows: the next `<p>` ends the one before.
 */
const inParagraphs = (...paragraphs: string[]) => ({ body: paragraphs.map((text) => `<p>${text}`).join('') })
const CONSENT = [
  'To go on reading for free, allow us and our 214 partners to store and/or access information on a device, such as cookies, and to use what you read for advertising.',
  'Create profiles for personalised advertising. Measure content performance. Develop and improve services.',
  'Accept all',
  'Or read without ads for £3 a month: subscribe now. Have you subscribed already? Log in here.',
]
const ZUSTIMMUNG = [
  'Mit Werbung weiterlesen',
  'Wir und 180 Partner nutzen Ihre Daten für: Speichern von oder Zugriff auf Informationen auf einem Endgerät. Personalisierte Werbung, Zielgruppenforschung sowie Entwicklung und Verbesserung von Angeboten.',
  'Zustimmen und weiter',
  'Oder werbefrei im Abo für 3 € im Monat.',
]
/**
 * With the default delay of 0 the content reads `0;url=…`. The fetcher follows delays of up to 5
 * seconds, so tests pass 5 and 6 to stand on both sides of that limit.
 */
const refreshTo = (address: string, delay = 0) =>
  `<meta http-equiv=refresh content="${delay};url=${address}">`

const IPV6_LINK = { family: 'IPv6', netmask: '', mac: '', internal: false, scopeid: 0 } as const

let sites: StandInSites
beforeEach(async () => {
  sites = await startSites()
})
afterEach(() => sites.close())

/**
 * What a test passes is spread last and so wins over the defaults. The default `sleep` returns at
 * once, so a retry costs no real time unless a test brings its own.
 */
function fetcher(deps: Partial<FetchDeps> = {}, limits: Partial<SourceLimits> = {}) {
  return createFetcher({ ...sites.deps, sleep: async () => {}, ...deps }, { ...SOURCE_LIMITS, ...limits })
}

test('a page that does not say how it is encoded is read in the encoding that its words suggest', async () => {
  const text = TEXT.replace('old', 'größten')
  const headers = { 'content-type': 'text/html' }
  // In latin1 the ö and the ß are one byte each, which is not valid UTF-8, so the guess is needed;
  // windows-1252 has both letters at the same bytes.
  sites.serve(PAGE, { headers, body: Buffer.from(`<p>${text}`, 'latin1') })
  const guessEncoding = async () => 'windows-1252'
  expect(await fetcher({ guessEncoding })(PAGE)).toMatchObject({ text })
  // The same text now goes out as UTF-8 while the guesser still answers windows-1252. A wrong
  // guess must not spoil a body that reads well as UTF-8.
  sites.serve(PAGE, { headers, body: `<p>${text}` })
  expect(await fetcher({ guessEncoding })(PAGE)).toMatchObject({ text })
})

test('a page is read through redirects and a refresh, and the way there is recorded', async () => {
  sites.serve(PAGE, redirectTo('http://news.example.com/b', 301))
  // A delay of 5 seconds is the longest that is still followed, and example.com counts as the same
  // site as news.example.com.
  sites.serve(`${SITE}/b`, { body: refreshTo('https://example.com/story', 5) })
  sites.serve('https://example.com/story', ARTICLE)
  // The blanks around the address are trimmed and `#top` stays in `requestUrl`, but the first
  // redirect starts from the address without it. The second hop has status 200 because a refresh
  // comes with an ordinary page. The downgrade from https to http on the first hop stays recorded
  // although the last page is https again.
  expect(await fetcher({ now: () => 0 })(` ${PAGE}#top `)).toEqual({
    requestUrl: `${PAGE}#top`,
    finalUrl: 'https://example.com/story',
    status: 'fetched',
    title: 'Rents',
    publisher: null,
    publishedAt: null,
    fetchedAt: '1970-01-01T00:00:00.000Z',
    elapsedMs: 0,
    contentType: 'text/html',
    httpStatus: 200,
    text: TEXT,
    snapshotSha256: sha256Hex(TEXT),
    snapshotChars: TEXT.length,
    truncated: false,
    redirects: [
      { from: PAGE, to: 'http://news.example.com/b', status: 301 },
      { from: 'http://news.example.com/b', to: 'https://example.com/story', status: 200 },
    ],
    protocolDowngraded: true,
    networkTouched: true,
    imageUrls: ['https://example.com/chart.png'],
  })
})

test.each([
  ...[
    '127.0.0.1',
    '127.1',
    '0x7f.1',
    '0177.0.0.1',
    '2130706433',
    '１２７。0。0。1',
    '%31%32%37.0.0.1',
    '127.0.0.1.',
    '[::1]',
  ].map((host) => [`http://${host}/`, 'ip_loopback']),
  ['http:\\\\10.0.0.1\\@example.com/', 'ip_private'],
  ['http://[fd00::1]/', 'ip_private'],
  ['http://169.254.169.254/latest', 'ip_link_local'],
  ['http://[::ffff:127.0.0.1]/', 'ip_transition'],
  ['http://0/', 'ip_unspecified'],
  ['http://LOCALHOST./', 'hostname_local'],
  ['http://router/', 'hostname_single_label'],
  ['http://example.com@example.org/', 'credentials'],
  ['https://example.com:8443/', 'port'],
  ['file:///etc/passwd', 'scheme'],
])('%s is refused with nothing sent: asked for, by a redirect, by a refresh', async (address, refusal) => {
  const resolve = vi.fn(sites.deps.resolve)
  const fetchPage = fetcher({ resolve })
  expect(await fetchPage(address)).toMatchObject({
    status: 'blocked',
    refusal,
    networkTouched: false,
    finalUrl: null,
  })
  // The address alone must be enough for the refusal: even a lookup would tell a name server about
  // it.
  expect(resolve).not.toHaveBeenCalled()

  // The first fetch gets the redirect, the second the page with the refresh. The full-width host
  // is replaced in the redirect since a header can't carry such characters; the refresh stands in
  // the body and keeps it.
  sites.serve(PAGE, redirectTo(address.replace('１２７。0。0。1', '127.1')), { body: refreshTo(address) })
  // Here `finalUrl` is PAGE, not null as above, because PAGE did answer before its target was
  // refused.
  expect(await fetchPage(PAGE)).toMatchObject({ status: 'blocked', refusal, finalUrl: PAGE })
  expect(await fetchPage(PAGE)).toMatchObject({
    status: 'extraction_failed',
    detail: 'meta refresh not followed',
  })
  expect(sites.requests).toEqual([PAGE, PAGE])
})

test('a redirect that names its target in raw UTF-8 leads to that page', async () => {
  // Header text travels as latin1, one byte per character. Reading the UTF-8 bytes as latin1
  // therefore puts exactly those bytes on the wire, as a server with raw UTF-8 in its location
  // would.
  sites.serve(PAGE, redirectTo(Buffer.from('/租金?q=é').toString('latin1')))
  sites.serve(`${SITE}/租金?q=é`, ARTICLE)
  expect(await fetcher()(PAGE)).toMatchObject({
    status: 'fetched',
    finalUrl: `${SITE}/%E7%A7%9F%E9%87%91?q=%C3%A9`,
  })
})

test('every hop is looked up anew, and a name that has turned private gets nothing', async () => {
  sites.serve(PAGE, redirectTo('/b'))
  // The first lookup gives a public address and those after it a private one. Were the first
  // answer kept for the second hop, `/b` would be requested and the test would fail.
  const resolve = vi.fn(async () => [{ address: '192.168.1.1', family: 4 }])
  resolve.mockResolvedValueOnce([{ address: '8.8.8.8', family: 4 }])
  expect(await fetcher({ resolve })(PAGE)).toMatchObject({
    status: 'blocked',
    refusal: 'ip_private',
    finalUrl: null,
  })
  expect(sites.requests).toEqual([PAGE])
})

test('a redirect to a public address of this machine is refused', async () => {
  sites.serve(PAGE, redirectTo('http://[2a00:1:2:3::4]/'))
  // The interface is listed with a /128 range, which covers its own address alone. The target
  // shares just the first four groups, 2a00:1:2:3, and must still count as part of this machine's
  // network.
  const links = { en0: [{ ...IPV6_LINK, address: '2a00:1:2:3:5::6', cidr: '2a00:1:2:3:5::6/128' }] }
  const isOwnNetwork: FetchDeps['isOwnNetwork'] = (...address) => inOwnNetwork(links, ...address)
  expect(await fetcher({ isOwnNetwork })(PAGE)).toMatchObject({
    status: 'blocked',
    refusal: 'ip_private',
    detail: '2a00:1:2:3::4 -> 2a00:1:2:3:0:0:0:4 network of this machine',
  })
  expect(sites.requests).toEqual([PAGE])
})

// In these rows the visit ends before a connection is made, so the site must see no request. Each
// row names the dependency that is replaced and the part of the outcome that follows.
test.each<[string, Partial<FetchDeps>, object]>([
  ['no network', { hasNetwork: () => false }, { status: 'offline', networkTouched: false }],
  [
    'an unknown name',
    { resolve: () => Promise.reject(Object.assign(new Error(), { code: 'ENOTFOUND' })) },
    { status: 'unreachable', detail: 'dns: ENOTFOUND' },
  ],
  [
    'a name that leads back to this machine',
    { isOwnNetwork: () => true },
    { status: 'blocked', refusal: 'ip_private' },
  ],
  ['a lookup without end', { resolve: () => new Promise(() => {}) }, { status: 'timeout', detail: 'lookup' }],
  [
    'a robots file without end',
    { robots: () => new Promise(() => {}) },
    { status: 'timeout', detail: 'lookup' },
  ],
])('%s', async (_, deps, outcome) => {
  // The clock stands at 0, so the deadline is 20 and does not come nearer by `now`. A real timer
  // of about 20 ms has to end the lookups that don't settle.
  expect(await fetcher({ ...deps, now: () => 0 }, { timeoutMs: 20 })(PAGE)).toMatchObject(outcome)
  expect(sites.requests).toEqual([])
})

test('an answer from another address than the pinned one is not read', async () => {
  sites.serve(PAGE, ARTICLE)
  // The real answer is passed on with another `remoteAddress`, so the peer no longer matches the
  // address that was looked up and pinned.
  const connect: FetchDeps['connect'] = async (request) => ({
    ...(await sites.deps.connect(request)),
    remoteAddress: '8.8.8.8',
  })
  expect(await fetcher({ connect })(PAGE)).toMatchObject({
    status: 'blocked',
    refusal: 'peer_mismatch',
    text: null,
  })
})

const encoded = (encoding: string, body: Buffer) => ({ headers: { 'content-encoding': encoding }, body })
const typed = (type: string | undefined, body: string) => ({ headers: { 'content-type': type }, body })
/** As a test for humans puts them into its page, with and without scripts. */
const RESULT_FIELDS =
  '<textarea name=token hidden></textarea><noscript><textarea name="captcha-response"></textarea></noscript>'
/**
 * Fifty million zero bytes shrink to a small fraction when compressed. The compressed size stays
 * below the cap, so the limit has to be applied to what comes out of the decompressor.
 */
const BOMB = Buffer.alloc(50_000_000)

// Each row is a reply, the status it must end in and, where there is one, the detail. Many rows
// come in near pairs that fix a border: a robot check in the title alone is fetched with a long
// text, but blocked once the page also asks the reader to confirm being human. `redirectTo(PAGE)`
// leads to itself, so the sixth answer breaks the limit of five redirects. Change a rule for
// challenges or consent walls only with both sides of its pair in view.
test.each<[SiteReply, string, string?]>([
  [encoded('gzip', gzipSync(TEXT)), 'fetched'],
  [encoded('BR', brotliCompressSync(TEXT)), 'fetched'],
  [typed('text/plain', `<title>Just a moment</title> g-recaptcha ${TEXT}`), 'fetched'],
  [typed(undefined, TEXT), 'fetched'],
  [{ headers: { 'content-security-policy': 'x'.repeat(100_000) }, body: TEXT }, 'fetched'],
  [{ body: `<script></script>${TEXT}` }, 'fetched', 'thin page with scripts'],
  [{ body: `<div class=g-recaptcha></div>${TEXT.repeat(4)}` }, 'fetched'],
  [{ body: `<script src=https://static.geetest.com/v4/gt4.js></script>${TEXT.repeat(8)}` }, 'fetched'],
  [{ body: `<nav>Automation tools</nav><p>${TEXT.repeat(4)}` }, 'fetched'],
  [{ body: `<title>Access denied when opening a file | Help</title>${TEXT.repeat(4)}` }, 'fetched'],
  [{ body: `<title>Robot check</title>${TEXT.repeat(16)}` }, 'fetched'],
  [{ status: 404, body: '<title>Security checks</title>Not found<div class=g-recaptcha>' }, 'http_error'],
  [{ body: `<title>Please solve the captcha</title>${TEXT}` }, 'fetched'],
  [{ body: refreshTo('https://example.org/') + TEXT }, 'fetched'],
  [{ body: refreshTo('/b', 6) + TEXT }, 'fetched'],
  [{ body: refreshTo('#top') + TEXT }, 'fetched'],
  [{ body: '<script></script>Loading' }, 'extraction_failed', 'script shell'],
  [{ body: 'Nothing' }, 'extraction_failed', 'no readable text'],
  [{ body: `<title>Log in</title>${TEXT}` }, 'login_required', 'sign-in page'],
  [{ body: `<script>"isAccessibleForFree":false</script>${TEXT}` }, 'paywalled', 'isAccessibleForFree false'],
  [{ body: `<div class=g-recaptcha>${TEXT}` }, 'fetched'],
  [{ body: `<title>Airport security checks</title>${TEXT}` }, 'fetched'],
  [{ body: `<title>短信验证码</title>${TEXT}` }, 'fetched'],
  [{ body: `${TEXT}<form>Name E-mail I am sure that you are not a robot` }, 'fetched'],
  [{ body: `Call 030 1234.<form><input type=email>Confirm that you are human. ${TEXT}` }, 'fetched'],
  [
    {
      body: `Call 030 1234.<textarea style="overflow: hidden"></textarea>${RESULT_FIELDS}Are you sure you are human? ${TEXT}`,
    },
    'fetched',
  ],
  [{ body: `You are human. You may make mistakes. ${TEXT}` }, 'fetched'],
  [
    { body: `If you don’t have permission to access a folder on this server, ask its owner. ${TEXT}` },
    'fetched',
  ],
  [{ body: `We build gates with automated access control. ${TEXT}` }, 'fetched'],
  [{ body: `<title>Security check</title>${TEXT.repeat(4)}<form>Show that you are not a robot` }, 'fetched'],
  [
    { body: `<title>Herald: Robot Check</title>Please confirm that you are human. ${TEXT.repeat(4)}` },
    'blocked_by_site',
    'challenge page',
  ],
  [
    { body: `<title>Herald</title>Please confirm that you are human. ${TEXT}` },
    'blocked_by_site',
    'challenge page',
  ],
  [
    {
      body: 'The requested URL was rejected. Please consult with your administrator. Your support ID is: 1234567',
    },
    'blocked_by_site',
    'challenge page',
  ],
  [
    { body: `Please confirm that you are human.${RESULT_FIELDS}${TEXT}` },
    'blocked_by_site',
    'challenge page',
  ],
  [{ body: `<title>先锋</title>请拖动下方滑块完成验证。${TEXT}` }, 'blocked_by_site', 'challenge page'],
  [{ body: `<title>Bote</title>Sind Sie ein Mensch? ${TEXT}` }, 'blocked_by_site', 'challenge page'],
  [{ body: `<div id=px-captcha></div>${TEXT.repeat(4)}` }, 'blocked_by_site', 'challenge page'],
  [
    { body: `<!-- For automated access write to us -->${TEXT.repeat(4)}` },
    'blocked_by_site',
    'challenge page',
  ],
  [inParagraphs('Welcome to the Herald!', ...CONSENT), 'blocked_by_site', 'consent wall'],
  [inParagraphs('Willkommen beim Boten!', ...ZUSTIMMUNG), 'blocked_by_site', 'consent wall'],
  [inParagraphs(OPENING_HOURS, ...CONSENT), 'fetched'],
  [inParagraphs(TARIFF, ...CONSENT), 'fetched'],
  [{ status: 403, headers: { 'cf-mitigated': 'Challenge' } }, 'blocked_by_site', 'challenge page'],
  [{ status: 202, headers: { 'x-amzn-waf-action': 'challenge' } }, 'blocked_by_site', 'challenge page'],
  [{ status: 405, headers: { 'x-amzn-waf-action': 'captcha' } }, 'blocked_by_site', 'challenge page'],
  [{ status: 429, headers: { 'x-vercel-mitigated': 'challenge' } }, 'blocked_by_site', 'challenge page'],
  [{ status: 503, body: '<title>安全验证</title>' }, 'blocked_by_site', 'challenge page'],
  [{ status: 404, body: '<title>Just a moment…</title>' }, 'blocked_by_site', 'refusal disguised as 404'],
  [{ status: 403, body: TEXT }, 'blocked_by_site', 'http 403'],
  [{ status: 429 }, 'blocked_by_site', 'http 429 rate limited'],
  [{ status: 503 }, 'http_error', 'http 503'],
  [{ status: 404, body: TEXT }, 'http_error'],
  [{ status: 401 }, 'login_required'],
  [{ status: 302 }, 'http_error', 'redirect without location'],
  [redirectTo('http://['), 'blocked', 'unparseable location'],
  [redirectTo(PAGE), 'blocked', '5 redirects'],
  [typed('application/pdf', '%PDF'), 'unsupported_format', 'application/pdf'],
  [typed('what is this', TEXT), 'unsupported_format', 'content-type invalid'],
  [typed(undefined, `\0${TEXT}`), 'unsupported_format', 'binary without content-type'],
  [encoded('zstd', Buffer.from(TEXT)), 'unsupported_format', 'content-encoding zstd'],
  [encoded('gzip', Buffer.from(TEXT)), 'unsupported_format', 'content-encoding gzip'],
  [encoded('gzip', gzipSync(BOMB)), 'too_large', 'decompressed body'],
  [
    encoded('br', brotliCompressSync(BOMB, { params: { [constants.BROTLI_PARAM_QUALITY]: 2 } })),
    'too_large',
    'decompressed body',
  ],
  [
    (response) => response.writeHead(200, { 'content-length': 5_000_001 }).flushHeaders(),
    'too_large',
    'content-length 5000001',
  ],
  [
    (response) => response.writeHead(200, { 'content-length': 999 }).write(TEXT, () => response.destroy()),
    'unreachable',
    'unreachable: ECONNRESET: aborted',
  ],
  [
    (response) => response.writeHead(101, { connection: 'upgrade', upgrade: 'x' }).end(),
    'unreachable',
    'unreachable: Error: the server switched protocols',
  ],
])('answer %#: $1, $2', async (reply, status, detail = undefined) => {
  sites.serve(PAGE, reply)
  const outcome = await fetcher()(PAGE)
  // Comparing the detail as well makes a row without one demand that it is undefined. The last
  // entry ties the text to the status: it is there with `fetched` and null with anything else.
  expect([outcome.status, outcome.detail, outcome.text !== null]).toEqual([
    status,
    detail,
    status === 'fetched',
  ])
})

test('an endless body is cut at the cap and its connection dropped', async () => {
  const dropped = vi.fn()
  sites.serve(PAGE, (response: ServerResponse) => {
    const pour = () => response.write(`<p>${TEXT}`.repeat(1000))
    // Each time the buffer has emptied, a thousand more paragraphs follow, so the body ends only
    // when the fetcher closes the connection.
    response.on('drain', pour).on('close', dropped)
    pour()
  })
  const outcome = await fetcher()(PAGE)
  expect(outcome).toMatchObject({ status: 'fetched', truncated: true })
  // A character takes at least one byte here, so the text can't be longer than the byte cap.
  expect(outcome.snapshotChars).toBeLessThanOrEqual(SOURCE_LIMITS.maxBytes)
  // The server hears of the closed connection some time after the fetch has returned, so this has
  // to poll.
  await expect.poll(() => dropped).toHaveBeenCalled()
})

test('a body that trickles ends at the deadline', async () => {
  sites.serve(PAGE, (response) => {
    // A byte every 5 ms keeps the connection busy, so a timeout for silence would not fire; the
    // limit of 300 ms on the whole visit must.
    const drip = setInterval(() => response.write('a'), 5)
    response.on('close', () => clearInterval(drip))
  })
  const outcome = await fetcher({ now: () => 0 }, { timeoutMs: 300 })(PAGE)
  expect(outcome).toMatchObject({ status: 'timeout', detail: 'timeout: deadline reached', finalUrl: PAGE })
})

// With 10,000 ms left, 2000 is below 10,000 − 500, so it waits and asks a second time. With 2500
// ms left, 2000 is not below 2000, so it gives up. Ten seconds would fit into 60,000 ms, so there
// it is the length of the wait itself that is turned down.
test.each([
  ['2', 10_000, [2000]],
  ['10', 60_000, []],
  ['2', 2500, []],
])('asked to wait %s s with %i ms left, it waits %j', async (wait, timeoutMs, waits) => {
  const sleep = vi.fn(async (_ms: number) => {})
  sites.serve(PAGE, { status: 429, headers: { 'retry-after': wait } })
  // With `maxRedirects` at 0 the retry still happens: asking the same address again does not count
  // as a redirect.
  await fetcher({ sleep, now: () => 0 }, { timeoutMs, maxRedirects: 0 })(PAGE)
  expect([sleep.mock.calls.flat(), sites.requests.length]).toEqual([waits, 1 + waits.length])
})

test('a PDF is read by the reader that is given, with the columns of its tables, but never half of one', async () => {
  const text = `          In     Out\nRent           500\n\n${TEXT}`
  // The first call fails and later ones succeed. The text begins with blanks that align a column,
  // so the line breaks around it may go but those blanks must stay.
  const readPdf = vi.fn(async () => `\n${text}\n`).mockRejectedValueOnce(new Error('locked'))
  sites.serve(PAGE, (response) =>
    response.writeHead(200, { 'content-type': 'application/pdf' }).end('%PDF-1.7'),
  )
  expect(await fetcher({ readPdf })(PAGE)).toMatchObject({
    status: 'extraction_failed',
    detail: 'pdf not readable',
  })
  expect(await fetcher({ readPdf })(PAGE)).toMatchObject({ status: 'fetched', text })
  // The body has 8 bytes and the cap is 4. HTML over the cap is cut and kept, but a PDF is given
  // up.
  expect(await fetcher({ readPdf }, { maxBytes: 4 })(PAGE)).toMatchObject({ detail: 'pdf over the byte cap' })
})

test('a page waits for a slot and has its whole time from then on; a refused address waits for nothing', async () => {
  let time = 0
  const gate = new Gate()
  sites.serve(`${SITE}/slow`, (response) => gate.pass().then(() => response.end()))
  sites.serve(PAGE, ARTICLE)
  const fetchPage = fetcher({ now: () => time }, { maxConcurrent: 1 })
  // There is one slot: the slow page takes it and the second fetch queues behind it.
  const both = Promise.all([fetchPage(`${SITE}/slow`), fetchPage(PAGE)])
  await gate.reached
  // This returns while the slot is still held, which shows that the address is judged before the
  // queue.
  expect((await fetchPage('http://10.0.0.1/')).status).toBe('blocked')
  expect(sites.requests).toEqual([`${SITE}/slow`])
  // The clock must jump before the gate opens, so that the second visit starts at 60,000 and gets
  // its full time from there. Its `elapsedMs` counts from the call at 0 and so includes the wait.
  time = 60_000
  gate.open()
  expect((await both)[1]).toMatchObject({ status: 'fetched', elapsedMs: 60_000 })
})
