/** Every reader works to the deadline of its file: a time in ms since the epoch. */
import { ExtractionError } from './read-errors'

/** The longest that one step may parse in this process, however much time the file has left. */
const CHAT_SYNC_PARSE_MS = 5_000

export function syncDeadline(deadline: number): number {
  return Math.min(deadline, Date.now() + CHAT_SYNC_PARSE_MS)
}

export function assertBefore(deadline: number): void {
  if (Date.now() >= deadline) throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
}

/** The time left, as a time-out: never less than 1 ms. */
export function timeLeft(deadline: number): number {
  return Math.max(deadline - Date.now(), 1)
}
