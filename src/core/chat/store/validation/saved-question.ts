/**
 * What a saved question must look like before anything relies on it. The order of the rules decides the reason
 * of a refusal: a file counts as one of a newer format only when nothing else is wrong with it.
 */
import { itemsOf } from '../../../../shared/basics/items-of'
import { ownValue } from '../../../../shared/basics/own-value'
import type { QuestionView } from '../../../../shared/question/view'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { SEAT_PROVIDER_COMBINATIONS, sameSeatVendor } from '../../../../shared/seats/seat-providers'
import { QUESTION_FETCH_LIMIT_BOUNDS as FETCH_LIMIT } from '../../../web/source-record'
import { TIER_HARD_CAP_MS } from '../../runner/budget'
import { all, given, inside, items, must, type Rule, when } from './rules'
import { snapshot } from './snapshot-rules'
import { timing } from './timing-rules'
import {
  both,
  equalTo,
  type Fields,
  fieldsOf,
  integer,
  integerIn,
  is,
  list,
  matching,
  not,
  number,
  numberIn,
  oneOf,
  optional,
  record,
  type Shape,
  shaped,
  slot,
  type Test,
  text,
  texts,
} from './values'
import { numberOf, versions } from './version-rules'

/**
 * The `sequence` rule takes exactly this number. With 1, a file that says 2 or more is refused as
 * `format_newer`, while 0 or a string ends in `persist_sequence`. Raising it alone would refuse
 * each file already saved with 1.
 */
export const PERSIST_FORMAT = 1

/** Both null for a file from before events were numbered. */
type SavedSequence = { readonly seq: number | null; readonly epoch: string | null }

/** Throws the `RestoreRefusal` of the first rule that fails. */
export function validateCommonSaved(view: unknown): void {
  savedQuestion(fieldsOf(view), hasItems)(view)
}

/** The same for the copy of a question from another device, which leaves its materials there. */
export function validateCopy(view: QuestionView): void {
  // An empty list, not a missing field, because an absent `materials` is refused with
  // `materials_not_array`. The materials named in the snapshot are still checked, and the caller's
  // view is not changed.
  validateCommonSaved({ ...view, materials: [] })
}

/**
 * As `validateCommonSaved`, but it also takes a question's very first file, written before any version opened.
 * That one may be marked as interrupted, though it can never run again.
 */
export function validateForRecovery(view: unknown): void {
  const fields = fieldsOf(view)
  // Only the number 0 loosens the rule to any list, the empty one included. An absent `eventSeq`
  // or a 1 still demands at least one version.
  savedQuestion(fields, fields.eventSeq === 0 ? list : hasItems)(view)
}

export function savedSequence(view: unknown): SavedSequence {
  // Throws on a half-written or malformed sequence before anything is read. What gets past it has
  // either all three fields in order or none of them, and the latter gives the two nulls below.
  sequence(view)
  const { eventSeq, eventSeqEpoch } = fieldsOf(view)
  return typeof eventSeq === 'number' && typeof eventSeqEpoch === 'string'
    ? { seq: eventSeq, epoch: eventSeqEpoch }
    : { seq: null, epoch: null }
}

/**
 * The rules are built for one particular file, because many bounds are other fields of that file:
 * with `createdAt` at 2, an `updatedAt` of 1 fails. `fieldsOf` turns anything that is no record
 * into an empty one, so building them copes with a damaged file. The snapshot goes first because
 * later rules compare with it, and `sequence` goes last so that a newer format is reported only
 * for a file that is otherwise in order.
 */
function savedQuestion(view: Fields, versionList: Test): Rule {
  const current = fieldsOf(view.snapshot)
  return all(
    inside({ snapshot }),
    must('view_timestamps', { createdAt: number, updatedAt: numberIn(view.createdAt) }),
    must('view_tier_web_language', {
      tier: is(current.tier),
      web: is(current.web),
      language: is(fieldsOf(current.outputScope).language),
    }),
    must('view_run', {
      run: shaped({
        questionVersion: is(current.questionVersion),
        status: oneOf('running', 'interrupted', 'committed', 'stopped_at_boundary', 'failed'),
        offers: list,
      }),
    }),
    must('view_collections', {
      versions: versionList,
      timing: shaped({ phases: list, windows: list, identities: list }),
      sources: list,
    }),
    must('view_organizer', { organizer: optional(slot) }),
    inside({
      seats: view.tier === 'single' ? singleSeat : seatPair,
      budget: budget(view.tier),
      versions: all(versions(view.questionId, current), latestSnapshotIs(current)),
      timing: timing(current.questionVersion),
      materials: items(
        'materials_not_array',
        must('material_row', { extractionLimitations: optional(texts) }),
      ),
    }),
    sequence,
  )
}

