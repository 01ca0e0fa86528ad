/** How a question looks whose run ended with the process, or with the disk. */
import type { QuestionView } from '../../../shared/question/view'
import { APP_RESTARTED } from '../store/view/failure'

/** No run outlives its process, so a stored question that says "running" was cut. Any other stays as it is. */
export function asInterrupted<View extends QuestionView>(view: View): View {
  if (view.run.status !== 'running') return view
  return { ...view, run: { ...view.run, status: 'interrupted', phase: null }, failure: APP_RESTARTED }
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
