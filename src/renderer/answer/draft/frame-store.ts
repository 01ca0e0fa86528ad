/**
 * The seats' newest drafts, and how far each version is typed. Both live as long as the page, so typing goes on
 * where it stopped when one view of an answer gives way to the next. The stream is heard only while somebody listens.
 */
import { useSyncExternalStore } from 'react'
import type { DraftFrame } from '../../../shared/question/events'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { answerCall, draftsRead } from '../../../shared/rules/what-was-read'
import { onPush } from '../../state/bridge'
import type { DraftReveal } from './reveal'

export const MAX_QUESTIONS = 50
/** Less than between two doses of a medicine. */
const RECENT_MS = 4 * 60 * 60 * 1000

/** The drafts of a question's newest version. Replaced whole by each frame, never changed. */
export type DraftFrameEntry = {
  readonly version: number
  readonly seq: number
  readonly bySlot: Readonly<Partial<Record<SeatSlot, DraftFrame>>>
  /** When each seat began its lead. */
  readonly firstAt: Readonly<Partial<Record<SeatSlot, number>>>
}

type QuestionDrafts = { entry?: DraftFrameEntry; readonly reveals: Map<string, DraftReveal> }

/** In the order of their last use, the oldest first. */
const questions = new Map<string, QuestionDrafts>()
const listeners = new Set<() => void>()
let stopListening: (() => void) | null = null

/** False for a frame that a newer one has overtaken. */
export function acceptFrame(frame: DraftFrame): boolean {
  const { questionId, questionVersion: version, seq, slot } = frame
  const held = questions.get(questionId)?.entry
  if (held !== undefined && (version < held.version || isOvertaken(frame, held))) return false

  const kept = held?.version === version ? held : undefined
  touch(questionId).entry = {
    version,
    seq,
    bySlot: { ...kept?.bySlot, [slot]: frame },
    firstAt: { ...(frame.summary.lead !== '' && { [slot]: frame.at }), ...kept?.firstAt },
  }
  for (const listener of listeners) listener()
  return true
}

/** After a full disk a question counts its frames from 1 anew. Those are later than all that came before. */
function isOvertaken({ seq, at }: DraftFrame, { seq: last, bySlot }: DraftFrameEntry): boolean {
  return seq <= last && Object.values(bySlot).some((held) => at <= held.at)
}

export function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  stopListening ??= onPush('chat.stream', (record) => {
    // A record with a kind is a wait, which has a store of its own.
    if (!('kind' in record)) acceptFrame(record)
  })
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    stopListening?.()
    stopListening = null
  }
}

/** Renders the caller again for the frames of this version only. */
export function useDraftFrames(questionId: string, questionVersion: number): DraftFrameEntry | undefined {
  return useSyncExternalStore(subscribe, () => {
    const entry = questions.get(questionId)?.entry
    return entry?.version === questionVersion ? entry : undefined
  })
}

export function revealKey(questionId: string, questionVersion: number): string {
  return `${questionId}#${questionVersion}`
}

export function revealOf(key: string): DraftReveal | undefined {
  const questionId = questionOfKey(key)
  const reveal = questions.get(questionId)?.reveals.get(key)
  if (reveal !== undefined) touch(questionId)
  return reveal
}

/**
 * Whether the user has had that seat's draft before them, and may have acted on it. The window knows that until the application
 * closes. After a restart nobody knows it, so a recent draft counts as seen. Where the only checked reply was chosen, the stored
 * question tells it for good.
 */
export function hasSeenDraft(view: QuestionView, version: VersionState, slot: SeatSlot): boolean {
  const reveal = revealOf(revealKey(view.questionId, version.snapshot.questionVersion))
  return reveal?.seen.includes(slot) || draftsRead(version).has(slot) || isRecent(view, version, slot)
}

/** Whether the draft was written so shortly before this window opened that its reader may still have to do something now. */
function isRecent({ materials, timing }: QuestionView, version: VersionState, slot: SeatSlot): boolean {
  // What to choose is not said before it was checked. A copy, without `materials`, was read on another device.
  if (version.snapshot.outputScope.kind === 'choice' || materials === undefined) return false
  const endedAt = answerCall(version, timing.phases, slot)?.endedAt ?? 0
  const age = performance.timeOrigin - endedAt
  return age > 0 && age <= RECENT_MS
}

export function setReveal(key: string, reveal: DraftReveal): void {
  touch(questionOfKey(key)).reveals.set(key, reveal)
}

function questionOfKey(key: string): string {
  return key.replace(/#[^#]*$/, '')
}

/** Makes the question the most recent one, and forgets the oldest when there are too many. */
function touch(questionId: string): QuestionDrafts {
  const drafts = questions.get(questionId) ?? { reveals: new Map() }
  questions.delete(questionId)
  questions.set(questionId, drafts)
  const [oldest] = questions.keys()
  if (oldest !== undefined && questions.size > MAX_QUESTIONS) questions.delete(oldest)
  return drafts
}
