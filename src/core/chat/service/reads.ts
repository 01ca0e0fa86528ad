/** Questions as the windows are shown them: a live one from memory, any other from its file or its row. */
import type { ChatListItem } from '../../../shared/library'
import type { QuestionView } from '../../../shared/question/view'
import { listItem } from '../store/list-items'
import { assessStored } from '../store/restore/assess-stored'
import { asInterrupted } from './interruption'
import { unsavedView } from './live/write'
import type { ServiceHost } from './service-host'

/** `recover` rewrites a question that the start could not know of, because the list index lacked its row. */
export function getQuestion(
  host: ServiceHost,
  questionId: string,
  recover: (questionId: string) => void,
): QuestionView | null {
  if (host.live.has(questionId)) return liveView(host, questionId)
  const stored = host.store.read(questionId)
  if (stored === null) return null
  if (stored.run.status !== 'running' || !host.store.indexing) return storedView(host, stored)
  recover(questionId)
  return storedView(host, host.store.read(questionId) ?? stored)
}

/** A question that is not live, with what the user may do with it. */
export function storedView(host: ServiceHost, stored: QuestionView): QuestionView {
  const { questionId } = stored
  return asInterrupted(
    assessStored(stored, {
      directory: () => host.store.savedDirectory(questionId),
      policy: host.policy,
      closed: () => host.isGone(questionId),
      note: host.noteRefusal,
    }),
  )
}

export function shownItem(host: ServiceHost, item: ChatListItem): ChatListItem {
  const view = liveView(host, item.questionId)
  if (view !== null) return listItem(view)
  return item.status === 'running' ? { ...item, status: 'interrupted' } : item
}

function liveView(host: ServiceHost, questionId: string): QuestionView | null {
  const live = host.live.get(questionId)
  if (live?.persistenceError) return unsavedView(host, live)
  return live?.view ? host.shown(live.view) : null
}
