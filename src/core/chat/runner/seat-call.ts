/** One call of a seat: its row in the timing report, its events, what it streams, and the reading of its reply. */
import { messageOf } from '../../../shared/basics/message-of'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { SeatIdentity } from '../../../shared/question/identity'
import type { UsageRow } from '../../../shared/question/usage'
import type { StreamedSummary, VersionState } from '../../../shared/question/version-state'
import { isAnswerPhase } from '../../../shared/question/vocabulary'
import { SEARCH_REFUSED, searchRefused } from '../../../shared/rules/search-refused'
import { textsOf } from '../../../shared/rules/summaries'
import { unfinishedWriter } from '../../../shared/rules/what-was-read'
import { chatSeatFailureCause, type SeatFailureCause } from '../../../shared/seats/seat-failure-detail'
import type { SeatCallMarks } from '../../seats/call/call-marks'
import type { ChatSeat, ReplyFailure } from '../../seats/chat-seat'
import { SeatFailure } from '../../seats/seat-failure'
import type { SeatRequest } from '../../seats/seat-request'
import { LONGEST_REPEAT_AFTER_MS, REPEAT_AFTER_MS } from './budget'
import type { PhaseCall, PhaseRunnerDeps } from './phase-call'
import type { CallOutcome, LiveRow } from './timing-recorder'

/** Where a call stands among the others. All of it can change while the seat works. */
type CallStanding = {
  /** Counts the question's calls from 1. */
  readonly number: number
  /** Whether the user still watches what the call's group writes. */
  readonly isWatched: () => boolean
  /** Whether a reply that arrived now would come too late. */
  readonly isLate: () => boolean
  /** Whether it is the slot's newest call in the window that is open now. */
  readonly isNewest: () => boolean
  /** Whether it is made in the place of one that broke off. */
  readonly isRepeated: boolean
  /** Whether it may be made once more after such a wait. */
  readonly mayRepeat: (waitMs: number) => boolean
}

const UNREADABLE_CODES: Readonly<Record<ReplyFailure, string>> = Object.freeze({
  empty_reply: 'reply_empty',
  non_json_reply: 'reply_non_json',
  cut_reply: 'reply_cut',
})

export function failureCauseOf(detail: string): SeatFailureCause {
  return chatSeatFailureCause(detail)?.cause ?? 'failed'
}

export class SeatCall<Value> {
  readonly row: LiveRow
  /**
   * How long to wait before the call is made once more; null where it is not. A failed call that is to be repeated counts as
   * running until `endFailed`.
   */
  repeatAfterMs: number | null = null
  #failure = ''
  readonly #controller = new AbortController()
  readonly #request: SeatRequest
  readonly #marks: SeatCallMarks
  /** What the user reads of an earlier call stays until this one has written as much. */
  #lengthToReach: number
  readonly #seatIdentity: () => SeatIdentity
  /** Who answered this very call. A seat's own identity may tell of another call that ran beside it. */
  #reported: SeatIdentity

  constructor(
    private readonly deps: PhaseRunnerDeps,
    private readonly version: VersionState,
    private readonly call: PhaseCall<Value>,
    private readonly seat: ChatSeat,
    private readonly standing: CallStanding,
  ) {
    this.#request = deps.adapt?.(call.request, version) ?? call.request
    this.#seatIdentity = deps.captureIdentity(call.slot, seat)
    this.#reported = { ...this.#seatIdentity(), reportedModelId: 'not_reported', fallback: null }
    this.#lengthToReach = this.#lengthRead()
    const { row, marks } = deps.timing.begin(call.slot, call.phase, version.snapshot.questionVersion)
    this.row = row
    const openUsage = async (most: UsageRow | null) => {
      marks.openUsage(most)
      if (most !== null) await deps.saved?.()
    }
    this.#marks = { ...marks, openUsage, ...this.#answerMarks(), ...this.#waitingMark() }
  }

  readonly identity = (): SeatIdentity =>
    this.seat.identityFor !== undefined || this.call.phase === 'source_confirm'
      ? this.#reported
      : this.#seatIdentity()

  abort(): void {
    this.#controller.abort()
  }

