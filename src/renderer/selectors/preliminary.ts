/** The answer whose conclusion was there to read first, while the rest was under way, and what later corrected it. */
import type { AnswerClaim, FirstAnswer } from '../../shared/question/answer/first-answer'
import type { CheckFinding } from '../../shared/question/checks'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import { isAnswerPhase, otherSlot, type SeatSlot } from '../../shared/question/vocabulary'
import { firstInSight } from '../../shared/rules/what-was-read'
import { checkedById, landedSlots, phasesOf, settledClaims } from './version'

const MAX_POINTS = 3

export type PrelimAnswer = {
  readonly slot: SeatSlot
  readonly answer: FirstAnswer
  readonly points: readonly AnswerClaim[]
}

export type PrelimCorrection = {
  readonly claim: AnswerClaim
  readonly finding: CheckFinding
  readonly reviewer: SeatSlot
  /** The statement that both seats confirmed in the claim's place. */
  readonly confirmedText: string | null
}

export function prelimOf(version: VersionState): PrelimAnswer | null {
  const slot = firstInSight(version)
  const answer = slot && version.initial[slot]
  if (slot === undefined || answer === undefined) return null
  // What to choose is not said before it was checked.
  const holdsBackAdvice = version.snapshot.outputScope.kind === 'choice'
  const points = answer.claims.filter(
    ({ essential, kind }) => essential && !(holdsBackAdvice && kind === 'recommendation'),
  )
  return { slot, answer, points: points.slice(0, MAX_POINTS) }
}

export function firstToLand(view: QuestionView, version: VersionState): SeatSlot | undefined {
  const landed = landedSlots(version)
  const [earliest] = phasesOf(view, version)
    .filter(({ phase }) => isAnswerPhase(phase))
    .filter(({ outcome, slot }) => outcome === 'completed' && landed.includes(slot))
    .sort((a, b) => (a.endedAt ?? 0) - (b.endedAt ?? 0))
  return earliest?.slot ?? landed.find((slot) => slot === view.run.firstLanded) ?? landed[0]
}

/** The first key claim of the preliminary answer that the other seat disputed, and has not come to accept. */
export function correctionOf(version: VersionState): PrelimCorrection | null {
  const prelim = prelimOf(version)
  if (prelim === null) return null
  const checked = checkedById(version)
  const settled = settledClaims(version)
  // A quick reply shows the correction in its place.
  const isTold = (claimId: string) =>
    settled.get(claimId) === 'kept' ||
    (settled.get(claimId) === 'corrected' && version.answer?.tier === 'quick')
  for (const claim of prelim.answer.claims) {
    const entry = checked.get(claim.claimId)
    if (!claim.essential || entry?.mark !== 'disputed' || entry.finding === null) continue
    if (isTold(claim.claimId)) continue
    const confirmedText = checked.get(entry.replacedBy ?? '')?.claim.text ?? null
    return { claim, finding: entry.finding, reviewer: otherSlot(prelim.slot), confirmedText }
  }
  return null
}
