/** What a seat reports about itself; kept per call and per slot. */
import type { SeatSlot } from '../../shared/question'
import type { SeatVendor } from '../../shared/seat-providers'

const NOT_REPORTED = 'not_reported'

/** What a seat may do beside answering. */
export type SeatAccess = {
  readonly writesFiles: boolean
  readonly runsCommands: boolean
  readonly web: 'read_only_search' | 'none'
  readonly workspace: string | null
}

export type SeatIdentity = {
  readonly slot: SeatSlot
  readonly displayName: string
  readonly vendor: SeatVendor
  readonly requestedModelId: string
  readonly reportedModelId: string
  readonly thinking: string
  readonly cliVersion: string
  readonly fallback: { readonly from: string; readonly to: string; readonly reason: string } | null
  readonly access?: SeatAccess
  readonly billing?: string
}

export type PartialSeatIdentity = Pick<SeatIdentity, 'slot' | 'displayName' | 'vendor' | 'requestedModelId'> &
  Partial<SeatIdentity>

/** The full identity: what was not reported says so. */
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
