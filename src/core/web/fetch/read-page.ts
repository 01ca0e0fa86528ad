/** Turns the body of a response into readable text, or says why it is no page to quote from. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { decodeTextSteps, looksLikeHtml, statedCharset } from '../../html/charset'
import {
  ExtractionLimitError,
  extractHtmlSteps,
  extractPlainSteps,
  type PageExtract,
} from '../../html/extract'
import { MIN_READABLE_CHARS } from '../../html/page-outline'
import { pageImageUrls } from '../../html/pictures/picture-addresses'
import { encodingOf } from '../../materials/texts/text-encoding'
import { runInSlices, type Steps } from '../../tasks/steps'
import { decodeBody } from '../network/decode-body'
import type { FetchDeps, PinnedResponse } from '../network/fetch-deps'
import { challengeHeader, headerOf } from '../network/headers'
import { fetchedText, type OutcomePart } from './outcome'
import {
  challengeMarkup,
  declaresPaywall,
  feedLinks,
  isChallengePage,
  isConsentWall,
  type MetaRefresh,
  metaRefresh,
} from './page-signals'

export type PageReading = {
  readonly outcome: OutcomePart
  readonly refresh?: MetaRefresh | null
  /** Of a page without enough text. */
  readonly feeds?: readonly string[]
}

export const PDF_TYPE = 'application/pdf'

const THIN_PAGE_CHARS = 500
const THIN_PAGE_DETAIL = 'thin page with scripts'

export async function readPage(
  response: PinnedResponse,
  mime: string | null,
  maxBytes: number,
  { readPdf, guessEncoding }: Pick<FetchDeps, 'readPdf' | 'guessEncoding'>,
  deadlineAt: number,
  href: string,
): Promise<PageReading> {
  const body = await decodeBody(response, maxBytes)
  if ('failed' in body) return { outcome: body.failed }
  const { truncated } = response
  if (mime !== PDF_TYPE || readPdf === undefined) {
    const text = await textOf(response, body.bytes, guessEncoding)
    if (mime === 'text/plain') return read(extractPlainSteps(text), '', truncated, href)
    if (mime !== null || looksLikeHtml(text)) return read(extractHtmlSteps(text), text, truncated, href)
    if (!text.includes('\0')) return read(extractPlainSteps(text), text, truncated, href)
    return { outcome: { status: 'unsupported_format', detail: 'binary without content-type' } }
  }

  if (truncated) return { outcome: { status: 'too_large', detail: 'pdf over the byte cap' } }
  // Whatever is wrong with the file, the page's status says all that can be done about it.
  const text = await readPdf(body.bytes, deadlineAt).catch(() => null)
  if (text === null) return { outcome: { status: 'extraction_failed', detail: 'pdf not readable' } }
  return read(extractPlainSteps(text, { isLaidOut: true }), '', truncated, href)
}

/** Whether a refusal, or an answer that says "not found", is really a test for humans. */
export async function isChallenge(response: PinnedResponse, maxBytes: number): Promise<boolean> {
  if (challengeHeader(response.headers)) return true
  if (response.body.length === 0) return false
  const body = await decodeBody(response, maxBytes)
  if ('failed' in body) return false
  const html = await textOf(response, body.bytes)
  const page = await withinLimits(extractHtmlSteps(html))
  if (page instanceof ExtractionLimitError) return challengeMarkup(html)
  return isChallengePage(page, html)
}

/** What a reader gives, or the limit that stopped it. */
export async function withinLimits(reader: Steps<PageExtract>): Promise<PageExtract | ExtractionLimitError> {
  try {
    return await runInSlices(reader)
  } catch (error) {
    if (error instanceof ExtractionLimitError) return error
    throw error
  }
}

async function textOf(
  { headers }: PinnedResponse,
  bytes: Buffer,
  guess?: FetchDeps['guessEncoding'],
): Promise<string> {
  const stated = statedCharset(headerOf(headers, 'content-type'), bytes)
  // A guess that fails leaves the page as readable as none.
  const found = stated === null && guess ? await encodingOf(bytes, guess).catch(() => null) : null
  return runInSlices(decodeTextSteps(bytes, stated ?? found?.charset ?? 'utf-8'))
}

/** `html` is empty for a page that is no markup, and so gives no signals. */
async function read(
  reader: Steps<PageExtract>,
  html: string,
  truncated: boolean,
  href: string,
): Promise<PageReading> {
  const page = await withinLimits(reader)
  if (page instanceof ExtractionLimitError) {
    return { outcome: { status: 'extraction_failed', detail: page.message, truncated } }
  }
  // The hash of a long text is a slice of work of its own.
  await nextTurn()
  const { outcome, ...signals } = judge(page, html, href)
  const { title, publisher, publishedAt } = page
  return { outcome: { title, publisher, publishedAt, truncated, ...outcome }, ...signals }
}

function judge(page: PageExtract, html: string, href: string): PageReading {
  const { text, hadScripts } = page
  if (isChallengePage(page, html)) return { outcome: { status: 'blocked_by_site', detail: 'challenge page' } }
  if (isConsentWall(text)) return { outcome: { status: 'blocked_by_site', detail: 'consent wall' } }
  if (declaresPaywall(html)) return { outcome: { status: 'paywalled', detail: 'isAccessibleForFree false' } }

  const refresh = metaRefresh(html, href)
  if (page.signInWall) return { outcome: { status: 'login_required', detail: 'sign-in page' }, refresh }
  if (text.length < MIN_READABLE_CHARS) {
    const detail = hadScripts ? 'script shell' : 'no readable text'
    return { outcome: { status: 'extraction_failed', detail }, refresh, feeds: feedLinks(html, href) }
  }

  const imageUrls = pageImageUrls(page.images, href)
  const outcome = {
    ...fetchedText(text),
    ...(hadScripts && text.length < THIN_PAGE_CHARS && { detail: THIN_PAGE_DETAIL }),
    ...(imageUrls.length > 0 && { imageUrls }),
  }
  return { outcome, refresh }
}
