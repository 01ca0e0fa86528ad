/**
 * Runs one question. The user's controls only set a flag and abort what runs; the loop then closes the version. The engine
 * touches no file, and never throws for a seat's failure.
 */
import type { SeatIdentity } from '../../../shared/question/identity'
import type { QuestionSnapshot, SnapshotMaterial, UserMessage } from '../../../shared/question/snapshot'
import type { SourceRecord } from '../../../shared/question/sources'
import type { TimingReport } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import type { InterjectionMode, SeatSlot } from '../../../shared/question/vocabulary'
import { raisedLineUsd, raisesReaching, userLineBase } from '../../pricing/spend-line'
import type { ChatSeat } from '../../seats/chat-seat'
import { wrapUpVersion } from '../organise/fallback'
import { autoOf } from '../version/auto-state'
import { nextSnapshot } from '../version/snapshot'
import type { ChatEngineOptions, EngineOutcome, EngineState } from './engine-options'
import { RunLoop } from './run-loop'
import { RunningQuestion } from './running-question'
import { refreshLayers } from './steps/layout'

export class ChatEngine {
  readonly #question: RunningQuestion
  readonly #loop: RunLoop

  /** Throws for a seat that is missing or may do more than answer, and for a restored question that is broken. */
  constructor(snapshot: QuestionSnapshot, options: ChatEngineOptions) {
    this.#question = new RunningQuestion(snapshot, options)
    this.#loop = new RunLoop(this.#question)
  }

  get state(): EngineState {
    const { snapshot, current, history } = this.#question
    return { snapshot, current, history: [...history] }
  }

  get timingReport(): TimingReport {
    return this.#question.timing.report()
  }

