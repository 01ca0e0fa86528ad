/** The web sources that a vendor's own search returned or cited, cleaned before anything keeps them. */
import { parseUrl } from '../../../shared/basics/parse-url'
import { classifyAddress, hostnameRefusal } from '../../web/address-policy'
import { parseIpv4Literal } from '../../web/ipv4-literal'
import { type LeakGuard, NO_GUARD } from '../transport/leak-guard'

export type FoundSource = {
  readonly url: string
  readonly title: string | null
  /** Only a cited source has one. */
  readonly snippet: string | null
  /** A search returned it, or the answer cites it. */
  readonly kind: 'retrieved' | 'cited'
}

const VENDOR_URL_MAX = 2048
/** In code points, as the next one. */
export const VENDOR_TITLE_MAX = 200
const VENDOR_SNIPPET_MAX = 300

/** Names of query parameters that only follow the reader. */
const TRACKING_PARAM = /^(?:utm_[a-z0-9_]+|fbclid|gclid|mc_cid|mc_eid|ref_src)$/i

/** The cleaned source without the key, or null when its address cannot be used. */
export function vendorSource(
  kind: FoundSource['kind'],
  raw: { readonly url?: unknown; readonly title?: unknown; readonly snippet?: unknown },
  { scrub }: Pick<LeakGuard, 'scrub'>,
): FoundSource | null {
  const url = httpsSourceUrl(raw.url)
  if (url === null) return null
  return {
    url: scrub(url),
    title: plainText(raw.title, VENDOR_TITLE_MAX, scrub),
    snippet: kind === 'cited' ? plainText(raw.snippet, VENDOR_SNIPPET_MAX, scrub) : null,
    kind,
  }
}

/** The address of a public page without tracking parameters and fragment; null for any other text. */
export function httpsSourceUrl(input: unknown): string | null {
  if (typeof input !== 'string') return null
  const address = input.trim()
  if (address === '' || address.length > VENDOR_URL_MAX || /\s/.test(address)) return null

  const url = parseUrl(address)
  if (url === null || url.protocol !== 'https:') return null
  if (url.username !== '' || url.password !== '' || url.port !== '') return null
  if (!isPublicHost(url.hostname)) return null

  const host = url.hostname.toLowerCase().replace(/\.$/, '')
  const query = url.search
    .slice(1)
    .split('&')
    .filter((pair) => pair !== '' && !TRACKING_PARAM.test(parameterName(pair)))
    .join('&')
  return `https://${host}${url.pathname}${query === '' ? '' : `?${query}`}`
}

function isPublicHost(host: string): boolean {
  if (host.startsWith('[') || parseIpv4Literal(host) !== null) return classifyAddress(host).ok
  if (hostnameRefusal(host) !== null) return false
  // A resolver may read a name that ends in a number as an address.
  const lastLabel = host.replace(/\.$/, '').split('.').at(-1) ?? ''
  return !/^(?:\d+|0x[0-9a-f]*)$/i.test(lastLabel)
}

function parameterName(pair: string): string {
  const name = (pair.split('=', 1)[0] ?? '').replaceAll('+', ' ')
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

/** One line of visible text, cut to that many code points; null when nothing is left. */
export function plainText(
  input: unknown,
  max: number,
  scrub: LeakGuard['scrub'] = NO_GUARD.scrub,
): string | null {
  if (typeof input !== 'string') return null
  const visible = input
    .replace(/\p{Cf}+/gu, '')
    .replace(/[\s\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    .trim()
  // Neither earlier nor later: invisible characters can split the key, and the cut can leave most of it.
  const text = scrub(visible)
  if (text === '') return null
  // A code point has two units at most, so this much is enough to see whether the text is too long.
  const points = [...text.slice(0, 2 * (max + 1))]
  return points.length > max ? `${points.slice(0, max).join('')}...` : text
}
