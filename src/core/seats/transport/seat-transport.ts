/** How a seat sends one request. Behind this function the key is added, and the seat never sees it. */
import type { Blob } from 'node:buffer'
import type { LeakGuard } from './leak-guard'

export type SeatTransportRequest = {
  /** The vendor whose endpoint and key are used. */
  readonly provider: string
  readonly path: string
  readonly body: RequestBody
}

/** JSON text. A long one is a blob: made into one text, it would hold the event loop. It can be sent again. */
export type RequestBody = string | Blob

export function bodyBytes(body: RequestBody): number {
  return typeof body === 'string' ? Buffer.byteLength(body) : body.size
}

export type SeatTransportResponse = {
  readonly status: number
  /** Whether the status is 200 to 299. */
  readonly ok: boolean
  readonly contentType: MediaType | null
  readonly retryAfterMs: number | null
  /** Guards the key that this request used. */
  readonly leak: LeakGuard
  /** The decoded reply, in pieces that are never empty; nothing when the vendor refused. */
  readonly body: AsyncIterable<string>
  /** The beginning of a refusal's text; empty when the vendor did not refuse. */
  text(): Promise<string>
}

/** Throws a `SeatBridgeError`, a `SeatFailure`, or the abort error. */
export type SeatTransport = (
  request: SeatTransportRequest,
  options: { readonly signal: AbortSignal },
) => Promise<SeatTransportResponse>

export const MEDIA_TYPES = ['text/event-stream', 'application/json', 'text/plain'] as const
export type MediaType = (typeof MEDIA_TYPES)[number]

type SeatBridgeCode =
  | 'bridge_request_invalid'
  | 'provider_not_allowed'
  | 'path_not_allowed'
  | 'body_too_large'
  | 'key_missing'
  | 'key_malformed'
  | 'network'
  | 'redirect_refused'
  | 'bad_encoding'

export class SeatBridgeError extends Error {
  override readonly name = 'SeatBridgeError'

  constructor(
    readonly code: SeatBridgeCode,
    /** Of the code "network" only: a fixed word, never the text of an error. */
    readonly reason?: string,
  ) {
    super(code)
  }
}

/** The largest request body, in bytes of its UTF-8 form. */
export const DIRECT_MAX_BODY_BYTES = 28 * 1024 * 1024
