/** Fetches one picture from the web: over https only, under the same address and robots rules as a page. */
import { createRobotsGate } from '../../core/web/fetch/robots-gate'
import { decodeBody } from '../../core/web/network/decode-body'
import { DETAIL_CHARS, exchange } from '../../core/web/network/exchange'
import type {
  FetchDeps,
  PinnedResponse,
  RequestFailure,
  ResponseHeaders,
} from '../../core/web/network/fetch-deps'
import {
  challengeHeader,
  declaredLength,
  isRedirect,
  isSuccess,
  locationOf,
  mimeOf,
  REQUEST_HEADERS,
} from '../../core/web/network/headers'
import { planSourceUrl } from '../../core/web/source-url'
import { parseUrl } from '../../shared/basics/parse-url'
import { sniffWebImage } from './sniff-web-image'

export type FetchedImage = {
  readonly ok: true
  readonly buffer: Buffer
  /** As the bytes say. */
  readonly contentType: string
  readonly finalUrl: string
  readonly width: number
  readonly height: number
}

type ImageFailure =
  | RequestFailure['status']
  | 'not_https'
  | 'offline'
  | 'http_error'
  | 'redirect_limit'
  | 'blocked_by_site'
  | 'too_large'
  | 'not_image'
  | 'undecodable'

export type ImageFetchResult =
  FetchedImage | { readonly ok: false; readonly failure: ImageFailure; readonly detail: string }

export type ImageLimits = {
  readonly maxBytes: number
  /** For all redirects together. */
  readonly timeoutMs: number
  readonly maxRedirects: number
}

export type ImageFetcher = (address: string, limits: ImageLimits) => Promise<ImageFetchResult>

/**
 * A gate on what the server declares; the last two are unofficial names for JPEG. The type that is
 * handed on comes from the bytes.
 */
const RASTER_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'image/jpg', 'image/pjpeg']
/**
 * Reported as blocked_by_site, apart from the http_error of other failing statuses.
 */
const IMAGE_REFUSAL_STATUSES = [401, 403, 407, 429]
const ROBOTS_TIMEOUT_MS = 5000
/** The window needs four bytes for each, however few the file has. */
const MAX_PIXELS = 50_000_000
const IMAGE_HEADERS = {
  ...REQUEST_HEADERS,
  accept: 'image/webp, image/png, image/jpeg, image/gif;q=0.9',
  'accept-encoding': 'identity',
}

/** It keeps a robots gate of its own, and takes no slot from the pages. */
export function createImageFetcher(given: FetchDeps): ImageFetcher {
  const deps = { ...given, robots: createRobotsGate(given, ROBOTS_TIMEOUT_MS) }

  return async (address, { maxBytes, timeoutMs, maxRedirects }) => {
    // The deadline is set once, outside the loop, so redirects share timeoutMs instead of each
    // starting it anew.
    const terms = {
      headers: IMAGE_HEADERS,
      deadlineAt: deps.now() + timeoutMs,
      // One byte more tells a body that just fits from one that does not.
      maxBytes: maxBytes + 1,
      // Decides from the status and headers whether a body is wanted. judge repeats these checks
      // afterwards, because that is where each refusal gets its reason.
      acceptBody: (status: number, headers: ResponseHeaders) =>
        isSuccess(status) && isRaster(headers) && declaredLength(headers) <= maxBytes,
    }
    let href = address
    // Ends only by a return. Each address, the first or one from a redirect, passes the same
    // checks before it is asked, so an https address cannot lead on to http or to a refused one.
    // With a maxRedirects of 5, up to six requests are made.
    for (let redirects = 0; ; redirects += 1) {
      const protocol = parseUrl(href)?.protocol
      if (protocol !== 'https:') return failed('not_https', protocol ?? 'unparseable')
      const plan = planSourceUrl(href)
      if (!plan.ok) return refused({ status: 'blocked', ...plan })
      if (!deps.hasNetwork()) return failed('offline', 'no network interface')

      const result = await exchange(plan.target, deps, terms)
      if (!result.ok) return refused(result.failure)
      const { response } = result
      if (!isRedirect(response.status)) return judge(response, maxBytes, plan.target.href)

      const location = locationOf(response.headers)
      if (!location) return failed('http_error', 'redirect without location')
      // Stands after the test for a redirect, so the target of the last allowed redirect is still
      // fetched and judged.
      if (redirects === maxRedirects) return failed('redirect_limit', `${maxRedirects} redirects`)
      // A relative location, such as /b.png, is resolved against the address that sent it.
      const next = parseUrl(location, plan.target.href)
      if (next === null) return failed('blocked', 'redirect_invalid: unparseable location')
      href = next.href
    }
  }
}

async function judge(
  response: PinnedResponse,
  maxBytes: number,
  finalUrl: string,
): Promise<ImageFetchResult> {
  const { status, headers } = response
  // Comes before the other checks, since a challenge header counts as a block whatever the status;
  // a 429 ends here and not as http_error.
  if (IMAGE_REFUSAL_STATUSES.includes(status) || challengeHeader(headers)) {
    return failed('blocked_by_site', `http ${status}`)
  }
  if (!isSuccess(status)) return failed('http_error', `http ${status}`)
  if (declaredLength(headers) > maxBytes)
    return failed('too_large', `content-length ${declaredLength(headers)}`)
  if (!isRaster(headers)) return failed('not_image', mimeOf(headers) ?? 'no content-type')
  // Must come before the bytes are sniffed: a body cut short would lack its end and be called
  // undecodable.
  if (response.truncated) return failed('too_large', `over ${maxBytes} bytes`)

  const body = await decodeBody(response, maxBytes)
  // A body that decoding finds too large keeps that reason; other decoding failures count as
  // not_image.
  if ('failed' in body)
    return failed(body.failed.status === 'too_large' ? 'too_large' : 'not_image', body.failed.detail)
  if (body.bytes.length === 0) return failed('undecodable', 'empty body')
  const image = sniffWebImage(body.bytes)
  if (image === null) return failed('undecodable', `${mimeOf(headers)} body is not a whole png/jpeg/gif/webp`)
  const { type: contentType, width, height } = image
  // The byte limit does not bound this, as a picture of few bytes can unpack to a huge one. 10,000
  // x 5,000 still passes, being equal to the limit.
  if (width * height > MAX_PIXELS) return failed('too_large', `${width} x ${height} pixels`)
  return { ok: true, buffer: body.bytes, contentType, finalUrl, width, height }
}

/**
 * A missing content type counts as no picture.
 */
function isRaster(headers: ResponseHeaders): boolean {
  return RASTER_TYPES.includes(mimeOf(headers) ?? '')
}

/**
 * The refusal, when there is one, goes in front of the detail, in the form used above for a
 * location that cannot be parsed.
 */
function refused({ status, refusal, detail }: RequestFailure): ImageFetchResult {
  return failed(status, refusal === undefined ? detail : `${refusal}: ${detail}`)
}

function failed(failure: ImageFailure, detail: string): ImageFetchResult {
  return { ok: false, failure, detail: detail.slice(0, DETAIL_CHARS) }
}
