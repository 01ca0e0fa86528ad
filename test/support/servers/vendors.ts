/**
 * Stand-in vendors: one HTTP server on loopback that streams both dialects as the vendors' APIs do, answers as
 * a test scripts it, and keeps what it was sent.
 *
 *     const vendors = await startVendors()
 *     vendors.reply('anthropic', { json: firstAnswer, pieces: 40 })
 *     vendors.on('openai', (request) => ({ json: answerTo(request.phase) }))
 *
 * A request to `https://HOST/path` arrives as `ORIGIN/HOST/path`.
 */
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import type { VendorNetwork } from '../../../src/core/seats/transport/vendor-network'
import { DEFAULT_ENDPOINTS } from '../../../src/core/vendors/vendor-catalogue'
import { isRecord } from '../../../src/shared/basics/is-record'
import { SEAT_VENDORS, type SeatVendor } from '../../../src/shared/seats/seat-providers'
import { createNetwork } from '../../../src/shell/chromium/network/network'
import { type Gate, Signal } from '../gate'
import { type Answer, answerEvents } from './vendor-streams'

/** A streamed answer; counts are pieces of its text. */
type StreamedReply = Answer & {
  /** Waits at the gate once that many pieces have left; at 0 the model still thinks. */
  readonly pause?: { readonly after: number; readonly gate: Gate }
  /** Spreads the pieces evenly over that time. */
  readonly lastsMs?: number
  /** Ends the reply after that many pieces, as if it were complete. */
  readonly endAfter?: number
  /** Breaks the connection after that many pieces. */
  readonly breakAfter?: number
  /** What becomes of the connection behind the last event, in place of its end. */
  readonly ending?: 'reset' | 'never'
}

/** Exactly these events, each as one event of the stream, and the end. */
type ScriptedReply = { readonly events: readonly unknown[] }

/** Anything that is not a stream: a refusal, a redirect, a list of models. */
type PlainReply = {
  readonly status: number
  readonly headers?: Readonly<Record<string, string>>
  /** A text as it is, anything else as JSON. */
  readonly body?: unknown
  /** Waits here before the head is sent. */
  readonly gate?: Gate
}

export type VendorReply = StreamedReply | ScriptedReply | PlainReply

export type ReceivedRequest = {
  readonly vendor: SeatVendor
  readonly method: string
  /** Behind the host, query included. */
  readonly path: string
  readonly headers: IncomingHttpHeaders
  readonly text: string
  /** The text as JSON; an empty record when it is none. */
  readonly body: Readonly<Record<string, unknown>>
  /** The phase that the prompt asks for; null when it names none. */
  readonly phase: string | null
  /** Resolves when the client has gone away before the reply was complete. */
  readonly abandoned: Promise<void>
}

type Responder = (request: ReceivedRequest) => VendorReply | Promise<VendorReply>

export type StandInVendors = VendorNetwork & {
  readonly origin: string
  /** In the order of arrival. */
  readonly requests: readonly ReceivedRequest[]
  /** Answers the vendor's next requests, one reply each. */
  reply(vendor: SeatVendor, ...replies: readonly VendorReply[]): void
  /** After each test: the replies that a failed one has left would answer the next. */
  forgetReplies(): void
  /** Answers the vendor's requests for which no reply waits. */
  on(vendor: SeatVendor, responder: Responder): void
  close(): Promise<void>
}

/** A status that no vendor sends and no seat tries again. */
const UNSCRIPTED = 418

