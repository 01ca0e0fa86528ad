/**
 * A vendor in virtual time that writes at a pace, thinks unseen, searches, fails in every way, and bills to the token
 * what it has read and written until it learns that nobody listens. Its replies move the clock on.
 */
import { entryCostUsd } from '../../../src/core/pricing/seat-metering'
import { abortError } from '../../../src/core/seats/call/abort'
import { NO_GUARD } from '../../../src/core/seats/transport/leak-guard'
import {
  SeatBridgeError,
  type SeatTransport,
  type SeatTransportResponse,
} from '../../../src/core/seats/transport/seat-transport'
import type { SeatVendor } from '../../../src/shared/seats/seat-providers'
import type { HandClock } from '../hand-clock'
import { pick, type Random } from '../mangle'
import { type BilledInput, InputBill } from './input-bill'

/**
 * 'whole' fills three of the ten entries, so that even odds give an undisturbed reply three times
 * in ten.
 */
const FATES = [
  ...(['whole', 'whole', 'whole'] as const),
  ...(['refused', 'unreachable', 'overloaded'] as const),
  /** In the middle of its work: before any reply, with an error, by ending, or by falling silent. */
  ...(['reset', 'failing', 'ending', 'silent'] as const),
]
/** The shortest silence with which a seat ends a reply. */
const SEAT_PATIENCE_MS = 90_000
/**
 * What each search takes, and also the longest wait before a job starts.
 */
const SEARCH_MS = 3_000

/** What a request is going to make the vendor do. Counts are tokens, times milliseconds since the epoch. */
type Job = {
  /** By the searches made. */
  readonly inputAfter: (searches: number) => BilledInput
  readonly searches: number
  /** Written first, and never shown. */
  readonly thinking: number
  /**
   * Includes the thinking, and is already cut to the limit of the request.
   */
  readonly output: number
  readonly perMs: number
  readonly charactersPerToken: number
  readonly startedAt: number
  readonly endedAt: number
}

type Timed = { readonly at: number; readonly event: string }

export class HonestVendor {
  /** In US dollars, at list price. */
  billed = 0
  /**
   * Lives as long as the vendor, because what one request writes to the cache makes the next one
   * cheaper.
   */
  private readonly inputs: InputBill

  constructor(
    private readonly vendor: SeatVendor,
    private readonly model: string,
    private readonly clock: HandClock,
    private readonly random: Random,
  ) {
    this.inputs = new InputBill(vendor)
  }

  /**
   * The first three fates end before a job is made: they cost nothing and leave clock and cache
   * alone. A reset is billed here, a streamed reply only when its stream ends or is given up, so
   * `billed` is complete once the body has been read to its end or closed.
   */
  readonly transport: SeatTransport = async ({ body }, { signal }) => {
    const fate = pick(FATES, this.random)
    if (fate === 'refused') return response(503, [])
    if (fate === 'unreachable') throw new SeatBridgeError('network', 'net::ERR_CONNECTION_REFUSED')
    if (fate === 'overloaded') return response(200, [data(this.failure)])

    const job = this.newJob(JSON.parse(typeof body === 'string' ? body : await body.text()))
    const cutAt = job.startedAt + this.random() * (job.endedAt - job.startedAt)
    if (fate !== 'reset') return response(200, this.stream(job, fate ?? 'whole', cutAt, signal))
    // It begins a reply as soon as it begins to work, so hardly anything can go unseen.
    const goesOn = this.moveOn(job.startedAt + this.random() * 1_000, signal)
    // Billed although the seat sees no reply: the work was done by then.
    this.bill(job, this.unheardUntil(signal))
    throw goesOn ? new SeatBridgeError('network', 'net::ERR_CONNECTION_RESET') : abortError()
  }

