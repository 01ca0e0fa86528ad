/** Every reader works to the deadline of its file: a time in ms since the epoch. */
import { ExtractionError } from './read-errors'

export function assertBefore(deadline: number): void {
  if (Date.now() >= deadline) throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
}

/** Until when one of several may take. A slow one leaves as much time again for those after it. */
export function deadlineOfOne(deadline: number, isLast: boolean): number {
  const left = timeLeft(deadline)
  return Date.now() + (isLast ? left : left / 2)
}

/** The time left, as a time-out: never less than 1 ms. */
export function timeLeft(deadline: number): number {
  return Math.max(deadline - Date.now(), 1)
}
