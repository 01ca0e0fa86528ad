/** The decision section of an answer: the facts and assumptions a recommendation rests on, and when it changes. */

/** What a seat may rest a fact on. */
export const FACT_BASES = ['source', 'user_material', 'user_stated', 'calculation'] as const
export type FactBasis = (typeof FACT_BASES)[number]

export const ASSUMPTION_ORIGINS = ['user', 'for_comparison', 'no_evidence'] as const
export type AssumptionOrigin = (typeof ASSUMPTION_ORIGINS)[number]

export type DecisionFact = {
  readonly text: string
  readonly basis: FactBasis | 'unsupported'
  readonly evidenceIds: readonly string[]
  /** What the seat declared; only on a fact whose basis became "unsupported". */
  readonly declaredBasis?: FactBasis
  /** Given to the rows of first answers only, as in the other parts of the section. */
  readonly rowId?: string
}

type DecisionAssumption = {
  readonly text: string
  readonly origin: AssumptionOrigin
  readonly whyItMatters: string
  readonly rowId?: string
}

type DecisionRecommendation = {
  readonly text: string
  readonly goal: string
  readonly reasons: readonly string[]
  readonly rowId?: string
}

export type DecisionThreshold = {
  readonly condition: string
  readonly change: string
  readonly basis: string
  readonly precise: boolean
  readonly calculationEvidenceIds: readonly string[]
  /** Whether the numbers that nothing backs are masked in `condition` and `change`. Absent before the check. */
  readonly thresholdWithoutBasis?: boolean
  /** The seat's own texts. Absent before the check. */
  readonly original?: { readonly condition: string; readonly change: string }
  readonly rowId?: string
}

export type DecisionConditions = {
  readonly facts: readonly DecisionFact[]
  readonly assumptions: readonly DecisionAssumption[]
  readonly recommendation: DecisionRecommendation
  readonly whenToChange: readonly DecisionThreshold[]
  readonly stillToConfirm: readonly string[]
}
