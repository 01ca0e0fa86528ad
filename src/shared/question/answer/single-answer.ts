/** The laid-out answer of the single tier: the seat's own. */
import type { SeatSlot } from '../vocabulary'
import type { AnswerClaim, Summary } from './first-answer'

export type SingleAnswer = {
  readonly tier: 'single'
  readonly questionVersion: number
  readonly organizer: SeatSlot
  readonly conclusion: string
  readonly summary?: Summary
  readonly claims: readonly AnswerClaim[]
  readonly citedSourceIds: readonly string[]
  readonly decisionConditions: null
  readonly modelProvidedLinks: readonly string[]
  readonly analysis?: string
  /** As in a quick answer. */
  readonly page?: boolean
}
