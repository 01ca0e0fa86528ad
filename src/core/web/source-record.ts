/** Web pages as a question keeps them, and the service that fetches and searches them. */
import type {
  QuoteKind,
  QuoteMatch,
  SourceFetchStatus,
  SourceRecord,
  SupportJudgement,
} from '../../shared/question/sources'

/** The page was not read for want of a network only, so its address may be asked for again. */
export const RETRY_WHEN_POSSIBLE: readonly SourceFetchStatus[] = Object.freeze([
  'network_disabled',
  'offline',
])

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

export type SourceQuestionRef = {
  readonly questionId: string
  readonly version: number
  /** The question's folder; the pages lie in its folder "sources". */
  readonly directory: string
  readonly webSourcesEnabled: boolean
  readonly perQuestion?: number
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
