/** How a question looks whose run ended with the process, or with the disk. */
import type { QuestionView } from '../../../shared/question/view'
import { waitingOffers } from '../organise/fallback'
import { APP_RESTARTED } from '../store/view/failure'
import { isCurrentVersion } from '../version/snapshot'

/** No run outlives its process, so a stored question that says "running" was cut. Any other stays as it is. */
export function asInterrupted<View extends QuestionView>(view: View): View {
  if (view.run.status !== 'running') return view
  return {
    ...withClosedEnd(view),
    run: { ...view.run, status: 'interrupted', phase: null },
    failure: APP_RESTARTED,
  }
}

/** The last written view of a question that a full disk has stopped. It goes on once there is room. */
export function asDiskFull(view: QuestionView): QuestionView {
  const { run } = view
  if (run.status === 'committed') return view
  return {
    ...withClosedEnd(view),
    run: { ...run, status: 'interrupted', phase: null, offers: waitingOffers(null), resumable: true },
    failure: { reason: 'disk_full', slots: [], detail: 'disk_full' },
  }
}

/** The last written view of a question that can be written no more. */
export function asUnsaved(view: QuestionView): QuestionView {
  return {
    ...view,
    run: {
      ...view.run,
      status: 'interrupted',
      phase: null,
      offers: [],
      resumable: false,
      notResumableReason: 'storage_unavailable',
    },
  }
}

function withClosedEnd<View extends QuestionView>(view: View): View {
  const last = view.versions.at(-1)
  if (last === undefined || last.closedAs !== null) return view
  // A message that came before the end has overtaken it, even if its own version was not opened any more.
  const closedAs = isCurrentVersion(last.snapshot, view.snapshot) ? 'stopped_at_boundary' : 'superseded'
  return { ...view, versions: view.versions.with(-1, { ...last, closedAs }) }
}
