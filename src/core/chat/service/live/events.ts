/** What becomes of the things that an engine tells: events are logged, numbered and written; waits are passed on. */
import type { ChatEngineEvent } from '../../../../shared/question/events'
import { waitingOffers } from '../../organise/fallback'
import type { WaitingNote } from '../../runner/phase-call'
import type { ServiceCore } from '../service-core'
import { logLifecycle } from './lifecycle-log'
import { type LiveQuestion, type QuestionRecord, setRunState } from './live-question'
import { holdEvent, refreshLive, releaseHeldEvent } from './write'

export function recordEvent(service: ServiceCore, live: LiveQuestion, event: ChatEngineEvent): void {
  const { questionId, epoch } = live
  if (service.isGone(questionId, live)) return
  // An event still held has the lower number, so it is released before this one is numbered.
  releaseHeldEvent(service, live)
  logLifecycle(service, live, event)
  if (event.type === 'outcome') {
    // The run state changes before the event is handed on, so a view made for it already shows the
    // new status. Setting it also clears an earlier failure.
    const { status } = event
    const offers = status === 'stopped_at_boundary' ? waitingOffers(live.engine.state.current) : []
    setRunState(live, { status, offers })
  }
  live.seq += 1
  // A copy, because a held event is written later and must not follow changes to the engine's
  // object.
  const envelope = { questionId, seq: live.seq, epoch, event: structuredClone(event) }
  if (event.type === 'phase_ended' && event.outcome !== 'aborted') holdEvent(service, live, envelope)
  else void refreshLive(service, live, true, envelope)
}

export function recordWaiting(service: ServiceCore, live: QuestionRecord, note: WaitingNote): void {
  const { questionId } = live
  // A wait gets no number and is not written; it is only pushed to the windows.
  if (!service.isGone(questionId, live)) service.push('chat.stream', { kind: 'waiting', questionId, ...note })
}
