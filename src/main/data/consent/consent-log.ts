/** What the consent code writes to the main log: never a text of the user's, a key or a path. */
import type { ConsentRefusalReason } from '../../../core/seats/transport/consent-gate'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import { attempt } from '../../observe/attempt'

/** A decision names no provider when it was asked about a name that is no vendor's. */
export type ConsentEvent =
  | { readonly event: 'consent.allow'; readonly provider?: SeatVendor }
  | {
      readonly event: 'consent.deny'
      readonly provider?: SeatVendor
      readonly reason: ConsentRefusalReason
    }
  | { readonly event: 'consent.store.unreadable'; readonly reason: string }
  | {
      readonly event:
        | 'consent.store.set_aside'
        | 'consent.store.write_failed'
        | 'consent.notify_failed'
        | 'consent.push_invalid'
        | 'consent.push_failed'
    }

export type ConsentLog = (event: ConsentEvent) => void

/** A log that fails changes no decision. */
export function unfailingLog(log: ConsentLog | undefined): ConsentLog {
  return (event) => attempt(() => log?.(event))
}
