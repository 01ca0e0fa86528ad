/** Who really spoke for a slot in one version. The seat may have been switched, or fallen back, since. */
import type { SeatIdentity } from '../../../shared/question/identity'
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatPhase, SeatSlot } from '../../../shared/question/vocabulary'
import { SEAT_VENDOR_LABELS, type SeatProvider, type SeatVendor } from '../../../shared/seats/seat-providers'
import { SEAT_KEYS, type SeatKey } from '../../controls/signs'
import { landedSlots, phasesOf } from '../../selectors/version'
import { modelDisplayName } from '../../state/catalog/model-names'
import { modelOf, seatName } from '../../texts/labels/seat-names'

/** What a seat wrote a text as. The text goes by the name of the model that wrote it, which may have left the seat since. */
type Role = 'answer' | 'check' | 'organize' | 'review'

const PHASES: Readonly<Record<Role, readonly SeatPhase[]>> = Object.freeze({
  answer: ['initial', 'respond'],
  check: ['cross_check'],
  organize: ['organize', 'revise'],
  review: ['incremental_review'],
})

/** The model that finished the slot's last call in that role; before one has, the model that sits there. */
export function templateSeatName(
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
  role: Role = 'answer',
): string {
  const writer = writerOf(view, version, slot, role)
  if (writer) return modelDisplayName({ id: modelIdOf(writer) })
  const before = seatedUntilSwitch(view, version, slot)
  return before === undefined ? seatName(view, slot) : modelOf(before)
}

export function vendorOf(
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
  role: Role = 'answer',
): SeatVendor {
  const seated = writerOf(view, version, slot, role) ?? seatedUntilSwitch(view, version, slot)
  return (seated ?? view.seats[slot].provider).vendor
}

export function seatKeyOf(view: QuestionView, version: VersionState, slot: SeatSlot): SeatKey {
  return SEAT_KEYS[vendorOf(view, version, slot)]
}

export function seatProduct(view: QuestionView, version: VersionState, slot: SeatSlot, role?: Role): string {
  return SEAT_VENDOR_LABELS[vendorOf(view, version, slot, role)].product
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

function writerOf(
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
  role: Role,
): SeatIdentity | null | undefined {
  return phasesOf(view, version).findLast(
    (call) => call.slot === slot && call.outcome === 'completed' && PHASES[role].includes(call.phase),
  )?.identity
}

/** Who had the seat during this version, if it was switched in a later one. Undefined if the seat is still the same. */
function seatedUntilSwitch(
  { seatSwitches = [] }: QuestionView,
  { snapshot }: VersionState,
  slot: SeatSlot,
): SeatProvider | undefined {
  return seatSwitches.find((each) => each.slot === slot && each.questionVersion > snapshot.questionVersion)
    ?.from
}

function modelIdOf({ reportedModelId, fallback, requestedModelId }: SeatIdentity): string {
  if (reportedModelId !== '' && reportedModelId !== 'not_reported') return reportedModelId
  return fallback?.to ?? requestedModelId
}
