import { afterEach, beforeEach, expect, test } from 'vitest'
import { bareView } from '../../../test/support/questions/question-view'
import { sourceRecord } from '../../../test/support/questions/stand-in-sources'
import {
  pngPicture,
  redirectTo,
  type SiteReply,
  type StandInSites,
  startSites,
} from '../../../test/support/servers/sites'
import type { SourceRecord } from '../../shared/question/sources'
import type { VersionState } from '../../shared/question/version-state'
import { createAnswerImages } from './answer-images'
import { createImageFetcher, type ImageFetcher } from './image-fetcher'
import { sniffWebImage } from './sniff-web-image'
import { standInWebOrigin } from './web-access'

const SITE = 'https://pictures.example.com'
const WIDE = pngPicture(600, 300)

let sites: StandInSites
beforeEach(async () => {
  sites = await startSites()
})
afterEach(() => sites.close())

/** A page whose pictures, by file name, have these sizes. */
function page(sourceId: string, sizes: Record<string, [number, number]>, more: Partial<SourceRecord> = {}) {
  const imageUrls = Object.entries(sizes).map(([name, size]) => {
    sites.serve(`${SITE}/${sourceId}/${name}.png`, pngPicture(...size))
    return `${SITE}/${sourceId}/${name}.png`
  })
  return sourceRecord({ sourceId, imageUrls, ...more })
}

/**
 * The first cited id goes into a paragraph and the others into citedSourceIds, so the pictures
 * have to be found through both. The entries of outside are spread last and replace the defaults.
 */
function reader(
  records: SourceRecord[],
  cited: string[],
  { tier = 'deep', web = 'on', allowed = true } = {},
  outside: Partial<Parameters<typeof createAnswerImages>[0]> = {},
) {
  const answer = {
    tier,
    citedSourceIds: cited.slice(1),
    paragraphs: [{ sourceIds: cited.slice(0, 1) }],
    claims: [],
  }
  const version = { snapshot: { questionVersion: 1, web }, answer } as unknown as VersionState
  const view = bareView({ versions: [version], sources: records.map((record) => ({ record, layers: null })) })
  const fetchImage = createImageFetcher(sites.deps)
  const read = createAnswerImages({
    view: async () => view,
    webAllowed: () => allowed,
    fetchImage,
    ...outside,
  })
  return async () => (await read('q1', 1)).images
}

async function shown(...given: Parameters<typeof reader>) {
  return (await reader(...given)()).map(({ sourceId, width }) => `${sourceId} ${width}`)
}

test('each cited page has a turn before any has a second, and other pages of the version fill up', async () => {
  const records = [
    page('S1', { a: [601, 300], b: [602, 300], c: [603, 300] }),
    page('S2', { a: [604, 300], b: [605, 300] }),
    page('S3', { a: [606, 300] }),
    page('S4', { a: [607, 300] }, { registeredAtVersion: 2 }),
    page('S5', { a: [608, 300] }, { originalUrl: 'https://old.reddit.com/r/a' }),
  ]
  // S2 and S1 give one picture each, then a second each; the 603 of S1 would be a third. S3 is not
  // cited and comes last. S4 belongs to a later version and S5 lies on a host of user posts, so
  // five of the six places are filled.
  expect(await shown(records, ['S2', 'S5', 'S1'])).toEqual(['S2 604', 'S1 601', 'S2 605', 'S1 602', 'S3 606'])
  // No source has the id S0. This tier has three places, and the third goes to the second turn of
  // S1.
  expect(await shown(records, ['S0', 'S1', 'S2'], { tier: 'single' })).toEqual(['S1 601', 'S2 604', 'S1 602'])
})

