/** How far a version has come, and why a question stopped. */
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import type { QuestionTier, SeatPhase } from '../../shared/question/vocabulary'
import { versionWindowElapsedMs } from './timing'
import { currentVersion, hardCapOfView, isRunningVersion, landedSlots, runningPhase } from './version'

export type AnswerStage =
  'answering' | 'preliminary' | 'checking' | 'organizing' | 'final' | 'oneSeat' | 'noAnswer' | 'stopped'

export type StopCause = NonNullable<VersionState['stoppedBy']>
export type StopKind = StopCause | 'failed' | 'interrupted' | 'diskFull' | 'unknown'

export type LampKind = 'todo' | 'active' | 'done'

/** The steps count from 0: first answers, cross-check, organise, and in the deep tier the final re-check. */
export type StageProgress = { readonly current: number; readonly total: number }

export const ORGANIZE_PHASES: readonly SeatPhase[] = Object.freeze([
  'organize',
  'incremental_review',
  'revise',
])

/** A window that ended this close to its cap was ended by it. */
const CAP_TOLERANCE_MS = 1000

/** The stage of the current version. */
export function stageOf(view: QuestionView, version: VersionState): AnswerStage {
  return isRunningVersion(view, version)
    ? runningStage(view, version)
    : endedStage(view, version, view.run.status === 'failed')
}

export function versionStage(view: QuestionView, index: number): AnswerStage {
  const version = view.versions[index]
  if (version === undefined) return 'noAnswer'
  if (index === view.versions.length - 1) return stageOf(view, version)
  return endedStage(view, version, version.closedAs === 'failed')
}

/** A seat may check the other's answer, or plan the order, before the step is reached: the slower work tells. */
function runningStage(view: QuestionView, version: VersionState): AnswerStage {
  const landed = landedSlots(version).length
  if (view.tier === 'single' || landed === 0) return 'answering'
  if (landed === 1) return 'preliminary'
  const phase = runningPhase(view, version)
  const organizes = phase !== null && ORGANIZE_PHASES.includes(phase)
  return organizes && version.checked !== null ? 'organizing' : 'checking'
}

function endedStage({ tier }: QuestionView, version: VersionState, failed: boolean): AnswerStage {
  if (version.answer !== null) return 'final'
  if (!failed) return 'stopped'
  const landed = landedSlots(version).length
  if (tier === 'single' || landed === 0) return 'noAnswer'
  return landed === 1 ? 'oneSeat' : 'stopped'
}

export function lampOf(stage: AnswerStage, { answer }: VersionState): LampKind {
  if (stage === 'noAnswer') return 'todo'
  const unapproved = answer?.tier === 'deep' && answer.review !== 'approved'
  return stage === 'final' && !unapproved ? 'done' : 'active'
}

export function progressOf(stage: AnswerStage, tier: QuestionTier, phase: SeatPhase | null): StageProgress {
  const total = tier === 'deep' ? 4 : 3
  if (stage === 'answering' || stage === 'preliminary') return { current: 0, total }
  if (stage === 'checking') return { current: 1, total }
  return { current: tier === 'deep' && phase === 'incremental_review' ? 3 : 2, total }
}

/** `cause` is what the window saw happen; what the question itself saved comes first. */
export function stopKindOf(view: QuestionView, cause: StopCause | null): StopKind {
  const { status } = view.run
  if (view.failure?.reason === 'disk_full') return 'diskFull'
  if (status === 'failed' || status === 'interrupted') return status
  const version = currentVersion(view)
  const known = version?.stoppedBy ?? cause
  if (known !== null) return known
  const usedMs =
    version === undefined ? null : versionWindowElapsedMs(view.timing, version.snapshot.questionVersion)
  return usedMs !== null && usedMs >= hardCapOfView(view) - CAP_TOLERANCE_MS ? 'boundary' : 'unknown'
}
