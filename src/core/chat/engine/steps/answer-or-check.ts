import type { FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { CrossCheckRecord } from '../../../../shared/question/checks'

/** What the calls of the first two steps give. One group may carry both, since each answer starts more calls. */
export type AnswerOrCheck =
  | { readonly kind: 'answer'; readonly answer: FirstAnswer }
  | { readonly kind: 'check'; readonly check: CrossCheckRecord }