test('which pages are asked for pictures tells no site what the answer cites', async () => {
  const records = Array.from({ length: 14 }, (_, at) =>
    page(`S${at + 1}`, { a: [601 + at, 300] }, { registeredAtVersion: at === 13 ? 2 : 1 }),
  )
  const askedFor = async (cited: string[]) => {
    const before = sites.requests.length
    await shown(records, cited, { tier: 'single' })
    return sites.requests.slice(before).filter((address) => address.endsWith('.png'))
  }
  // S14 belongs to version 2. Of the thirteen pages left, this tier asks the last twelve, S2 to
  // S13.
  const newest = records.slice(1, 13).flatMap(({ imageUrls = [] }) => imageUrls)
  // Compared as sets, because up to four pages are fetched at once and the order of requests may
  // vary.
  expect(new Set(await askedFor(['S13', 'S5', 'S6', 'S7']))).toEqual(new Set(newest))
  expect(new Set(await askedFor(['S1', 'S2', 'S3', 'S4']))).toEqual(new Set(newest))
})

test('logos, odd shapes and repeats are left out', async () => {
  const records = [
    page('S1', { 'site-logo': [601, 300], small: [300, 300], logotype: [200, 120] }),
    page('S2', { banner: [1000, 200], narrow: [199, 400], square: [500, 500] }),
    page('S3', { square: [501, 501], landscapewide: [602, 300], 'landscapewide-x2': [603, 300] }),
    page('S4', { copy: [602, 300] }),
  ]
  // The logo of S1 falls by its name, small is a square under 400, and logotype just meets 200 by
  // 120. In S2 the banner has a ratio of 5 and narrow lacks one pixel, so the square stands alone.
  // S3 has an oblong picture, which drops its square, and the x2 name begins like one already
  // taken. The copy in S4 has the same bytes.
  expect(await shown(records, ['S1', 'S2', 'S3', 'S4'])).toEqual(['S1 200', 'S2 500', 'S3 602'])
  expect(sites.requests.join()).not.toContain('site-logo')
})

test('nothing is fetched for an answer that cites nothing, or while the web is off', async () => {
  const records = [page('S1', { a: [600, 300] })]
  const strips = [
    shown(records, ['S01']),
    shown(records, ['S1'], { web: 'off' }),
    shown(records, ['S1'], { allowed: false }),
  ]
  expect([await Promise.all(strips), sites.requests]).toEqual([[[], [], []], []])
})

test('a picture that failed is tried again, one that was shown is not; its type comes from its bytes', async () => {
  const read = reader([page('S1', { a: [600, 300] }, { title: 'Rents' })], ['S1'])
  // Must come after page has served a good picture at this address. The first request now gets the
  // 500, the second a picture whose declared type its PNG bytes contradict.
  sites.serve(`${SITE}/S1/a.png`, { status: 500 }, { ...WIDE, headers: { 'content-type': 'image/jpg' } })
  const image = {
    host: 's1.example',
    title: 'Rents',
    dataUrl: `data:image/png;base64,${WIDE.body.toString('base64')}`,
  }
  expect([await read(), await read(), await read()]).toMatchObject([[], [image], [image]])
  // Three reads make two requests: the failure was not kept, while the picture was, and the third
  // read takes it from the cache.
  expect(sites.requests.filter((address) => address.endsWith('.png'))).toHaveLength(2)
})

test('a page whose site falls silent is waited for 8 s in all, and what it gave before is shown', async () => {
  let now = 0
  const fetched = createImageFetcher(sites.deps)
  const fetchImage: ImageFetcher = async (address, limits) => {
    const answers = address.endsWith('a.png')
    // a.png uses 3 s of the 8 for its page, so b.png is given the remaining 5 and uses them up.
    // Nothing is left for c.png, which is not requested.
    now += answers ? 3_000 : limits.timeoutMs
    return answers ? await fetched(address, limits) : { ok: false, failure: 'timeout', detail: '' }
  }
  const records = [page('S1', { a: [601, 300], b: [602, 300], c: [603, 300] })]
  expect(await shown(records, ['S1'], {}, { fetchImage, now: () => now })).toEqual(['S1 601'])
  expect(now).toBe(8_000)
})

/**
 * Sends no content-length, so a body that is too long shows only when its bytes are counted.
 */
const undeclared =
  (body: Buffer): SiteReply =>
  (response) =>
    response.writeHead(200, WIDE.headers).end(body)

