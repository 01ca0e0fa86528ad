/** Web pages as a question keeps them: how each fetch ended, and what a version made of the page. */
import type { SeatSlot } from './vocabulary'

/** "S" and one to four digits without a leading zero. */
export const SOURCE_ID_PATTERN = /^S[1-9][0-9]{0,3}$/

/** The status of one fetch; only a "fetched" page may be cited. */
export const SOURCE_FETCH_STATUSES = [
  'fetched',
  'unsupported_format',
  'extraction_failed',
  'login_required',
  'http_error',
  'timeout',
  'too_large',
  'blocked',
  'unreachable',
  'network_disabled',
  'offline',
  'source_limit',
  'blocked_by_site',
  'robots_disallowed',
  'paywalled',
] as const
export type SourceFetchStatus = (typeof SOURCE_FETCH_STATUSES)[number]

/** The site itself refused the page, so only its official interface may be asked instead. */
export const SITE_REFUSAL_STATUSES = [
  'blocked_by_site',
  'robots_disallowed',
  'paywalled',
  'login_required',
] as const satisfies readonly SourceFetchStatus[]

/** The page was not read for want of a network only, so its address may be asked for again at any time. */
export const RETRY_WHEN_POSSIBLE: readonly SourceFetchStatus[] = Object.freeze([
  'network_disabled',
  'offline',
])

/** The page was not read for a reason that passes, with the next message at the latest. */
export const NOT_READ_YET: readonly SourceFetchStatus[] = Object.freeze([
  ...RETRY_WHEN_POSSIBLE,
  'source_limit',
])

/** How a quote was located in a page; only "verbatim" counts as found. */
export const QUOTE_MATCH_STATUSES = [
  'verbatim',
  'verbatim_case_insensitive',
  'not_found',
  'paraphrase_declared',
  'quote_too_short',
  'source_unavailable',
] as const
export type QuoteMatchStatus = (typeof QUOTE_MATCH_STATUSES)[number]

export type SupportJudgement = {
  readonly claimId: string
  readonly verdict: 'supports' | 'partial' | 'not_supported' | 'contradicts'
  readonly judgedBy: string
  readonly note?: string
  readonly quoteStatus?: QuoteMatchStatus
  /** ISO 8601 time text. */
  readonly at: string
}

export type SupportVerdict = SupportJudgement['verdict']

export type SourceSupport = {
  readonly sourceId: string
  readonly claimId: string
  readonly judgement: SupportVerdict
  readonly judge: SeatSlot
}

/** One followed HTTP redirect or meta refresh. */
export type SourceRedirect = { readonly from: string; readonly to: string; readonly status: number }

/** One page that a question tried to read. */
export type SourceRecord = {
  readonly sourceId: string
  readonly questionId: string
  readonly registeredAtVersion: number
  readonly requestUrl: string
  readonly finalUrl: string | null
  readonly status: SourceFetchStatus
  readonly title: string | null
  readonly publisher: string | null
  readonly publishedAt: string | null
  /** ISO 8601 time text. */
  readonly fetchedAt: string
  readonly elapsedMs: number
  readonly contentType: string | null
  readonly snapshotSha256: string | null
  readonly snapshotChars: number
  readonly truncated: boolean
  readonly redirects: readonly SourceRedirect[]
  readonly protocolDowngraded: boolean
  readonly networkTouched: boolean
  readonly refusal?: string
  readonly detail?: string
  readonly httpStatus?: number
  readonly via?: string
  /** On an alternate: the page in whose place it was read. */
  readonly originalUrl?: string
  /** On an alternate: the address that was asked for, where it only led to that page. */
  readonly redirectedFrom?: string
  readonly imageUrls?: readonly string[]
  /** Other request addresses that led to this same page. */
  readonly aliasUrls: readonly string[]
  readonly snapshotPath: string | null
  readonly support: readonly SupportJudgement[]
}

export type QuoteKind = 'verbatim' | 'paraphrase'

export type QuoteMatch = {
  readonly sourceId: string
  readonly status: QuoteMatchStatus
  /** The text looked for. */
  readonly quote: string
  readonly snapshotSha256: string | null
  readonly start?: number
  readonly end?: number
  /** The page's own text. */
  readonly matched?: string
  readonly before?: string
  readonly after?: string
}

/** One quote of a claim, looked up in its page. */
export type QuoteCheck = {
  readonly claimId: string
  readonly sourceId: string
  readonly status: QuoteMatchStatus
}

/** What a version made of one page: who cites it, which quotes stand in it, what it was found to support. */
export type SourceLayer = {
  readonly sourceId: string
  readonly fetch: SourceFetchStatus
  readonly refusal?: string
  readonly httpStatus?: number
  readonly quotes: readonly { readonly claimId: string; readonly status: QuoteMatchStatus }[]
  readonly support: readonly SourceSupport[]
  /** In the order of their first citation. */
  readonly citedBy: readonly SeatSlot[]
}

/** A picture from a page that an answer cites. */
export type AnswerImage = {
  readonly key: string
  readonly sourceId: string
  readonly pageUrl: string
  readonly host: string
  readonly title: string | null
  readonly dataUrl: string
  readonly width: number
  readonly height: number
}

export type AnswerImages = {
  readonly questionId: string
  readonly questionVersion: number
  readonly images: readonly AnswerImage[]
}
