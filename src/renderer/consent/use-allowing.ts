/** The course of one consent dialog: storing a consent for each vendor in turn, and ending exactly once. */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ConsentStatusView } from '../../shared/ipc/answer-types'
import type { SeatVendor } from '../../shared/seats/seat-providers'
import { type ConsentClient, ConsentClientError } from './consent-client'

type ConsentResult = { readonly outcome: 'granted' | 'declined' }

export type ConsentRequest = {
  /** May grow while the dialog is open. */
  readonly providers: readonly SeatVendor[]
  /** The view whose wording version and epochs the first acceptance quotes. */
  readonly status: ConsentStatusView
  readonly client: ConsentClient
  readonly onResult: (result: ConsentResult) => void
}

export function useAllowing(request: ConsentRequest) {
  const [view, setView] = useState(request.status)
  const [saved, setSaved] = useState<readonly SeatVendor[]>([])
  const [busy, setBusy] = useState(false)
  const [saveFailed, setSaveFailed] = useState(false)
  const working = useRef(false)
  /** The result was given, or nobody is left to give it to. */
  const finished = useRef(false)
  const latest = useRef(request)
  useLayoutEffect(() => {
    latest.current = request
  })
  useEffect(() => {
    finished.current = false
    return () => {
      finished.current = true
    }
  }, [])

  const remaining = request.providers.filter((provider) => !saved.includes(provider))

  function finish(outcome: ConsentResult['outcome']): void {
    if (finished.current) return
    finished.current = true
    latest.current.onResult({ outcome })
  }

  async function allow(): Promise<void> {
    if (working.current) return
    working.current = true
    setBusy(true)
    setSaveFailed(false)
    const done = [...saved]
    try {
      for (const provider of remaining) {
        if ((await request.client.accept(provider, view.copyVersion, epochOf(view, provider))) === 'stale') {
          // Something was withdrawn or reworded meanwhile. Only a new press of the button may agree to that.
          setView(await request.client.status())
          return
        }
        done.push(provider)
      }
      // A vendor that joined during the run has not been agreed to, and keeps the dialog open.
      if (latest.current.providers.every((provider) => done.includes(provider))) finish('granted')
    } catch {
      setSaveFailed(true)
    } finally {
      working.current = false
      if (!finished.current) setSaved(done)
      setBusy(false)
    }
  }

  function decline(): void {
    if (!working.current) finish('declined')
  }

  return { remaining, busy, saveFailed, allow, decline }
}

function epochOf(view: ConsentStatusView, provider: SeatVendor): number {
  const row = view.providers.find((each) => each.provider === provider)
  if (row === undefined) throw new ConsentClientError('bad_reply')
  return row.epoch
}
