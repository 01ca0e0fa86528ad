/** The fields of a change that a check proposes for a reply, and of what became of it. */
import type { AnswerEdit, EditQuote, JudgesWord, ShownEdit } from '../../../../shared/question/checks'
import {
  boolean,
  both,
  integer,
  listOf,
  nullable,
  oneOf,
  optional,
  type Shape,
  shaped,
  slot,
  text,
  texts,
} from './values'

const right = oneOf('passage', 'text', 'unsure')

export const edit: Shape<AnswerEdit> = {
  passage: text,
  text,
  reason: text,
  news: optional(nullable(text)),
  isRisky: optional(boolean),
  claimIds: optional(texts),
  ownClaimIds: optional(texts),
  isOwn: optional(boolean),
  isByBoth: optional(boolean),
  ownPassage: optional(nullable(text)),
  quote: optional(nullable(shaped<EditQuote>({ sourceId: text, text, found: optional(boolean) }))),
  word: optional(
    shaped<JudgesWord>({
      right,
      reason: text,
      settle: optional(nullable(text)),
      news: optional(text),
      isRisky: optional(boolean),
      isTextRisky: optional(boolean),
      fitsEverywhere: optional(boolean),
      follows: nullable(integer),
    }),
  ),
  held: optional(right),
  sameAs: optional(integer),
}

export const shownEdit: Shape<ShownEdit> = {
  ...edit,
  slot,
  kind: oneOf('corrected', 'added', 'unplaced', 'open', 'careful', 'below'),
  around: optional(both(listOf(text, 2), (words) => Array.isArray(words) && words.length === 2)),
}
