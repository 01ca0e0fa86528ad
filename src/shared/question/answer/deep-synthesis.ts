/** The deep synthesis that the organiser writes, the other seat's review of it, and the answer made of both. */
import type { SeatSlot } from '../vocabulary'
import type { DecisionConditions } from './decision-conditions'
import type { DeepStructure } from './deep-structure'
import type { Summary } from './first-answer'
import type { EquivalentPair } from './quick-answer'

export type SynthesisParagraph = {
  readonly text: string
  /** Claims that a cross-check proposed a correction for. */
  readonly correctionOf: readonly string[]
  readonly claimIds: readonly string[]
  readonly sourceIds: readonly string[]
}

/** An objection that the writer does not follow, and why the text is right, in the writer's words. */
export type KeptObjection = {
  readonly objection: string
  readonly reason: string
  /** Read first in older answers. A new reply says itself what to do. */
  readonly settle?: string | null
}

/** What a revision changed. */
export type SynthesisRevision = {
  /** The hash of the reviewed synthesis. */
  readonly of: string
  /** By position, from 1. Empty for a structure. */
  readonly paragraphs: readonly { readonly index: number; readonly reason: string }[]
  /** Present when either synthesis has a summary. */
  readonly summary?: boolean
  readonly decisionConditions: boolean
  /** What changed in a structure: the ids of its items, or "thesis", "sequence" and "topThree". */
  readonly items?: readonly { readonly id: string; readonly reason: string }[]
  /** What is told of the drafts has changed. */
  readonly news?: true
  /** What the writer keeps its text against; absent where it follows all of the review. */
  readonly kept?: readonly KeptObjection[]
}

export type DeepSynthesis = {
  readonly questionVersion: number
  /** The paragraphs joined, or the whole synthesis of a reply that wrote it as one text. */
  readonly text: string
  readonly decisionConditions: DecisionConditions | null
  readonly modelProvidedLinks: readonly string[]
  readonly summary?: Summary
  /**
   * A warning: what a user is told first who has done what a draft says. Null where nobody needs to be told. Absent where the
   * writer did not say: then the warnings of the checks count.
   */
  readonly news?: string | null
  readonly usedClaimIds: readonly string[]
  readonly citeSourceIds: readonly string[]
  /** Of a structure, the paragraphs that stand for it. */
  readonly paragraphs?: readonly SynthesisParagraph[]
  readonly equivalentClaims?: readonly EquivalentPair[]
  readonly structure?: DeepStructure
  readonly revision?: SynthesisRevision
}

export type SynthesisReview = {
  readonly reviewer: SeatSlot
  readonly questionVersion: number
  /** The hash of the synthesis that was reviewed. */
  readonly textHash: string
  readonly newFacts: readonly string[]
  readonly changedConditions: readonly string[]
  readonly disagreementAsConsensus: readonly string[]
  readonly depthLost?: readonly string[]
}

export type DeepAnswer = {
  readonly tier: 'deep'
  readonly questionVersion: number
  readonly organizer: SeatSlot
  readonly reviewer: SeatSlot
  readonly text: string
  readonly summary?: Summary
  /** As in the synthesis. */
  readonly news?: string | null
  readonly textHash: string
  readonly usedClaimIds: readonly string[]
  readonly citedSourceIds: readonly string[]
  readonly modelProvidedLinks: readonly string[]
  readonly decisionConditions: DecisionConditions | null
  readonly approval: { readonly reviewer: SeatSlot; readonly textHash: string } | null
  readonly reservations: readonly string[]
  /** The organiser's answers to the reservations that it does not share. Each repeats its reservation word for word. */
  readonly kept?: readonly KeptObjection[]
  readonly review: 'approved' | 'open_items' | 'missing'
  readonly revisions: number
  /** As in a quick answer. The page is the thesis with the insights, or the replies of `replyFrom`. */
  readonly page?: boolean
  /**
   * The seats whose own replies it gives, since nobody organised them: a paragraph each, and behind those the accepted
   * source statements.
   */
  readonly replyFrom?: readonly SeatSlot[]
  readonly paragraphs?: readonly SynthesisParagraph[]
  readonly equivalentClaims?: readonly EquivalentPair[]
  readonly structure?: DeepStructure
}
