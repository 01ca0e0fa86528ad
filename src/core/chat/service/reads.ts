/** Questions as the windows are shown them: a live one from memory, any other from its file or its row. */
import type { ChatListItem } from '../../../shared/library'
import type { QuestionView } from '../../../shared/question/view'
import { listItem } from '../store/list-items'
import { assessStored } from '../store/restore/assess-stored'
import { asInterrupted } from './interruption'
import { unsavedView } from './live/write'
import type { ServiceCore } from './service-core'

/** `recover` rewrites a question that the start could not know of, because the list index lacked its row. */
export function getQuestion(
  service: ServiceCore,
  questionId: string,
  recover: (questionId: string) => void,
): QuestionView | null {
  if (service.live.has(questionId)) return liveView(service, questionId)
  const stored = service.store.read(questionId)
  if (stored === null) return null
  if (stored.run.status !== 'running' || !service.store.indexing) return storedView(service, stored)
  recover(questionId)
  return storedView(service, service.store.read(questionId) ?? stored)
}

/** A question that is not live, with what the user may do with it. */
export function storedView(service: ServiceCore, stored: QuestionView): QuestionView {
  const { questionId } = stored
  return asInterrupted(
    assessStored(stored, {
      directory: () => service.store.savedDirectory(questionId),
      policy: service.policy,
      closed: () => service.isGone(questionId),
      note: service.noteRefusal,
    }),
  )
}

export function shownItem(service: ServiceCore, item: ChatListItem): ChatListItem {
  const view = liveView(service, item.questionId)
  if (view !== null) return listItem(view)
  return item.status === 'running' ? { ...item, status: 'interrupted' } : item
}

function liveView(service: ServiceCore, questionId: string): QuestionView | null {
  const live = service.live.get(questionId)
  if (live?.persistenceError) return unsavedView(service, live)
  return live?.view ? service.shown(live.view) : null
}
