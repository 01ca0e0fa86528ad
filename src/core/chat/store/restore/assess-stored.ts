/** What the user may do with a question that is read from disk: take it up again, or only look at it. */
import type { QuestionRun, QuestionView } from '../../../../shared/question/view'
import { waitingOffers } from '../../organise/fallback'
import { endedByRestart } from '../../runner/timing-recorder'
import { refusalDetail } from '../validation/refusal'
import { validateCommonSaved, validateCopy } from '../validation/saved-question'
import { degradedView } from './degraded-view'
import { validateCopiedSources, validateLocalMaterials } from './local-files'
import { asPriced } from './priced-question'
import type { NoteRefusal } from './refusal-notes'
import type { RestorePolicy } from './restore-policy'

export type StoredAssessHost = {
  /** The question's folder; throws when it is not the question's own. */
  readonly directory: () => string
  readonly policy: RestorePolicy
  /** Whether the service is shutting down, or the question is being removed. */
  readonly closed: () => boolean
  readonly note: NoteRefusal
}

export function assessStored(stored: QuestionView, host: StoredAssessHost): QuestionView {
  const view = withoutDegraded(stored)
  const reason = refusalOf(view, host)
  if (reason === null) return asResumable(view)

  // With every other reason the state itself is sound, and is shown as it is.
  const isSound = reason !== 'state_unreadable' && reason !== 'seat_pair_invalid'
  const refused = { ...view, run: { ...view.run, notResumableReason: reason, offers: [], resumable: false } }
  if (isSound) return refused

  const degraded = degradedView(view)
  if (degraded !== null) return { ...refused, degraded }
  host.note({
    questionId: view.questionId,
    stage: 'degraded',
    reason: 'state_unreadable',
    code: 'degraded_unreadable',
  })
  return refused
}

function refusalOf(view: QuestionView, host: StoredAssessHost): QuestionRun['notResumableReason'] | null {
  try {
    if (isCopy(view)) {
      validateCopy(view)
      validateCopiedSources(view)
      return 'other_device'
    }
    validateCommonSaved(view)
    const directory = host.directory()
    validateLocalMaterials(view, directory)
    const reason = host.policy.binding ? host.policy.assess(view, directory) : 'dependency_unfrozen'
    return reason ?? (host.closed() ? 'dependency_unfrozen' : null)
  } catch (error) {
    const detail = refusalDetail(error)
    host.note({ questionId: view.questionId, stage: 'get', ...detail })
    return detail.reason
  }
}

/** Every file written on this computer lists its materials, even when there are none; one from another device does not. */
function isCopy({ materials }: QuestionView): boolean {
  return materials === undefined
}

/** How a stored question is shown that has passed every check. */
export function asResumable(saved: QuestionView): QuestionView {
  const stored = asPriced(saved)
  const phases = stored.timing.phases.map((row) => endedByRestart(row, stored.updatedAt))
  const { notResumableReason: _, ...run } = stored.run
  // A revive forgets what stopped a run that was cut, so its hold can neither be wrapped up nor bar the way on.
  const wasCut = run.status === 'running' || run.status === 'interrupted'
  const offers = run.status === 'committed' ? [] : waitingOffers(wasCut ? null : stored.versions.at(-1))
  return {
    ...withoutDegraded(stored),
    timing: { ...stored.timing, phases },
    run: { ...run, offers, resumable: true },
  }
}

/** The window trusts `degraded`, so it is made here and never taken from the file. */
function withoutDegraded({ degraded: _, ...view }: QuestionView): QuestionView {
  return view
}
