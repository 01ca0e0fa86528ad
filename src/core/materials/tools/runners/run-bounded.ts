/** Runs a program within a time and an output cap, and ends all that it has started when it overstays. */
import { type ChildProcess, spawn } from 'node:child_process'
import { messageOf } from '../../../../shared/basics/message-of'
import { killProcessTree, strictPgrepChildren } from '../../../processes/process-tree'
import { ownTurn } from '../../../tasks/steps'
import type { BoundedRunRequest, BoundedRunResult } from './bounded-run'
import { CappedOutput } from './capped-output'

/** How long the pipes may stay open after the kill: a process that escaped it can hold them for ever. */
const KILL_SETTLE_MS = 5_000

type Ending = Pick<BoundedRunResult, 'exitCode' | 'signal' | 'spawnError'>
type Stop = { readonly killed: readonly number[]; readonly fault: string }

export async function runBounded(request: BoundedRunRequest): Promise<BoundedRunResult> {
  if (request.stopDeadline === undefined) return runLegacyBounded(request)
  const { createOfficeProcessOwner } = await import('../../office-owner')
  return createOfficeProcessOwner(request).start()
}

/** The run without a supervisor. */
export async function runLegacyBounded(request: BoundedRunRequest): Promise<BoundedRunResult> {
  const notRun = { exitCode: null, signal: null, timedOut: false, stdout: '', stderr: '', durationMs: 0 }
  // Starting a program holds the event loop for some milliseconds.
  await ownTurn()
  if (request.signal?.aborted) return { ...notRun, cancelled: true, terminationConfirmed: true }
  try {
    const { executable, args, env = {}, cwd } = request
    return watch(spawn(executable, args, { stdio: ['ignore', 'pipe', 'pipe'], env, cwd }), request)
  } catch (error) {
    // Some failures of the start are thrown, such as arguments too long; the others come as an event.
    return { ...notRun, spawnError: messageOf(error) }
  }
}

async function watch(child: ChildProcess, request: BoundedRunRequest): Promise<BoundedRunResult> {
  const startedAt = performance.now()
  const output = new CappedOutput(request.maxOutputBytes)
  child.stdout?.on('data', (chunk: Buffer) => output.add('stdout', chunk))
  child.stderr?.on('data', (chunk: Buffer) => output.add('stderr', chunk))
  const closed = new Promise<Ending>((resolve) => {
    child.on('error', (error) => resolve({ exitCode: null, signal: null, spawnError: error.message }))
    child.on('close', (exitCode, signal) => resolve({ exitCode, signal }))
  })

  const first = await firstOf(closed, request.timeoutMs, request.signal)
  const stop = typeof first === 'string' ? await stopTree(child) : undefined
  const last = typeof first === 'string' ? await firstOf(closed, KILL_SETTLE_MS) : first
  child.stdout?.destroy()
  child.stderr?.destroy()

  const { stdout, stderr } = output.texts()
  return {
    pid: child.pid,
    ...(typeof last === 'string' ? { exitCode: null, signal: 'SIGKILL' } : last),
    timedOut: first === 'timeout',
    ...(first === 'cancelled' && { cancelled: true }),
    ...(stop && { killed: stop.killed }),
    stdout,
    stderr: stderr + (stop?.fault ?? ''),
    durationMs: Math.round(performance.now() - startedAt),
  }
}

function firstOf(closed: Promise<Ending>, timeoutMs: number, signal?: AbortSignal) {
  return new Promise<Ending | 'timeout' | 'cancelled'>((resolve) => {
    const timer = setTimeout(() => settle('timeout'), timeoutMs)
    const cancel = () => settle('cancelled')
    function settle(event: Ending | 'timeout' | 'cancelled'): void {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
      resolve(event)
    }
    signal?.addEventListener('abort', cancel)
    void closed.then(settle)
  })
}

async function stopTree(child: ChildProcess): Promise<Stop | undefined> {
  const { pid } = child
  if (pid === undefined) return undefined
  const rootEnded = () => child.exitCode !== null || child.signalCode !== null
  try {
    const killed = await killProcessTree(pid, { listChildren: strictPgrepChildren, strict: true, rootEnded })
    return { killed, fault: '' }
  } catch (error) {
    // Its descendants are unknown, but the child itself must not go on.
    const killed = await killProcessTree(pid, { listChildren: async () => [], rootEnded })
    return { killed, fault: String(error) }
  }
}
