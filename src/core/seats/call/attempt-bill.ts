/**
 * What one attempt costs. The most that it can cost is on disk before the request leaves, and gives way to what the
 * vendor tells. A reply that ended without its counts gets a bound of its own, closer than the first one.
 *
 * Each search has the model read everything once more, so the searches that were offered and are never made would cost
 * the most of all. What is on disk covers those that have begun and the next one.
 */
import { outputTokensAtMost } from '../../pricing/usage-bound'
import { SeatFailure } from '../seat-failure'
import {
  NOTHING_TOLD,
  reportedModelOf,
  type StreamTurn,
  type TurnUsage,
  usageOf,
} from '../stream/stream-turn'
import { CONSENT_SEAT_TOKENS } from '../transport/consent-gate'
import { SeatBridgeError } from '../transport/seat-transport'
import { neverReached } from '../transport/vendor-network'
import type { SeatCallMarks } from './call-marks'

/**
 * How an attempt ended for its vendor: it never came to a reply, it was heard to stop, or it may have gone on writing
 * to a connection that was no longer there.
 */
export type AttemptEnd = 'unanswered' | 'heard' | 'unheard'

type Asked = {
  readonly model: string
  readonly promptTokens: number
  readonly cachesPrompt: boolean
  /** The searches that were offered. */
  readonly searches: number
  readonly maxOutputTokens: number
  readonly marks: Pick<SeatCallMarks, 'usage' | 'openUsage'>
  /** Milliseconds since the epoch. */
  readonly now: () => number
}

export class AttemptBill {
  private leftAt = 0
  private searchesCovered = 0

  constructor(private readonly asked: Asked) {}

  /** Resolves when the request may leave. */
  async open(): Promise<void> {
    await this.cover(0, NOTHING_TOLD)
    this.leftAt = this.asked.now()
  }

  /** To be called with all that arrives. The reply does not wait for the disk. */
  follow({ askedSearchIds, usage }: Pick<StreamTurn, 'askedSearchIds' | 'usage'>): void {
    const { searchesCovered: covered, asked } = this
    if (askedSearchIds.size >= covered && covered < asked.searches)
      void this.cover(askedSearchIds.size, usage)
  }

  /** `begun` says whether the vendor had begun to answer. */
  close(turn: StreamTurn, end: AttemptEnd, begun: boolean): void {
    const { marks } = this.asked
    const row = this.isFree(turn, end) ? null : this.rowOf(turn, end, begun)
    if (row !== null) marks.usage(row)
    void marks.openUsage(null)
  }

  private async cover(searchesBegun: number, told: Readonly<TurnUsage>): Promise<void> {
    const { model, promptTokens, cachesPrompt, maxOutputTokens, marks, now } = this.asked
    this.searchesCovered = Math.min(searchesBegun + 1, this.asked.searches)
    const most = {
      promptTokens,
      cachesPrompt,
      searches: this.searchesCovered,
      outputTokens: maxOutputTokens,
    }
    await marks.openUsage(usageOf(told, model, now(), most))
  }

  private isFree({ usageFinal, refused, written, text }: StreamTurn, end: AttemptEnd): boolean {
    return end === 'unanswered' || (refused && !usageFinal && !written && text === '')
  }

  private rowOf(turn: StreamTurn, end: AttemptEnd, begun: boolean) {
    const { promptTokens, cachesPrompt, searches, maxOutputTokens, now } = this.asked
    const { usage, usageFinal, askedSearchIds, text } = turn
    const model = reportedModelOf(turn)
    if (usageFinal) return usageOf(usage, model, now(), null)
    // A vendor that works on a reply has begun to send it, and tells of its searches.
    const heardMs = begun ? now() - this.leftAt : 0
    const ranMs = end === 'unheard' ? Number.POSITIVE_INFINITY : heardMs
    return usageOf(usage, model, now(), {
      promptTokens,
      cachesPrompt,
      searches: Math.min(askedSearchIds.size, searches),
      outputTokens: outputTokensAtMost(maxOutputTokens, ranMs, text.length),
    })
  }
}

/** Whether a request that failed without a reply never came to its vendor. */
export function neverArrived(error: unknown): boolean {
  if (error instanceof SeatFailure) return !error.message.includes(CONSENT_SEAT_TOKENS.revoked)
  return error instanceof SeatBridgeError && (error.code !== 'network' || neverReached(error.reason))
}
