/** Tells the windows what the cloud changed. These pushes pass the chat service by, so they are no local change. */
import type { IpcPushes } from '../../../shared/ipc/pushes'
import { FOLDERS_CHANGED_ID } from '../../../shared/library'
import type { QuestionView } from '../../../shared/question/view'
import type { SyncLog } from '../../log'
import type { SyncChangeNotice, SyncFolders } from '../host-types'
import { forgetFiling } from './forget-filing'

type Push = (payload: IpcPushes['chat.updated']) => void

type NoticeParts = {
  readonly get: (questionId: string) => QuestionView | null
  readonly folders: Pick<SyncFolders, 'forget'>
  readonly log: SyncLog
  readonly push: Push
}

export function windowNotice({ get, folders, log, push }: NoticeParts): (notice: SyncChangeNotice) => void {
  return ({ questionId, removed }) => {
    if (removed) {
      // Catches a failure of the folder file itself, so the windows still hear of the removal.
      forgetFiling(folders, questionId, log)
      push({ questionId, view: null })
      return
    }
    // Read anew, so the windows get the question as it is now. If it is gone, nothing is pushed,
    // since a null view is how a removal is told.
    const view = get(questionId)
    if (view !== null) push({ questionId, view })
  }
}

export function foldersChangedPush(push: Push): () => void {
  // Goes through the same push as the questions; the id alone tells this null view from that of a
  // removed question.
  return () => push({ questionId: FOLDERS_CHANGED_ID, view: null })
}
