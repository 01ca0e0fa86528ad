/** The lines that a running question leaves in the log. They hold none of its content, and not even its id. */
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { ChatEngineEvent } from '../../../../shared/question/events'
import { shortHash } from '../../../files/sha256'
import type { ServiceCore } from '../service-core'
import type { LiveQuestion } from './live-question'

/**
 * The outcome line counts these codes alone; a diagnostic with another code is left out of the
 * log.
 */
const LOGGED_DIAGNOSTICS: readonly string[] = Object.freeze([
  'seat_call_failed',
  'organizer_attempt_cut',
  'organizer_retry',
  'organizer_switched',
  'organizer_host_layout',
])

type Line = readonly [message: string, fields?: Readonly<Record<string, unknown>>]

export function logLifecycle(service: ServiceCore, live: LiveQuestion, event: ChatEngineEvent): void {
  // Noted before the line is made, because the end of the same call looks its start up here.
  if (event.type === 'phase_started') live.phaseStarts.set(callKey(event), event.at)
  const line = lineOf(live, event)
  if (line === null) return
  const [message, fields] = line
  service.deps.log(message, {
    questionRef: diagnosticRef(live.questionId),
    version: event.questionVersion,
    ...fields,
  })
}

export const diagnosticRef = shortHash

function lineOf(live: LiveQuestion, event: ChatEngineEvent): Line | null {
  switch (event.type) {
    case 'version_opened':
      return ['chat window opened']
    case 'phase_started':
      return ['chat phase started', { slot: event.slot, phase: event.phase }]
    case 'phase_ended': {
      const { slot, phase, outcome, cause, at } = event
      // There is no start when the phase began before this record was made, as its map starts
      // empty. The spread of false below then adds no elapsedMs field.
      const startedAt = live.phaseStarts.get(callKey(event))
      // A clock set back between the two gives 0: a start at 1000 and an end at 900 would
      // otherwise log -100.
      const elapsed = startedAt !== undefined && { elapsedMs: Math.max(at - startedAt, 0) }
      return ['chat phase ended', { slot, phase, outcome, ...elapsed, ...(cause && { cause }) }]
    }
    case 'boundary_reached':
      // A boundary that names no cause is logged as the hard cap.
      return ['chat boundary reached', { phase: event.phase, cause: event.cause ?? 'hard_cap' }]
    case 'stop_requested':
      return ['chat stop requested']
    case 'auto_continued':
      return ['chat auto continued', { phase: event.phase, n: event.n }]
    case 'auto_waiting':
      return ['chat auto waiting', { kind: event.kind }]
    case 'outcome': {
      // Counted over the whole current version, not since the last outcome; without a version the
      // counts are empty.
      const diagnostics = loggedCounts(live.engine.state.current?.diagnostics ?? [])
      return ['chat outcome', { status: event.status, diagnostics }]
    }
    default:
      return null
  }
}

/**
 * A repeated call of the same seat, phase and version has the same key, so its start replaces the
 * earlier one and the time logged is that of the newest call.
 */
function callKey(event: Extract<ChatEngineEvent, { type: 'phase_started' | 'phase_ended' }>): string {
  return `${event.slot}:${event.phase}:${event.questionVersion}`
}

/**
 * Two "organizer_retry" and one unlisted code give { organizer_retry: 2 }; codes that did not
 * occur are absent, not 0.
 */
function loggedCounts(diagnostics: readonly Diagnostic[]): Readonly<Record<string, number>> {
  const counts: Record<string, number> = {}
  for (const { code } of diagnostics) {
    if (LOGGED_DIAGNOSTICS.includes(code)) counts[code] = (counts[code] ?? 0) + 1
  }
  return counts
}
