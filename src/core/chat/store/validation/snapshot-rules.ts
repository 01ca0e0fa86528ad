/** The rules for a snapshot, and for how an earlier one must fit the current one. */
import { itemsOf } from '../../../../shared/basics/items-of'
import type { QuestionSnapshot, SnapshotMaterial, UserMessage } from '../../../../shared/question/snapshot'
import { LANGUAGES, QUESTION_KINDS, QUESTION_TIERS } from '../../../../shared/question/vocabulary'
import { all, eachAt, given, inside, must, type Rule } from './rules'
import {
  both,
  equalTo,
  type Fields,
  fieldsOf,
  integerIn,
  is,
  list,
  listOf,
  matching,
  not,
  number,
  oneOf,
  shaped,
  type Test,
  text,
  texts,
} from './values'

/**
 * Two rows without an id count as repeated too, since both put undefined into the set.
 */
const withoutRepeatedIds: Test = (rows) =>
  new Set(itemsOf(rows).map((row) => fieldsOf(row).id)).size === itemsOf(rows).length

/**
 * Numbers and ids follow from position. The additions must be `u1`, `u2` and so on without gaps,
 * and the version number is one more than their count: no additions make version 1, and one makes
 * version 2. Material ids have no leading zero, so `M01` is refused, and they may not repeat.
 */
export const snapshot = all(
  must<QuestionSnapshot>('snapshot_shape', {
    questionVersion: integerIn(1),
    question: text,
    userFacts: texts,
    preferences: texts,
    additions: list,
    materials: list,
    outputScope: shaped<QuestionSnapshot['outputScope']>({
      language: oneOf(...LANGUAGES),
      kind: oneOf(...QUESTION_KINDS),
    }),
    tier: oneOf(...QUESTION_TIERS),
    web: oneOf('on', 'off'),
  }),
  must('snapshot_material', {
    materials: both(
      listOf(shaped<SnapshotMaterial>({ id: matching(/^M[1-9][0-9]*$/), title: text })),
      withoutRepeatedIds,
    ),
  }),
  inside({
    additions: eachAt((index) =>
      must<UserMessage>('snapshot_addition', { id: is(`u${index + 1}`), text, at: number }),
    ),
  }),
  given(({ additions }) =>
    must('snapshot_additions_count', { questionVersion: is(itemsOf(additions).length + 1) }),
  ),
)

/**
 * Cuts `whole` to the length of the part and compares the JSON text. Against a current list of a
 * and b, the parts [], [a] and [a, b] pass. [b] fails, and so does a longer list, because the cut
 * cannot grow to its length. Earlier rows therefore may not be edited, reordered or removed later,
 * only followed by new ones.
 */
function beginningOf(whole: unknown): Test {
  return (part) => equalTo(itemsOf(whole).slice(0, itemsOf(part).length))(part)
}

/** A version's snapshot comes after that of the version before it, and the current one only adds to it. */
export const snapshotOnTheWayTo = (current: Fields, previousVersion: unknown): Rule =>
  must<QuestionSnapshot>('version_snapshot_mismatch', {
    questionVersion: both(integerIn(previousVersion, current.questionVersion), not(is(previousVersion))),
    question: is(current.question),
    tier: is(current.tier),
    web: is(current.web),
    outputScope: equalTo(current.outputScope),
    userFacts: equalTo(current.userFacts),
    preferences: equalTo(current.preferences),
    additions: beginningOf(current.additions),
    materials: beginningOf(current.materials),
  })
