/** The laid-out answer of the quick tier: the checked claims themselves, in the groups of a plan. */
import type { CheckVerdict, ClaimMark, DecisionRowCheck, ShownEdit } from '../checks'
import type { StatementOrigin } from '../statements'
import type { SeatSlot } from '../vocabulary'
import type { DecisionConditions } from './decision-conditions'
import type { Summary } from './first-answer'

/** A claim of seat A and a claim of seat B that say the same thing. */
export type EquivalentPair = readonly [a: string, b: string]

export type QuickItem = {
  readonly claimId: string
  readonly owner: SeatSlot
  readonly text: string
  readonly scope: string
  readonly uncertainty: string
  readonly mark: ClaimMark
  readonly evidenceIds: readonly string[]
  readonly qualifier: string | null
  readonly dispute: {
    readonly reviewer: SeatSlot
    readonly reason: string
    readonly proposedCorrection: string | null
  } | null
  readonly otherFindings: readonly {
    readonly verdict: CheckVerdict
    readonly reason: string
    readonly proposedCorrection: string | null
  }[]
  readonly equivalentClaimIds?: readonly string[]
  readonly source?: StatementOrigin
}

export type QuickAnswer = {
  readonly tier: 'quick'
  readonly questionVersion: number
  readonly organizer: SeatSlot
  readonly planUsed: 'organizer' | 'host_default'
  readonly sections: readonly { readonly items: readonly QuickItem[] }[]
  readonly disagreements: readonly QuickItem[]
  readonly omitted: readonly QuickItem[]
  readonly citedSourceIds: readonly string[]
  readonly decisionConditions: DecisionConditions | null
  readonly decisionConditionsFrom: SeatSlot | null
  readonly decisionChecks: readonly DecisionRowCheck[]
  readonly modelProvidedLinks: readonly string[]
  readonly equivalentClaims?: readonly EquivalentPair[]
  /** Whether the reply at the top stands alone, so that all the rest is detail. Absent in older answers. */
  readonly page?: boolean
  readonly groups?: readonly { readonly title: string | null; readonly claimIds: readonly string[] }[]
  /**
   * The reply as it is read, so that no later rule changes it. Of two replies, each is a point below the name of its
   * model. Absent in older answers, like the next two.
   */
  readonly summary?: Summary
  /** Whose it is: one seat, or both in the order of the points. */
  readonly summaryFrom?: readonly SeatSlot[]
  /** What became of each change that was proposed for it, by the other seat or by its own author. */
  readonly summaryEdits?: readonly ShownEdit[]
}