  private async *stream(job: Job, fate: string, cutAt: number, signal: AbortSignal) {
    // Null means that the vendor works on until it learns of the hang-up; only the silent fate
    // sets a time of its own.
    let until: number | null = null
    try {
      for (const { at, event } of this.schedule(job)) {
        if (fate !== 'whole' && at > cutAt) break
        // The clock has to reach the event's time before the event is handed out, and the seat may
        // hang up on the way.
        if (!this.moveOn(at, signal)) throw abortError()
        yield event
      }
      // The last event has moved the clock to `endedAt` by now, so the full job is billed.
      if (fate === 'whole') return
      if (!this.moveOn(cutAt, signal)) throw abortError()
      if (fate === 'failing') yield data(this.failure)
      if (fate !== 'silent') return
      // Has no end of its own: it returns when the signal is aborted, so something has to hang up
      // as the clock moves on.
      this.moveOn(Number.POSITIVE_INFINITY, signal)
      // It has stalled, unless the line is dead: then its end is not heard either, and the vendor writes to its own.
      until = this.clock.now() - cutAt >= SEAT_PATIENCE_MS ? job.endedAt : cutAt
      throw abortError()
    } finally {
      // Runs once for each stream that was begun, whether it ends, throws or is closed early by
      // its reader.
      this.bill(job, until ?? this.unheardUntil(signal))
    }
  }

  /** False as soon as the seat has hung up. */
  private moveOn(until: number, signal: AbortSignal): boolean {
    // Goes in steps of at most a second, so that a hang-up is noticed soon after it happens and
    // not at the end of a long wait. A time already past moves nothing.
    while (!signal.aborted && this.clock.now() < until) {
      this.clock.advance(Math.min(1_000, until - this.clock.now()))
    }
    return !signal.aborted
  }

  private unheardUntil({ aborted }: AbortSignal): number {
    return this.clock.now() + (aborted ? this.random() * 1_500 : 0)
  }

  /**
   * Settles the whole course of the job in advance. Schedule and bill both work from it, so that
   * they agree however early the reply breaks off.
   */
  private newJob(body: Record<string, unknown>): Job {
    const [tool] = Array.isArray(body['tools']) ? body['tools'] : []
    // The limit on searches stands on the body or on the first tool; without either there are
    // none. With 5 offered, a draw of 0.8 gives floor(0.8 × 6) = 4 searches.
    const offered = Number(body['max_tool_calls'] ?? tool?.max_uses ?? 0)
    if (this.random() < 0.5) this.inputs.forget()
    const inputAfter = this.inputs.open(body, this.random())
    const found = Math.floor(this.random() * 7_000)
    // Squaring favours short thinking: a draw of 0.5 gives 7,500 tokens, not 15,000.
    const thinking = Math.floor(this.random() ** 2 * 30_000)
    const limit = Number(body['max_tokens'] ?? body['max_output_tokens'])
    // At least one token follows the thinking unless the limit forbids it. With a limit of 4,000
    // and 7,500 tokens of thinking, all 4,000 are spent unseen.
    const output = Math.min(limit, thinking + 1 + Math.floor(this.random() * 8_000))
    const perMs = 0.02 + this.random() * 0.23
    const searches = Math.floor(this.random() * (offered + 1))
    const startedAt = this.clock.now() + this.random() * SEARCH_MS
    return {
      inputAfter: (made) => inputAfter(made, found),
      searches,
      thinking,
      output,
      perMs,
      charactersPerToken: 1 + this.random() * 4,
      startedAt,
      endedAt: startedAt + searches * SEARCH_MS + output / perMs,
    }
  }

  private bill(job: Job, until: number): void {
    const usage = { type: 'usage', ts: 0, ...this.usageOf(job, until) } as const
    // A model without a price turns the total into NaN for good, so that it cannot pass for a
    // smaller sum.
    this.billed += entryCostUsd(this.vendor, this.model, usage) ?? Number.NaN
  }

  /**
   * What was done by `until`: searches come first, writing after them. With 2 searches and 0.1
   * tokens per ms, 10,000 ms give both searches and (10,000 − 6,000) × 0.1 = 400 tokens. Nothing
   * is counted before the start or beyond the job.
   */
  private usageOf({ inputAfter, ...job }: Job, until: number) {
    const ranMs = Math.max(0, until - job.startedAt)
    const searches = Math.min(job.searches, Math.floor(ranMs / SEARCH_MS))
    return {
      ...inputAfter(searches),
      output: Math.min(job.output, Math.floor((ranMs - searches * SEARCH_MS) * job.perMs)),
    }
  }

