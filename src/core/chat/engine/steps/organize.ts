/** A pair's last step: the organiser lays out the one answer, or the host does when the organiser has no time left. */
import type { QuickAnswer } from '../../../../shared/question/answer/quick-answer'
import type { VersionState } from '../../../../shared/question/version-state'
import { unheardSeats } from '../../../../shared/rules/dispute'
import { layOutDeepDefault } from '../../organise/deep/deep-layout'
import { organizeDeep } from '../../organise/deep/organize-deep'
import { answerAs, layOutQuickDefault, organizeQuick } from '../../organise/quick/organize-quick'
import type { StepResult } from '../../runner/phase-call'
import { FALLBACK_RUNG, rungOf } from '../../version/auto-state'
import { askLastWords, seatsToAsk } from './checks/last-word'
import { refreshLayers } from './layout'
import { pendingPages } from './pages'
import { planInTime } from './plan'
import { citationsFor, type Stage } from './stage'
import { confirmSourceStatements } from './statements/confirm'

export async function organizeStep(stage: Stage, state: VersionState): Promise<StepResult> {
  // An answer that the host laid out at the window's cap waits for no page: the cap would cut it once more.
  const waitsForPages = state.answer === null
  if (waitsForPages && !(await stage.runner.settle(state, pendingPages(stage, state), 'organize')))
    return 'interrupted'
  const result = await (state.snapshot.tier === 'quick'
    ? quickAnswer(stage, state)
    : deepAnswer(stage, state))
  refreshLayers(stage, state)
  return result
}

/** The statements are confirmed beside the organiser, and put in afterwards, as is what the replies' authors agree to. */
async function quickAnswer(stage: Stage, state: VersionState): Promise<StepResult> {
  const { answer } = state
  const settled = Promise.all([confirmSourceStatements(stage, state), askLastWords(stage, state)])
  const laidOut = answer?.tier === 'quick' ? answer : (state.laidOut ?? (await layOut(stage, state, settled)))
  await settled
  // The user can go on from a stop. A version that gives way to a message cannot be gone on with.
  if (stage.runner.halted() && stage.isCurrent(state)) {
    if (state.stoppedIn === null) stage.runner.userStop(state, 'organize')
    if (unheardSeats(state).length > 0) return 'interrupted'
  }
  // Whoever allows more spending gets the last word of the authors.
  const isUnsettled = stage.isCurrent(state) && seatsToAsk(stage, state).length > 0
  if (isUnsettled && stage.runner.holdAtLine(state, 'organize')) return 'interrupted'
  answerAs(state, laidOut)
  return 'done'
}

/** Kept with the version until its reply stands, so that no stop or restart has the organiser paid for again. */
async function layOut(stage: Stage, state: VersionState, settled: Promise<unknown>): Promise<QuickAnswer> {
  const plan = await planInTime(stage, state, settled)
  const answer = organizeQuick(state, plan, stage.registry.citable(state.snapshot.materials))
  if (!stage.runner.halted()) state.laidOut = answer
  return answer
}

async function deepAnswer(stage: Stage, state: VersionState): Promise<StepResult> {
  const { runner, registry, budget } = stage
  await confirmSourceStatements(stage, state)
  if (runner.halted()) return 'interrupted'
  const context = {
    runner,
    registry,
    budget,
    citations: (version: VersionState) => citationsFor(registry, version),
    voices: (version: VersionState) => stage.voicesOf(version),
  }
  return organizeDeep(context, state)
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
  if (tier === 'quick') {
    layOutQuickDefault(state, 'organizer_not_in_time')
  } else {
    const citable = stage.registry.citable(state.snapshot.materials)
    layOutDeepDefault(state, citable, 'organizer_not_in_time', stage.voicesOf(state).authors)
  }
  refreshLayers(stage, state)
  return true
}
