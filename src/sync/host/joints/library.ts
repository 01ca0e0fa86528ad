/** The question store as sync sees it. */
import { type QuestionReadOutcome, questionIdsIn } from '../../../core/chat/store/question-file'
import type { ChatQuestionStore } from '../../../core/chat/store/question-store'
import type { QuestionView } from '../../../shared/question/view'

export type SyncLibrary = {
  /** In no order; a listed question may turn out not to read. */
  readonly list: () => readonly string[]
  readonly read: (questionId: string) => QuestionView | null
  readonly readState: (questionId: string) => QuestionReadOutcome
  readonly write: (view: QuestionView) => void
  /** Null while the list index is being filled: without it, every file would have to be read. */
  readonly listTitles: () => readonly { readonly id: string; readonly title: string }[] | null
}

export function storeLibrary(store: ChatQuestionStore): SyncLibrary {
  return {
    // Not the store's list: while the index is incomplete, that reads every file in one go.
    list: () => questionIdsIn(store.root),
    read: (questionId) => store.read(questionId),
    readState: (questionId) => store.readOutcome(questionId),
    write: (view) => store.write(view),
    listTitles: () =>
      store.indexing ? null : store.list().map(({ questionId, title }) => ({ id: questionId, title })),
  }
}

/** Every file written on this computer lists its materials, even when there are none; no file of sync does. */
export function isMadeHere(view: QuestionView): boolean {
  return Array.isArray(view.materials)
}
