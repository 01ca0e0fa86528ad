/** Earlier editions kept apart what a seat would put right in its own reply. Now all that it proposes is one list. */
import type { AnswerEdit, CrossCheckRecord } from '../../../../shared/question/checks'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'

export function withListedEdits<View extends QuestionView>(stored: View): View {
  return { ...stored, versions: stored.versions.map(withOneList) }
}

function withOneList(version: VersionState): VersionState {
  const { A, B } = version.crossChecks
  return { ...version, crossChecks: { ...(A && { A: listed(A) }), ...(B && { B: listed(B) }) } }
}

function listed(check: CrossCheckRecord & { readonly ownEdits?: readonly AnswerEdit[] }): CrossCheckRecord {
  const { ownEdits, ...rest } = check
  if (!ownEdits) return check
  const { edits = [] } = rest
  // It counted through the changes of one reply, whoever proposed them.
  const alone = (edit: AnswerEdit) => (edit.word ? { ...edit, word: { ...edit.word, follows: null } } : edit)
  // Its author could take it back, but not agree for the other seat.
  const unheard = { right: 'unsure', reason: '', follows: null } as const
  const asOwn = (edit: AnswerEdit) =>
    edit.word?.right === 'text' ? { ...edit, word: unheard, isOwn: true } : { ...alone(edit), isOwn: true }
  return {
    ...rest,
    edits: [
      ...edits.map((edit) => ((edit.word?.follows ?? 0) < edits.length ? edit : alone(edit))),
      ...ownEdits.map(asOwn),
    ],
  }
}