  get sourceRecords(): SourceRecord[] {
    return structuredClone(this.#question.registry.registered())
  }

  /** Throws for a slot that the tier does not have. */
  seat(slot: SeatSlot): ChatSeat {
    return this.#question.seating.seat(slot)
  }

  identityOf(slot: SeatSlot): SeatIdentity {
    return this.#question.seating.identityOf(slot)
  }

  checksApply(): boolean {
    return this.#question.seating.isPair
  }

  /** Runs the newest version to its outcome. While a run goes on, that run is the answer. */
  run(): Promise<EngineOutcome> {
    const question = this.#question
    return this.#loop.start(() => {
      const version = question.unfinished
      if (version !== null && question.restoredWindowPending) question.openWindow(version)
    })
  }

  /** Gives a stopped or failed version a new window. It keeps what it has; a single answer not yet whole starts over. */
  continueCheck(): Promise<EngineOutcome> {
    const question = this.#question
    return this.#loop.start(() => {
      const stopped = question.unfinished
      if (stopped === null) return
      // Read before the single tier's record is replaced: what was spent still counts for the new one.
      const raises = stopped.stoppedBy === 'spend' ? this.raisesAfter(stopped) : stopped.spendRaises
      const isUnwritten = !this.checksApply() && stopped.initial.A === undefined
      const startsOver = isUnwritten && !question.restoredWindowPending && stopped.closedAs !== null
      if (startsOver) question.singleRestartVersion = stopped.snapshot.questionVersion
      const version = startsOver ? question.newVersion(stopped.organizer) : stopped
      if (stopped.summaryStreams !== undefined) version.summaryStreams = stopped.summaryStreams
      if (raises !== undefined) version.spendRaises = raises
      delete version.auto?.userStopped
      delete version.auto?.held
      question.openWindow(version)
    })
  }

  /** How many raises of its dollar line a held version has once it is continued. */
  raisesAfter({ spendHold: hold, spendRaises = 0 }: VersionState): number {
    if (hold === undefined || hold.metering === 'unavailable') return spendRaises + 1
    const { options, seating } = this.#question
    const base = userLineBase({ usdLineFor: options.spendCapUsdFor }, seating.vendorOf(hold.slot))
    const isLowered = raisedLineUsd(base, spendRaises) < hold.capUsd
    return isLowered ? spendRaises + 1 : raisesReaching(base, hold.nextUsd)
  }

  /** Adds a user message, which opens the next version: in the running loop, or else at the next `run`. */
  interject(
    text: string,
    mode: InterjectionMode = 'soft',
    materials: readonly SnapshotMaterial[] = [],
    begunOn?: SeatSlot,
  ): UserMessage {
    const question = this.#question
    question.noteReading(begunOn, this.#loop.isRunning)
    const message = { id: `u${question.snapshot.additions.length + 1}`, text, at: question.now() }
    question.snapshot = nextSnapshot(question.snapshot, message, materials)
    question.waitingMessage = mode
    question.runner.interrupt(mode)
    const { questionVersion } = question.snapshot
    question.emit({
      type: 'interjection_received',
      questionVersion,
      messageId: message.id,
      mode,
      at: message.at,
    })
    return message
  }

  /** Turns the soft message that waits into a hard one. */
  interruptNow(): 'none' | 'already_escalated' | 'escalated' {
    const question = this.#question
    if (question.waitingMessage === null) return 'none'
    if (question.waitingMessage === 'hard') return 'already_escalated'
    question.waitingMessage = 'hard'
    question.runner.interrupt('hard')
    const { questionVersion } = question.snapshot
    question.emit({ type: 'interjection_escalated', questionVersion, at: question.now() })
    return 'escalated'
  }

  /** False when nothing runs, or a stop is being carried out already. */
  stop(by: 'user' | 'host' = 'user'): boolean {
    const question = this.#question
    const version = question.current
    if (!this.#loop.isRunning || question.stopRequested || version === null || version.committed) {
      // The calls of a superseded version may outlast the run, and the host has no use for them any more.
      if (by === 'host') question.runner.stop()
      return false
    }
    question.stopRequested = true
    if (question.options.autoResume === true && by === 'user')
      autoOf(version, question.now()).userStopped = true
    question.runner.stop()
    question.tell(version, { type: 'stop_requested' })
    return true
  }

  /** Commits a version that is held at the dollar line with what it has. No seat is asked. */
  wrapUp(): EngineOutcome | null {
    const question = this.#question
    const { registry, unfinished: version } = question
    if (this.#loop.isRunning || version === null) return null
    const citable = registry.citable(version.snapshot.materials)
    if (wrapUpVersion(version, citable, question.voicesOf(version), question.now()) === null) return null
    refreshLayers(question, version)
    return question.outcome('committed', version)
  }

  /** Puts another seat in a slot. What the old one answered stays. Nothing changes when it throws. */
  replaceSeat(slot: SeatSlot, seat: ChatSeat): void {
    const question = this.#question
    if (question.runner.inFlight()) throw new Error('chat_seat_replace_while_running')
    question.seating.replace(slot, seat)
    const version = question.unfinished
    if (version !== null) {
      if (version.checked === null) delete version.crossChecks[slot]
      // Whose answer was read first is told by the order of the streams, so the stream of a finished answer stays.
      if (version.initial[slot] === undefined) delete version.summaryStreams?.[slot]
      version.seatDiagnosticStarts = { ...version.seatDiagnosticStarts, [slot]: version.diagnostics.length }
    }
    question.timing.recordIdentity(this.identityOf(slot))
    const { questionVersion } = question.snapshot
    question.emit({ type: 'seat_switched', slot, questionVersion, at: question.now() })
  }

  /** For good: no further page is fetched for the question, and nothing more is recorded with its pages. */
  retireSources(): void {
    this.#question.registry.retire()
  }

  /** Continues a version that is held at the dollar line, and lifts the line for that version alone. */
  continueWithoutLine(): Promise<EngineOutcome> | null {
    const version = this.#question.unfinished
    if (this.#loop.isRunning || version?.stoppedBy !== 'spend') return null
    this.#question.waivedVersion = version.snapshot.questionVersion
    return this.continueCheck()
  }

  isSpendWaived(): boolean {
    const { waivedVersion, snapshot } = this.#question
    return waivedVersion === snapshot.questionVersion
  }
}
