/** Decides whether a stored question can be trusted to run again. */
import type { ChatBudget } from '../../../../shared/question/budget'
import type { SourceRecord } from '../../../../shared/question/sources'
import type { QuestionView, RestoreRefusalReason } from '../../../../shared/question/view'
import { refusalDetail } from '../validation/refusal'
import { validateCommonSaved } from '../validation/saved-question'
import { readRegister, validateLocalSnapshots } from './local-files'
import type { NoteRefusal } from './refusal-notes'

type CertifiedRestore = {
  readonly view: QuestionView
  /** The question's source register. */
  readonly records: readonly SourceRecord[]
  /** A copy of the view's. */
  readonly budget: ChatBudget
}

export type RestorePolicy = {
  /** The policy's name; one without a name counts as absent. */
  readonly binding?: string
  /** Called before every seat call; throws to forbid it. */
  readonly assertAiInvocation: () => void
  /** Null when the question may run again. Never throws. */
  readonly assess: (view: QuestionView, directory: string) => RestoreRefusalReason | null
  /** Rejects with the refusal. */
  readonly certify: (view: QuestionView, directory: string) => Promise<CertifiedRestore>
}

/** Trusts a question whose file is valid and whose materials and pages on disk are the ones it names. */
export function localRestorePolicy(
  guard: () => void = () => {},
  note: NoteRefusal = () => {},
): RestorePolicy {
  return {
    binding: 'local-snapshot-v1',
    assertAiInvocation: guard,
    assess(view, directory) {
      try {
        checkedRegister(view, directory)
        return null
      } catch (error) {
        const detail = refusalDetail(error)
        note({ questionId: view.questionId, stage: 'assess', ...detail })
        return detail.reason === 'dependency_unfrozen' ? 'state_unreadable' : detail.reason
      }
    },
    async certify(view, directory) {
      const records = checkedRegister(view, directory)
      return { view, records, budget: structuredClone(view.budget) }
    },
  }
}

function checkedRegister(view: QuestionView, directory: string): readonly SourceRecord[] {
  validateCommonSaved(view)
  const records = readRegister(directory)
  validateLocalSnapshots(view, directory, records)
  return records
}
