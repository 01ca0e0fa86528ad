/** Brings the saved versions of a question into a state from which a run can go on. */
import type { QuestionSnapshot } from '../../../shared/question/snapshot'
import type { TimingReport } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import { SourceRegistry } from '../answer/sources/source-registry'
import { freeze, isCurrentVersion } from '../version/snapshot'
import { dropNotices, note } from '../version/version-state'
import { closeAs, noteLosses, type RestoreLosses } from './closing'
import type { RestoredQuestion } from './engine-options'

type RestoredVersions = {
  readonly snapshot: QuestionSnapshot
  readonly history: VersionState[]
  readonly current: VersionState
  /** How many messages the user has added. */
  readonly messages: number
}

/** Works on copies. Throws for a question whose messages are out of order, or that has no version. */
export function normalizeRestored(saved: QuestionSnapshot, restored: RestoredQuestion): RestoredVersions {
  const snapshot = freeze(structuredClone(saved))
  if (snapshot.additions.some((message, index) => message.id !== `u${index + 1}`)) {
    throw new Error('chat_restore_message_sequence')
  }
  const history = restored.versions.map(usableCopy)
  const current = history.pop()
  if (current === undefined) throw new Error('chat_restore_version_missing')

  // It only has to tell which addresses are fetched pages.
  const registry = new SourceRegistry(null, null, 'off', null)
  registry.restore(restored.records, restored.missingSources)
  const isOvertaken = !isCurrentVersion(current.snapshot, snapshot)
  for (const version of isOvertaken ? [...history, current] : history) {
    if (version.closedAs === null) closeAs('superseded', version, registry)
  }
  if (!current.committed) {
    if (!isOvertaken && wasRunning(current, restored)) stopAtRestart(current, restored.timing, registry)
    noteLosses(current, lossesOf(snapshot, restored))
  }
  return { snapshot, history, current, messages: snapshot.additions.length }
}

export function lossesOf(snapshot: QuestionSnapshot, restored: RestoredQuestion | undefined): RestoreLosses {
  return {
    web: snapshot.web === 'on' && restored?.webNow === 'off',
    pages: restored !== undefined && restored.missingSources.length > 0,
  }
}

function usableCopy(saved: VersionState): VersionState {
  const version = structuredClone(saved)
  freeze(version.snapshot)
  version.responses = version.responses.filter((response) => version.initial[response.slot] !== undefined)
  return version
}

/** A continued version keeps its earlier close while it runs, so only the run's status tells that it was cut. */
function wasRunning({ closedAs }: VersionState, { runStatus, failureReason }: RestoredQuestion): boolean {
  const isCutByRestart =
    runStatus === 'running' || runStatus === 'interrupted' || failureReason === 'app_restarted'
  return closedAs === null || (isCutByRestart && closedAs === 'stopped_at_boundary')
}

function stopAtRestart(version: VersionState, timing: TimingReport, registry: SourceRegistry): void {
  const rows = timing.phases.filter((row) => row.questionVersion === version.snapshot.questionVersion)
  version.stoppedIn = (rows.findLast((row) => row.outcome === 'running') ?? rows.at(-1))?.phase ?? null
  delete version.stoppedBy
  dropNotices(version, ['not_auto_upgraded'])
  closeAs('stopped_at_boundary', version, registry)
  note(version, 'app_restarted')
  if (version.checked === null) note(version, 'cross_check_incomplete')
}
