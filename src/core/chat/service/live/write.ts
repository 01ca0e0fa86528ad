/**
 * Captures a live question, writes it durably and only then tells the windows. So whatever a window is shown is on
 * disk, and the events of a question reach it in their order.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { errorCode } from '../../../../shared/basics/error-code'
import { messageOf } from '../../../../shared/basics/message-of'
import type { ChatEventEnvelope } from '../../../../shared/question/events'
import type { QuestionSeat, QuestionView, SavedQuestion } from '../../../../shared/question/view'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { isDiskFull } from '../../../files/disk-full'
import { ChatWriteError } from '../../store/question-file'
import { PERSIST_FORMAT } from '../../store/validation/saved-question'
import { buildView } from '../../store/view/build-view'
import { asDiskFull, asUnsaved } from '../interruption'
import { NOT_SAVED, type ServiceCore } from '../service-core'
import { settled } from '../settled'
import type { LiveQuestion } from './live-question'

/**
 * Writes the question as it is at this moment, after its earlier writes; never rejects. A write that is not
 * `resumable` is the one of a shutdown: it is still made for a retired question, and is never pushed.
 */
export function refreshLive(
  service: ServiceCore,
  live: LiveQuestion,
  resumable = true,
  envelope?: ChatEventEnvelope,
): Promise<void> {
  return queueWrite(service, live, resumable, envelope !== undefined, () => pushView(service, live, envelope))
}

/**
 * Writes what the calls that are about to leave can cost. Calls that begin together share one write, and no window is told.
 * The write waits for one turn, since a call that has just ended may not have entered its reply yet.
 */
export function saveBeforeCall(service: ServiceCore, live: LiveQuestion): Promise<void> {
  live.callSave ??= nextTurn().then(() => {
    live.callSave = null
    return queueWrite(service, live, true, false, () => {})
  })
  return live.callSave
}

function queueWrite(
  service: ServiceCore,
  live: LiveQuestion,
  resumable: boolean,
  mayWait: boolean,
  written: () => void,
): Promise<void> {
  releaseHeldEvent(service, live)
  if (!canWrite(service, live) || (resumable && service.isGone(live.questionId, live)))
    return Promise.resolve()
  const saved = capture(service, live, resumable)
  // Events come in bursts, whose writes together would hold the event loop. A run's last write follows its outcome
  // without a pause, so that nobody who has seen the outcome can find the run still going.
  const givesWay = mayWait && live.writesWaiting > 0
  live.writesWaiting += 1
  return settled(() =>
    service.writes.run(live.questionId, async () => {
      if (givesWay) await nextTurn()
      live.writesWaiting -= 1
      if (canWrite(service, live) && write(service, live, saved)) written()
    }),
  )
}

/**
 * Holds back the write that follows the end of a call, since the end is told before the reply is entered into the version. A
 * file of that moment would count the call as finished without its reply, which would be paid for again after a crash. And if
 * the call broke off, the file would lack the one that takes its place.
 * So the capture waits for the engine's next event, or else for the end of its promise jobs. A whole turn would be too long:
 * another call may end in it.
 */
export function holdEvent(service: ServiceCore, live: LiveQuestion, envelope: ChatEventEnvelope): void {
  live.heldEvent = envelope
  process.nextTick(() => void settled(async () => releaseHeldEvent(service, live)))
}

export function releaseHeldEvent(service: ServiceCore, live: LiveQuestion): void {
  const envelope = live.heldEvent
  live.heldEvent = null
  if (envelope !== null) void refreshLive(service, live, true, envelope)
}

/** What the windows are shown of a question whose write failed; null when it never reached the disk. */
export function unsavedView(service: ServiceCore, live: LiveQuestion): QuestionView | null {
  const view = live.view ?? service.store.read(live.questionId)
  if (view === null) return null
  const shown = service.shown(view)
  if (isOnlyMessageUnsaved(live)) return shown
  return live.isDiskFull ? asDiskFull(shown) : asUnsaved(shown)
}

/** Whether all but the user's newest message is on disk, so that the question can go on from there with another send. */
function isOnlyMessageUnsaved({ persistenceError, view, engine }: LiveQuestion): boolean {
  if (!persistenceError || view === null || view.run.status === 'running') return false
  return engine.state.snapshot.questionVersion > view.snapshot.questionVersion
}

