/**
 * Seats that answer any question sensibly, in every phase and tier, from what their prompt holds. The same script
 * plays behind the stand-in vendors and, for tests of the engine and the service, as seats in the test's process.
 *
 *     const script = new Script({ pages: true, disagreement: true })
 *     script.playAt(vendors)                                // or: script.seat('A'), script.factory
 *     const gate = script.hold({ slot: 'B', phase: 'cross_check' })
 *     script.fail({ slot: 'A' }, 'bad_key')
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { MaterialSource } from '../../../src/core/materials/material-source'
import { abortError } from '../../../src/core/seats/call/abort'
import type { SeatCallMarks } from '../../../src/core/seats/call/call-marks'
import type { ChatSeat, SeatFactory } from '../../../src/core/seats/chat-seat'
import { renderRequest } from '../../../src/core/seats/prompt/render-request'
import { replySchemaFor } from '../../../src/core/seats/prompt/reply-schema-for'
import { SeatFailure } from '../../../src/core/seats/seat-failure'
import { completeIdentity } from '../../../src/core/seats/seat-identity'
import type { SeatRequest } from '../../../src/core/seats/seat-request'
import { VENDOR_APIS } from '../../../src/core/vendors/vendor-apis'
import { isAnswerPhase, type SeatPhase, type SeatSlot } from '../../../src/shared/question/vocabulary'
import { DEFAULT_CHAT_SEATS } from '../../../src/shared/seats/chat-seats'
import { SEAT_VENDORS, type SeatProvider, type SeatVendor } from '../../../src/shared/seats/seat-providers'
import { Gate } from '../gate'
import { sentPrompt } from '../servers/sent-content'
import type { Answer } from '../servers/vendor-streams'
import type { ReceivedRequest, StandInVendors, VendorReply } from '../servers/vendors'
import { type Asked, readPrompt } from './asked'
import { type Plot, scriptedReply } from './replies'
import { storyIn } from './story'

/** A prompt names no slot, so behind the vendors Anthropic's seat counts as A and every other as B. */
type ScriptedCall = Asked & { readonly slot: SeatSlot; readonly vendor: SeatVendor }

/** The calls that have all of these; `times` bounds how many of them, the first ones. */
export type Cue = {
  readonly slot?: SeatSlot
  readonly vendor?: SeatVendor
  readonly phase?: SeatPhase
  readonly questionVersion?: number
  readonly times?: number
}

export type Staging = Plot & {
  /** How long each reply streams behind the vendors. Seats in the process answer at once; hold them instead. */
  readonly callMs?: number
  /** How long a slot's seat thinks before it begins to write; behind the vendors only. */
  readonly thinkMs?: Partial<Record<SeatSlot, number>>
  /** Seats that may search do it once, and Anthropic pauses such a turn in the middle; behind the vendors only. */
  readonly searching?: boolean
  /** The vendor whose account has no web search; behind the vendors only. */
  readonly withoutSearch?: SeatVendor
  /** The tokens of each call. */
  readonly usage?: { readonly input: number; readonly output: number }
}

type Reply = Record<string, unknown>

/** The status with which a vendor refuses. An unreachable or busy vendor is tried three times. */
const REFUSALS = { bad_key: 401, quota: 429, unreachable: 503, failed: 400 } as const
type Refusal = keyof typeof REFUSALS

/** How a reply can end too early: with the vendor's word for it before any text, or in the middle of its text. */
type Cut = 'overloaded' | 'broken'

type Direction = {
  readonly gate?: Gate
  readonly written?: number
  readonly refusal?: Refusal
  readonly retryAfterMs?: number | undefined
  readonly cut?: Cut
  readonly rewrite?: (reply: Reply, call: ScriptedCall) => unknown
}

const OVERLOADED = {
  'anthropic-messages': { type: 'error', error: { type: 'overloaded_error' } },
  'openai-responses': { type: 'response.failed', response: { error: { code: 'server_error' } } },
}

const USAGE = { input: 2_000, output: 500 }
const PIECES = 40

export class Script {
  /** Every call so far, in the order of arrival. */
  readonly calls: ScriptedCall[] = []
  #directions: { readonly cue: Cue; readonly direction: Direction; left: number }[] = []

  /** `staging` may be replaced between calls. */
  constructor(public staging: Staging = {}) {}

  /**
   * The calls wait at the gate until it is opened, a first answer with its summary in sight, whole only if `written` is 1.
   * Behind the vendors that much of the reply is written, and a reply that breaks does so there.
   */
  hold(cue: Cue, written = 0.5): Gate {
    const gate = new Gate()
    this.#direct(cue, { gate, written })
    return gate
  }

  /** `retryAfterMs`: the wait that the vendor asks for with its refusal, in whole seconds. */
  fail(cue: Cue, refusal: Refusal = 'bad_key', retryAfterMs?: number): void {
    this.#direct(cue, { refusal, retryAfterMs })
  }

  /** Only behind the vendors. */
  cut(cue: Cue, cut: Cut): void {
    this.#direct(cue, { cut })
  }

  /** The calls get what `rewrite` makes of the scripted reply. Behind the vendors a text is sent as it stands. */
  rewrite(cue: Cue, rewrite: NonNullable<Direction['rewrite']>): void {
    this.#direct(cue, { rewrite })
  }

  /** Forgets the calls so far and every hold, failure and rewrite; what is waiting goes on waiting. */
  reset(staging: Staging = this.staging): void {
    this.staging = staging
    this.#directions = []
    this.calls.length = 0
  }

