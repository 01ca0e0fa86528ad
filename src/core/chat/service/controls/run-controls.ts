/** Stopping a run, hurrying a message, and taking up or wrapping up a version that stopped. */
import { isChatQuestionId } from '../../store/question-id'
import type { ChatService } from '../chat-operations'
import { type LiveQuestion, setRunState } from '../live/live-question'
import { startRun } from '../live/run'
import { refreshLive } from '../live/write'
import { assertPolicyBound, readValid, revive } from '../revive'
import { NOT_SAVED, type ServiceHost } from '../service-host'

export function interruptNow(host: ServiceHost, questionId: string): ReturnType<ChatService['interruptNow']> {
  const live = host.live.get(questionId)
  if (!live?.running) return { escalated: false, reason: 'not_running' }
  const answer = live.engine.interruptNow()
  if (answer === 'escalated') return { escalated: true, reason: null }
  return { escalated: false, reason: answer === 'none' ? 'no_pending_interjection' : answer }
}

/** The run ends by itself; the status changes when its outcome arrives. */
export function stop(host: ServiceHost, questionId: string): ReturnType<ChatService['stop']> {
  const live = host.live.get(questionId)
  if (!live?.operation || live.operation.signal.aborted) return { stopped: false, reason: 'not_running' }
  live.engine.stop('user')
  live.operation.abort()
  return { stopped: true }
}

export function continueCheck(
  host: ServiceHost,
  questionId: string,
): ReturnType<ChatService['continueCheck']> {
  host.assertAvailable(questionId)
  if (!host.live.has(questionId)) {
    if (readValid(host, questionId).run.status === 'committed') return { started: false, reason: 'committed' }
    assertPolicyBound(host)
  }
  return inTurn(host, questionId, (live) => {
    host.assertAvailable(questionId, live)
    const reason = whyNotStopped(live)
    if (reason !== null) return { started: false, reason }
    startRun(host, live, () => live.engine.continueCheck())
    return { started: true }
  })
}

/** Commits a version that is held at the dollar line with what it has. No seat is asked. */
export async function wrapUpQuestion(
  questionId: string,
  host: ServiceHost,
): Promise<{ readonly wrapped: boolean; readonly reason?: string }> {
  const gone = { wrapped: false, reason: 'gone' }
  if (!isChatQuestionId(questionId) || host.isGone(questionId)) return gone
  if (!host.live.has(questionId)) {
    const stored = host.store.read(questionId)
    if (stored === null) return gone
    if (stored.run.status === 'committed') return { wrapped: false, reason: 'committed' }
  }
  return await inTurn(host, questionId, async (live) => {
    if (host.isGone(questionId)) return gone
    host.assertAvailable(questionId, live)
    const reason = whyNotStopped(live)
    if (reason !== null) return { wrapped: false, reason }
    const outcome = live.engine.wrapUp()
    if (outcome === null) return { wrapped: false, reason: 'not_waiting' }
    setRunState(live, { status: outcome.status, offers: outcome.offers })
    await refreshLive(host, live)
    if (live.persistenceError) throw new Error(NOT_SAVED)
    return { wrapped: true }
  })
}

/** Acts at once on a live question with no action waiting; otherwise in its queue, and after reviving it. */
function inTurn<Answer>(
  host: ServiceHost,
  questionId: string,
  act: (live: LiveQuestion) => Answer | Promise<Answer>,
): Answer | Promise<Answer> {
  const live = host.live.get(questionId)
  if (live !== undefined && !host.actions.has(questionId)) return act(live)
  return host.action(questionId, async () => await act(await revive(host, questionId)))
}

function whyNotStopped({ status, running }: LiveQuestion): 'committed' | 'running' | null {
  if (status === 'committed') return 'committed'
  return running === null ? null : 'running'
}
