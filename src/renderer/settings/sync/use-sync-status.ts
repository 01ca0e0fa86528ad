/** The status of sync as the main process last told it: polled, and renewed by the answer to every action. */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { SyncView } from '../../../shared/ipc/answers'
import type { SyncClient } from './sync-client'
import type { SyncCopyKey } from './sync-copy'

export const SYNC_POLL_MS = 5_000

type NoticeRule = (answer: SyncView) => SyncCopyKey | null

export function useSyncStatus(client: SyncClient) {
  const [view, setView] = useState<SyncView>()
  const [readFailed, setReadFailed] = useState(false)
  const [acting, setActing] = useState(false)
  const [notice, setNotice] = useState<SyncCopyKey | null>(null)
  // Every request draws a ticket, so that a late answer never takes the place of a newer one.
  const flight = useRef({ mounted: false, acting: false, reading: false, issued: 0, adopted: 0 }).current

  /** Null is a failed read. Tells whether the answer was taken. */
  function take(ticket: number, answer: SyncView | null): boolean {
    if (!flight.mounted || ticket < flight.adopted) return false
    flight.adopted = ticket
    setReadFailed(answer === null)
    if (answer !== null) setView(answer)
    return true
  }

  async function read(): Promise<void> {
    const ticket = ++flight.issued
    take(ticket, await client.status().catch(() => null))
  }

  async function poll(): Promise<void> {
    if (flight.acting || flight.reading) return
    flight.reading = true
    await read()
    flight.reading = false
  }

  async function run(action: () => Promise<SyncView>, noticeFor: NoticeRule = () => null): Promise<void> {
    if (flight.acting) return
    flight.acting = true
    setActing(true)
    setNotice(null)
    const ticket = ++flight.issued
    const answer = await action().catch(() => null)
    flight.acting = false
    if (!flight.mounted) return
    setActing(false)
    if (answer === null) {
      setNotice('sync.request.failed')
      await read()
    } else if (take(ticket, answer)) {
      setNotice(noticeFor(answer))
    }
  }

  const onTick = useEffectEvent(poll)
  useEffect(() => {
    flight.mounted = true
    void onTick()
    const timer = setInterval(() => onTick(), SYNC_POLL_MS)
    return () => {
      flight.mounted = false
      clearInterval(timer)
    }
  }, [flight])

  const frozen = acting || readFailed || view === undefined
  return { view, readFailed, acting, frozen, notice, setNotice, retry: poll, run }
}
