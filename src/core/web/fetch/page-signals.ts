/** What the start of a page gives away: a test for humans, a paywall, a refresh, its feeds. */
import { parseUrl } from '../../../shared/basics/parse-url'
import { decodeField } from '../../html/entities'
import type { PageExtract } from '../../html/extract'
import { MIN_READABLE_CHARS } from '../../html/page-outline'
import { scanTags } from '../../html/tag-scanner'
import { CHALLENGE_HOSTS } from '../hosts'
import { resolveLink } from '../source-url'

export type MetaRefresh = { readonly delaySeconds: number; readonly url: string }

const SIGNAL_SCAN_CHARS = 262_144
const MAX_FEEDS = 3
const FEED_TYPES = ['application/rss+xml', 'application/atom+xml']

const CHALLENGE_TITLES = [
  'just a moment',
  'attention required! | cloudflare',
  'robot check',
  'are you a robot',
  'are you a human',
  'access denied',
  'access to this page has been denied',
  'pardon our interruption',
  'human verification',
  'verify you are human',
  'please verify you are a human',
  'security check',
  'captcha',
  'bot verification',
  'one more step',
  'ich bin kein roboter',
  '安全验证',
  '验证码',
  '人机验证',
]

/**
 * What a service writes only into the page that makes the check. A captcha at a form or the script of a guarded site
 * tells nothing: ordinary pages have them as well.
 */
const CHALLENGE_MARKUP = new RegExp(
  [
    '_cf_chl_opt|cf-browser-verification|cf-challenge|px-captcha|/errors/validatecaptcha|gokuprops|anubis_challenge',
    String.raw`_incapsula_resource\?cwudnsai|nofollow"> ?<script src="/_incapsula_resource|sucuri_cloudproxy_js`,
    '/_____tmd_____/|sec-if-cpt|acw_sc__v2',
    // Only programs read a comment.
    '<!--[^<>]{0,60}automated access',
    ...CHALLENGE_HOSTS.map((host) => host.replaceAll('.', String.raw`\.`)),
  ].join('|'),
)
/** What such a page says to a visitor who may be a robot, or who may not come in. */
const TO_A_ROBOT = new RegExp(
  [
    // "You are human" alone may be a word of comfort.
    "(?:that|verify|verifying|confirm|prove|sure|know|think|thought|believe) you(?:['’]re| are| were) " +
      String.raw`(?:not )?(?:an? )?(?:human|real person|(?:ro)?bot\b|using automation)`,
    'checking your browser before|the requested url was rejected|permission to access "?http',
    'we are experiencing unusual traffic|unusual (?:traffic|activity) from your (?:computer|network)',
    // No cookies are kept, so a page that demands them can never be passed.
    'enable (?:javascript and )?cookies (?:for|to continue)|cookies must be enabled to (?:view|access|continue)',
    '(?:(?:dass|ob|sind|bist) (?:sie|du)|ich bin) (?:ein mensch|kein (?:ro)?bot)',
    'um einen menschen und nicht|als roboter identifiziert',
    '[您你]是(?:否[是为]?)?真人|[您你我]不是机器人|不是自动程序|测到[您你]的?网络|异常(?:访问)?请求',
    '访问过于频繁|当前环境异常|下方滑块|网络不给力',
  ].join('|'),
  'i',
)
/**
 * Nobody who may be a robot is asked for a message or an address. There the test only guards the form. A field for the
 * test's own result is hidden, or named after the test where it is shown to visitors without scripts.
 */
