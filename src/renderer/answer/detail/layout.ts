/** Which layout an answer gets: the richest one that its organiser wrote enough for. */
import type { VersionAnswer, VersionState } from '../../../shared/question/version-state'
import { SEAT_SLOTS } from '../../../shared/question/vocabulary'

export type AnswerLayout =
  'deep_structured' | 'deep_paragraphs' | 'quick_groups' | 'quick_marks' | 'single_freeform' | 'single_claims'

/** The sections and folds of the structured layout. */
export type SectionKey = 'plans' | 'risks' | 'dispute' | 'order' | 'basis' | 'raw'

export function answerLayout(answer: VersionAnswer): AnswerLayout {
  switch (answer.tier) {
    case 'deep':
      return answer.structure ? 'deep_structured' : 'deep_paragraphs'
    case 'quick':
      return answer.groups?.some(({ title }) => title !== null) ? 'quick_groups' : 'quick_marks'
    case 'single':
      return answer.analysis ? 'single_freeform' : 'single_claims'
  }
}

export function layoutOf({ answer }: VersionState): AnswerLayout | null {
  return answer === null ? null : answerLayout(answer)
}

/** Whether a deep answer is on its way to the structured layout, so that its rows can be shown taking shape. */
export function detailRunning({ answer, snapshot, synthesis, initial }: VersionState): boolean {
  if (answer !== null || snapshot.tier !== 'deep') return false
  return (
    synthesis?.structure !== undefined || SEAT_SLOTS.some((slot) => initial[slot]?.analysis !== undefined)
  )
}