  private schedule(job: Job): readonly Timed[] {
    const { startedAt, endedAt, searches, thinking, charactersPerToken, perMs } = job
    const events: Timed[] = [{ at: startedAt, event: this.opening(job) }]
    for (let search = 0; search < searches; search += 1) {
      events.push({ at: startedAt + search * SEARCH_MS, event: this.search(`search-${search}`) })
    }
    // No event falls into the thinking, so the seat hears nothing meanwhile. If the limit was used
    // up by thinking, this is not before `endedAt`, and the loop adds no text.
    const thoughtAt = startedAt + searches * SEARCH_MS + thinking / perMs
    for (let from = thoughtAt; from < endedAt; ) {
      const at = Math.min(endedAt, from + 500 + this.random() * 10_000)
      // Each piece is as long as its time allows: 2,000 ms at 0.1 tokens per ms and 3 characters a
      // token make 600 characters.
      events.push({ at, event: this.text('x'.repeat(Math.ceil((at - from) * perMs * charactersPerToken))) })
      from = at
    }
    return [...events, { at: endedAt, event: this.ending(job) }]
  }

  private get isOpenAi(): boolean {
    return this.vendor === 'openai'
  }

  private get failure(): object {
    return this.isOpenAi
      ? { type: 'response.failed', response: { error: { code: 'server_error' } } }
      : { type: 'error', error: { type: 'overloaded_error' } }
  }

  private opening({ inputAfter }: Job): string {
    return this.isOpenAi
      ? data(
          { type: 'response.created', response: { model: this.model } },
          { type: 'response.output_item.added', item: { type: 'reasoning' } },
        )
      : data(
          { type: 'message_start', message: { model: this.model, usage: anthropicInput(inputAfter(0)) } },
          { type: 'content_block_start', content_block: { type: 'thinking' } },
        )
  }

  private search(id: string): string {
    return this.isOpenAi
      ? data({ type: 'response.output_item.added', item: { type: 'web_search_call', id } })
      : data({
          type: 'content_block_start',
          content_block: { type: 'server_tool_use', name: 'web_search', id },
        })
  }

  private text(text: string): string {
    return this.isOpenAi
      ? data({ type: 'response.output_text.delta', delta: text })
      : data({ type: 'content_block_delta', delta: { type: 'text_delta', text } })
  }

  private ending(job: Job): string {
    const { output: output_tokens, ...billed } = this.usageOf(job, job.endedAt)
    if (this.isOpenAi) {
      const { input, cached, cacheWrite } = billed
      const input_tokens_details = { cached_tokens: cached, cache_write_tokens: cacheWrite }
      // OpenAI's total includes what was read from and written to the cache, whereas `input` here
      // leaves out the written part. An input of 5,000 with 4,000 cached and 1,000 written is
      // reported as 6,000.
      const usage = { input_tokens: input + cacheWrite, input_tokens_details, output_tokens }
      return data({ type: 'response.completed', response: { usage } })
    }
    const usage = { ...anthropicInput(billed), output_tokens }
    return data(
      { type: 'message_delta', delta: { stop_reason: 'max_tokens' }, usage },
      { type: 'message_stop' },
    )
  }
}

/**
 * Anthropic reports three separate counts, so the cached part is taken out of the input: 5,000
 * with 4,000 cached leaves 1,000.
 */
function anthropicInput({ input, cached, cacheWrite }: BilledInput) {
  return {
    input_tokens: input - cached,
    cache_read_input_tokens: cached,
    cache_creation_input_tokens: cacheWrite,
  }
}

function data(...events: readonly object[]): string {
  return events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join('')
}

function response(status: number, body: Iterable<string> | AsyncIterable<string>): SeatTransportResponse {
  return {
    status,
    ok: status === 200,
    contentType: 'text/event-stream',
    retryAfterMs: null,
    leak: NO_GUARD,
    body: (async function* () {
      // Takes lists and streams alike. When the reader stops early, the delegation closes the
      // inner stream too, and its `finally` writes the bill.
      yield* body
    })(),
    text: async () => '',
  }
}
