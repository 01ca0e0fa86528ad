/** The end of the service: every running question is stopped and written as interrupted, within one deadline. */
import { resultWithin } from '../../../tasks/after'
import { type LiveQuestion, setRunState } from '../live/live-question'
import { CUT_BY_SHUTDOWN, letGo, retire } from '../live/run'
import { refreshLive, writeRest } from '../live/write'
import type { ServiceCore } from '../service-core'
import { settled } from '../settled'
import { type AutoRevive, goesOnByItself } from './auto-revive'

export const CHAT_DISPOSE_WAIT_MS = 3_000

export async function disposeService(service: ServiceCore, autoRevive: AutoRevive | null, waitMs: number) {
  service.disposing = true
  const questions = [...service.live.values()]
  const running = questions.filter((live) => live.running !== null && live.status === 'running')
  service.live.clear()

  const goingOn = running.filter(({ engine }) => goesOnByItself(engine.state.current))
  autoRevive?.remember(goingOn.map(({ questionId }) => questionId))
  autoRevive?.close()

  for (const live of questions) retire(live)
  for (const live of running) void writeInterrupted(service, live)
  const allEnded = Promise.allSettled([
    ...questions.map((live) => letGo(service, live)),
    ...service.reviving.values(),
    service.actions.ended(),
  ])
  // Not `service.after`: unlike the service's other timers this one must keep the process alive.
  const inTime = (await resultWithin(waitMs, allEnded, service.deps.after)) !== null
  // Writes wait for nothing outside, so no deadline may cost one that was asked for.
  await service.writes.ended()

  for (const { questionId, running: run } of running) {
    if (run !== null) service.deps.log('chat dispose stopped waiting for a run', { questionId, waitMs })
  }
  // Once more, with what the engine made of the stop.
  if (inTime) await Promise.all(running.map((live) => writeInterrupted(service, live)))
  // There may be room by now for what a full disk has kept from a file.
  for (const live of questions.filter(({ isDiskFull }) => isDiskFull)) {
    // It was the disk that stopped the run, and no word of the user's.
    if (live.engine.state.current?.stoppedBy === 'user') setRunState(live, CUT_BY_SHUTDOWN)
    await settled(() => writeRest(service, live))
  }
  service.shutdownWritten = true
}

function writeInterrupted(service: ServiceCore, live: LiveQuestion): Promise<void> {
  setRunState(live, CUT_BY_SHUTDOWN)
  return settled(() => refreshLive(service, live, false))
}
