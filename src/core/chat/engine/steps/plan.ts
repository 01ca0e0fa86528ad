/**
 * The organiser's plan of a quick answer. It is asked for when the checks begin.
 * - It only orders what stands behind the reply, so a finished reply hardly waits for it.
 * - A plan that comes too late changes nothing. Its call is not cut, since nobody would learn what it cost.
 * - A plan that failed, or that a stop or a restart has lost, is not asked for again: the host can order the claims too.
 */
import type { VersionState } from '../../../../shared/question/version-state'
import type { AskedPlan } from '../../organise/quick/organize-quick'
import { organizeEarlyRequest } from '../../prompts/requests/organize'
import { present } from '../../version/version-state'
import type { EngineView } from './engine-view'

const LONGEST_WAIT_MS = 3_000

export function askForPlan(engine: EngineView, version: VersionState): void {
  const plan = ask(engine, version).catch(() => null)
  engine.plans.set(version, plan)
}

/** Null where it is not there soon after the reply has settled. */
export async function planInTime(
  engine: EngineView,
  version: VersionState,
  settled: Promise<unknown>,
): Promise<AskedPlan | null> {
  const plan = engine.plans.get(version)
  if (plan === undefined) return null
  const late = settled.then(() => engine.runner.settleOptional([plan], LONGEST_WAIT_MS))
  return Promise.race([plan, late.then(() => null)])
}

async function ask(engine: EngineView, version: VersionState): Promise<AskedPlan | null> {
  const { snapshot, organizer, initial } = version
  const answers = present(initial)
  // A word of thanks is answered without any claim to put in order.
  if (answers.every(({ claims }) => claims.length === 0)) return null
  const pages = await engine.registry.seatSources(snapshot.questionVersion, { withoutText: true })
  if (!engine.isCurrent(version)) return null
  return engine.runner.runAside(version, {
    slot: organizer,
    phase: 'organize',
    request: organizeEarlyRequest(snapshot, organizer, answers, pages, engine.budget),
    parse: (reply): AskedPlan => ({ reply }),
  })
}