const FORM_TO_WRITE_IN = /<textarea(?![^<>]*(?:\shidden[\s=>]|display: ?none|captcha))|type=["']?email/i
/** No test for humans has as much text as the first says; above the second, its title must name it too. */
const CHALLENGE_CHARS = 1500
const SHORT_CHALLENGE_CHARS = 300

/** The advertisers' framework has every site write this where it asks for consent, in one of its two versions. */
const CONSENT_NOTICE =
  /store and\/or access information on a device|speichern von oder zugriff auf informationen auf einem endgerät|informationen auf einem gerät speichern und\/oder abrufen/i
/**
 * What the sentences around that are about: the consent, what it is for, and how to pay instead. Words that other pages
 * use as well, such as "settings", only count on a button.
 */
const ABOUT_CONSENT = new RegExp(
  [
    'cookie|consent|privacy|partners|on a device|on your device|personali[sz]ed|audience|ad(?:vertising)? performance',
    'content performance|improve services|geolocation|without ads|ad-free|accept all|reject all|\\b(?:dis)?agree\\b',
    'einwillig|zustimm|auf einem (?:end)?gerät|partner nutzen|personalisiert|zielgruppe|performance von inhalten',
    'verbesserung von angeboten|standortdaten|werbefrei|(?:mit|ohne) werbung|werbetracking|pur-abo|datenschutz|akzeptieren|ablehnen',
    String.raw`^\D{0,20}(?:settings|subscri|sign in|log in|\babo|anmelden|einloggen|einstellung|impressum)\D{0,20}$`,
  ].join('|'),
  'i',
)
/** No such question is longer, whatever it says. */
const CONSENT_WALL_CHARS = 10_000

/** The colon must stand within 16 characters of the key, and "false" right after that reach at the latest. */
const NOT_FREE = /isaccessibleforfree(?=["' \t\r\n:]{0,16}:?false)["' \t\r\n]*:["' \t\r\n]*false/i

/** Whether a page is a test for humans in place of the one that was asked for. */
export function isChallengePage({ title, text }: PageExtract, html: string): boolean {
  if (html === '' || text.length >= CHALLENGE_CHARS) return false
  if (challengeMarkup(html)) return true
  const isNamed = isNamedChallenge(title)
  if (isNamed && title?.startsWith(text)) return true
  if (!isNamed && text.length >= SHORT_CHALLENGE_CHARS) return false
  if (FORM_TO_WRITE_IN.test(html.slice(0, SIGNAL_SCAN_CHARS))) return false
  const at = text.search(TO_A_ROBOT)
  // Behind a text of the page's own, it stands at a form.
  return at >= 0 && at < (isNamed ? SHORT_CHALLENGE_CHARS : MIN_READABLE_CHARS)
}

/** Whether a marker is most of the title, the site's name apart. A headline or a help page only mentions it. */
function isNamedChallenge(title: string | null): boolean {
  const text = title?.trim().toLowerCase() ?? ''
  return [text, ...text.split(/\s*[|:：·–—_-]\s*/)].some((part) =>
    CHALLENGE_TITLES.some((marker) => part.includes(marker) && part.length < 2 * marker.length),
  )
}

export function challengeMarkup(html: string): boolean {
  return CHALLENGE_MARKUP.test(html.slice(0, SIGNAL_SCAN_CHARS).toLowerCase())
}

/** Whether a page only asks for consent. The same notice stands below many a page that has a text of its own. */
export function isConsentWall(text: string): boolean {
  if (text.length > CONSENT_WALL_CHARS || !CONSENT_NOTICE.test(text)) return false
  const beside = text.split(/(?<=[.!?:])\s|\n/).filter((sentence) => !ABOUT_CONSENT.test(sentence))
  return beside.join('').length < MIN_READABLE_CHARS
}

export function declaresPaywall(html: string): boolean {
  return NOT_FREE.test(html.slice(0, 4 * SIGNAL_SCAN_CHARS))
}

/** The first refresh of the page that names an address. */
export function metaRefresh(html: string, baseHref: string): MetaRefresh | null {
  let refresh: MetaRefresh | null = null
  scanTags(html.slice(0, SIGNAL_SCAN_CHARS), ({ name, attributes }) => {
    if (name !== 'meta' || attributes.get('http-equiv')?.trim().toLowerCase() !== 'refresh') return false
    refresh = parseRefresh(decodeField(attributes.get('content') ?? ''), baseHref)
    return refresh !== null
  })
  return refresh
}

export function parseRefresh(content: string, baseHref: string): MetaRefresh | null {
  const [, delay, rest = ''] = /^([\d.]+)\s*[;,]?\s*(.*)$/s.exec(content.trim()) ?? []
  const delaySeconds = Number(delay)
  const written = /^url/i.test(rest) ? /^url\s*=\s*(.*)$/is.exec(rest)?.[1] : rest
  const quote = /^["']/.exec(written ?? '')?.[0]
  const address = quote === undefined ? written : written?.split(quote, 2)[1]
  const url = address && Number.isFinite(delaySeconds) ? resolveLink(address, baseHref) : null
  return url === null ? null : { delaySeconds, url: url.href }
}

/** The feeds that the page names on its own origin. */
export function feedLinks(html: string, baseHref: string): string[] {
  const origin = parseUrl(baseHref)?.origin
  const feeds: string[] = []
  scanTags(html.slice(0, SIGNAL_SCAN_CHARS), ({ name, attributes }) => {
    if (name !== 'link') return false
    const isAlternate = attributes.get('rel')?.toLowerCase().split(/\s+/).includes('alternate')
    const isFeed = FEED_TYPES.includes(attributes.get('type')?.trim().toLowerCase() ?? '')
    const href = attributes.get('href')
    const url = isAlternate && isFeed && href ? resolveLink(decodeField(href), baseHref) : null
    if (url !== null && url.origin === origin) feeds.push(url.href)
    return feeds.length === MAX_FEEDS
  })
  return feeds
}
