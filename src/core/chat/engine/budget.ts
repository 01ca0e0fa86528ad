/**
 * What a question of each tier may use: time, claims, pages, the seats' own web searches. The chosen budget
 * is saved with the question, so its field names are part of the stored form.
 */
import { ownValue } from '../../../shared/own-value'
import type { QuestionTier } from '../../../shared/question'
import type { SeatPhase } from '../phases'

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
  /** Pages the question may read; absent where the source service's own limit applies. */
  readonly sourcesPerQuestion?: number
  /** Output tokens of one seat in one window; absent where `SEAT_OUTPUT_TOKEN_CAP` applies. */
  readonly seatOutputTokenCap?: number
  readonly organizerShares?: OrganizerShares
  readonly organizerMinAttemptMs?: number
}

/** Shares of the time left that the deep organiser's first attempt and its retry may use. */
export type OrganizerShares = { readonly first: number; readonly retry: number }

export const SEAT_OUTPUT_TOKEN_CAP = 600_000
export const ORGANIZER_SHARES: OrganizerShares = Object.freeze({ first: 0.5, retry: 0.2 })
export const ORGANIZER_MIN_ATTEMPT_MS = 60_000

export const TIER_HARD_CAP_MS: Readonly<Record<QuestionTier, number>> = Object.freeze({
  quick: 300_000,
  single: 300_000,
  deep: 1_800_000,
})

export const QUICK_BUDGET: ChatBudget = Object.freeze({
  tier: 'quick',
  firstUsefulTargetMs: 5_000,
  firstUsefulP95Ms: 8_000,
  finalP50Ms: 20_000,
  finalP95Ms: 30_000,
  stopAfterMs: 120_000,
  hardCapMs: TIER_HARD_CAP_MS.quick,
  phaseTargetMs: Object.freeze({
    initial: 7_000,
    cross_check: 5_000,
    organize: 6_000,
    incremental_review: 0,
    tail: 2_000,
  }),
  claims: Object.freeze({ min: 2, max: 4 }),
  maxIssuesPerSeat: 3,
  maxRevisions: 0,
  sourcesPerQuestion: 4,
})

export const DEEP_BUDGET: ChatBudget = Object.freeze({
  tier: 'deep',
  firstUsefulTargetMs: 8_000,
  firstUsefulP95Ms: 12_000,
  finalP50Ms: 60_000,
  finalP95Ms: 90_000,
  stopAfterMs: 480_000,
  hardCapMs: TIER_HARD_CAP_MS.deep,
  phaseTargetMs: Object.freeze({
    initial: 22_000,
    cross_check: 14_000,
    organize: 16_000,
    incremental_review: 6_000,
    tail: 2_000,
  }),
  claims: Object.freeze({ min: 5, max: 16 }),
  maxIssuesPerSeat: 8,
  maxRevisions: 1,
  sourcesPerQuestion: 20,
})

export const SINGLE_BUDGET: ChatBudget = Object.freeze({
  tier: 'single',
  firstUsefulTargetMs: QUICK_BUDGET.firstUsefulTargetMs,
  firstUsefulP95Ms: QUICK_BUDGET.firstUsefulP95Ms,
  finalP50Ms: QUICK_BUDGET.finalP50Ms,
  finalP95Ms: QUICK_BUDGET.finalP95Ms,
  stopAfterMs: QUICK_BUDGET.stopAfterMs,
  hardCapMs: TIER_HARD_CAP_MS.single,
  phaseTargetMs: Object.freeze({
    initial: 7_000,
    cross_check: 0,
    organize: 0,
    incremental_review: 0,
    tail: 2_000,
  }),
  claims: Object.freeze({ min: 3, max: 5 }),
  maxIssuesPerSeat: 0,
  maxRevisions: 0,
})

export function budgetFor(tier: string): ChatBudget {
  if (tier === 'quick') return QUICK_BUDGET
  if (tier === 'single') return SINGLE_BUDGET
  return DEEP_BUDGET
}

/** The length of one time window: the budget's own cap, never above its tier's. */
export function hardCapOf(budget: ChatBudget): number {
  const tierCap = ownValue(TIER_HARD_CAP_MS, budget.tier) ?? TIER_HARD_CAP_MS.quick
  const own = budget.hardCapMs
  return Number.isFinite(own) && own > 0 ? Math.min(own, tierCap) : tierCap
}

export function withBoundaries(budget: ChatBudget, stopAfterMs: number, hardCapMs: number): ChatBudget {
  return { ...budget, stopAfterMs, hardCapMs }
}

/** The web searches that the seats of a question may make with their vendors' own search tools. */
export type SeatSearchLimits = {
  /** Both seats together, for the whole question. */
  readonly perQuestion: number
  /** The share of one call. */
  readonly turn: { readonly answer: number; readonly check: number; readonly evidence: number }
}

export const QUICK_SEAT_SEARCH: SeatSearchLimits = Object.freeze({
  perQuestion: 3,
  turn: Object.freeze({ answer: 2, check: 1, evidence: 0 }),
})

export const DEEP_SEAT_SEARCH: SeatSearchLimits = Object.freeze({
  perQuestion: 24,
  turn: Object.freeze({ answer: 8, check: 3, evidence: 4 }),
})

export const SINGLE_SEAT_SEARCH: SeatSearchLimits = Object.freeze({
  perQuestion: 3,
  turn: Object.freeze({ answer: 3, check: 0, evidence: 0 }),
})

export function seatSearchLimits(tier: string): SeatSearchLimits {
  const limits =
    tier === 'deep' ? DEEP_SEAT_SEARCH : tier === 'single' ? SINGLE_SEAT_SEARCH : QUICK_SEAT_SEARCH
  return { ...limits, turn: { ...limits.turn } }
}

export function phaseSearchShare(limits: SeatSearchLimits, phase: SeatPhase): number {
  switch (phase) {
    case 'initial':
    case 'respond':
      return limits.turn.answer
    case 'cross_check':
      return limits.turn.check
    case 'evidence':
      return limits.turn.evidence
    default:
      return 0
  }
}
