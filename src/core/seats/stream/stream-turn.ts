/**
 * What one attempt of a seat call has read from its vendor's stream so far. The readers of the two dialects
 * fill it, event by event.
 */
import type { UsageRow } from '../../../shared/question/usage'
import type { SeatFailureCause } from '../../../shared/seats/seat-failure-detail'
import { searchedTokensAtMost } from '../../pricing/usage-bound'
import type { SearchedAddresses } from '../chat-seat'
import { SeatFailure } from '../seat-failure'
import { type LeakGuard, NO_GUARD } from '../transport/leak-guard'
import { ContentBlocks } from './content-blocks'
import { type FoundSource, plainText } from './found-sources'

/** Texts are measured in UTF-16 units of the decoded reply. */
export const STREAM_LIMITS = Object.freeze({
  lineChars: 4 * 1024 * 1024,
  streamChars: 16 * 1024 * 1024,
  answerChars: 1024 * 1024,
  sources: 100,
  addresses: 2_000,
  searches: 50,
})

/** Token counts; null while the vendor has not reported one. */
export type TurnUsage = {
  /** Without the tokens that `cacheRead` counts. */
  input: number | null
  cacheRead: number | null
  cacheCreate: number | null
  output: number | null
}

export const NOTHING_TOLD: Readonly<TurnUsage> = Object.freeze({
  input: null,
  cacheRead: null,
  cacheCreate: null,
  output: null,
})

export type StreamTurn = {
  /** The answer so far, without the key. The seat appends to it; the readers never touch it. */
  text: string
  reportedModel: string | null
  /** The Anthropic dialect only. */
  readonly content: ContentBlocks
  readonly usage: TurnUsage
  /** Whether the dialect's last event has arrived. */
  terminal: boolean
  /** Why the model stopped, in the words of the Anthropic dialect. */
  stopReason: string | null
  usageFinal: boolean
  /** Whether the vendor has reported an error in place of a reply, or of its rest. */
  refused: boolean
  /** Whether the model has written anything, shown or not. */
  written: boolean
  /** What the model asked of its search tool, done or not. */
  readonly askedSearchIds: Set<string>
  /** The searches that count as made. */
  readonly searchIds: Set<string>
  /** Without the key, in the order of arrival, repeats included. */
  readonly found: FoundSource[]
  /** The addresses of all that was found, also beyond the room for sources. */
  readonly foundAddresses: Set<string>
  /** Whether a search beyond the limit was seen. */
  searchOver: boolean
  leak: LeakGuard
}

export function newTurn(): StreamTurn {
  return {
    text: '',
    reportedModel: null,
    content: new ContentBlocks(),
    usage: { ...NOTHING_TOLD },
    terminal: false,
    stopReason: null,
    usageFinal: false,
    refused: false,
    written: false,
    askedSearchIds: new Set(),
    searchIds: new Set(),
    found: [],
    foundAddresses: new Set(),
    searchOver: false,
    leak: NO_GUARD,
  }
}

const MODEL_NAME_MAX = 200

/** The model's name as it is kept: a line of sane length, without the key. */
export function reportedModelOf({ reportedModel, leak }: StreamTurn): string | null {
  return plainText(reportedModel, MODEL_NAME_MAX, leak.scrub)
}

const CUT_AT_LENGTH: readonly unknown[] = ['max_tokens', 'model_context_window_exceeded', 'pause_turn']

/** Whether the reply reached its own limits, or the end of what the model can hold. */
export function isCutAtLength({ stopReason }: Pick<StreamTurn, 'stopReason'>): boolean {
  return CUT_AT_LENGTH.includes(stopReason)
}

/** The addresses that the turn's searches found; null when the model asked for none. */
export function searchedAddressesOf({ askedSearchIds, foundAddresses }: StreamTurn): SearchedAddresses {
  return askedSearchIds.size === 0 && foundAddresses.size === 0 ? null : foundAddresses
}

/** Keeps a source while there is room. */
export function addFound(turn: StreamTurn, source: FoundSource | null): void {
  if (source === null) return
  addFoundAddress(turn, source.url)
  if (turn.found.length < STREAM_LIMITS.sources) turn.found.push(source)
}

export function addFoundAddress({ foundAddresses }: StreamTurn, address: string | null): void {
  if (address !== null && foundAddresses.size < STREAM_LIMITS.addresses) foundAddresses.add(address)
}

/** Notes that the model asks for a search. Its vendor stops what goes beyond the request, and the answer goes on. */
export function askSearch(turn: StreamTurn, id: string): void {
  if (turn.askedSearchIds.size < STREAM_LIMITS.searches) turn.askedSearchIds.add(id)
}

/** Counts a search as made, once; answers whether the turn did not hold its id before. */
export function addSearch(turn: StreamTurn, id: string): boolean {
  if (turn.searchIds.has(id)) return false
  if (turn.searchIds.size >= STREAM_LIMITS.searches) {
    turn.searchOver = true
    return false
  }
  turn.searchIds.add(id)
  return true
}

export type StreamErrorKind = { readonly cause: SeatFailureCause; readonly token: string }

/** The account has no credit left, which no wait brings back. */
export const BILLING_TOKEN = 'stream_billing'

/** An error that the vendor reported inside its stream. */
export function streamFailure({ cause, token }: StreamErrorKind): SeatFailure {
  const passes = cause === 'unreachable' || cause === 'quota'
  return new SeatFailure(cause, token, { retryable: passes && token !== BILLING_TOKEN })
}

/** What bounds the usage of a reply of which the vendor has not told all. */
export type OpenReply = {
  readonly promptTokens: number
  /** Whether the vendor may write the prompt to its cache, which can cost more than reading it. */
  readonly cachesPrompt: boolean
  readonly searches: number
  readonly outputTokens: number
}

/** The row that an attempt reports. `open` is null when the counts are final; null then means that there are none. */
export function usageOf(
  { input, cacheRead, cacheCreate, output }: Readonly<TurnUsage>,
  model: string | null,
  ts: number,
  open: OpenReply | null,
): UsageRow | null {
  const head = { type: 'usage', ts, ...(model === null ? {} : { model }) } as const
  const cached = cacheRead === null ? {} : { cached: cacheRead }
  const cacheWrite = cacheCreate ?? 0
  const read = (input ?? 0) + (cacheRead ?? 0)
  if (open !== null) {
    // Some vendors begin with a count of 0 and tell the real one at the end.
    const isTold = input !== null && read + cacheWrite > 0
    const untold = open.cachesPrompt ? [0, open.promptTokens] : [open.promptTokens, 0]
    const [prompt = 0, written = 0] = isTold ? [read, cacheWrite] : untold
    return {
      ...head,
      input: prompt + searchedTokensAtMost(prompt + written, open.searches),
      output: Math.max(open.outputTokens, output ?? 0),
      ...(isTold && cached),
      cacheWrite: written,
      bound: true,
    }
  }
  if ([input, cacheRead, cacheCreate, output].every((count) => count === null)) return null
  return {
    ...head,
    ...(input === null && cacheRead === null ? {} : { input: read }),
    ...(output === null ? {} : { output }),
    ...cached,
    cacheWrite,
  }
}
