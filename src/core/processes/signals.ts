/**
 * The one way by which a signal reaches another process. To the system 0 means "my own group" and -1 "everybody",
 * so a lost or mangled id could end this application or the user's session: every target is checked first.
 */
import { errorCode } from '../../shared/basics/error-code'
import { ownProcessGroupId } from './own-group'
import {
  reportSignalDelivery,
  reportSignalRefusal,
  type Signal,
  type SignalOutcome,
  type SignalRefusalReport,
} from './signal-reports'

type Refusal = { readonly ok: false; readonly reason: 'absent' | SignalRefusalReport['reason'] }

/** No id at all is the ordinary state of a child that never started, so it is not reported. */
const ABSENT: Refusal = Object.freeze({ ok: false, reason: 'absent' })

/** Throws only when the system gives an answer beyond the outcomes. */
export function signalProcess(value: unknown, signal: Signal, scope = 'process'): SignalOutcome {
  const target = processSignalTarget(value, scope)
  return target.ok ? deliver(target.pid, signal, scope) : 'refused'
}

export function signalProcessGroup(value: unknown, signal: Signal, scope = 'process group'): SignalOutcome {
  const target = processGroupSignalTarget(value, scope)
  return target.ok ? deliver(-target.pgid, signal, scope) : 'refused'
}

/** Whether another process lives, also one of another user. */
export function processExists(value: unknown, scope = 'process existence'): boolean {
  const outcome = signalProcess(value, 0, scope)
  return outcome === 'delivered' || outcome === 'not-ours'
}

/** For a caller that signals through a handle of its own. */
export function processSignalTarget(
  value: unknown,
  scope: string,
): { readonly ok: true; readonly pid: number } | Refusal {
  if (value === undefined || value === null) return ABSENT
  if (!isWholeNumber(value)) return refuse({ scope, value, reason: 'not_an_integer' })
  if (value <= 1) return refuse({ scope, value, reason: 'not_a_process_id' })
  if (value === process.pid) return refuse({ scope, value, reason: 'own_process' })
  return { ok: true, pid: value }
}

export function processGroupSignalTarget(
  value: unknown,
  scope: string,
): { readonly ok: true; readonly pgid: number } | Refusal {
  if (value === undefined || value === null) return ABSENT
  if (!isWholeNumber(value)) return refuse({ scope, value, reason: 'not_an_integer' })
  if (value <= 1) return refuse({ scope, value, reason: 'not_a_process_group' })
  if (process.platform !== 'win32') {
    const ownProcessGroup = ownProcessGroupId()
    if (ownProcessGroup === undefined) return refuse({ scope, value, reason: 'own_group_unknown' })
    if (value === ownProcessGroup)
      return refuse({ scope, value, reason: 'own_process_group', ownProcessGroup })
  }
  return { ok: true, pgid: value }
}

function isWholeNumber(value: unknown): value is number {
  return Number.isSafeInteger(value)
}

function refuse(report: SignalRefusalReport): Refusal {
  reportSignalRefusal(report)
  return { ok: false, reason: report.reason }
}

function deliver(target: number, signal: Signal, scope: string): SignalOutcome {
  try {
    process.kill(target, signal)
  } catch (error) {
    const code = errorCode(error)
    if (code === 'ESRCH') return 'gone'
    if (code === 'EPERM') return 'not-ours'
    throw error
  }
  reportSignalDelivery(scope, target, signal, 'delivered')
  return 'delivered'
}
