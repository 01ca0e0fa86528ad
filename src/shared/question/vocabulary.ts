/** The closed sets that every question is described with, on both sides of the bridge. */

export const SEAT_SLOTS = ['A', 'B'] as const
export type SeatSlot = (typeof SEAT_SLOTS)[number]

export const QUESTION_TIERS = ['quick', 'deep', 'single'] as const
export type QuestionTier = (typeof QUESTION_TIERS)[number]

export const QUESTION_KINDS = ['answer', 'choice', 'analysis'] as const
export type QuestionKind = (typeof QUESTION_KINDS)[number]

export const LANGUAGES = ['en', 'zh'] as const
export type Language = (typeof LANGUAGES)[number]

export type WebAccess = 'on' | 'off'

export function otherSlot(slot: SeatSlot): SeatSlot {
  return slot === 'A' ? 'B' : 'A'
}

/** The phases of a seat call, in the order in which a version can pass through them. */
export const PHASE_ORDER = [
  'initial',
  'respond',
  'cross_check',
  'evidence',
  'source_confirm',
  'organize',
  'incremental_review',
  'revise',
] as const
export type SeatPhase = (typeof PHASE_ORDER)[number]

/** The phases in which a seat answers the user. */
export type AnswerPhase = Extract<SeatPhase, 'initial' | 'respond'>

export function isAnswerPhase(phase: SeatPhase): phase is AnswerPhase {
  return phase === 'initial' || phase === 'respond'
}

/** A soft message waits for the running step; a hard one cuts it. */
export type InterjectionMode = 'soft' | 'hard'

/** How a run can end by itself. */
export type OutcomeStatus = 'committed' | 'stopped_at_boundary' | 'failed'
export type RunStatus = 'running' | 'interrupted' | OutcomeStatus
