/** One run of a question's engine, from its start to its last write. */
import type { EngineOutcome } from '../../engine/engine-options'
import { waitingOffers } from '../../organise/fallback'
import { APP_RESTARTED } from '../../store/view/failure'
import type { ServiceCore } from '../service-core'
import { authorizeSearch, disposeBroker } from './authorize'
import { type LiveQuestion, type RunState, setRunState } from './live-question'
import { closeSeats, seatsIdle } from './seats'
import { refreshLive } from './write'

const FAILURE_DETAIL_MAX_CHARS = 200

export const CUT_BY_SHUTDOWN: RunState = Object.freeze({
  status: 'interrupted',
  offers: [],
  failure: APP_RESTARTED,
})

/** `run` is called only after this has returned, so the caller can still capture the question as it was before. */
export function startRun(service: ServiceCore, live: LiveQuestion, run: () => Promise<EngineOutcome>): void {
  service.assertMayRun(live.questionId, live)
  live.operation = new AbortController()
  setRunState(live, { status: 'running' })
  live.running = Promise.resolve()
    .then(() => authorizeSearch(service, live, run))
    .then(
      (outcome) => endOf(live, outcome),
      (error: unknown) => failedEnd(service, live, error),
    )
    .then(async (end) => {
      setRunState(live, live.disposed ? CUT_BY_SHUTDOWN : end)
      if (live.disposed) return
      await seatsIdle(live)
      await refreshLive(service, live)
    })
    // A state so broken that it cannot even be captured.
    .catch(() => service.deps.log('chat run failed', { questionId: live.questionId }))
    .finally(() => {
      live.operation = null
      live.running = null
    })
}

/** The run has its outcome and only makes its last write: it would never take up a message. */
export function isEnding({ running, status }: LiveQuestion): boolean {
  return running !== null && status !== 'running'
}

/** Ends everything that a question does, for good. */
export function retire(live: LiveQuestion): void {
  live.disposed = true
  live.operation?.abort()
  live.engine.retireSources()
  live.drafts.close()
  live.engine.stop('host')
}

/** Resolves when a retired question has ended and holds nothing any more. */
export function letGo(service: ServiceCore, live: LiveQuestion): Promise<unknown> {
  return Promise.all([service.closeSources(live), disposeBroker(live), closeSeats(live), live.running])
}

function endOf(live: LiveQuestion, outcome: EngineOutcome | null): RunState {
  if (outcome !== null) return { status: outcome.status, offers: outcome.offers, failure: null }
  return { status: 'stopped_at_boundary', offers: waitingOffers(live.engine.state.current), failure: null }
}

function failedEnd(service: ServiceCore, { questionId, disposed }: LiveQuestion, error: unknown): RunState {
  if (!disposed) service.deps.log('chat run failed', { questionId })
  const detail = error instanceof Error ? error.message.slice(0, FAILURE_DETAIL_MAX_CHARS) : 'internal'
  return { status: 'failed', offers: [], failure: { reason: 'internal', slots: [], detail } }
}
