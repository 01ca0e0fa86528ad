/** The structured form of a deep synthesis: a thesis, and the items that carry it. */
import type { SeatSlot } from '../vocabulary'

/** The lists whose items a patch can change one by one, in the order in which changes are told. */
export const KINDS = ['insights', 'proposals', 'risks', 'disagreements'] as const

export type ItemOrigin = 'both' | 'A' | 'B' | 'synthesis'

/** The order of the fields of every record here is part of the synthesis hash. */
export type ItemHead = {
  /** A kind letter (i, p, r) and a number from 1. */
  readonly id: string
  readonly origin: ItemOrigin
  readonly claimIds: readonly string[]
  readonly sourceIds: readonly string[]
  readonly correctionOf: readonly string[]
  /** What the synthesis added; only for the origin "synthesis". */
  readonly mergeNote?: string
  /** The seats' own words that back the origin. */
  readonly seatQuotes?: readonly { readonly slot: SeatSlot; readonly quote: string }[]
}

export type StructureInsight = ItemHead & {
  readonly title: string
  readonly text: string
  readonly nature: 'fact' | 'view'
}

type StructureRisk = StructureInsight

export type StructureProposal = ItemHead & {
  readonly name: string
  readonly summary: string
  readonly how: string
  readonly cost: string | null
  readonly precedent: string | null
  readonly firstStep: string | null
  readonly disagreementIds: readonly string[]
}

export type StructureStance = {
  readonly slot: SeatSlot
  readonly label: string
  readonly quote: string
  /** Whether the quote was found in what the seat wrote. */
  readonly verbatim: boolean
}

export type StructureDisagreement = {
  readonly id: string
  readonly question: string
  readonly topic: string | null
  readonly stances: readonly StructureStance[]
  readonly settledBy: string
  readonly claimIds: readonly string[]
  readonly sourceIds: readonly string[]
}

export type StructureStep = {
  readonly id: string
  readonly when: string
  readonly text: string
  readonly proposalIds: readonly string[]
  readonly sourceIds: readonly string[]
}

export type TopPick = { readonly proposalId: string; readonly reason: string }

export type DeepStructure = {
  readonly thesis: string
  readonly insights: readonly StructureInsight[]
  readonly proposals: readonly StructureProposal[]
  readonly risks: readonly StructureRisk[]
  readonly disagreements: readonly StructureDisagreement[]
  readonly sequence: readonly StructureStep[]
  readonly topThree: readonly TopPick[]
}
