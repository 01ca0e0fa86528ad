/**
 * Why a seat turn failed, as one line of text. Diagnostics and saved questions keep the line, and the window
 * reads the cause back out of it.
 */

export const CHAT_SEAT_FAILURE_CAUSES = [
  'quota',
  'signed_out',
  'bad_key',
  'cli_too_old',
  'unreachable',
  'timeout',
  'refused',
  'invalid_reply',
  'empty_reply',
  'non_json_reply',
  'cut_reply',
  'search_limit',
  'failed',
] as const
export type SeatFailureCause = (typeof CHAT_SEAT_FAILURE_CAUSES)[number]

export type SeatFailureNote = {
  readonly cause: SeatFailureCause
  /** Of a seat's local tool; told only together with the version that it needs. */
  readonly currentVersion?: string
  readonly minimumVersion?: string
  /** Milliseconds since the epoch; the line keeps whole seconds. */
  readonly resetsAt?: number
}

export function chatSeatFailureDetail(prefix: string, failure: SeatFailureNote): string {
  const { cause, currentVersion, minimumVersion, resetsAt } = failure
  const items = [prefix, `cause=${cause}`]
  if (currentVersion !== undefined && minimumVersion !== undefined) {
    items.push(`current=${currentVersion}`, `minimum=${minimumVersion}`)
  }
  if (resetsAt !== undefined && Number.isFinite(resetsAt) && resetsAt > 0) {
    items.push(`resets=${Math.floor(resetsAt / 1000)}`)
  }
  return items.join(' ')
}

/** What a failure line tells; null when it names no known cause. */
export function chatSeatFailureCause(detail: string | null | undefined): SeatFailureNote | null {
  const text = detail ?? ''
  const word = /(?:^|\s)cause=([a-z_]+)(?!\S)/.exec(text)?.[1]
  const cause = CHAT_SEAT_FAILURE_CAUSES.find((known) => known === word)
  if (cause === undefined) return null

  const currentVersion = /(?:^|\s)current=(\d+\.\d+\.\d+)(?!\S)/.exec(text)?.[1]
  const minimumVersion = /(?:^|\s)minimum=(\d+\.\d+\.\d+)(?!\S)/.exec(text)?.[1]
  const resets = /(?:^|\s)resets=(\d{9,11})(?!\S)/.exec(text)?.[1]
  return {
    cause,
    ...(currentVersion === undefined || minimumVersion === undefined
      ? {}
      : { currentVersion, minimumVersion }),
    ...(resets === undefined ? {} : { resetsAt: Number(resets) * 1000 }),
  }
}

/** The detail of a reply that did not fit its schema. */
export const INVALID_REPLY_DETAIL = chatSeatFailureDetail('reply_invalid', { cause: 'invalid_reply' })
