/** Stands where the chat service will: there are no questions, and a new one cannot be saved. */
import type { ChatService } from '../../core/chat/service/chat-operations'
import { chatSeatsView } from '../../core/seats/seat-choices'
import type { ChatServiceDeps } from '../services-types'

/**
 * For the calls that would store something new, `ask` and `prepareMaterials`; the other text
 * answers calls that name a question, since none exists here.
 */
const NOT_SAVED = 'CHAT_QUESTION_NOT_SAVED: storage_unavailable'
const UNKNOWN = 'CHAT_QUESTION_UNKNOWN: no such readable question'

export function noChatService({ settings }: Pick<ChatServiceDeps, 'settings'>): ChatService {
  return {
    list: () => [],
    listPage: () => ({ items: [], total: 0, indexing: false }),
    get: () => null,
    ask: async () => {
      throw new Error(NOT_SAVED)
    },
    interject: async () => {
      throw new Error(UNKNOWN)
    },
    interruptNow: () => ({ escalated: false, reason: 'not_running' }),
    switchSeat: async () => {
      throw new Error(UNKNOWN)
    },
    stop: () => ({ stopped: false, reason: 'not_running' }),
    // Throws out of the call itself, where the async methods around it give back a rejected
    // promise: a caller's `.catch` would not see this one.
    continueCheck: () => {
      throw new Error(UNKNOWN)
    },
    wrapUp: () => ({ wrapped: false, reason: 'gone' }),
    remove: async () => ({ deleted: false }),
    // The one answer taken from real data, and the reason `settings` is passed in.
    seats: () => chatSeatsView(settings),
    prepareMaterials: async () => {
      throw new Error(NOT_SAVED)
    },
    dispose: async () => {},
  }
}
