/**
 * One event of a vendor's stream as parsed JSON, and the only ways in which its fields are read: a field of
 * the wrong kind counts as absent, so that it never fails the stream.
 */
import { isRecord } from '../../../shared/basics/is-record'
import { itemsOf } from '../../../shared/basics/items-of'
import { parseJson } from '../../../shared/basics/parse-json'
import { CORRUPT_STREAM_DETAIL, SeatFailure } from '../seat-failure'

export type Payload = Readonly<Record<string, unknown>>

const NOTHING: Payload = Object.freeze({})

/** Throws the seat failure of a corrupt stream for anything but a JSON object. */
export function parse(payload: string): Payload {
  const value = parseJson(payload)
  if (!isRecord(value)) throw new SeatFailure('failed', CORRUPT_STREAM_DETAIL, { retryable: true })
  return value
}

export function obj(value: unknown): Payload {
  return isRecord(value) ? value : NOTHING
}

export const list = itemsOf

export function str(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}

/** A count: finite and not negative. */
export function num(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : null
}
