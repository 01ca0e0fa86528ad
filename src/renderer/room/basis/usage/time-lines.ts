/** Where a version's time went: by phase, side by side, and in all. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import type { SeatPhase } from '../../../../shared/question/vocabulary'
import { lastVersionWindow } from '../../../../shared/rules/timing-windows'
import {
  cutByRestart,
  parallelPhases,
  phaseTimeMs,
  versionTimeMs,
  versionTotal,
} from '../../../selectors/timing'
import { phasesOf } from '../../../selectors/version'
import type { Translate } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { seconds } from '../../../texts/labels/figures'
import { phaseName, tierName } from '../../../texts/labels/progress'

/**
 * Builds up to four lines in a fixed order. A line that does not apply is an empty string, and the
 * filter at the end drops it, so the helpers must return '' and not a placeholder.
 */
export function timeLines(t: Translate, view: QuestionView, version: VersionState, now: number): string[] {
  const calls = phasesOf(view, version)
  // A Set keeps the order of first appearance, so each phase is named once, at the place of its
  // first call.
  const phases = [...new Set(calls.map((call) => call.phase))]
  // One name alone says nothing about phases side by side, so the line below needs at least two.
  const parallel = parallelPhases(view, version).map((phase) => phaseName(t, phase))
  return [
    dotted(
      t,
      phases.map((phase) => `${phaseName(t, phase)} ${phaseTime(t, view, version, phase)}`),
    ),
    calls.some(cutByRestart) ? t('chat.restart.previousIncomplete') : '',
    parallel.length > 1 ? t('chat.summary.parallel', { phases: dotted(t, parallel) }) : '',
    totalLine(t, view, version, now),
  ].filter(Boolean)
}

/**
 * One call decides for its whole phase: if any was cut by a restart the time is unknown, even if
 * the others ended, and otherwise one running call makes it in progress. Only then is the time
 * measured.
 */
function phaseTime(t: Translate, view: QuestionView, version: VersionState, phase: SeatPhase): string {
  const calls = phasesOf(view, version).filter((call) => call.phase === phase)
  if (calls.some(cutByRestart)) return t('chat.restart.consumptionUnknown')
  if (calls.some((call) => call.outcome === 'running')) return t('chat.summary.inProgress')
  return seconds(phaseTimeMs(view, version, phase))
}

function totalLine(t: Translate, view: QuestionView, version: VersionState, now: number): string {
  // The lookup goes by identity, so the version must be the very object held in view.versions. A
  // copy would give -1.
  const index = view.versions.indexOf(version)
  const ms = versionTimeMs(view, index, now)
  if (ms === null) return ''
  const { questionVersion, tier } = version.snapshot
  // Two windows of 90,000 ms in all give the total with k = 2, worded as a lower bound if it is
  // partial. A single window, or a total of null, falls back to this version's own time.
  const total = versionTotal(view, index, now)
  const windowsKey = total.partial ? 'chat.answer.windowsTotalAtLeast' : 'chat.answer.windowsTotal'
  return dotted(t, [
    lastVersionWindow(view.timing, questionVersion)?.resumedAfterRestart &&
      t('chat.restart.resumeTime', { s: seconds(ms) }),
    total.windows > 1 && total.ms !== null
      ? t(windowsKey, { s: seconds(total.ms), k: total.windows })
      : t('chat.summary.timeTotalPlain', { s: seconds(ms), tier: tierName(t, tier) }),
  ])
}