const hasItems: Test = (value) => itemsOf(value).length > 0

/**
 * Compares only when the last version carries the current number. If the question is at 2 and its
 * last version at 1, the rule passes; if both are at 2, their snapshots must give the same JSON
 * text. An empty list passes as well, which the first file in recovery needs.
 */
const latestSnapshotIs = (current: Fields): Rule =>
  must('snapshot_latest_mismatch', (saved) => {
    const latest = itemsOf(saved).at(-1)
    return numberOf(latest) !== current.questionVersion || equalTo(current)(fieldsOf(latest).snapshot)
  })

const seatRule = (check: string, expected: Test | Shape): Rule => must(check, expected, 'seat_pair_invalid')

/**
 * The three fields have to match within one row of the table. A vendor from one row with the
 * engine of another is refused.
 */
const legalCombination: Test = (provider) =>
  SEAT_PROVIDER_COMBINATIONS.some(({ vendor, access, engine }) =>
    shaped({ vendor: is(vendor), access: is(access), engine: is(engine) })(provider),
  )

/**
 * The parameter hides the imported `slot` test: here it is the one slot that the seat must name.
 */
const seat = (slot: SeatSlot): Test =>
  shaped({
    slot: is(slot),
    provider: both(shaped({ model: text, effort: optional(text) }), legalCombination),
  })

const vendorOf = (seat: unknown): unknown => fieldsOf(fieldsOf(seat).provider).vendor

/**
 * A question with a single seat stores it twice. Seat B must also say slot `A` and equal seat A
 * down to the order of keys, so a B with another model passes `seat_provider` but fails
 * `seat_single_copy`.
 */
const singleSeat = all(
  seatRule('seats_not_record', record),
  seatRule('seat_provider', { A: seat('A'), B: seat('A') }),
  given(({ A }) => seatRule('seat_single_copy', { B: equalTo(A) })),
)

/**
 * The vendors are compared only after both providers have proved legal, so a missing or unknown
 * vendor is reported as `seat_provider`.
 */
const seatPair = all(
  seatRule('seats_not_record', record),
  seatRule('seat_provider', { A: seat('A'), B: seat('B') }),
  given(({ A, B }) => seatRule('seat_same_vendor', () => !sameSeatVendor(vendorOf(A), vendorOf(B)))),
)

const aboveZero = both(number, not(is(0)))

/**
 * `claims.min` serves as the lower bound of `claims.max`, so 2 and 1 are refused, and so is any
 * `max` beside a `min` that is no number. The cap depends on the tier: 300,001 ms is too much for
 * a quick question, while a deep one may have 1,800,000.
 */
const budget = (tier: unknown): Rule =>
  given(({ claims }) =>
    all(
      must('view_budget', {
        tier: is(tier),
        stopAfterMs: aboveZero,
        hardCapMs: optional(both(aboveZero, numberIn(0, ownValue(TIER_HARD_CAP_MS, String(tier))))),
        claims: shaped({ min: integer, max: integerIn(fieldsOf(claims).min) }),
        maxRevisions: integer,
      }),
      must('view_budget_fetch_limit', {
        sourcesPerQuestion: optional(integerIn(FETCH_LIMIT.min, FETCH_LIMIT.max)),
      }),
    ),
  )

const absent = is(undefined)

/**
 * Applies as soon as one of the three fields is present, even as null, and then all three are
 * needed. The newer format is tested before the exact one; the other way round, a file with format
 * 2 would be called unreadable.
 */
const sequence = when(
  not(shaped({ persistFormat: absent, eventSeq: absent, eventSeqEpoch: absent })),
  must('persist_format_newer', not(shaped({ persistFormat: integerIn(PERSIST_FORMAT + 1) })), 'format_newer'),
  must('persist_sequence', {
    persistFormat: is(PERSIST_FORMAT),
    eventSeq: integer,
    eventSeqEpoch: matching(/^[0-9a-f]{12,32}$/),
  }),
)