export async function startVendors(): Promise<StandInVendors> {
  const requests: ReceivedRequest[] = []
  const waiting = new Map<SeatVendor, VendorReply[]>()
  const responders = new Map<SeatVendor, Responder>()

  const server = createServer((incoming, outgoing) => {
    answer(incoming, outgoing).catch((error: unknown) => {
      // A client that went away needs no answer; a fault of the test's own script shows in the seat's failure.
      if (outgoing.headersSent || outgoing.destroyed) outgoing.destroy()
      else outgoing.writeHead(UNSCRIPTED).end(String(error))
    })
  })

  const answer = async (incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> => {
    const request = await receive(incoming, outgoing)
    if (request === null) {
      await sendPlain(outgoing, { status: 404, body: 'no vendor of that name' })
      return
    }
    requests.push(request)
    const reply =
      waiting.get(request.vendor)?.shift() ??
      (await responders.get(request.vendor)?.(request)) ??
      ({ status: UNSCRIPTED, body: `nothing scripted for ${request.vendor}` } satisfies PlainReply)
    if ('status' in reply) await sendPlain(outgoing, reply)
    else await sendStream(outgoing, request, reply)
  }

  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    origin,
    requests,
    reply: (vendor, ...replies) => {
      waiting.set(vendor, [...(waiting.get(vendor) ?? []), ...replies])
    },
    forgetReplies: () => waiting.clear(),
    on: (vendor, responder) => {
      responders.set(vendor, responder)
    },
    network: createNetwork({ isPackaged: false, env: { KESTRANE_E2E_VENDOR_ORIGIN: origin } }),
    close: async () => {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

// ------------------------------------------------------------------------------------- requests

function vendorAt(host: string): SeatVendor | null {
  const base = `https://${host}`
  return SEAT_VENDORS.find((vendor) => DEFAULT_ENDPOINTS[vendor]?.base === base) ?? null
}

async function receive(incoming: IncomingMessage, outgoing: ServerResponse): Promise<ReceivedRequest | null> {
  const [, host = '', rest = ''] = /^\/([^/]+)(.*)$/.exec(incoming.url ?? '') ?? []
  const vendor = vendorAt(host)
  const abandoned = new Signal()
  outgoing.once('close', () => {
    if (!outgoing.writableFinished) abandoned.give()
  })
  const chunks: Buffer[] = []
  for await (const chunk of incoming) chunks.push(chunk)
  const text = Buffer.concat(chunks).toString()
  if (vendor === null) return null
  return {
    vendor,
    method: incoming.method ?? '',
    path: rest,
    headers: incoming.headers,
    text,
    body: recordIn(text),
    // The prompt stands in the body as a JSON text of its own.
    phase: /\\"phase\\": \\"([a-z_]+)\\"/.exec(text)?.[1] ?? null,
    abandoned: abandoned.given,
  }
}

function recordIn(text: string): Readonly<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

// -------------------------------------------------------------------------------------- replies

async function sendPlain(outgoing: ServerResponse, { status, headers, body, gate }: PlainReply) {
  await gate?.pass()
  const type = typeof body === 'string' ? 'text/plain' : 'application/json'
  outgoing.writeHead(status, { 'content-type': type, ...headers })
  outgoing.end(typeof body === 'string' ? body : JSON.stringify(body ?? {}))
}

async function sendStream(
  outgoing: ServerResponse,
  { vendor, body }: ReceivedRequest,
  reply: StreamedReply | ScriptedReply,
): Promise<void> {
  outgoing.writeHead(200, { 'content-type': 'text/event-stream; charset=utf-8' })
  outgoing.flushHeaders()
  if ('events' in reply) {
    for (const payload of reply.events) await sendEvent(outgoing, payload)
    outgoing.end()
    return
  }

  const dialect = DEFAULT_ENDPOINTS[vendor]?.dialect ?? 'anthropic-messages'
  const limit = Number(body['max_tokens'] ?? body['max_output_tokens'])
  const events = answerEvents(dialect, reply, limit)
  const pieceMs = (reply.lastsMs ?? 0) / events.filter(({ isPiece }) => isPiece).length
  const began = performance.now()
  let pieces = 0
  for (const { payload, isPiece } of events) {
    if (isPiece && pieces === 0 && reply.pause?.after === 0) await reply.pause.gate.pass()
    await sendEvent(outgoing, payload)
    if (!isPiece) continue
    pieces += 1
    const early = began + pieces * pieceMs - performance.now()
    if (early > 0) await sleep(early)
    if (pieces === reply.pause?.after) await reply.pause.gate.pass()
    if (pieces === reply.endAfter) break
    if (pieces === reply.breakAfter) {
      // What was written still arrives; the end of the reply does not.
      outgoing.socket?.destroySoon()
      return
    }
  }
  if (reply.ending === 'reset') outgoing.socket?.resetAndDestroy()
  else if (reply.ending !== 'never') outgoing.end()
}

/** Resolves once the event has left, so that a connection which is broken after it takes nothing back. */
async function sendEvent(outgoing: ServerResponse, payload: unknown): Promise<void> {
  const name = isRecord(payload) && typeof payload['type'] === 'string' ? `event: ${payload['type']}\n` : ''
  await new Promise<void>((resolve) => {
    outgoing.write(`${name}data: ${JSON.stringify(payload)}\n\n`, () => resolve())
  })
}