  /** Answers every vendor's requests. */
  playAt(vendors: StandInVendors): void {
    for (const vendor of SEAT_VENDORS) vendors.on(vendor, (request) => this.#vendorReply(request))
  }

  readonly factory: SeatFactory = (slot, provider, _workspace, materials) =>
    this.seat(slot, provider, materials)

  seat(
    slot: SeatSlot,
    { vendor, model }: SeatProvider = DEFAULT_CHAT_SEATS.quick[slot],
    materials: MaterialSource | null = null,
  ): ChatSeat {
    const names = { displayName: model, requestedModelId: model, reportedModelId: model }
    return {
      slot,
      identity: () => completeIdentity({ slot, vendor, ...names, cliVersion: 'direct', billing: 'api' }),
      capabilities: () => ({ writesFiles: false, runsCommands: false, web: 'none', workspace: null }),
      call: async (request: SeatRequest, marks: SeatCallMarks, signal: AbortSignal) => {
        const prompt = await renderRequest(request, materials, replySchemaFor(request))
        const asked = readPrompt(prompt.materials + prompt.text)
        const { reply, gate, refusal, retryAfterMs, written } = this.#take({ ...asked, slot, vendor })
        const summary = isAnswerPhase(asked.phase)
          ? storyIn(asked.outputScope.language).summaries[slot]
          : null
        if (refusal === undefined) {
          marks.firstToken()
          marks.firstUseful()
          if (summary !== null) {
            marks.draft?.(summary)
            marks.summary?.(summary)
            if (written === 1) marks.whole?.(summary)
          }
        }
        await Promise.race([gate?.pass(), aborted(signal)])
        if (signal.aborted) throw abortError()
        if (refusal === undefined && summary !== null && written !== 1) marks.whole?.(summary)
        if (refusal !== undefined)
          throw new SeatFailure(refusal, `http_${REFUSALS[refusal]}`, {
            retryable: refusal === 'unreachable' || retryAfterMs !== undefined,
            ...(retryAfterMs !== undefined && { retryAfterMs }),
          })
        marks.usage({ type: 'usage', ts: Date.now(), model, ...(this.staging.usage ?? USAGE), cacheWrite: 0 })
        return reply
      },
    }
  }

  async #vendorReply({ vendor, method, body }: ReceivedRequest): Promise<VendorReply> {
    if (method === 'GET') return { status: 200, body: { data: [] } }
    if (this.staging.withoutSearch === vendor && 'tools' in body) {
      return { status: 400, body: { error: { message: 'Web search is not enabled for this organization.' } } }
    }
    const slot = vendor === 'anthropic' ? 'A' : 'B'
    const {
      reply,
      gate,
      refusal,
      retryAfterMs,
      cut,
      written = 0.5,
    } = this.#take({
      ...readPrompt(sentPrompt(body)),
      slot,
      vendor,
    })
    const thinkMs = this.staging.thinkMs?.[slot]
    if (thinkMs !== undefined) await sleep(thinkMs)
    if (cut === 'overloaded') return { events: [OVERLOADED[VENDOR_APIS[vendor].dialect]] }
    if (refusal !== undefined) {
      const asked = retryAfterMs !== undefined && { headers: { 'retry-after': `${retryAfterMs / 1000}` } }
      return { status: REFUSALS[refusal], ...asked, ...(gate && { gate }) }
    }
    return {
      ...(this.staging.searching
        ? searched(vendor, body, JSON.stringify(reply))
        : typeof reply === 'string'
          ? { text: reply }
          : { json: reply }),
      model: String(body['model']),
      usage: this.staging.usage ?? USAGE,
      pieces: PIECES,
      ...(this.staging.callMs !== undefined && { lastsMs: this.staging.callMs }),
      ...(gate && { pause: { after: Math.round(PIECES * written), gate } }),
      ...(cut === 'broken' && { breakAfter: Math.round(PIECES * written) }),
    }
  }

  #direct(cue: Cue, direction: Direction): void {
    this.#directions.push({ cue, direction, left: cue.times ?? Number.POSITIVE_INFINITY })
  }

  #take(call: ScriptedCall): Direction & { readonly reply: unknown } {
    this.calls.push(call)
    let all: Direction = {}
    for (const each of this.#directions) {
      if (each.left === 0 || !isCued(call, each.cue)) continue
      each.left -= 1
      all = { ...all, ...each.direction }
    }
    const reply = scriptedReply(call, call.slot, this.staging)
    return { ...all, reply: all.rewrite === undefined ? reply : all.rewrite(reply, call) }
  }
}

/** A reply after a search. The Anthropic dialect gives its second half when it gets the first one back. */
function searched(vendor: SeatVendor, body: ReceivedRequest['body'], text: string): Answer {
  const searches = 'tools' in body ? [{ id: 'search-1' }] : []
  const isResumed = Array.isArray(body['messages']) && body['messages'].length > 1
  const half = Math.floor(text.length / 2)
  if (isResumed) return { text: text.slice(half) }
  if (VENDOR_APIS[vendor].dialect !== 'anthropic-messages' || searches.length === 0) return { text, searches }
  return { text: text.slice(0, half), searches, stopReason: 'pause_turn' }
}

function isCued(call: ScriptedCall, cue: Cue): boolean {
  const fields = ['slot', 'vendor', 'phase', 'questionVersion'] as const
  return fields.every((field) => cue[field] === undefined || cue[field] === call[field])
}

function aborted(signal: AbortSignal): Promise<unknown> {
  return new Promise((resolve) => {
    if (signal.aborted) resolve(undefined)
    else signal.addEventListener('abort', resolve, { once: true })
  })
}
