/**
 * The organiser's plan of a quick answer. It is asked for while the checks still run and only orders what stands behind the
 * reply, so a reply that is settled hardly waits for it. A plan that comes later is not cut, since nobody would learn what
 * it cost, and changes nothing.
 */
import type { VersionState } from '../../../../shared/question/version-state'
import { checkContext } from '../../organise/organize-context'
import type { AskedPlan } from '../../organise/quick/organize-quick'
import { organizeEarlyRequest, organizeRequest } from '../../prompts/requests/organize'
import { present } from '../../version/version-state'
import type { Stage } from './stage'

const LONGEST_WAIT_MS = 3_000

/** The same plan for whoever asks, unless it came to nothing: then the next one to ask gets another. Never rejects. */
export function planFor(stage: Stage, state: VersionState): Promise<AskedPlan | null> {
  const plan = stage.plans.get(state) ?? ask(stage, state).catch(() => null)
  stage.plans.set(state, plan)
  return plan
}

/** Null where it is not there soon after the reply has settled. */
export async function planInTime(
  stage: Stage,
  state: VersionState,
  settled: Promise<unknown>,
): Promise<AskedPlan | null> {
  const plan = planFor(stage, state)
  const late = settled.then(() => stage.runner.settleOptional(state, [plan], LONGEST_WAIT_MS))
  return Promise.race([plan, late.then(() => null)])
}

async function ask(stage: Stage, state: VersionState): Promise<AskedPlan | null> {
  const { runner, registry, budget } = stage
  const { snapshot, organizer, initial } = state
  const answers = present(initial)
  // A word of thanks is answered without any claim to put in order.
  if (answers.every(({ claims }) => claims.length === 0)) return null
  // A restart has lost that plan. Another one would cost as much, and only order what the host can order, too.
  if (runner.hasCompleted(state, 'organize')) return null
  const pages = await registry.seatSources(snapshot.questionVersion, { withoutText: true })
  const isEarly = state.checked === null
  const { checked, crossChecks } = checkContext(state)
  const request = isEarly
    ? organizeEarlyRequest(snapshot, organizer, answers, pages, budget)
    : organizeRequest(snapshot, organizer, checked, crossChecks, pages, budget)
  if (!stage.isCurrent(state)) return null
  const plan = await runner.runAside(state, {
    slot: organizer,
    phase: 'organize',
    request,
    parse: (reply): AskedPlan => ({ reply, isEarly }),
  })
  if (plan === null) stage.plans.delete(state)
  return plan
}
