/** The answer whose conclusion was there to read first, while the rest was under way. */
import type { AnswerClaim, FirstAnswer } from '../../shared/question/answer/first-answer'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import { isAnswerPhase, type SeatSlot } from '../../shared/question/vocabulary'
import { firstInSight } from '../../shared/rules/what-was-read'
import { landedSlots, phasesOf } from './version'

const MAX_POINTS = 3

export type PrelimAnswer = {
  readonly slot: SeatSlot
  readonly answer: FirstAnswer
  readonly points: readonly AnswerClaim[]
}

/**
 * Null covers both cases, no slot in sight and a slot whose first answer is not there, so callers
 * need only one check.
 */
export function prelimOf(version: VersionState): PrelimAnswer | null {
  const slot = firstInSight(version)
  const answer = slot && version.initial[slot]
  if (slot === undefined || answer === undefined) return null
  // What to choose is not said before it was checked.
  const holdsBackAdvice = version.snapshot.outputScope.kind === 'choice'
  const points = answer.claims.filter(
    ({ essential, kind }) => essential && !(holdsBackAdvice && kind === 'recommendation'),
  )
  // Cutting after the filter keeps a held back recommendation from using up a place: with one
  // essential recommendation and four other essential claims, a choice shows the first three
  // others.
  return { slot, answer, points: points.slice(0, MAX_POINTS) }
}

export function firstToLand(view: QuestionView, version: VersionState): SeatSlot | undefined {
  const landed = landedSlots(version)
  // A completed row without an end time counts as 0 and so sorts first.
  const [earliest] = phasesOf(view, version)
    .filter(({ phase }) => isAnswerPhase(phase))
    .filter(({ outcome, slot }) => outcome === 'completed' && landed.includes(slot))
    .sort((a, b) => (a.endedAt ?? 0) - (b.endedAt ?? 0))
  // Without such a row the slot noted in the run decides, if it has landed, then the first landed
  // one; undefined means that none has.
  return earliest?.slot ?? landed.find((slot) => slot === view.run.firstLanded) ?? landed[0]
}
