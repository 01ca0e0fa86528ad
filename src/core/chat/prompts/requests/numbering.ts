/** A user who numbered the parts of a question gets them answered under the same numbers. */
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import { userNumbering } from '../../../../shared/rules/summaries'

export const NO_POINTS = 'summary.points is [], unless the user numbered the parts of the question.'

/** One line, or none where nothing is numbered. `where` is the field of the reply that holds the parts. */
export function numberedPartsLines(
  snapshot: QuestionSnapshot,
  where: 'summary' | 'structure' = 'summary',
): string[] {
  const markers = userNumbering(snapshot)
  if (markers.length === 0) return []
  const example = `for example "${markers[0]} Yes, for a month"`
  const rule =
    where === 'structure'
      ? `In structure.insights, answer every numbered part that is asked about as its own insight, in the user's order, each title being the user's own number exactly as written and then the answer in a few words (${example}); never fold the numbered parts into the thesis.`
      : `In summary, answer every numbered part that is asked about as its own point, in the user's order, each heading being the user's own number exactly as written and then the answer in a few words (${example}); lead is only a short opening, and never folds them into one sentence.`
  return [`The user numbered the parts of the question (${markers.join(' ')}). ${rule}`]
}
