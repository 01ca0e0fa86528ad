/** What a pane reads from the main process when it is shown. */
import { useEffect, useState } from 'react'

export type Load<Value> =
  | { readonly state: 'loading' }
  | { readonly state: 'ready'; readonly value: Value }
  | { readonly state: 'failed'; readonly reason: unknown; readonly retry: () => void }

/** `read` must be the same function at every render. An answer that comes after the pane has gone is dropped. */
export function useLoad<Value>(read: () => Promise<Value>): Load<Value> {
  const [load, setLoad] = useState<Load<Value>>({ state: 'loading' })
  const loading = load.state === 'loading'

  useEffect(() => {
    if (!loading) return
    let wanted = true
    const retry = () => setLoad({ state: 'loading' })
    read().then(
      (value) => wanted && setLoad({ state: 'ready', value }),
      (reason: unknown) => wanted && setLoad({ state: 'failed', reason, retry }),
    )
    return () => {
      wanted = false
    }
  }, [read, loading])

  return load
}
