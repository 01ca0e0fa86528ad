/** Stopping a run, hurrying a message, and taking up or wrapping up a version that stopped. */
import { isChatQuestionId } from '../../store/question-id'
import type { ChatService } from '../chat-operations'
import { type LiveQuestion, setRunState } from '../live/live-question'
import { startRun } from '../live/run'
import { canBeWrittenAgain, refreshLive } from '../live/write'
import { assertPolicyBound, readValid, revive } from '../revive'
import { NOT_SAVED, type ServiceCore } from '../service-core'

export function interruptNow(
  service: ServiceCore,
  questionId: string,
): ReturnType<ChatService['interruptNow']> {
  const live = service.live.get(questionId)
  if (!live?.running) return { escalated: false, reason: 'not_running' }
  const answer = live.engine.interruptNow()
  if (answer === 'escalated') return { escalated: true, reason: null }
  return { escalated: false, reason: answer === 'none' ? 'no_pending_interjection' : answer }
}

/** The run ends by itself; the status changes when its outcome arrives. */
export function stop(service: ServiceCore, questionId: string): ReturnType<ChatService['stop']> {
  const live = service.live.get(questionId)
  if (!live?.operation || live.operation.signal.aborted) return { stopped: false, reason: 'not_running' }
  live.engine.stop('user')
  live.operation.abort()
  return { stopped: true }
}

export function continueCheck(
  service: ServiceCore,
  questionId: string,
): ReturnType<ChatService['continueCheck']> {
  service.assertAvailable(questionId)
  if (!service.live.has(questionId)) {
    if (readValid(service, questionId).run.status === 'committed')
      return { started: false, reason: 'committed' }
    assertPolicyBound(service)
  }
  const isDiskFull = service.live.get(questionId)?.isDiskFull
  return inTurn(service, questionId, (live) => {
    service.assertAvailable(questionId, live)
    const reason = whyNotStopped(live)
    // After a full disk the question may have been finished, or held at the dollar line, and only lacked the room to show it.
    const isHeld = live.engine.state.current?.stoppedBy === 'spend'
    if (isDiskFull && (reason === 'committed' || isHeld)) return { started: true }
    if (reason !== null) return { started: false, reason }
    startRun(service, live, () => live.engine.continueCheck())
    return { started: true }
  })
}

/** Commits a version that is held at the dollar line with what it has. No seat is asked. */
export async function wrapUpQuestion(
  questionId: string,
  service: ServiceCore,
): Promise<{ readonly wrapped: boolean; readonly reason?: string }> {
  const gone = { wrapped: false, reason: 'gone' }
  if (!isChatQuestionId(questionId) || service.isGone(questionId)) return gone
  if (!service.live.has(questionId)) {
    const stored = service.store.read(questionId)
    if (stored === null) return gone
    if (stored.run.status === 'committed') return { wrapped: false, reason: 'committed' }
  }
  return await inTurn(service, questionId, async (live) => {
    if (service.isGone(questionId)) return gone
    service.assertAvailable(questionId, live)
    const reason = whyNotStopped(live)
    if (reason !== null) return { wrapped: false, reason }
    const outcome = live.engine.wrapUp()
    if (outcome === null) return { wrapped: false, reason: 'not_waiting' }
    setRunState(live, { status: outcome.status, offers: outcome.offers })
    await refreshLive(service, live)
    if (live.persistenceError) throw new Error(NOT_SAVED)
    return { wrapped: true }
  })
}

/** Acts at once on a live question with no action waiting; otherwise in its queue, and after reviving it. */
function inTurn<Answer>(
  service: ServiceCore,
  questionId: string,
  act: (live: LiveQuestion) => Answer | Promise<Answer>,
): Answer | Promise<Answer> {
  const live = service.live.get(questionId)
  if (live !== undefined && !canBeWrittenAgain(live) && !service.actions.has(questionId)) return act(live)
  return service.action(questionId, async () => await act(await revive(service, questionId)))
}

function whyNotStopped({ status, running }: LiveQuestion): 'committed' | 'running' | null {
  if (status === 'committed') return 'committed'
  return running === null ? null : 'running'
}
