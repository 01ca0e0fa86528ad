/** What a seat reports about itself; kept per call and per slot. */
import type { SeatVendor } from '../seats/seat-providers'
import type { SeatSlot } from './vocabulary'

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
