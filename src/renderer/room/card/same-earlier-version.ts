/** Tells whether two pushed views hold the same for the card of a version that a later one has replaced. */
import { sameData } from '../../../shared/basics/same-data'
import type { QuestionView } from '../../../shared/question/view'
import { isCheckedBeside } from '../../answer/model/verdict'

/** False for the last version: its card follows the run. */
export function sameEarlierVersion(before: QuestionView, after: QuestionView, index: number): boolean {
  const isEarlier = ({ versions }: QuestionView) => index < versions.length - 1
  if (!isEarlier(before) || !isEarlier(after)) return false
  return before === after || sameData(factsUpTo(before, index), factsUpTo(after, index))
}

/** Names what is left out, not what is kept: a field that is added to the view counts as shown. */
function factsUpTo(view: QuestionView, index: number): unknown {
  const { run, failure, snapshot, updatedAt, eventSeq, versions, timing, ...lasting } = view
  const version = versions[index]
  const last = version?.snapshot.questionVersion ?? 0
  const isUpTo = ({ questionVersion }: { readonly questionVersion: number }) => questionVersion <= last
  return {
    ...lasting,
    isCheckedBeside: version && isCheckedBeside(view, version),
    versions: versions.slice(0, index + 1),
    phases: timing.phases.filter(isUpTo),
    windows: timing.windows.filter(isUpTo),
  }
}
