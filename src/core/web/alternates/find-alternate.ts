/**
 * For a page that could not be read, looks for the same content where it may be: at the site's official
 * interface, in its feed, in the archive.
 */
import { SITE_REFUSAL_STATUSES, type SourceFetchStatus } from '../../../shared/question/sources'
import { ExtractionLimitError } from '../../html/extract'
import { TITLE_CHARS } from '../../html/page-notes'
import { MIN_READABLE_CHARS } from '../../html/page-outline'
import { bareOutcome, fetchedText, type SourceFetchOutcome } from '../fetch/outcome'
import type { PageFetcher } from '../fetch/page-fetcher'
import type { FetchDeps } from '../network/fetch-deps'
import { planSourceUrl } from '../source-url'
import { apiGet } from './api-get'
import { waybackLookupUrl, waybackSnapshot } from './archive'
import { feedItemFor } from './feed-item'
import { type OfficialApi, officialApiFor } from './official-apis'

const ARCHIVE_ELIGIBLE: readonly SourceFetchStatus[] = ['timeout', 'unreachable', 'extraction_failed']

type Search = { readonly page: string; readonly deps: FetchDeps; readonly deadlineAt: number }

/** A fetched outcome that names the page it stands for, or null. `feeds` are the page's own feed links. */
export async function findAlternate(
  primary: SourceFetchOutcome,
  feeds: readonly string[],
  deps: FetchDeps,
  fetcher: PageFetcher,
  deadlineAt: number,
): Promise<SourceFetchOutcome | null> {
  const page = primary.finalUrl ?? primary.requestUrl
  if (primary.status === 'blocked' || primary.status === 'offline' || !planSourceUrl(page).ok) return null
  const search = { page, deps, deadlineAt }

  const api = officialApiFor(primary.requestUrl) ?? officialApiFor(page)
  const official = api && (await readAt(api, 'official_api', search))
  // A site that said no is not gone around; only what it offers itself may stand in.
  if (official !== null || SITE_REFUSAL_STATUSES.some((status) => status === primary.status)) return official

  const [feed] = feeds
  const item = feed
    ? await readAt({ url: feed, read: (body) => feedItemFor(body, page) }, 'rss', search)
    : null
  return item ?? (isArchivable(primary) ? archived(search, fetcher) : null)
}

function isArchivable({ status, httpStatus = 0 }: SourceFetchOutcome): boolean {
  return ARCHIVE_ELIGIBLE.includes(status) || (status === 'http_error' && httpStatus >= 500)
}

async function readAt(
  { url, read }: OfficialApi,
  via: 'official_api' | 'rss',
  { page, deps, deadlineAt }: Search,
): Promise<SourceFetchOutcome | null> {
  const askedAt = deps.now()
  const reply = await apiGet(url, deps, deadlineAt)
  if ('failed' in reply) return null
  const reading = await read(reply.body).catch((error: unknown) => {
    if (error instanceof ExtractionLimitError) return null
    throw error
  })
  const text = reading?.text.trim() ?? ''
  if (text.length < MIN_READABLE_CHARS) return null
  return {
    ...bareOutcome(url, 'fetched', askedAt),
    ...fetchedText(text),
    finalUrl: reply.finalUrl,
    // It goes into every write of the register and every prompt, so it is as short as a page's own.
    title: reading?.title?.slice(0, TITLE_CHARS) ?? null,
    contentType: reply.contentType,
    networkTouched: true,
    via,
    originalUrl: page,
  }
}

/** The copy is a page like any other, with a slot and a deadline of its own. */
async function archived(
  { page, deps, deadlineAt }: Search,
  fetcher: PageFetcher,
): Promise<SourceFetchOutcome | null> {
  const reply = await apiGet(waybackLookupUrl(page), deps, deadlineAt)
  const snapshot = 'failed' in reply ? null : waybackSnapshot(reply.body, page)
  if (snapshot === null) return null
  const { imageUrls: _, ...copy } = await fetcher(snapshot.url)
  if (copy.status !== 'fetched') return null
  return { ...copy, detail: `wayback snapshot ${snapshot.date}`, via: 'wayback', originalUrl: page }
}
