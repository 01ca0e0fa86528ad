/**
 * What the user has typed, attached and chosen but not sent yet: a draft for each question, and one for the next new
 * question. All of it lives in memory only, and longer than the room, which is gone while the settings are shown.
 */
import { createStore, type StoreApi } from 'zustand'
import type { QuestionTier, SeatSlot } from '../../shared/question/vocabulary'
import type { RoomRefusal } from '../state/question/refusals'
import { type Attachments, createAttachments } from './composer/attachments'

export type Draft = {
  readonly text: StoreApi<string>
  readonly attachments: Attachments
  /** The draft of an answer that was being read when the user began to write, and its version. */
  readonly begunOn: StoreApi<{ readonly slot: SeatSlot; readonly version: number } | null>
}

/** One send at a time. `ended` until a room has shown how; without a refusal the draft went out. */
type Sends = {
  readonly sending: boolean
  readonly ended: { readonly draft: Draft; readonly refusal: RoomRefusal | null } | null
}

export type ChatDrafts = {
  /** Without a question's id, the draft of the next new question. */
  readonly of: (questionId: string | null | undefined) => Draft
  /** The draft of the next new question goes on as that of the question which it has become. */
  readonly handOn: (questionId: string) => void
  /** The tier of the next new question. */
  readonly tier: StoreApi<QuestionTier>
  readonly sends: StoreApi<Sends>
}

export function createDrafts(): ChatDrafts {
  const drafts = new Map<string | null, Draft>()
  return {
    of(questionId) {
      const key = questionId || null
      const draft = drafts.get(key) ?? {
        text: createStore(() => ''),
        attachments: createAttachments(),
        begunOn: createStore(() => null),
      }
      drafts.set(key, draft)
      return draft
    },
    handOn(questionId) {
      const draft = drafts.get(null)
      if (draft === undefined || drafts.has(questionId)) return
      drafts.set(questionId, draft)
      drafts.delete(null)
    },
    tier: createStore<QuestionTier>(() => 'quick'),
    sends: createStore<Sends>(() => ({ sending: false, ended: null })),
  }
}

export function hasBegun({ text, attachments }: Draft): boolean {
  return text.getState() !== '' || attachments.paths().length > 0
}

/** Moves all of a draft behind what the other already holds, or behind `opening` when that is nothing. */
export function carryOver(from: Draft, to: Draft, opening: string): void {
  const texts = [to.text.getState() || opening, from.text.getState()]
  to.text.setState(texts.filter((text) => text.trim() !== '').join('\n\n'))
  from.text.setState('')
  from.attachments.remove(...to.attachments.add(from.attachments.paths()))
}
