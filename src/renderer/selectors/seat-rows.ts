/** What each seat is doing in a version, read from its calls. */
import type { PhaseRow } from '../../shared/question/timing'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import { otherSlot, type SeatPhase, type SeatSlot } from '../../shared/question/vocabulary'
import { judgedClaims, openFindings } from './findings'
import type { LampKind } from './stages'
import { callsOfSteps, checkOf, slotsOf } from './version'

const PHASE_STATES = Object.freeze({
  initial: { running: 'answering', completed: 'answered' },
  respond: { running: 'answering', completed: 'answered' },
  cross_check: { running: 'checking', completed: 'checked' },
  evidence: { running: 'searching', completed: 'checked' },
  source_confirm: { running: 'confirming', completed: 'checked' },
  organize: { running: 'organizing', completed: 'organized' },
  incremental_review: { running: 'reviewing', completed: 'reviewed' },
  revise: { running: 'organizing', completed: 'organized' },
} as const satisfies Record<SeatPhase, { running: string; completed: string }>)

type SeatState = 'waiting' | 'failed' | 'stopped' | (typeof PHASE_STATES)[SeatPhase]['running' | 'completed']

export type SeatStateRow = {
  readonly slot: SeatSlot
  readonly state: SeatState
  readonly lamp: LampKind
  readonly endedBy?: PhaseRow['endedBy']
  readonly startedAt: number | null
  readonly endedAt: number | null
  /** The claims of the other seat's first answer. */
  readonly peerClaims: number
  /** Of those, the ones on which this seat's check passed a verdict. */
  readonly judged: number
  /** The open findings of this seat's check. */
  readonly toVerify: number
  /** This seat's check also looked at the other's conclusion. */
  readonly withConclusion: boolean
}

export function seatRows(view: QuestionView, version: VersionState): SeatStateRow[] {
  const calls = callsOfSteps(view, version)
  return slotsOf(view).map((slot) => {
    const own = calls.filter((row) => row.slot === slot)
    // What began first comes first: a seat can check the other's answer while it still writes its own.
    const call = own.find(({ outcome }) => outcome === 'running') ?? own.at(-1)
    const check = checkOf(version, slot)
    return {
      slot,
      state: call === undefined ? 'waiting' : stateOf(call),
      lamp: call?.outcome === 'failed' ? 'todo' : call?.outcome === 'completed' ? 'done' : 'active',
      ...(call?.endedBy === undefined ? {} : { endedBy: call.endedBy }),
      startedAt: call?.startedAt ?? null,
      endedAt: call?.endedAt ?? null,
      peerClaims: version.initial[otherSlot(slot)]?.claims.length ?? 0,
      judged: check === undefined ? 0 : judgedClaims(version, check).length,
      toVerify: check === undefined ? 0 : openFindings(version, check).length,
      withConclusion: check?.conclusionFindings !== undefined,
    }
  })
}

function stateOf({ outcome, phase }: PhaseRow): SeatState {
  if (outcome === 'failed') return 'failed'
  if (outcome === 'aborted') return 'stopped'
  return PHASE_STATES[phase][outcome]
}