  /** What was read of the reply; null for a call that failed, was cut or gave nothing usable. Never rejects. */
  async run(): Promise<Value | null> {
    const { slot, phase, questionVersion, startedAt } = this.row
    if (isAnswerPhase(phase) && this.#lengthToReach === 0) delete this.version.summaryStreams?.[slot]
    this.deps.emit({ type: 'phase_started', slot, phase, questionVersion, at: startedAt })
    try {
      return this.#receive(await this.seat.call(this.#request, this.#marks, this.#controller.signal))
    } catch (error) {
      if (this.#controller.signal.aborted) this.#end('aborted')
      else this.#fail(error)
      return null
    }
  }

  #receive(reply: unknown): Value | null {
    this.#noteMissingSearch()
    const served = this.seat.identityFor?.(this.#request)
    if (served !== undefined)
      this.#reported = { ...served, slot: this.call.slot, access: this.#reported.access }
    if (this.standing.isLate()) {
      this.call.onLate?.(reply, this.deps.now(), this.#reported)
      this.#end('aborted')
      return null
    }
    const notedBefore = this.version.diagnostics.length
    const searched = this.seat.searchedAddresses?.(this.#request) ?? null
    const value = this.call.parse(reply, this.#reported, searched)
    if (value === null) this.#tellWhyUnreadable(notedBefore)
    this.#end('completed')
    return value
  }

  #noteMissingSearch(): void {
    const { slot } = this.call
    const { diagnostics } = this.version
    if (this.seat.lacksSearch?.() !== true || searchRefused(this.version, slot)) return
    diagnostics.push({ code: SEARCH_REFUSED, slot, detail: 'the vendor offers this seat no web search' })
  }

  /** A reader sees only that a reply does not fit; the seat may know that it was empty, or no JSON at all. */
  #tellWhyUnreadable(notedBefore: number): void {
    const failure = this.seat.replyFailure?.(this.#request) ?? null
    if (failure === null) return
    const { slot } = this.call
    const code = UNREADABLE_CODES[failure]
    const { diagnostics } = this.version
    for (const [offset, noted] of diagnostics.slice(notedBefore).entries()) {
      if (noted.code !== 'reply_invalid' || noted.slot !== slot) continue
      diagnostics[notedBefore + offset] = { code, slot, detail: `${code} cause=${failure}` }
    }
  }

  #fail(error: unknown): void {
    const detail = messageOf(error)
    const mayPass = error instanceof SeatFailure && error.retryable
    // Without its answer the question would end, and what broke the reply off may be over.
    const hasCutAnswer = mayPass && error.hasCutReply && isAnswerPhase(this.call.phase)
    const repeatsLater = mayPass && this.call.repeatsLater?.(error) === true
    // The call is not repeated before the time that its vendor has named.
    const waitMs = repeatsLater ? Math.max(REPEAT_AFTER_MS, error.retryAfterMs ?? 0) : 0
    const isWanted = hasCutAnswer || (repeatsLater && waitMs <= LONGEST_REPEAT_AFTER_MS)
    this.#failure = detail
    if (isWanted && this.standing.mayRepeat(waitMs)) {
      this.repeatAfterMs = waitMs
      if (waitMs > REPEAT_AFTER_MS) this.#marks.waiting?.({ ms: waitMs })
    } else this.endFailed(false)
  }

  /** `isRepeated` tells whether another call takes the place of this one, which has failed. */
  endFailed(isRepeated: boolean): void {
    const { slot } = this.call
    if (!isRepeated) this.version.diagnostics.push({ code: 'seat_call_failed', slot, detail: this.#failure })
    // Who stops the question while the call waits has stopped the call.
    if (this.#controller.signal.aborted) this.#end('aborted')
    else this.#end('failed', failureCauseOf(this.#failure))
  }

  #end(outcome: CallOutcome, cause?: SeatFailureCause): void {
    const speaksForSlot = outcome === 'completed' && this.#isSeated() && this.standing.isNewest()
    this.deps.timing.end(this.row, outcome, this.identity(), speaksForSlot)
    const { slot, phase, questionVersion, endedAt } = this.row
    this.deps.emit({
      type: 'phase_ended',
      slot,
      phase,
      questionVersion,
      outcome,
      at: endedAt ?? this.deps.now(),
      ...(cause === undefined ? {} : { cause }),
    })
  }

  #isSeated(): boolean {
    return this.deps.seats[this.call.slot] === this.seat
  }

  #streams(): boolean {
    return this.standing.isWatched() && this.#isSeated()
  }

  /**
   * How much the user has read of an earlier call's text. 0 where that text is not on the screen, so that nobody loses it.
   */
  #lengthRead(): number {
    const { slot, phase } = this.call
    const earlier = this.version.summaryStreams?.[slot]
    if (earlier === undefined || !isAnswerPhase(phase)) return 0
    const isRead =
      this.standing.isRepeated || unfinishedWriter(this.version, this.deps.timing.report().phases) === slot
    return isRead ? lengthOf(earlier) : 0
  }

  #answerMarks(): Pick<SeatCallMarks, 'summary' | 'draft' | 'whole' | 'draftsAnalysis'> {
    const { deps, version } = this
    const { slot, phase, questionVersion } = this.row
    if (!isAnswerPhase(phase)) return {}
    const take = (streamed: StreamedSummary, isDraft: boolean) => {
      const replaces = this.#lengthToReach > 0
      const isBehind = replaces && !streamed.whole && lengthOf(streamed) < this.#lengthToReach
      if (!this.#streams() || isBehind) return
      this.#lengthToReach = 0
      const summary = structuredClone(streamed)
      // Written with whatever is written next, so that a reply that is cut stays readable as far as it went.
      version.summaryStreams = { ...version.summaryStreams, [slot]: summary }
      const at = deps.now()
      if (isDraft || replaces)
        deps.draft?.({ slot, questionVersion, phase, call: this.standing.number, summary, at })
      if (!isDraft || replaces) deps.emit({ type: 'summary_streamed', slot, summary, questionVersion, at })
    }
    return {
      summary: (summary) => take(summary, false),
      draft: (summary) => take(summary, true),
      whole: (summary) => take({ ...summary, whole: true }, false),
      draftsAnalysis: version.snapshot.tier === 'single',
    }
  }

  #waitingMark(): Pick<SeatCallMarks, 'waiting'> {
    const { waiting, now } = this.deps
    const { slot, phase, questionVersion } = this.row
    if (waiting === undefined) return {}
    return {
      waiting: ({ ms }) => {
        if (this.#streams())
          waiting({ slot, questionVersion, phase, call: this.standing.number, ms, at: now() })
      },
    }
  }
}

function lengthOf(summary: Summary): number {
  return textsOf(summary).join('').length
}
