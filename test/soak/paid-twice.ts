/** Whether a question that was taken up after a kill paid again for a seat call that its file already held. */
import type { PhaseRow } from '../../src/shared/question/timing'
import type { SavedQuestion } from '../../src/shared/question/view'

type Call = Pick<PhaseRow, 'slot' | 'phase' | 'questionVersion'>

/** The calls that the file counts as finished, but for those whose reply is by design not on disk. */
export function finishedCalls(saved: SavedQuestion): readonly Call[] {
  return completedRows(saved).filter((call) => !isEarlyPlan(saved, call))
}

/** The quick organiser's plan stays in memory until the checks are in, and is saved only as the answer it lays out. */
export function unsavedPlans(saved: SavedQuestion): readonly Call[] {
  return completedRows(saved).filter((call) => isEarlyPlan(saved, call))
}

function completedRows({ timing }: SavedQuestion): readonly Call[] {
  return timing.phases.filter(({ outcome }) => outcome === 'completed')
}

function isEarlyPlan({ tier, versions }: SavedQuestion, { phase, questionVersion }: Call): boolean {
  const version = versions.find(({ snapshot }) => snapshot.questionVersion === questionVersion)
  return tier === 'quick' && phase === 'organize' && version?.answer === null
}

/**
 * `since` is what the vendors were asked after the kill. Scripted seats never give cause for a second attempt, so a
 * seat has each phase of a version once, but for one more review after each revision.
 */
export function paidTwice(atKill: SavedQuestion, since: readonly Call[]): readonly string[] {
  const finished = finishedCalls(atKill)
  const all = [...finished, ...since]
  const needed = ({ phase, questionVersion }: Call) =>
    phase === 'incremental_review'
      ? 1 + all.filter((each) => each.phase === 'revise' && each.questionVersion === questionVersion).length
      : 1
  const again = finished.filter((call) => {
    const isSame = (other: Call) => nameOf(other) === nameOf(call)
    return since.some(isSame) && all.filter(isSame).length > needed(call)
  })
  return [...new Set(again.map(nameOf))].map((name) => `${atKill.questionId} paid again for ${name}`)
}

function nameOf({ slot, phase, questionVersion }: Call): string {
  return `${phase} of seat ${slot} in version ${questionVersion}`
}
