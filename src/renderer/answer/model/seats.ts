/** Who really spoke for a slot in one version. The seat may have been switched, or fallen back, since. */
import type { SeatIdentity } from '../../../shared/question/identity'
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatPhase, SeatSlot } from '../../../shared/question/vocabulary'
import { SEAT_VENDOR_LABELS, type SeatVendor } from '../../../shared/seats/seat-providers'
import { SEAT_KEYS, type SeatKey } from '../../controls/signs'
import { landedSlots, phasesOf } from '../../selectors/version'
import { modelDisplayName } from '../../state/catalog/model-names'
import { seatName } from '../../texts/labels/seat-names'

type Role = 'answer' | 'organize' | 'check'

const PHASES: Readonly<Record<Role, readonly SeatPhase[]>> = Object.freeze({
  answer: ['initial', 'respond'],
  organize: ['organize', 'revise'],
  check: ['cross_check', 'incremental_review'],
})

/** The model that finished the slot's last call in that role. */
export function templateSeatName(
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
  role: Role = 'answer',
): string {
  const identity = completedCalls(view, version, slot).findLast(({ phase }) =>
    PHASES[role].includes(phase),
  )?.identity
  return identity ? modelDisplayName({ id: modelIdOf(identity) }) : seatName(view, slot)
}

export function vendorOf(view: QuestionView, version: VersionState, slot: SeatSlot): SeatVendor {
  const last = completedCalls(view, version, slot).findLast(({ identity }) => identity)
  return (last?.identity ?? view.seats[slot].provider).vendor
}

export function seatKeyOf(view: QuestionView, version: VersionState, slot: SeatSlot): SeatKey {
  return SEAT_KEYS[vendorOf(view, version, slot)]
}

export function seatProduct(view: QuestionView, version: VersionState, slot: SeatSlot): string {
  return SEAT_VENDOR_LABELS[vendorOf(view, version, slot)].product
}

/** The slot's first call that answers the user. */
export function answerRowOf(view: QuestionView, version: VersionState, slot: SeatSlot): PhaseRow | undefined {
  return phasesOf(view, version).find((call) => call.slot === slot && PHASES.answer.includes(call.phase))
}

/** The seats that answered, the earlier first. */
export function slotsByLanding(view: QuestionView, version: VersionState): SeatSlot[] {
  const endOf = (slot: SeatSlot) => answerRowOf(view, version, slot)?.endedAt ?? Number.MAX_VALUE
  return landedSlots(version).sort((one, other) => endOf(one) - endOf(other))
}

function completedCalls(view: QuestionView, version: VersionState, slot: SeatSlot): PhaseRow[] {
  return phasesOf(view, version).filter((call) => call.slot === slot && call.outcome === 'completed')
}

function modelIdOf({ reportedModelId, fallback, requestedModelId }: SeatIdentity): string {
  if (reportedModelId !== '' && reportedModelId !== 'not_reported') return reportedModelId
  return fallback?.to ?? requestedModelId
}
