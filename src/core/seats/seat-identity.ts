/** Fills up what a seat reports about itself. */
import type { SeatIdentity } from '../../shared/question/identity'

const NOT_REPORTED = 'not_reported'

type PartialSeatIdentity = Pick<SeatIdentity, 'slot' | 'displayName' | 'vendor' | 'requestedModelId'> &
  Partial<SeatIdentity>

/** What was not reported says so. */
export function completeIdentity(partial: PartialSeatIdentity): SeatIdentity {
  return {
    slot: partial.slot,
    displayName: partial.displayName,
    vendor: partial.vendor,
    requestedModelId: partial.requestedModelId,
    reportedModelId: partial.reportedModelId ?? NOT_REPORTED,
    thinking: partial.thinking ?? NOT_REPORTED,
    cliVersion: partial.cliVersion ?? NOT_REPORTED,
    fallback: partial.fallback ?? null,
    ...(partial.access === undefined ? {} : { access: partial.access }),
    ...(partial.billing === undefined ? {} : { billing: partial.billing }),
  }
}
