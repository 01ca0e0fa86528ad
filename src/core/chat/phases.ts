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
