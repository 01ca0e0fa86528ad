/**
 * Who is told of what happens with process signals. Until somebody listens, the reports are JSON lines on the
 * standard error stream.
 */
import { writeLogFallback } from './log-fallback'

/** A signal's name or number. 0 sends nothing and only asks whether the target lives. */
export type Signal = NodeJS.Signals | number

/** "not-ours": the target lives, but belongs to somebody else. "refused": the system was not even asked. */
export type SignalOutcome = 'delivered' | 'gone' | 'not-ours' | 'refused'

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
  readonly signal: Signal
  readonly outcome: SignalOutcome
  readonly stack?: string
}

/** The own process group could not be read, so no group can be signalled. */
type ProcessGroupFaultReport = {
  readonly event: 'own_group_unreadable'
  readonly scope: string
  readonly detail: string
}

type Reporter<Report> = (report: Report) => void

const STACK_CHARS = 2_000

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

export const reportSignalRefusal = refusals.report
export const reportProcessGroupFault = groupFaults.report

export function reportSignalDelivery(
  scope: string,
  target: number,
  signal: Signal,
  outcome: SignalOutcome,
): void {
  if (signal === 0) return
  deliveries.report({ scope, target, signal, outcome, stack: new Error().stack?.slice(0, STACK_CHARS) })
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
