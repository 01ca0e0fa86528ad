/** The rules for the timing report: its seat calls with their usage and turns, and its windows. */
import type { PhaseTurn, WebSearchRow } from '../../../../shared/question/timing'
import { PHASE_ORDER } from '../../../../shared/question/vocabulary'
import {
  WEB_SEARCH_ID_MAX_CHARS,
  WEB_SEARCH_QUERY_MAX_CHARS,
  WEB_SEARCHES_PER_CALL_KEPT,
} from '../../runner/timing-recorder'
import { all, each, given, ifPresent, inside, items, must, type Rule } from './rules'
import {
  integerIn,
  is,
  list,
  listOf,
  nullable,
  number,
  numberIn,
  oneOf,
  optional,
  shaped,
  signedNumber,
  slot,
  type Test,
  text,
  texts,
  textUpTo,
} from './values'

const outcome = oneOf('running', 'completed', 'aborted', 'failed')
/**
 * The limits are the recorder's own constants, so what is kept and what is accepted change
 * together. With the present values 32 searches pass and 33 fail, and a query of 301 characters is
 * too long.
 */
const webSearches = listOf(
  shaped<WebSearchRow>({
    id: textUpTo(WEB_SEARCH_ID_MAX_CHARS),
    query: textUpTo(WEB_SEARCH_QUERY_MAX_CHARS),
  }),
  WEB_SEARCHES_PER_CALL_KEPT,
)
/**
 * Null stands for a moment that has not come, and an absent field is refused. An event may share
 * the instant of the start but not precede it: with a start of 2, an end of 1 fails. If the start
 * is no number, only null passes.
 */
const nullOrSince = (startedAt: unknown): Test => nullable(numberIn(startedAt))

/**
 * The delta has a rule of its own because it alone may be negative: -5 passes there, while an
 * `input` of -1 fails as `usage_field`.
 */
const usageRow = all(
  must('usage_row', { type: is('usage'), ts: number, model: optional(text) }),
  must('usage_field', {
    input: optional(number),
    output: optional(number),
    cached: optional(number),
    costUsd: optional(number),
    contextPct: optional(number),
    contextTokens: optional(number),
    contextWindow: optional(number),
  }),
  must('usage_context_delta', { contextDelta: optional(signedNumber) }),
)
const usage = ifPresent(items('usage_not_array', usageRow))
const openUsage = ifPresent(usageRow)

/**
 * `usage: list` in the row makes the field compulsory for a turn, as the `usage` rule alone would
 * let it be absent. The rows in that list are judged afterwards.
 */
const turns = ifPresent(
  items(
    'turns_not_array',
    given(({ startedAt }) =>
      must<PhaseTurn>('turn_row', {
        sessionId: text,
        turnId: nullable(text),
        startedAt: number,
        endedAt: nullOrSince(startedAt),
        outcome,
        reportedModels: texts,
        usage: list,
      }),
    ),
    inside({ usage }),
  ),
)

/**
 * `startedAt` is read first because four other times are bounded by it. The version may be
 * anything from 0 up to the question's current one, but not beyond.
 */
const phaseRow = (currentVersion: unknown): Rule =>
  given(({ startedAt }) =>
    must('timing_phase_row', {
      slot,
      questionVersion: integerIn(0, currentVersion),
      phase: oneOf(...PHASE_ORDER),
      startedAt: number,
      outcome,
      firstTokenAt: nullOrSince(startedAt),
      firstUsefulAt: nullOrSince(startedAt),
      endedAt: nullOrSince(startedAt),
      abortRequestedAt: nullOrSince(startedAt),
      consumedAfterAbortMs: nullable(number),
      webSearches: optional(webSearches),
    }),
  )

const windowRow = (currentVersion: unknown): Rule =>
  given(({ startedAt }) =>
    must('timing_window_row', {
      questionVersion: integerIn(0, currentVersion),
      startedAt: number,
      firstUsefulAt: nullOrSince(startedAt),
      finalStableAt: nullOrSince(startedAt),
    }),
  )

/**
 * Unlike the other times of a window, `endedAt` may also be absent. That is why it has a rule and
 * a check word of its own.
 */
const windowEnd = given(({ startedAt }) =>
  must('timing_window_end', { endedAt: optional(nullOrSince(startedAt)) }),
)

/**
 * Two passes over the phases: the fields of all rows are judged before the usage or turns of any
 * row. Joining them into one pass would change which refusal is reported when two rows are bad.
 */
export const timing = (currentVersion: unknown): Rule =>
  inside({
    phases: all(each(phaseRow(currentVersion)), each(inside({ usage, openUsage, turns }))),
    windows: all(each(windowRow(currentVersion)), each(windowEnd)),
  })
