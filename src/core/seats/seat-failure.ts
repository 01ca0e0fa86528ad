/** The one error in which every failed seat turn ends. */
import { chatSeatFailureDetail, type SeatFailureCause } from '../../shared/seats/seat-failure-detail'

type SeatFailureFacts = {
  /** Whether the seat may make another attempt. */
  readonly retryable: boolean
  /** The delay that the vendor asked for, in milliseconds. */
  readonly retryAfterMs?: number
  /** When a quota is expected to allow calls again, in milliseconds since the epoch. */
  readonly resetsAt?: number
}

/** The message carries the cause and the detail word, and never a text from outside. */
export class SeatFailure extends Error {
  override readonly name = 'SeatFailure'
  /** Whether it cut a reply that had begun, which a seat does not ask for again by itself. */
  hasCutReply = false
  readonly retryable: boolean
  readonly retryAfterMs: number | undefined
  readonly resetsAt: number | undefined

  constructor(
    readonly failureCause: SeatFailureCause,
    detail: string,
    facts: SeatFailureFacts,
  ) {
    super(
      chatSeatFailureDetail(`api turn failed (${detail})`, { cause: failureCause, resetsAt: facts.resetsAt }),
    )
    this.retryable = facts.retryable
    this.retryAfterMs = facts.retryAfterMs
    this.resetsAt = facts.resetsAt
  }
}

const NETWORK_CHANGED_DETAIL = 'network_changed'
const STREAM_INTERRUPTED_DETAIL = 'stream_interrupted'
/** The reply is not what a stream of events must be: broken text, or an event that is no JSON object. */
export const CORRUPT_STREAM_DETAIL = 'stream_corrupt'

/** What the network says when the machine, and not the vendor, went away. */
const NETWORK_CHANGED_WORDS: readonly unknown[] = [
  'net::ERR_INTERNET_DISCONNECTED',
  'net::ERR_NETWORK_CHANGED',
  'net::ERR_NETWORK_IO_SUSPENDED',
]

/** Faults of the request itself: the same request would fail again. */
const REQUEST_FAULTS: readonly unknown[] = [
  'provider_not_allowed',
  'path_not_allowed',
  'body_too_large',
  'bridge_request_invalid',
  'redirect_refused',
]

/** Any thrown value as a seat failure. `started` tells whether the reply had begun. */
export function toFailure(error: unknown, progress?: { readonly started: boolean }): SeatFailure {
  if (error instanceof SeatFailure) return error
  const code = fieldOf(error, 'code')
  if (code === 'key_missing' || code === 'key_malformed')
    return new SeatFailure('bad_key', code, { retryable: false })
  if (typeof code === 'string' && REQUEST_FAULTS.includes(code)) {
    return new SeatFailure('failed', code, { retryable: false })
  }
  if (code === 'bad_encoding') return new SeatFailure('failed', CORRUPT_STREAM_DETAIL, { retryable: true })

  return new SeatFailure('unreachable', networkDetail(error, progress?.started === true), { retryable: true })
}

function networkDetail(error: unknown, started: boolean): string {
  if (isNetworkChanged(error)) return NETWORK_CHANGED_DETAIL
  const word = networkWord(error)
  if (typeof word === 'string' && word.startsWith('net::ERR_CERT_')) return 'certificate'
  return started ? STREAM_INTERRUPTED_DETAIL : 'network'
}

export function isNetworkChanged(error: unknown): boolean {
  return NETWORK_CHANGED_WORDS.includes(networkWord(error))
}

function networkWord(error: unknown): unknown {
  return fieldOf(error, fieldOf(error, 'code') === 'network' ? 'reason' : 'message')
}

/** A field of a thrown value of any kind; a field that cannot be read counts as absent. */
function fieldOf(value: unknown, name: string): unknown {
  try {
    return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined
  } catch {
    return undefined
  }
}
