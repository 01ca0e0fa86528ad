/** The rules for the versions of a saved question: first a version's frame, then what it holds. */
import { itemsOf } from '../../../../shared/basics/items-of'
import type { ClaimChange, StreamedSummary } from '../../../../shared/question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { answer, claim, decisionConditions, reviews, summary, synthesis } from './answer-rules'
import { checkedRows, conclusionChecks, crossCheckContents } from './check-rules'
import { depthFields } from './depth-rules'
import {
  all,
  each,
  eachAt,
  entries,
  given,
  ifPresent,
  inside,
  items,
  must,
  type Rule,
  unlessNull,
  when,
} from './rules'
import { snapshot, snapshotOnTheWayTo } from './snapshot-rules'
import { statementState } from './statement-rules'
import {
  boolean,
  type Fields,
  fieldsOf,
  integer,
  integerIn,
  is,
  list,
  nullable,
  oneOf,
  optional,
  record,
  shaped,
  slot,
  text,
  texts,
} from './values'

/** Looks at the list of versions of a question whose current snapshot has passed. */
export function versions(questionId: unknown, current: Fields): Rule {
  // Each version is compared with the one before it in the list, and the first with 0, so numbers
  // must rise but may skip. `frame` proves the lists and records that the later rules go through,
  // so it has to stay ahead of them.
  return eachAt((index, saved) =>
    all(
      must('version_not_record', record),
      inside({
        snapshot: all(snapshot, snapshotOnTheWayTo(current, index === 0 ? 0 : numberOf(saved[index - 1]))),
      }),
      frame,
      given((version) => {
        // The records of a version are held against its own snapshot, not the question's current
        // one. In a version numbered 1, a finding marked 2 is refused even though the question has
        // moved on to 2.
        const own = fieldsOf(version.snapshot)
        return all(
          ...SEAT_SLOTS.map((seat) => workOfSeat(seat, own.questionVersion)),
          inside({ responses: each(response(own)) }),
          statementState({ questionId, questionVersion: own.questionVersion }),
          contents(own, itemsOf(version.diagnostics).length),
        )
      }),
      depthFields,
    ),
  )
}

/**
 * Gives undefined for anything without a readable snapshot. As a bound that lets nothing pass, and
 * it equals no valid version number.
 */
export function numberOf(version: unknown): unknown {
  return fieldsOf(fieldsOf(version).snapshot).questionVersion
}

/**
 * First the fields that must be lists, then their contents and the rest. A committed version needs
 * an answer and must be closed as committed; `Boolean` only asks that the answer is not empty
 * here, and its shape is judged later in `contents`.
 */
const frame = all(
  must('version_arrays', {
    responses: list,
    quoteChecks: list,
    sources: list,
    reviews: list,
    diagnostics: list,
    notices: list,
    affectedClaimIds: list,
  }),
  must('version_fields', {
    initial: record,
    crossChecks: record,
    notices: texts,
    affectedClaimIds: texts,
    checked: nullable(list),
    committed: boolean,
    revisions: integer,
    organizer: slot,
    closedAs: nullable(oneOf('committed', 'stopped_at_boundary', 'failed', 'superseded')),
  }),
  when(
    shaped({ committed: is(true) }),
    must('version_committed_without_answer', { answer: Boolean, closedAs: is('committed') }),
  ),
)

/**
 * A seat that has not delivered is simply absent. Keys other than the given seat are not looked
 * at, which is why a stray `initial.C` does no harm.
 */
const ofSeat = (seat: SeatSlot, rule: Rule): Rule => inside({ [seat]: ifPresent(rule) })

/**
 * The key decides what the record must say: under `crossChecks.A` the reviewer is A and the target
 * is the other seat, so a target of A is refused. Only the frame is tested here; `contents` goes
 * into claims and findings once these are known to be lists.
 */
const workOfSeat = (seat: SeatSlot, questionVersion: unknown): Rule =>
  inside({
    initial: ofSeat(
      seat,
      must('version_initial_answer', {
        slot: is(seat),
        questionVersion: is(questionVersion),
        conclusion: text,
        claims: list,
        candidateUrls: texts,
        modelProvidedLinks: texts,
      }),
    ),
    crossChecks: ofSeat(
      seat,
      must('version_cross_check', {
        reviewer: is(seat),
        target: is(otherSlot(seat)),
        questionVersion: is(questionVersion),
        findings: list,
        sourceSupport: list,
        unjudgedEssential: texts,
      }),
    ),
  })

/**
 * A response belongs to the last addition of its own version. With one addition that is `u1`, so
 * `u2` is refused. In a version without additions the expected id is undefined, and only a
 * response without that field would pass.
 */
const response = ({ questionVersion, additions }: Fields): Rule =>
  must('version_response', {
    slot,
    questionVersion: is(questionVersion),
    respondedToUserMessageId: is(fieldsOf(itemsOf(additions).at(-1)).id),
    understanding: text,
    handling: text,
    affectedClaimIds: texts,
  })

const firstAnswerContents = inside({ claims: each(claim), summary, decisionConditions })

/**
 * `changes` may be missing, but each row in it must state `newClaimId`, as null when no claim
 * takes the old one's place. A row with only `claimId` and `reason` is refused.
 */
const responseContents = inside({
  unresolved: must('response_unresolved', nullable(text)),
  changes: ifPresent(
    items(
      'response_changes_not_array',
      must<ClaimChange>('response_change_row', { claimId: text, newClaimId: nullable(text), reason: text }),
    ),
  ),
})

/**
 * A start may equal the number of diagnostics, meaning that none has followed yet: with an empty
 * list 0 passes and 1 fails. In `seatDiagnosticStarts` and `summaryStreams` a key that is no seat
 * is refused, not ignored as in `initial`. Superseded syntheses go through the same rules as the
 * current one but under another check word, so that a refusal tells them apart.
 */
const contents = ({ questionVersion, tier }: Fields, diagnosticCount: number): Rule =>
  inside({
    seatDiagnosticStarts: ifPresent(
      entries('diagnostic_starts_not_record', (key) =>
        must('diagnostic_start_row', (start) => slot(key) && integerIn(0, diagnosticCount)(start)),
      ),
    ),
    initial: all(...SEAT_SLOTS.map((seat) => ofSeat(seat, firstAnswerContents))),
    summaryStreams: ifPresent(
      entries('summary_streams_not_record', (key) =>
        all(
          must('summary_stream_slot', () => slot(key)),
          summary,
          must<Pick<StreamedSummary, 'whole'>>('summary_stream_whole', { whole: optional(is(true)) }),
        ),
      ),
    ),
    readFrom: ifPresent(must('version_read_from', slot)),
    chosen: ifPresent(must('version_chosen', slot)),
    crossChecks: all(...SEAT_SLOTS.map((seat) => ofSeat(seat, crossCheckContents(questionVersion, seat)))),
    checked: unlessNull(checkedRows(questionVersion)),
    sourceBaseChecked: ifPresent(checkedRows(questionVersion)),
    conclusionChecks: ifPresent(conclusionChecks(questionVersion)),
    responses: each(responseContents),
    synthesis: synthesis('synthesis_shape', questionVersion),
    reviews: reviews(questionVersion),
    supersededSynthesis: ifPresent(
      items(
        'superseded_not_array',
        must('superseded_row', { inputKey: optional(text) }),
        inside({
          synthesis: synthesis('superseded_synthesis_shape', questionVersion),
          reviews: reviews(questionVersion),
        }),
      ),
    ),
    answer: answer(questionVersion, tier),
    laidOut: ifPresent(answer(questionVersion, tier)),
  })
