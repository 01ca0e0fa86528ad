/** Small signs of state. Each state differs in shape as well as in colour, and stands beside words that say it. */
import type { ComponentProps } from 'react'
import { tableOf } from '../../shared/basics/tables'
import { SEAT_VENDORS, type SeatVendor, VENDORS } from '../../shared/seats/vendors'
import type { LampKind } from '../selectors/stages'
import './signs.css'

/** Ring, half and dot. An active lamp breathes inside an element of the class "is-running". */
export function Lamp({ lamp }: { readonly lamp: LampKind }) {
  return <i className="lamp" data-lamp={lamp} aria-hidden />
}

/** Words behind a dot (ok), a triangle (warn) or a ring (none). */
export function StateText({
  state,
  ...rest
}: ComponentProps<'span'> & { readonly state: 'ok' | 'warn' | 'none' }) {
  return <span data-dot={state} {...rest} />
}

/** The names under which the tokens hold each vendor's colour. */
export const SEAT_KEYS = tableOf(SEAT_VENDORS, (vendor) => VENDORS[vendor].colour)

export type SeatKey = (typeof SEAT_KEYS)[SeatVendor]

export function VendorDot({ vendor }: { readonly vendor: SeatVendor }) {
  return <i className="seat-dot" data-seat={SEAT_KEYS[vendor]} aria-hidden />
}
