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
  /** The vendor never told the final counts: these are the most that the reply can have used. */
  readonly bound?: true
  /** The amount is open. Only older files have it; reading them gives such a row its bound. */
  readonly unmetered?: true
}
