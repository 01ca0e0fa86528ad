/** The composition root's way to the programs that read files. Nothing of them is loaded before the first file. */
import { setMaxListeners } from 'node:events'
import type { ReaderTools } from '../../core/materials/tools/reader-tools'
import { desktop } from '../desktop'

const quitting = new AbortController()
// Each program that runs listens to it.
setMaxListeners(0, quitting.signal)

let tools: Promise<ReaderTools> | undefined

export function readerTools(): Promise<ReaderTools> {
  tools ??= loadTools()
  return tools
}

async function loadTools(): Promise<ReaderTools> {
  const { chatReaderTools } = await import('../../core/materials/tools')
  const { runBounded } = await import('../../core/materials/tools/runners/run-bounded')
  return chatReaderTools(desktop().app.resourcesPath, undefined, {
    runner: ({ signal, ...request }) =>
      runBounded({ ...request, signal: AbortSignal.any([quitting.signal, ...(signal ? [signal] : [])]) }),
  })
}

/** Ends the programs that are reading files and lets no other begin, so that the quit need not wait for them. */
export function stopReading(): void {
  quitting.abort()
}
