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
import { citationsFor, type EngineView } from './engine-view'
import { refreshLayers } from './layout'
import { pendingPages } from './pages'
import { planInTime } from './plan'
import { confirmSourceStatements } from './statements/confirm'

export async function organizeStep(engine: EngineView, version: VersionState): Promise<StepResult> {
  // An answer that the host laid out at the window's cap waits for no page: the cap would cut it once more.
  const waitsForPages = version.answer === null
  if (waitsForPages && !(await engine.runner.settle(version, pendingPages(engine, version), 'organize')))
    return 'interrupted'
  const result = await (version.snapshot.tier === 'quick'
    ? quickAnswer(engine, version)
    : deepAnswer(engine, version))
  refreshLayers(engine, version)
  return result
}

/**
 * While the organiser makes its plan, the source statements are confirmed and the judges are asked for their last word. The
 * results of both enter the answer afterwards.
 */
async function quickAnswer(engine: EngineView, version: VersionState): Promise<StepResult> {
  const { answer } = version
  const settled = Promise.all([confirmSourceStatements(engine, version), askLastWords(engine, version)])
  const laidOut =
    answer?.tier === 'quick' ? answer : (version.laidOut ?? (await layOut(engine, version, settled)))
  await settled
  // After a stop the user can continue, and the judges are asked then. A version that a message has overtaken cannot be
  // continued.
  if (engine.runner.halted() && engine.isCurrent(version)) {
    if (version.stoppedIn === null) engine.runner.userStop(version, 'organize')
    if (unheardSeats(version).length > 0) return 'interrupted'
  }
  // The spend cap kept a judge from being asked: pause here. If the user allows more, it is asked after all.
  const isUnsettled = engine.isCurrent(version) && seatsToAsk(engine, version).length > 0
  if (isUnsettled && engine.runner.holdAtLine(version, 'organize')) return 'interrupted'
  answerAs(version, laidOut)
  return 'done'
}

/** Kept with the version until its reply stands, so that no stop or restart has the organiser paid for again. */
async function layOut(
  engine: EngineView,
  version: VersionState,
  settled: Promise<unknown>,
): Promise<QuickAnswer> {
  const plan = await planInTime(engine, version, settled)
  const answer = organizeQuick(version, plan, engine.registry.citable(version.snapshot.materials))
  if (!engine.runner.halted()) version.laidOut = answer
  return answer
}

async function deepAnswer(engine: EngineView, version: VersionState): Promise<StepResult> {
  const { runner, registry, budget } = engine
  await confirmSourceStatements(engine, version)
  if (runner.halted()) return 'interrupted'
  const context = {
    runner,
    registry,
    budget,
    citations: (version: VersionState) => citationsFor(registry, version),
    voices: (version: VersionState) => engine.voicesOf(version),
  }
  return organizeDeep(context, version)
}

/** The tier whose organiser was cut with the checks complete and nothing written yet. */
export function organizerOutOfTime(engine: EngineView, version: VersionState): 'quick' | 'deep' | null {
  const isCut = version.stoppedIn === 'organize' && !engine.runner.halted()
  if (!isCut || version.checked === null || version.answer !== null) return null
  if (version.snapshot.tier === 'quick') return 'quick'
  return version.synthesis === null ? 'deep' : null
}

/** Whether a cut organiser gets a later window: at the user's word, or by the automatic steps. */
export function deferOrganize(version: VersionState, autoResume: boolean): boolean {
  if (version.stoppedBy === 'spend') return true
  const hasTriesLeft = rungOf(version, 'organize') + 1 < FALLBACK_RUNG
  return autoResume && version.snapshot.tier === 'deep' && version.stoppedBy === 'boundary' && hasTriesLeft
}

/** Lays out the host's own answer for an organiser that ran out of time. Answers whether it did. */
export function standInForOrganizer(engine: EngineView, version: VersionState, autoResume: boolean): boolean {
  const tier = organizerOutOfTime(engine, version)
  if (tier === null || deferOrganize(version, autoResume)) return false
  if (tier === 'quick') {
    layOutQuickDefault(version, 'organizer_not_in_time')
  } else {
    const citable = engine.registry.citable(version.snapshot.materials)
    layOutDeepDefault(version, citable, 'organizer_not_in_time', engine.voicesOf(version).authors)
  }
  refreshLayers(engine, version)
  return true
}
