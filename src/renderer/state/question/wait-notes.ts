/**
 * The waits that vendors' rate limits impose, one note per question and seat. A note ends when its seat writes
 * again. The stream is heard only while somebody listens.
 */
import type { DraftFrame, WaitingFrame } from '../../../shared/question/events'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { onPush } from '../bridge'

const KEEP_AFTER_END_MS = 60_000

export type SeatWaitNote = {
  readonly version: number
  readonly call: number
  /** When the wait was announced, by the main process's clock. */
  readonly at: number
  /** When it ends, by the window's clock. */
  readonly until: number
}

const notes = new Map<string, SeatWaitNote>()
const listeners = new Set<() => void>()
let stopListening: (() => void) | null = null

export function waitNoteOf(questionId: string, slot: SeatSlot): SeatWaitNote | undefined {
  return notes.get(keyOf(questionId, slot))
}

export function acceptWaitFrame(frame: DraftFrame | WaitingFrame): void {
  const key = keyOf(frame.questionId, frame.slot)
  const old = notes.get(key)
  if (old !== undefined && isOlder(frame, old)) return

  if ('kind' in frame) {
    if (frame.kind !== 'waiting' || !Number.isFinite(frame.ms)) return
    const now = Date.now()
    prune(now)
    notes.set(key, { version: frame.questionVersion, call: frame.call, at: frame.at, until: now + frame.ms })
  } else if (!notes.delete(key)) {
    return
  }
  for (const listener of listeners) listener()
}

export function prune(now: number): void {
  for (const [key, note] of notes) {
    if (note.until + KEEP_AFTER_END_MS <= now) notes.delete(key)
  }
}

export function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  stopListening ??= onPush('chat.stream', acceptWaitFrame)
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    stopListening?.()
    stopListening = null
  }
}

function keyOf(questionId: string, slot: SeatSlot): string {
  return `${slot}:${questionId}`
}

function isOlder(frame: DraftFrame | WaitingFrame, note: SeatWaitNote): boolean {
  return frame.questionVersion === note.version
    ? frame.call < note.call
    : frame.questionVersion < note.version
}
