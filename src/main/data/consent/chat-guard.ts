/** What would put a question to a vendor is refused while the user's consent to that vendor is missing. */
import type { ChatService } from '../../../core/chat/service/chat-operations'
import { withOperations } from '../../../shared/basics/with-operations'
import { CONSENT_REQUIRED } from '../../../shared/consent'
import { otherSlot } from '../../../shared/question/vocabulary'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import type { ConsentService } from './consent-service'

type GuardedOperation = 'ask' | 'interject' | 'continueCheck' | 'switchSeat'

/**
 * A union of pairs, one for each operation, rather than a pair of unions. This lets the switch in
 * `vendorsOf` narrow `args` along with `operation`.
 */
type GuardedCall = {
  [Name in GuardedOperation]: [operation: Name, args: Parameters<ChatService[Name]>]
}[GuardedOperation]

export function guardChatService(
  chat: ChatService,
  consent: Pick<ConsentService, 'registerMissing'>,
): ChatService {
  // Runs before the service is called, so a refused call leaves no trace there. One missing vendor
  // out of two is enough to refuse.
  const assertConsent = (...call: GuardedCall) => {
    const vendors = vendorsOf(chat, ...call)
    if (consent.registerMissing(vendors).length > 0) throw new Error(CONSENT_REQUIRED)
  }
  const guarded: Pick<ChatService, GuardedOperation> = {
    // Being async turns a throw from `assertConsent` into a rejected promise, which is what
    // callers of this operation handle.
    ask: async (...args) => {
      assertConsent('ask', args)
      return await chat.ask(...args)
    },
    interject: async (...args) => {
      assertConsent('interject', args)
      return await chat.interject(...args)
    },
    switchSeat: async (...args) => {
      assertConsent('switchSeat', args)
      return await chat.switchSeat(...args)
    },
    // Answers at once, and so does its refusal.
    continueCheck: (...args) => {
      assertConsent('continueCheck', args)
      return chat.continueCheck(...args)
    },
  }
  return withOperations(chat, guarded)
}

/** The vendors that a call would send to; none for a question that does not exist. */
export function vendorsOf(
  chat: Pick<ChatService, 'get' | 'seats'>,
  ...[operation, args]: GuardedCall
): readonly SeatVendor[] {
  switch (operation) {
    case 'ask': {
      const [{ tier }] = args
      const seats = chat.seats()
      // A new question has no seats of its own yet, so the service's present seats for its tier
      // decide.
      return tier === 'single' ? [seats.single.vendor] : [seats[tier].A.vendor, seats[tier].B.vendor]
    }
    case 'interject':
    case 'continueCheck': {
      // A follow-up or a check goes to the seats held by the question itself, which may differ
      // from what `chat.seats()` answers now.
      const view = chat.get(args[0])
      if (view === null) return []
      const { A, B } = view.seats
      return view.tier === 'single' ? [A.provider.vendor] : [A.provider.vendor, B.provider.vendor]
    }
    case 'switchSeat': {
      const [questionId, slot, seat] = args
      const view = chat.get(questionId)
      if (view === null) return []
      // The vendor being replaced is left out. With anthropic in A and moonshot in B, putting
      // openai into A needs openai and moonshot.
      return view.tier === 'single'
        ? [seat.vendor]
        : [seat.vendor, view.seats[otherSlot(slot)].provider.vendor]
    }
  }
}
