/** Where a version waits when its seats failed for a reason that time can heal. */
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatVendor } from '../../../../shared/seats/seat-providers'

export type WaitKind = 'network' | 'auth' | 'quota'

export type WaitRequest = {
  readonly kind: WaitKind
  /** The seats that wait. */
  readonly slots: readonly SeatSlot[]
  readonly vendors: readonly SeatVendor[]
  /** The vendors of the question's other seats. */
  readonly others: readonly SeatVendor[]
  /** Milliseconds since the epoch. */
  readonly resetsAt?: number
  /** How many waits came before this one without a call completing since. */
  readonly tries: number
}

export interface ChatWaitGate {
  /** Ends at the latest when the signal aborts. `onKind` tells that the reason for waiting has changed. */
  wait(
    request: WaitRequest,
    signal: AbortSignal,
    onKind: (kind: WaitKind) => void,
  ): Promise<'clear' | 'aborted'>
}
