/**
 * The export or clear that runs, and how the last one ended. This is kept with the client, not with the block:
 * the user may leave the settings meanwhile, and must still learn of the end on coming back.
 */
import { useEffect } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import type { DataClient } from './data-client'
import {
  clearEnd,
  clearMessage,
  type DataEnd,
  type DataMessage,
  endMessage,
  exportMessage,
} from './data-messages'

type Ending = { readonly message?: DataMessage | undefined; readonly end?: DataEnd | undefined }
type Runs = Ending & { readonly working: boolean }

const runsByClient = new WeakMap<DataClient, StoreApi<Runs>>()

export function useDataRuns(client: DataClient) {
  const runs = runsOf(client)
  const { working, end, message } = useStore(runs)
  // A message that was on the screen has done its work.
  useEffect(() => () => runs.setState({ message: undefined }), [runs])

  return {
    working,
    end,
    message: message ?? (end && endMessage(end)),
    exportAll: () =>
      run(runs, async () => ({ message: exportMessage(await client.exportAll(), end === 'stuck') })),
    clearAll: () =>
      run(runs, async () => {
        const result = await client.clearAll()
        return { message: clearMessage(result), end: clearEnd(result) }
      }),
  }
}

function runsOf(client: DataClient): StoreApi<Runs> {
  const runs = runsByClient.get(client) ?? createStore<Runs>(() => ({ working: false }))
  runsByClient.set(client, runs)
  return runs
}

async function run(runs: StoreApi<Runs>, work: () => Promise<Ending>): Promise<void> {
  if (runs.getState().working) return
  runs.setState({ working: true, message: undefined })
  const { message, end } = await work().catch((): Ending => ({ message: { key: 'ui.error' } }))
  runs.setState((before) => ({ working: false, message, end: end ?? before.end }))
}
