/** One attempt of a seat call: a request, and the reading of the vendor's stream to its end. */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { promptTokensAtMost } from '../../pricing/usage-bound'
import type { After } from '../../tasks/after'
import type { VendorEndpoint } from '../../vendors/vendor-api'
import { pictureUploadMs } from '../pictures/upload-time'
import type { MarkedPart } from '../prompt/cache-mark'
import type { SeatPrompt } from '../prompt/render-request'
import { requestBody } from '../prompt/request-body'
import { isNetworkChanged, SeatFailure, toFailure } from '../seat-failure'
import { type Progress, ReplyReader } from '../stream/reply-reader'
import { newTurn, type StreamTurn } from '../stream/stream-turn'
import type { SeatTransport, SeatTransportResponse } from '../transport/seat-transport'
import { abortError, isAbort } from './abort'
import { AttemptBill, type AttemptEnd, neverArrived } from './attempt-bill'
import { AttemptWatch } from './attempt-watch'
import type { SeatCallMarks } from './call-marks'
import { classifyRefusal } from './classify-refusal'
import { boundedRefusalText } from './refusal-text'
import type { SearchLedger } from './search-ledger'

export const DEFAULT_TIMEOUTS = Object.freeze({
  /** From the start of an attempt to the first piece of the reply, without the time for sending pictures. */
  firstByteMs: 120_000,
  /** The longest silence between two pieces before the first text: a model may think for minutes. */
  thinkingMs: 300_000,
  /** The same once text has arrived. */
  idleMs: 90_000,
  /** For the connection to end once the reply has. */
  endingMs: 500,
  totalMs: 900_000,
  /** For reading the text of a refusal. */
  refusalBodyMs: 5_000,
})
export type SeatTimeouts = { readonly [Name in keyof typeof DEFAULT_TIMEOUTS]: number }

/** What every attempt of a seat shares. */
export type AttemptSetup = {
  readonly transport: SeatTransport
  /** How many pictures the transport adds to the prompt. */
  readonly pictures: number
  readonly endpoint: VendorEndpoint
  /** The name under which the transport finds the endpoint and the key. */
  readonly provider: string
  readonly model: string
  readonly takesCacheMark: boolean
  readonly maxOutputTokens: number
  readonly timeouts: SeatTimeouts
  readonly versionSearch: SearchLedger | null
  /** Milliseconds since the epoch. */
  readonly now: () => number
  readonly after: After
}

export type AttemptAsk = {
  readonly prompt: SeatPrompt
  readonly marked: MarkedPart | null
  readonly marks: SeatCallMarks
  readonly signal: AbortSignal
  /** The web searches that the call may make. */
  readonly searches: number
  /** The part of the turn that was written before its vendor paused it. */
  readonly paused?: { readonly text: string; readonly content: readonly unknown[] }
}

/**
 * The turn that the vendor completed. Rejects with a `SeatFailure`, or with the abort error once the call's
 * signal has aborted. Every attempt that a vendor may charge reports its usage, also when it failed or was cut.
 */