/** Whether the question can go on after a failed write, as soon as a write succeeds again. */
export function canBeWrittenAgain(live: LiveQuestion): boolean {
  return live.isDiskFull || isOnlyMessageUnsaved(live)
}

/**
 * Writes what a full disk has kept from the file: else it would be asked, and paid for, once more. A message that could not
 * be saved stays out, since the user was told so and still has it. Throws `NOT_SAVED`.
 */
export function writeRest(service: ServiceCore, live: LiveQuestion): void {
  const { questionId, directory, engine, view } = live
  if (!live.isDiskFull || engine.state.snapshot.questionVersion !== view?.snapshot.questionVersion) return
  const saved = capture(service, live, true)
  // It may name pages that did not reach the disk either.
  if (service.policy.assess(saved, directory) !== null) return
  try {
    service.store.write(saved)
  } catch (cause) {
    throw new Error(NOT_SAVED, { cause })
  }
  service.push('chat.updated', { questionId, view: saved })
}

export function writeFailureCause(error: unknown): Readonly<Record<string, unknown>> {
  if (!(error instanceof ChatWriteError)) return {}
  const { installed, cause } = error
  const code = errorCode(cause)
  const syscall = cause instanceof Error && 'syscall' in cause ? cause.syscall : undefined
  return {
    installed,
    ...(code !== undefined && { cause: code }),
    ...(typeof syscall === 'string' && { syscall }),
  }
}

/** A shutdown that begins while a write waits for its turn does not cost that write. */
function canWrite(service: ServiceCore, live: LiveQuestion): boolean {
  return !live.persistenceError && !service.shutdownWritten && !service.removed.has(live.questionId)
}

function capture(service: ServiceCore, live: LiveQuestion, resumable: boolean): SavedQuestion {
  const { questionId, createdAt, engine, budget, status, offers, failure } = live
  const { snapshot, current, history } = engine.state
  const timing = engine.timingReport
  const seatAt = (slot: SeatSlot): QuestionSeat => {
    const modelFallback = live.fallbacks[slot]
    const identity = timing.identities.find((each) => each.slot === slot) ?? null
    return { slot, provider: live.providers[slot], identity, ...(modelFallback && { modelFallback }) }
  }
  const view = buildView({
    questionId,
    createdAt,
    // The clock may have been set back since the question was asked.
    updatedAt: Math.max(service.now(), createdAt),
    seats: { A: seatAt('A'), B: seatAt(live.tier === 'single' ? 'A' : 'B') },
    organizer: current?.organizer ?? 'A',
    budget,
    snapshot,
    versions: current === null || history.includes(current) ? history : [...history, current],
    timing,
    records: engine.sourceRecords,
    run: { status, offers, questionVersion: snapshot.questionVersion, resumable },
    ...(failure && { failure }),
  })
  // The engine goes on changing its records while this write waits for its turn.
  return structuredClone({
    ...service.shown(view),
    persistFormat: PERSIST_FORMAT,
    eventSeq: live.seq,
    eventSeqEpoch: live.epoch,
    materials: live.materials,
    seatSwitches: live.seatSwitches,
  })
}

/** Answers whether the question is on disk. */
function write(service: ServiceCore, live: LiveQuestion, saved: SavedQuestion): boolean {
  try {
    service.store.write(saved)
  } catch (error) {
    giveUp(service, live, error)
    return false
  }
  live.view = saved
  return true
}

function pushView(service: ServiceCore, live: LiveQuestion, envelope?: ChatEventEnvelope): void {
  const { questionId, view } = live
  if (service.isGone(questionId, live)) return
  if (envelope === undefined || service.push('chat.event', envelope)) {
    service.push('chat.updated', { questionId, view })
  }
}

/** What cannot be kept is not paid for any longer, and the windows must not go on showing it as running. */
function giveUp(service: ServiceCore, live: LiveQuestion, error: unknown): void {
  const { questionId } = live
  live.persistenceError = true
  live.isDiskFull = isDiskFull(error)
  live.engine.stop('host')
  // A page registered for a version that the file lacks would make the whole question unreadable at the next start.
  live.engine.retireSources()
  void service.closeSources(live)
  service.deps.log('chat question write failed', {
    questionId,
    error: messageOf(error),
    ...writeFailureCause(error),
  })
  const view = unsavedView(service, live)
  if (view !== null && !service.isGone(questionId, live)) service.push('chat.updated', { questionId, view })
}
