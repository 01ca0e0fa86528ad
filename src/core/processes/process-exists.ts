/**
 * Whether another process still lives, and who is told of what happens with process signals. Until somebody
 * listens, the reports are JSON lines on the standard error stream.
 */
import { errorCode } from '../files/error-code'
import { writeLogFallback } from './log-fallback'

/** A value that was not even tried as a process id. */
export type SignalRefusalReport = {
  /** Which caller asked. */
  readonly scope: string
  readonly value: unknown
  readonly reason:
    | 'not_an_integer'
    | 'not_a_process_id'
    | 'own_process'
    | 'not_a_process_group'
    | 'own_group_unknown'
    | 'own_process_group'
  readonly ownProcessGroup?: number
}

/** A signal that the system accepted. A target below 0 is a process group. */
export type SignalDeliveryReport = {
  readonly scope: string
  readonly target: number
  readonly signal: NodeJS.Signals | number
  readonly outcome: 'delivered'
  readonly stack?: string
}

/** The own process group could not be read, so no group can be signalled. */
export type ProcessGroupFaultReport = {
  readonly event: 'own_group_unreadable'
  readonly scope: string
  readonly detail: string
}

type Reporter<Report> = (report: Report) => void

const refusals = reporterSlot<SignalRefusalReport>((report) =>
  writeLogFallback(
    JSON.stringify({ event: 'process_signal_refused', ...report, value: String(report.value) }),
  ),
)
const deliveries = reporterSlot<SignalDeliveryReport>((report) =>
  writeLogFallback(JSON.stringify({ event: 'process_signal_delivered', ...report })),
)
const groupFaults = reporterSlot<ProcessGroupFaultReport>((report) =>
  writeLogFallback(JSON.stringify(report)),
)

/** Each takes the place of the reporter before it and returns the function that puts that one back. */
export const setSignalRefusalReporter = refusals.replace
export const setSignalDeliveryReporter = deliveries.replace
export const setProcessGroupFaultReporter = groupFaults.replace

/**
 * Whether a process with this id lives, also one of another user. The own process and ids that no ordinary
 * process has count as not living; they are reported. Throws when the system gives an answer beyond that.
 */
export function processExists(value: unknown, scope = 'process existence'): boolean {
  if (value === undefined || value === null) return false
  const refuse = (reason: SignalRefusalReport['reason']): false => {
    refusals.report({ scope, value, reason })
    return false
  }
  if (typeof value !== 'number' || !Number.isSafeInteger(value)) return refuse('not_an_integer')
  if (value <= 1) return refuse('not_a_process_id')
  if (value === process.pid) return refuse('own_process')

  try {
    process.kill(value, 0)
    return true
  } catch (error) {
    const code = errorCode(error)
    if (code === 'ESRCH') return false
    if (code === 'EPERM') return true
    throw error
  }
}

function reporterSlot<Report>(initial: Reporter<Report>) {
  let current = initial
  return {
    report: (report: Report): void => current(report),
    replace: (next: Reporter<Report>): (() => void) => {
      const previous = current
      current = next
      return () => {
        current = previous
      }
    },
  }
}
