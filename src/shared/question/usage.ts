/** The token usage of one attempt of a seat call, as the seat reports it and the timing report keeps it. */
export type UsageRow = {
  readonly type: 'usage'
  /** Milliseconds since the epoch. */
  readonly ts: number
  readonly model?: string
  /** Input tokens, cache reads included. */
  readonly input?: number
  readonly output?: number
  /** Cache reads, a part of `input`. */
  readonly cached?: number
  /** Tokens written to the vendor's cache; present whenever the usage is final, 0 included. */
  readonly cacheWrite?: number
  /** The cost as the vendor reported it. No seat writes it; a stored question may carry it. */
  readonly costUsd?: number
  /** The usage is not final: the amount is open. */
  readonly unmetered?: true
}
