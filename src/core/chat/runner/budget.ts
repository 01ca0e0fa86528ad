/** What a question of each tier may use: time, claims, pages and tokens. */
import { ownValue } from '../../../shared/basics/own-value'
import type { ChatBudget, OrganizerShares } from '../../../shared/question/budget'
import type { QuestionTier } from '../../../shared/question/vocabulary'

export const ORGANIZER_SHARES: OrganizerShares = Object.freeze({ first: 0.5, retry: 0.2 })
export const ORGANIZER_MIN_ATTEMPT_MS = 60_000
/** How long a failed call waits at least before it is repeated: its vendor may be overloaded for some seconds. */
export const REPEAT_AFTER_MS = 10_000
/** A vendor that asks for more time than this is not waited for. */
export const LONGEST_REPEAT_AFTER_MS = 60_000
/** The least time for a repeated call. With less it would be paid for and then cut. */
export const REPEATED_CALL_MIN_MS = 45_000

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
