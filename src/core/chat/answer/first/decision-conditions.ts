/**
 * Checks the decision section of an answer. The facts that show no ground are marked, and the threshold numbers that
 * nobody backs are masked; nothing is dropped.
 */
import type {
  DecisionConditions,
  DecisionFact,
  DecisionThreshold,
  FactBasis,
} from '../../../../shared/question/answer/decision-conditions'
import type { AnswerClaim } from '../../../../shared/question/answer/first-answer'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { maskNumbers, numbersAreKnown, numbersIn } from '../text/numbers'
import { echoesUserText, echoRuns } from '../text/user-text'

/**
 * Checks a section that a seat wrote, or one that was checked before, which gives the same result again.
 * `citable` are the ids that may stand as evidence; `userText` is what the user wrote, `agreedText` what both seats
 * hold to be right: its numbers may stand in a threshold.
 */
export function validateDecisionConditions(
  section: DecisionConditions,
  citable: ReadonlySet<string>,
  slot: SeatSlot,
  userText = '',
  agreedText = '',
): { conditions: DecisionConditions; diagnostics: Diagnostic[] } {
  const diagnostics: Diagnostic[] = []
  const note = (code: string, detail: string) => diagnostics.push({ code, slot, detail })
  const userNumbers = new Set(numbersIn(userText))
  const knownNumbers = new Set([...userNumbers, ...numbersIn(agreedText)])
  let userRuns: ReadonlySet<string> | undefined

  const showsGround = (text: string, basis: FactBasis, evidenceIds: readonly string[]): boolean => {
    if (basis === 'user_stated') return numbersAreKnown(text, userNumbers)
    if (evidenceIds.length > 0) return true
    if (basis !== 'user_material') return false
    userRuns ??= echoRuns(userText)
    return echoesUserText(text, userRuns, userNumbers)
  }

  const checkFact = (fact: DecisionFact): DecisionFact => {
    const { text } = fact
    const declaredBasis = fact.declaredBasis ?? (fact.basis === 'unsupported' ? 'source' : fact.basis)
    const evidenceIds = fact.evidenceIds.filter((id) => citable.has(id))
    if (showsGround(text, declaredBasis, evidenceIds)) {
      return { text, basis: declaredBasis, evidenceIds, ...rowIdOf(fact) }
    }
    const ofUser = declaredBasis === 'user_stated'
    note(ofUser ? 'decision_user_fact_unverified' : 'decision_fact_without_source', text)
    return { text, basis: 'unsupported', evidenceIds, declaredBasis, ...rowIdOf(fact) }
  }

  const checkThreshold = (row: DecisionThreshold): DecisionThreshold => {
    const calculationEvidenceIds = row.calculationEvidenceIds.filter((id) => citable.has(id))
    const { condition, change } = row.original ?? row
    const invented = ![condition, change].every((text) => numbersAreKnown(text, knownNumbers))
    // A masked row is no longer marked precise, but that may be why it was masked.
    const needsBasis = row.precise || row.thresholdWithoutBasis === true || invented
    const withoutBasis = needsBasis && calculationEvidenceIds.length === 0
    if (withoutBasis) note('decision_threshold_without_basis', condition)
    return {
      condition: withoutBasis ? maskNumbers(condition, knownNumbers) : condition,
      change: withoutBasis ? maskNumbers(change, knownNumbers) : change,
      basis: row.basis,
      precise: row.precise && !withoutBasis,
      calculationEvidenceIds,
      thresholdWithoutBasis: withoutBasis,
      original: { condition, change },
      ...rowIdOf(row),
    }
  }

  const facts = section.facts.map(checkFact)
  const whenToChange = section.whenToChange.map(checkThreshold)
  return { conditions: { ...section, facts, whenToChange }, diagnostics }
}

function rowIdOf(row: { readonly rowId?: string }): { rowId?: string } {
  return row.rowId === undefined ? {} : { rowId: row.rowId }
}

/** The section with the ids by which the other seat's check names its rows. */
export function withRowIds(
  section: DecisionConditions,
  slot: SeatSlot,
  questionVersion: number,
): DecisionConditions {
  const rowId = (row: string) => `${slot}.dc.${row}.v${questionVersion}`
  return {
    facts: section.facts.map((fact, index) => ({ ...fact, rowId: rowId(`f${index + 1}`) })),
    assumptions: section.assumptions.map((row, index) => ({ ...row, rowId: rowId(`a${index + 1}`) })),
    recommendation: { ...section.recommendation, rowId: rowId('r') },
    whenToChange: section.whenToChange.map((row, index) => ({ ...row, rowId: rowId(`w${index + 1}`) })),
    stillToConfirm: section.stillToConfirm,
  }
}

/** The ids of the rows that have one. */
export function decisionRowIds(section: DecisionConditions | null): string[] {
  if (section === null) return []
  const rows = [...section.facts, ...section.assumptions, section.recommendation, ...section.whenToChange]
  return rows.flatMap((row) => row.rowId ?? [])
}

/** Every text of a section, in its order. */
export function decisionTexts(section: DecisionConditions | null): string[] {
  if (section === null) return []
  const { facts, assumptions, recommendation, whenToChange, stillToConfirm } = section
  return [
    ...facts.map((fact) => fact.text),
    ...assumptions.flatMap((row) => [row.text, row.whyItMatters]),
    recommendation.text,
    recommendation.goal,
    ...recommendation.reasons,
    ...whenToChange.flatMap((row) => [row.condition, row.change, row.basis]),
    ...stillToConfirm,
  ]
}

/** Whether the final answer needs a decision section. */
export function decisionSectionApplies(
  snapshot: Pick<QuestionSnapshot, 'outputScope'>,
  answers: readonly { readonly claims: readonly Pick<AnswerClaim, 'kind' | 'essential'>[] }[],
): boolean {
  if (snapshot.outputScope.kind === 'choice') return true
  return answers.some(
    ({ claims }) =>
      claims.some((claim) => claim.kind === 'recommendation') &&
      claims.some((claim) => claim.kind === 'assumption' && claim.essential),
  )
}
