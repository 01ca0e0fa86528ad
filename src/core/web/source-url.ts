/** Whether an address may be requested at all, and the one form under which a page is known. */
import { parseUrl } from '../../shared/basics/parse-url'
import { bareHost } from '../../shared/basics/same-site'
import { classifyAddress, hostnameRefusal } from './address-policy'
import { parseIpv4Literal } from './ipv4-literal'

export const SOURCE_URL_MAX_LENGTH = 2048

const TRACKING_PARAMETER = /^(?:utm_\w+|fbclid|gclid|mc_cid|mc_eid|ref_src)$/i

/** Where one request goes. */
export type FetchTarget = {
  /** Without a fragment. */
  readonly href: string
  readonly protocol: 'http:' | 'https:'
  /** Without brackets and without a trailing dot. */
  readonly hostname: string
  readonly port: number
  /** With the query. */
  readonly path: string
  /** The host, when it is written as an IP address. */
  readonly literal?: string
}

type RefusedPlan = { readonly ok: false; readonly refusal: string; readonly detail: string }

type SourcePlan = { readonly ok: true; readonly target: FetchTarget } | RefusedPlan

export function planSourceUrl(input: string): SourcePlan {
  const text = input.trim()
  if (text === '') return refused('url_invalid', 'empty')
  if (text.length > SOURCE_URL_MAX_LENGTH)
    return refused('url_too_long', `${text.length} > ${SOURCE_URL_MAX_LENGTH}`)
  if (/\s/.test(text)) return refused('url_invalid', 'whitespace')
  const url = parseUrl(text)
  if (url === null) return refused('url_invalid', 'unparseable')

  const { protocol } = url
  if (protocol !== 'http:' && protocol !== 'https:') return refused('scheme', protocol)
  if (url.username !== '' || url.password !== '') return refused('credentials', 'userinfo present')
  if (url.port !== '') return refused('port', url.port)

  const hostname = url.hostname.replace(/^\[|\]$|\.$/g, '')
  const isLiteral = url.hostname.startsWith('[') || parseIpv4Literal(url.hostname) !== null
  if (isLiteral) {
    const verdict = classifyAddress(hostname)
    if (!verdict.ok) return verdict
  } else {
    const refusal = hostnameRefusal(url.hostname)
    if (refusal !== null) return refused(refusal, url.hostname)
  }

  url.hash = ''
  const port = protocol === 'https:' ? 443 : 80
  const target: FetchTarget = { href: url.href, protocol, hostname, port, path: url.pathname + url.search }
  return { ok: true, target: isLiteral ? { ...target, literal: hostname } : target }
}

function refused(refusal: string, detail: string): RefusedPlan {
  return { ok: false, refusal, detail }
}

/** Without fragment, tracking parameters and the host's trailing dot. A text that is no address stands for itself. */
export function canonicalSourceUrl(href: string): string {
  const url = parseUrl(href)
  if (url === null) return href
  url.hash = ''
  url.hostname = bareHost(url.hostname)
  const parameters = [...url.searchParams]
  const kept = parameters.filter(([name]) => !TRACKING_PARAMETER.test(name))
  // Writing the query anew changes its escapes, so an untouched one stays as it came.
  if (kept.length < parameters.length) url.search = new URLSearchParams(kept).toString()
  return url.href
}

/** An address that a page wrote, made absolute. One too long to be requested is not even parsed: that can be slow. */
export function resolveLink(link: string, base: string): URL | null {
  return link.length > SOURCE_URL_MAX_LENGTH ? null : parseUrl(link, base)
}
