/**
 * The organiser's plan of a quick answer. It is asked for when the checks begin and only orders what stands behind the
 * reply, so a reply that is settled hardly waits for it. A plan that comes later is not cut, since nobody would learn what
 * it cost, and changes nothing. Where it fails, or a stop or a restart has lost it, nobody pays for another one: that would
 * only order what the host can order, too.
 */
import type { VersionState } from '../../../../shared/question/version-state'
import type { AskedPlan } from '../../organise/quick/organize-quick'
import { organizeEarlyRequest } from '../../prompts/requests/organize'
import { present } from '../../version/version-state'
import type { Stage } from './stage'

const LONGEST_WAIT_MS = 3_000

export function askForPlan(stage: Stage, state: VersionState): void {
  const plan = ask(stage, state).catch(() => null)
  stage.plans.set(state, plan)
}

/** Null where it is not there soon after the reply has settled. */
export async function planInTime(
  stage: Stage,
  state: VersionState,
  settled: Promise<unknown>,
): Promise<AskedPlan | null> {
  const plan = stage.plans.get(state)
  if (plan === undefined) return null
  const late = settled.then(() => stage.runner.settleOptional(state, [plan], LONGEST_WAIT_MS))
  return Promise.race([plan, late.then(() => null)])
}

async function ask(stage: Stage, state: VersionState): Promise<AskedPlan | null> {
  const { snapshot, organizer, initial } = state
  const answers = present(initial)
  // A word of thanks is answered without any claim to put in order.
  if (answers.every(({ claims }) => claims.length === 0)) return null
  const pages = await stage.registry.seatSources(snapshot.questionVersion, { withoutText: true })
  if (!stage.isCurrent(state)) return null
  return stage.runner.runAside(state, {
    slot: organizer,
    phase: 'organize',
    request: organizeEarlyRequest(snapshot, organizer, answers, pages, stage.budget),
    parse: (reply): AskedPlan => ({ reply }),
  })
}
