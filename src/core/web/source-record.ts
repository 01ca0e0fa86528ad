/** The web source service as questions use it: its operations, its limits, and where it keeps a question's pages. */
import { DEFAULT_PAGE_ALLOWANCE } from '../../shared/question/budget'
import type { QuoteKind, QuoteMatch, SourceRecord, SupportJudgement } from '../../shared/question/sources'

export const SOURCE_LIMITS = Object.freeze({
  timeoutMs: 10_000,
  maxBytes: 5_000_000,
  maxRedirects: 5,
  maxConcurrent: 4,
  /** Page fetches for each version of a question that names no limit of its own. */
  perQuestion: DEFAULT_PAGE_ALLOWANCE,
})

export type SourceLimits = Readonly<Record<keyof typeof SOURCE_LIMITS, number>>

/** The largest fetch limit of any tier. */
export const TIER_FETCH_LIMIT_MAX = 20

/** A question's own fetch limit is held between these. */
export const QUESTION_FETCH_LIMIT_BOUNDS = Object.freeze({ min: 1, max: 50 })

/** The folder inside a question's folder that holds its pages, and the register's file in it. */
export const SOURCES_DIRECTORY = 'sources'
export const REGISTRY_FILE = 'registry.json'

/** Where a page's text lies, from the question's folder. */
export function snapshotPathOf(sourceId: string): string {
  return `${SOURCES_DIRECTORY}/${sourceId}.txt`
}

export type SourceQuestionRef = {
  readonly questionId: string
  readonly version: number
  /** The question's folder; the pages lie in its folder "sources". */
  readonly directory: string
  readonly webSourcesEnabled: boolean
  /** How many pages each version may fetch. */
  readonly perQuestion?: number
}

export interface SourcePort {
  /** Never rejects for a page that cannot be read; a fault of the register or the disk is thrown. */
  fetchSource(address: string, question: SourceQuestionRef): Promise<SourceRecord>
  locateQuote(
    question: SourceQuestionRef,
    sourceId: string,
    quote: string,
    kind?: QuoteKind,
  ): Promise<QuoteMatch>
  /** The records registered at the question's version or earlier, in the register's order. */
  listSources(question: SourceQuestionRef): Promise<SourceRecord[]>
  recordSupport(
    question: SourceQuestionRef,
    sourceId: string,
    judgement: Omit<SupportJudgement, 'at'>,
  ): Promise<SourceRecord>
  /** The page's text, or null when the source has none that still matches its registered hash. */
  sourceText(question: SourceQuestionRef, sourceId: string): Promise<string | null>
  /**
   * Ends all work in a question's folder for this run, and resolves when nothing more is written there. Every
   * later call for the folder fails with "source_question_removed".
   */
  invalidateQuestion(directory: string): Promise<void>
  /** Lets a question that was not removed after all go on from its files. */
  reopenQuestion(directory: string): Promise<void>
}
