/** Web pages as a question keeps them, and the service that fetches and searches them. */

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

/** The page was not read for want of a network only, so its address may be asked for again. */
export const RETRY_WHEN_POSSIBLE: readonly SourceFetchStatus[] = Object.freeze([
  'network_disabled',
  'offline',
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

export const SOURCE_LIMITS = Object.freeze({
  timeoutMs: 10_000,
  maxBytes: 5_000_000,
  maxRedirects: 5,
  maxConcurrent: 4,
  /** Page fetches of a question that names no limit of its own. */
  perQuestion: 8,
})

/** The largest fetch limit of any tier. */
export const TIER_FETCH_LIMIT_MAX = 20

/** A question's own fetch limit is held between these. */
export const QUESTION_FETCH_LIMIT_BOUNDS = Object.freeze({ min: 1, max: 50 })

export type SupportJudgement = {
  readonly claimId: string
  readonly verdict: 'supports' | 'partial' | 'not_supported' | 'contradicts'
  readonly judgedBy: string
  readonly note?: string
  readonly quoteStatus?: QuoteMatchStatus
  /** ISO 8601 time text. */
  readonly at: string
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
  readonly originalUrl?: string
  readonly imageUrls?: readonly string[]
  /** Other request addresses that led to this same page. */
  readonly aliasUrls: readonly string[]
  readonly snapshotPath: string | null
  readonly support: readonly SupportJudgement[]
}

export type SourceQuestionRef = {
  readonly questionId: string
  readonly version: number
  /** The question's folder; the pages lie in its folder "sources". */
  readonly directory: string
  readonly webSourcesEnabled: boolean
  readonly perQuestion?: number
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

/** The source service as the engine uses it. */
export interface SourcePort {
  /** Never rejects for a page that cannot be read; a fault of the register or the disk is thrown. */
  fetchSource(address: string, question: SourceQuestionRef): Promise<SourceRecord>
  locateQuote(
    question: SourceQuestionRef,
    sourceId: string,
    quote: string,
    kind?: QuoteKind,
  ): Promise<QuoteMatch>
  recordSupport(
    question: SourceQuestionRef,
    sourceId: string,
    judgement: Omit<SupportJudgement, 'at'>,
  ): Promise<SourceRecord>
  /** The page's text, or null when the source has none that still matches its registered hash. */
  sourceText(question: SourceQuestionRef, sourceId: string): Promise<string | null>
}
