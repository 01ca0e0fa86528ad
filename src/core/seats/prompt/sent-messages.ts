/** The user's later messages as a prompt holds them: whole as far as there is room, and the older ones by their beginnings. */
import type { UserMessage } from '../../../shared/question/snapshot'

/** In UTF-16 units. */
const SENT_MESSAGE_LIMITS = Object.freeze({
  /** For the latest messages together. */
  wholeChars: 100_000,
  /** For each of those before them. */
  olderChars: 1_000,
})

/** `missingChars` is how much of the message's end is not sent. */
type SentMessage = UserMessage & { readonly missingChars?: number }

export function sentMessages(messages: readonly UserMessage[]): SentMessage[] {
  const { wholeChars, olderChars } = SENT_MESSAGE_LIMITS
  let chars = 0
  const latestFirst = messages.toReversed().map((message): SentMessage => {
    const { text } = message
    chars += text.length
    if (chars <= wholeChars || text.length <= olderChars) return message
    return { ...message, text: text.slice(0, olderChars), missingChars: text.length - olderChars }
  })
  return latestFirst.reverse()
}
