/** A pair's last step: the organiser lays out the one answer, or the host does when the organiser has no time left. */
import type { VersionState } from '../../../../shared/question/version-state'
import { applyQuickSourceStatements } from '../../answer/statements/quick-statements'
import { layOutDeepDefault } from '../../organise/deep/deep-layout'
import { organizeDeep } from '../../organise/deep/organize-deep'
import { layOutQuickDefault, organizeQuick } from '../../organise/quick/organize-quick'
import { FALLBACK_RUNG, rungOf } from '../auto/auto-state'
import type { StepResult } from '../runner/phase-call'
import { organizeContextFor, refreshLayers } from './layout'
import { pendingPages } from './pages'
import type { Stage } from './stage'
import { confirmSourceStatements } from './statements/confirm'

export async function organizeStep(stage: Stage, state: VersionState): Promise<StepResult> {
  // An answer that the host laid out at the window's cap waits for no page: the cap would cut it once more.
  const waitsForPages = state.answer === null
  if (waitsForPages && !(await stage.runner.settle(state, pendingPages(stage, state), 'organize'))) {
    return 'interrupted'
  }
  const result = await (state.snapshot.tier === 'quick'
    ? quickAnswer(stage, state)
    : deepAnswer(stage, state))
  refreshLayers(stage.registry, state)
  return result
}

/** A quick answer cannot wait for the statements, so they are confirmed beside it and put in afterwards. */
async function quickAnswer(stage: Stage, state: VersionState): Promise<StepResult> {
  const [result] = await Promise.all([
    state.answer === null
      ? organizeQuick(organizeContextFor(stage), state, stage.earlyPlans.get(state))
      : ('done' as const),
    confirmSourceStatements(stage, state),
  ])
  if (result === 'done' && !stage.runner.halted() && state.answer?.tier === 'quick') {
    state.answer = applyQuickSourceStatements(state.answer, state.sourceDecisions ?? [], state.checked ?? [])
  }
  return result
}

async function deepAnswer(stage: Stage, state: VersionState): Promise<StepResult> {
  await confirmSourceStatements(stage, state)
  return stage.runner.halted() ? 'interrupted' : organizeDeep(organizeContextFor(stage), state)
}

/** The tier whose organiser was cut with the checks complete and nothing written yet. */
export function organizerOutOfTime(stage: Stage, state: VersionState): 'quick' | 'deep' | null {
  const isCut = state.stoppedIn === 'organize' && !stage.runner.halted()
  if (!isCut || state.checked === null || state.answer !== null) return null
  if (state.snapshot.tier === 'quick') return 'quick'
  return state.synthesis === null ? 'deep' : null
}

/** Whether a cut organiser gets a later window: at the user's word, or by the automatic steps. */
export function deferOrganize(state: VersionState, autoResume: boolean): boolean {
  if (state.stoppedBy === 'spend') return true
  const hasTriesLeft = rungOf(state, 'organize') + 1 < FALLBACK_RUNG
  return autoResume && state.snapshot.tier === 'deep' && state.stoppedBy === 'boundary' && hasTriesLeft
}

/** Lays out the host's own answer for an organiser that ran out of time. Answers whether it did. */
export function standInForOrganizer(stage: Stage, state: VersionState, autoResume: boolean): boolean {
  const tier = organizerOutOfTime(stage, state)
  if (tier === null || deferOrganize(state, autoResume)) return false
  if (tier === 'quick') layOutQuickDefault(state, 'organizer_not_in_time')
  else layOutDeepDefault(state, stage.registry.citable(state.snapshot.materials), 'organizer_not_in_time')
  refreshLayers(stage.registry, state)
  return true
}
