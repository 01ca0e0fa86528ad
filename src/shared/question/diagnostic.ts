import type { SeatSlot } from './vocabulary'

/** What a step dropped of a reply or could not do. Kept per version, in order; never thrown. */
export type Diagnostic = {
  readonly code: string
  /** Null when no seat is concerned. */
  readonly slot: SeatSlot | null
  readonly detail: string
}
