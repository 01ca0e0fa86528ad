/** A seat's first answer to a version: its conclusion, and the claims that the other seat checks. */
import type { QuoteKind } from '../sources'
import type { SeatSlot } from '../vocabulary'
import type { DecisionConditions } from './decision-conditions'

export const QUICK_CLAIM_KINDS = ['fact', 'calculation', 'assumption', 'recommendation'] as const

export const CLAIM_KINDS = [...QUICK_CLAIM_KINDS, 'insight', 'proposal'] as const
export type ClaimKind = (typeof CLAIM_KINDS)[number]

export const DEPTH_DIMENSIONS = ['why', 'options', 'evidence', 'conditions', 'risks', 'next_steps'] as const
export type DepthDimension = (typeof DEPTH_DIMENSIONS)[number]

export type Summary = {
  readonly lead: string
  readonly points: readonly { readonly heading: string; readonly text: string }[]
}

export type ClaimQuote = { readonly sourceId: string; readonly text: string; readonly kind: QuoteKind }

export type AnswerClaim = {
  /** The slot, ".c", the position from 1, ".v" and the question version. */
  readonly claimId: string
  readonly text: string
  readonly kind: ClaimKind
  readonly scope: string
  /** Materials and fetched sources only. */
  readonly evidenceIds: readonly string[]
  /** Quotes of registered sources; whether they stand there is checked later. */
  readonly quotes: readonly ClaimQuote[]
  readonly uncertainty: string
  readonly essential: boolean
  readonly dimension?: DepthDimension
}

export type FirstAnswer = {
  readonly slot: SeatSlot
  readonly questionVersion: number
  readonly conclusion: string
  readonly summary?: Summary
  readonly claims: readonly AnswerClaim[]
  readonly candidateUrls: readonly string[]
  /** Addresses that the answer writes and the host did not fetch. */
  readonly modelProvidedLinks: readonly string[]
  readonly decisionConditions: DecisionConditions | null
  readonly analysis?: string
}
