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
