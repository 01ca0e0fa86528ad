/**
 * A question that came from another of the user's devices can be read, stopped and deleted here, but not run;
 * and every deletion is recorded by sync before anything is removed.
 */
import type { ChatService } from '../../../core/chat/service/chat-operations'
import { withOperations } from '../../../shared/basics/with-operations'
import type { QuestionView } from '../../../shared/question/view'

interface QuestionOwnership {
  isForeign(questionId: string): boolean
  /** When this throws, the question stays. */
  onLocalDelete(questionId: string): void
}

export function guardForeign(chat: ChatService, sync: QuestionOwnership): ChatService {
  const assertOwn = (questionId: string) => {
    if (sync.isForeign(questionId)) throw new Error('foreign_owned')
  }
  return withOperations<ChatService>(chat, {
    get: (questionId) => {
      const view = chat.get(questionId)
      return view !== null && sync.isForeign(questionId) ? asForeign(view) : view
    },
    remove: async (questionId) => {
      sync.onLocalDelete(questionId)
      return await chat.remove(questionId)
    },
    interject: async (questionId, ...message) => {
      assertOwn(questionId)
      return await chat.interject(questionId, ...message)
    },
    switchSeat: async (questionId, ...seat) => {
      assertOwn(questionId)
      return await chat.switchSeat(questionId, ...seat)
    },
    wrapUp: async (questionId) => {
      assertOwn(questionId)
      return await chat.wrapUp(questionId)
    },
    // These two answer at once, and so does their refusal.
    interruptNow: (questionId) => {
      assertOwn(questionId)
      return chat.interruptNow(questionId)
    },
    continueCheck: (questionId) => {
      assertOwn(questionId)
      return chat.continueCheck(questionId)
    },
  })
}

/** Also of a copy that arrived damaged, as long as anything of it can be read. */
function asForeign(view: QuestionView): QuestionView {
  const { run, degraded } = view
  const isLost = run.notResumableReason === 'state_unreadable' && degraded === undefined
  if (isLost) return view
  return { ...view, run: { ...run, resumable: false, offers: [], notResumableReason: 'other_device' } }
}
