/** What a question may use. It is saved with the question, so the field names are part of the stored form. */
import type { QuestionTier } from './vocabulary'

/** The pages that each version of a question may read when its budget names no number. */
export const DEFAULT_PAGE_ALLOWANCE = 8

/** Times are milliseconds. */
export type ChatBudget = {
  readonly tier: QuestionTier
  readonly firstUsefulTargetMs: number
  readonly firstUsefulP95Ms: number
  readonly finalP50Ms: number
  readonly finalP95Ms: number
  /** When the window says that the answer takes longer; cuts nothing. */
  readonly stopAfterMs: number
  /** The length of one time window; see `hardCapOf`. */
  readonly hardCapMs: number
  readonly phaseTargetMs: {
    readonly initial: number
    readonly cross_check: number
    readonly organize: number
    readonly incremental_review: number
    readonly tail: number
  }
  /** How many claims a first answer should have. */
  readonly claims: { readonly min: number; readonly max: number }
  readonly maxIssuesPerSeat: number
  readonly maxRevisions: number
  /** Pages that each version may read; absent where the source service's own limit applies. */
  readonly sourcesPerQuestion?: number
  /** Output tokens of one seat in one window; absent where `SEAT_OUTPUT_TOKEN_CAP` applies. */
  readonly seatOutputTokenCap?: number
  readonly organizerShares?: OrganizerShares
  readonly organizerMinAttemptMs?: number
}

/** Shares of the time left that the deep organiser's first attempt and its retry may use. */
export type OrganizerShares = { readonly first: number; readonly retry: number }
