/**
 * What one attempt of a seat call has read from its vendor's stream so far. The readers of the two dialects
 * fill it, event by event.
 */
import type { UsageRow } from '../../../shared/question/usage'
import type { SeatFailureCause } from '../../../shared/seats/seat-failure-detail'
import { SeatFailure } from '../seat-failure'
import { type LeakGuard, NO_GUARD } from '../transport/leak-guard'
import type { FoundSource } from './found-sources'

/** Texts are measured in UTF-16 units of the decoded reply. */
export const STREAM_LIMITS = Object.freeze({
  lineChars: 4 * 1024 * 1024,
  streamChars: 16 * 1024 * 1024,
  answerChars: 1024 * 1024,
  sources: 100,
  searches: 50,
})

/** Token counts; null while the vendor has not reported one. */
type TurnUsage = {
  /** Without the tokens that `cacheRead` counts. */
  input: number | null
  cacheRead: number | null
  cacheCreate: number | null
  output: number | null
}

export type StreamTurn = {
  /** The answer so far, without the key. The seat appends to it; the readers never touch it. */
  text: string
  reportedModel: string | null
  readonly usage: TurnUsage
  /** Whether the dialect's last event has arrived. */
  terminal: boolean
  /** Why the model stopped; the Anthropic dialect only. */
  stopReason: string | null
  usageFinal: boolean
  /** The searches that the model asked for, made or not. */
  readonly askedSearchIds: Set<string>
  /** The searches that count as made. */
  readonly searchIds: Set<string>
  /** Without the key, in the order of arrival, repeats included. */
  readonly found: FoundSource[]
  /** Whether a search beyond the limit was seen. */
  searchOver: boolean
  leak: LeakGuard
}

export function newTurn(): StreamTurn {
  return {
    text: '',
    reportedModel: null,
    usage: { input: null, cacheRead: null, cacheCreate: null, output: null },
    terminal: false,
    stopReason: null,
    usageFinal: false,
    askedSearchIds: new Set(),
    searchIds: new Set(),
    found: [],
    searchOver: false,
    leak: NO_GUARD,
  }
}

/** Keeps a source while there is room. */
export function addFound(turn: StreamTurn, source: FoundSource | null): void {
  if (source !== null && turn.found.length < STREAM_LIMITS.sources) turn.found.push(source)
}

/** Notes that the model asks for a search; answers whether the turn has room for it. */
export function askSearch(turn: StreamTurn, id: string): boolean {
  if (turn.askedSearchIds.size >= STREAM_LIMITS.searches && !turn.askedSearchIds.has(id)) {
    turn.searchOver = true
    return false
  }
  turn.askedSearchIds.add(id)
  return true
}

/** Counts a search as made, once; answers whether the turn holds its id. */
export function addSearch(turn: StreamTurn, id: string): boolean {
  if (!askSearch(turn, id)) return false
  turn.searchIds.add(id)
  return true
}

/** An error that the vendor reported inside its stream. */
export function streamFailure(error: {
  readonly cause: SeatFailureCause
  readonly token: string
}): SeatFailure {
  return new SeatFailure(error.cause, error.token, {
    retryable: error.cause === 'unreachable' || error.cause === 'quota',
  })
}

/**
 * The row that an attempt reports, or null when there is nothing to tell. `complete` says that the counts are
 * final. `ceiling` is the output to charge at least when a cancelled attempt leaves it open.
 */
export function usageOf(
  usage: Readonly<TurnUsage>,
  model: string | null,
  ts: number,
  complete: boolean,
  ceiling?: number,
): UsageRow | null {
  const { input, cacheRead, cacheCreate, output } = usage
  const head = { type: 'usage', ts, ...(model === null ? {} : { model }) } as const
  const cached = cacheRead === null ? {} : { cached: cacheRead }

  if (!complete && ceiling !== undefined && input !== null && cacheCreate !== null) {
    return {
      ...head,
      input: input + (cacheRead ?? 0),
      output: Math.max(ceiling, output ?? 0),
      ...cached,
      cacheWrite: cacheCreate,
    }
  }
  if (complete && [input, cacheRead, cacheCreate, output].every((count) => count === null)) return null
  return {
    ...head,
    ...(input === null && cacheRead === null ? {} : { input: (input ?? 0) + (cacheRead ?? 0) }),
    ...(output === null ? {} : { output }),
    ...cached,
    ...(complete ? { cacheWrite: cacheCreate ?? 0 } : { unmetered: true }),
  }
}
