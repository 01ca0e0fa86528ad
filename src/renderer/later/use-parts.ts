/**
 * Hands out the parts of the window that its first frame does without. They are a script of their own, which is
 * loaded right after that frame.
 */
import { useSyncExternalStore } from 'react'
import { messageOf } from '../../shared/basics/message-of'

type Parts = typeof import('./parts')

let parts: Parts | Error | null = null
const waiting = new Set<() => void>()

/** Never rejects: without its parts the window shows the error screen. */
export async function loadParts(): Promise<void> {
  parts = await import('./parts').catch((reason: unknown) => new Error(messageOf(reason)))
  for (const tell of waiting) tell()
}

/** Null until the parts are here. */
export function useParts(): Parts | null {
  const found = useSyncExternalStore(follow, () => parts)
  if (found instanceof Error) throw found
  return found
}

function follow(onChange: () => void): () => void {
  waiting.add(onChange)
  return () => waiting.delete(onChange)
}
