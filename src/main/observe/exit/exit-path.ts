/**
 * The writer of everything that is told on the way to the end of the process, when any place to write to may
 * be missing or closed: first this run's last-breath file, then the main log or else the standard error stream.
 */
import { writeLogFallback } from '../../../core/processes/log-fallback'
import { attempt } from '../attempt'
import type { MainLog } from '../log'
import type { LastBreathWriter } from './last-breath'

type ExitPathRecord = Readonly<Record<string, unknown>>

export type ExitPathTargets = {
  readonly lastBreath: LastBreathWriter | null
  /** The main log, once it exists. */
  readonly currentLogger: () => MainLog | null
}

const STACK_LIMIT = 4_000

let targets: ExitPathTargets = { lastBreath: null, currentLogger: () => null }

export function setExitPathTargets(next: ExitPathTargets): void {
  targets = next
}

/** Writes a record everywhere it can be written. Never throws. */
export function write(level: 'info' | 'warn' | 'error', record: ExitPathRecord, message: string): void {
  const event = typeof record['event'] === 'string' ? record['event'] : message
  targets.lastBreath?.record(event, record)
  try {
    const logger = targets.currentLogger()
    if (logger !== null) {
      logger[level](record, message)
      return
    }
  } catch {
    // The standard error stream takes it.
  }
  attempt(() => writeLogFallback(`${level} ${message} ${JSON.stringify(record)}`))
}

/** Tells who asks the application or the process to end. */
export function logExitInitiator(reason: string, detail: ExitPathRecord = {}): void {
  write(
    'info',
    { event: 'app.exit_initiated', reason, ...detail, stack: currentStack() },
    'app exit initiated',
  )
}

/** The stack of the caller, short enough for a record. */
export function currentStack(): string {
  return cutStack(new Error().stack)
}

export function cutStack(stack: string | undefined): string {
  return (stack ?? '').slice(0, STACK_LIMIT)
}