export async function runAttempt(
  setup: AttemptSetup,
  ask: AttemptAsk,
  progress: Progress,
): Promise<StreamTurn> {
  const { endpoint, timeouts } = setup
  const { signal } = ask
  // A cancelled call reads no key.
  if (signal.aborted) throw abortError()
  const left = Math.min(ask.searches, setup.versionSearch?.remaining() ?? ask.searches)
  // What the model has searched stands in a paused turn, and the vendor refuses that without the tool.
  const searches = ask.paused === undefined ? left : Math.max(1, left)
  const { prompt, marked, paused = { text: '', content: [] } } = ask
  const facts = { ...setup, prompt, marked, searches, written: paused.content }
  const body = JSON.stringify(requestBody(endpoint.dialect, facts))

  const turn = newTurn()
  const bill = new AttemptBill({
    ...setup,
    promptTokens: promptTokensAtMost(
      prompt.materials + prompt.text + JSON.stringify(paused.content),
      setup.pictures,
    ),
    // The one vendor does it by itself.
    cachesPrompt: marked !== null || endpoint.dialect === 'openai-responses',
    searches,
    marks: ask.marks,
  })
  await bill.open()
  if (signal.aborted) {
    bill.close(turn, 'unanswered', false)
    throw abortError()
  }

  const watch = new AttemptWatch(signal, setup.after, timeouts.totalMs)
  let responded = false
  let refusal: SeatFailure | null = null
  let end: AttemptEnd = 'heard'
  /** Whether the vendor may not have noticed that nobody listens any more. */
  const mayGoOn = (error: unknown) => watch.expired !== null || isNetworkChanged(error)
  try {
    watch.allowSilence('first_byte', timeouts.firstByteMs + pictureUploadMs(setup.pictures))
    const response = await setup.transport(
      { provider: setup.provider, path: endpoint.path, body },
      { signal: watch.signal },
    )
    if (!response.ok) {
      refusal = await refusalOf(response, setup)
      watch.abort()
      throw refusal
    }
    responded = true
    turn.leak = response.leak
    const reader = new ReplyReader(turn, ask.marks, progress, {
      dialect: endpoint.dialect,
      searches,
      versionSearch: setup.versionSearch,
      earlierText: paused.text,
    })
    let loss: unknown = null
    const pieces = untilLost(response.body, (error) => {
      loss = error
    })
    for await (const piece of pieces) {
      // The vendor's last event ends the reply. A connection that ends too can serve the next request.
      if (turn.terminal) continue
      reader.push(piece)
      bill.follow(turn)
      if (turn.terminal) watch.endWithin(timeouts.endingMs)
      else watch.allowSilence('idle', reader.hasText ? timeouts.idleMs : timeouts.thinkingMs)
    }
    reader.end(loss !== null)
    // The marks run the caller's code, which may have cancelled the call.
    if (signal.aborted) throw abortError()
    if (!turn.terminal) {
      // A whole answer is not bought again because only the end of its stream was lost.
      if (!isRecord(parseJson(paused.text + turn.text))) {
        throw loss ?? new SeatFailure('unreachable', 'stream_cut', { retryable: true })
      }
      if (mayGoOn(loss)) end = 'unheard'
    }
    // Whatever it has written by then: asked again, it would decline again.
    if (turn.stopReason === 'refusal') {
      throw new SeatFailure('refused', 'model_declined', { retryable: false })
    }
    return turn
  } catch (error) {
    // Of a request that nobody answers for so long the vendor knows nothing, or it has given it up.
    const isUnanswered = !responded && (watch.expired !== null || neverArrived(error))
    if (refusal !== null || isUnanswered) end = 'unanswered'
    else if (mayGoOn(error)) end = 'unheard'
    if (signal.aborted) throw abortError()
    if (refusal !== null) throw refusal
    if (watch.expired !== null) {
      throw new SeatFailure('timeout', `deadline_${watch.expired}`, { retryable: true })
    }
    throw isAbort(error) ? error : toFailure(error, progress)
  } finally {
    watch.end()
    bill.close(turn, end, responded)
  }
}

/** What arrives. What breaks the connection ends it as well; a `SeatFailure` says that nothing of it may be used. */
async function* untilLost(
  body: AsyncIterable<string>,
  lost: (error: unknown) => void,
): AsyncGenerator<string, void> {
  try {
    yield* body
  } catch (error) {
    if (error instanceof SeatFailure) throw error
    lost(error)
  }
}

async function refusalOf(response: SeatTransportResponse, setup: AttemptSetup): Promise<SeatFailure> {
  const text = await boundedRefusalText(response, setup.timeouts.refusalBodyMs, setup.after)
  const { cause, retry, detail } = classifyRefusal(response.status, text)
  const { retryAfterMs } = response
  if (retryAfterMs === null) return new SeatFailure(cause, detail, { retryable: retry })
  return new SeatFailure(cause, detail, {
    retryable: retry,
    retryAfterMs,
    ...(cause === 'quota' ? { resetsAt: setup.now() + retryAfterMs } : {}),
  })
}
