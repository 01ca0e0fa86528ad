/** What the user has typed and attached but not sent yet. It lives in memory only, one text for each question. */
import { useSyncExternalStore } from 'react'

/** From draft slot to text. */
export type ChatDrafts = Map<string, string>

export const NEW_QUESTION_SLOT = 'new'

/** The files that were attached when the room last went away. */
const keptFiles = new WeakMap<ChatDrafts, { readonly slot: string; readonly paths: readonly string[] }>()

const followers = new Set<() => void>()

export function draftSlot(chosen: string | null | undefined): string {
  return chosen ? `q:${chosen}` : NEW_QUESTION_SLOT
}

export function readDraft(drafts: ChatDrafts, slot: string): string {
  return drafts.get(slot) ?? ''
}

export function writeDraft(drafts: ChatDrafts, slot: string, text: string): void {
  if (text === '') drafts.delete(slot)
  else drafts.set(slot, text)
  for (const follower of followers) follower()
}

/** The slot's text. Besides the keyboard, a send that went out changes it, even one that an earlier room began. */
export function useDraft(drafts: ChatDrafts, slot: string): string {
  return useSyncExternalStore(follow, () => readDraft(drafts, slot))
}

function follow(onChange: () => void): () => void {
  followers.add(onChange)
  return () => followers.delete(onChange)
}

export function keepFiles(drafts: ChatDrafts, slot: string, paths: readonly string[]): void {
  if (paths.length === 0) keptFiles.delete(drafts)
  else keptFiles.set(drafts, { slot, paths: [...paths] })
}

/** Files that were kept for another slot are forgotten too. */
export function takeFiles(drafts: ChatDrafts, slot: string): readonly string[] {
  const kept = keptFiles.get(drafts)
  keptFiles.delete(drafts)
  return kept?.slot === slot ? kept.paths : []
}

export function dropFiles(drafts: ChatDrafts, slot: string): void {
  if (keptFiles.get(drafts)?.slot === slot) keptFiles.delete(drafts)
}