// The limit is the exact length of WIDE, so one added byte is too many. Cutting twelve bytes takes
// off the closing chunk of the PNG. The last row redirects to itself until five redirects are used
// up.
test.each<[SiteReply, string]>([
  [undeclared(WIDE.body), 'ok'],
  [undeclared(Buffer.concat([WIDE.body, Buffer.alloc(1)])), 'too_large'],
  [{ ...WIDE, body: WIDE.body.subarray(0, -12) }, 'undecodable'],
  [{ ...WIDE, headers: { 'content-type': 'image/svg+xml' } }, 'not_image'],
  [{ status: 429 }, 'blocked_by_site'],
  [redirectTo('http://pictures.example.com/b.png'), 'not_https'],
  [redirectTo('https://192.168.0.1/b.png'), 'blocked'],
  [redirectTo('/private/b.png'), 'robots_disallowed'],
  [redirectTo('/a.png'), 'redirect_limit'],
])('fetching a picture (%#): $1', async (reply, ending) => {
  sites.serve(`${SITE}/robots.txt`, { body: 'User-agent: *\nDisallow: /private' })
  sites.serve(`${SITE}/a.png`, reply)
  const limits = { maxBytes: WIDE.body.length, timeoutMs: 8000, maxRedirects: 5 }
  const result = await createImageFetcher(sites.deps)(`${SITE}/a.png`, limits)
  expect(result.ok ? 'ok' : result.failure).toBe(ending)
  // Each redirect is judged before its target is asked, so a refused b.png leaves no request
  // behind.
  expect(sites.requests.join()).not.toContain('b.png')
})

test('few bytes can hold more pixels than a window may be given', async () => {
  // 10,000 x 5,000 is exactly the 50,000,000 pixels allowed; one more column makes 50,005,000.
  sites.serve(`${SITE}/a.png`, pngPicture(10_000, 5_000, 0, 1), pngPicture(10_001, 5_000, 0, 1))
  const limits = { maxBytes: 100_000, timeoutMs: 8000, maxRedirects: 5 }
  const fetchImage = createImageFetcher(sites.deps)
  expect(await fetchImage(`${SITE}/a.png`, limits)).toMatchObject({ ok: true })
  expect(await fetchImage(`${SITE}/a.png`, limits)).toMatchObject({ detail: '10001 x 5000 pixels' })
})

const RIFF = '52494646 16000000 57454250'

test.each([
  ['image/jpeg', 'ffd8 ffe0 0004 0000 ff ffc4 0002 ffc2 000b 08 00c8 012c 01011100 ffd9'],
  ['image/gif', '474946383961 2c01 c800 000000 21f9 04 00000000 00 2c 0000 0000 0100 0100 00 3b'],
  ['image/gif', '474946383961 0100 0100 800000 000000ffffff 2c 0a00 0000 2201 c800 00 3b'],
  ['image/webp', `${RIFF} 56503820 0a000000 000000 9d012a 2c41 c800`],
  ['image/webp', `${RIFF} 5650384c 0a000000 2f 2bc13100 0000000000`],
  ['image/webp', `${RIFF} 56503858 0a000000 00000000 2b0100 c70000`],
])('%s is told by its bytes, unless its end is missing', (type, hex) => {
  const bytes = Buffer.from(hex.replaceAll(' ', ''), 'hex')
  expect(sniffWebImage(bytes)).toEqual({ type, width: 300, height: 200 })
  // The WebP check lets the declared length exceed the file by one byte, so a cut of two is past
  // that allowance.
  expect(sniffWebImage(bytes.subarray(0, -2))).toBeNull()
})

test('a stand-in for the web must be on this machine, and a packaged application has none', () => {
  const origin = (packaged: boolean, value: string) =>
    standInWebOrigin(packaged, { KESTRANE_E2E_WEB_ORIGIN: value })
  expect([origin(false, 'http://127.0.0.1:9/'), origin(true, 'http://127.0.0.1:9/')]).toEqual([
    'http://127.0.0.1:9',
    null,
  ])
  // A value that is set but unsuitable throws, because null would lead on to the system's own web
  // access.
  expect(() => origin(false, 'http://example.com')).toThrow('on this machine')
})
