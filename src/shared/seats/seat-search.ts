/** How often the seats of each tier may search the web with their vendor's own tool. */
import type { SeatPhase } from '../question/vocabulary'

/** The web searches that the seats of a question may make with their vendors' own search tools. */
export type SeatSearchLimits = {
  /** Both seats together, for each version of the question. */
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
