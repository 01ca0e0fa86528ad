/** An account change is accepted once: after that the buttons wait for the state to change, or for 90 seconds. */
import { useEffect, useEffectEvent, useState } from 'react'
import type { SyncView } from '../../../shared/ipc/answers'
import type { SyncClient } from './sync-client'

export const SYNC_ACCEPT_RELEASE_MS = 90_000

/** Outside the component, so that leaving the section and coming back does not lift the hold. */
const heldAccepts = new WeakMap<SyncClient, number>()

/** When the accept that still holds was sent. */
export function activeHold(client: SyncClient): number | undefined {
  const heldAt = heldAccepts.get(client)
  if (heldAt !== undefined && Date.now() - heldAt < SYNC_ACCEPT_RELEASE_MS) return heldAt
  heldAccepts.delete(client)
  return undefined
}

/** `onStillChanged` is called when the time has run out and the state is what it was. */
export function useAcceptHold(client: SyncClient, view: SyncView | undefined, onStillChanged: () => void) {
  const [heldAt, setHeldAt] = useState(() => activeHold(client))

  const release = useEffectEvent(() => {
    heldAccepts.delete(client)
    setHeldAt(undefined)
  })
  const onTimeUp = useEffectEvent(() => {
    release()
    if (view?.state === 'accountChanged') onStillChanged()
  })

  useEffect(() => {
    if (view !== undefined && view.state !== 'accountChanged') release()
  }, [view])

  useEffect(() => {
    if (heldAt === undefined) return
    const timer = setTimeout(() => onTimeUp(), heldAt + SYNC_ACCEPT_RELEASE_MS - Date.now())
    return () => clearTimeout(timer)
  }, [heldAt])

  /** False when an accept is held already. */
  function hold(): boolean {
    if (activeHold(client) !== undefined) return false
    const now = Date.now()
    heldAccepts.set(client, now)
    setHeldAt(now)
    return true
  }

  return { held: heldAt !== undefined, hold }
}
