/** A question in the form that may leave this computer. Whatever cannot be projected is not sent in any form. */
import type { QuestionView } from '../../../shared/question/view'
import { errorKindOf } from '../../error-kind'
import type { SyncLog } from '../../log'
import { projectConversationTexts, projectForSync } from '../../projection/project'
import { shapeProblem } from '../../records/body-gates'
import { canonicalStringify } from '../../records/canonical-json'
import type { ConversationTexts } from './own-texts'

/** The text of the question's body. Null also while it runs, and for a file that no other device would accept. */
export function outgoingText(view: QuestionView, log: SyncLog): string | null {
  if (view.run.status === 'running') return null
  try {
    const projected = projectForSync(view)
    return shapeProblem(projected) === null ? canonicalStringify(projected) : null
  } catch (error) {
    const fields = { questionId: view.questionId, errorKind: errorKindOf(error) }
    log('projection failed, the question is not synced', fields)
    return null
  }
}

/** Texts that the conversation has already are kept, since one of them may have been typed on the phone. */
export function outboundTexts(
  view: QuestionView,
  stored: ConversationTexts | null,
  log: SyncLog,
): ConversationTexts | null {
  try {
    return projectConversationTexts(view, {
      title: stored?.title || view.title,
      shortTitle: stored?.shortTitle || view.title,
    })
  } catch (error) {
    const fields = { questionId: view.questionId, errorKind: errorKindOf(error) }
    log('conversation text not projected, the question is not synced', fields)
    return null
  }
}
