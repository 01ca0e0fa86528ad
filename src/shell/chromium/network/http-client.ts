/** HTTP without hidden time limits: a reply may take as long as its reader waits. */
import type { ReadableStream as ReplyBody } from 'node:stream/web'
import type { Dispatcher } from 'undici'
import type { PartitionRequest } from '../../shell'
import type { ProxySettings } from './proxy-settings'

/**
 * How long one address of a host is tried before the next. The client's own quarter of a second gives up
 * every address of a vendor on another continent.
 */
const ADDRESS_ATTEMPT_MS = 1_500

/** Sends one request. `failure` makes the error that a failed read of the reply's body ends with. */
export type HttpClient = (
  address: string,
  request: PartitionRequest,
  failure: (error: unknown) => Error,
) => Promise<Response>

/**
 * The client's code takes longer to load than all the rest of this layer, so it is loaded here and not with
 * the module.
 */
export async function loadHttpClient(proxy: ProxySettings | null): Promise<HttpClient> {
  const undici = await import('undici')
  const connect = {
    timeout: 0,
    autoSelectFamily: true,
    autoSelectFamilyAttemptTimeout: ADDRESS_ATTEMPT_MS,
    // Said aloud, because a variable that developers like to set (NODE_TLS_REJECT_UNAUTHORIZED) turns it off otherwise.
    rejectUnauthorized: true,
  }
  const untimed = { headersTimeout: 0, bodyTimeout: 0, connect }
  const dispatcher: Dispatcher =
    proxy === null
      ? new undici.Agent(untimed)
      : // Empty texts keep the client from looking at the process environment by itself.
        new undici.EnvHttpProxyAgent({ ...untimed, proxyTls: connect, ...proxy })

  return async (address, { method, headers, body, signal, redirect, credentials }, failure) => {
    const reply = await undici.fetch(address, {
      method,
      headers,
      body: body ?? null,
      signal: signal ?? null,
      redirect,
      credentials,
      dispatcher,
    })
    return new Response(reply.body === null ? null : withFailures(reply.body, failure), {
      status: reply.status,
      statusText: reply.statusText,
      headers: [...reply.headers],
    })
  }
}

/** The same bytes, read one piece at a time; a failed read fails with what `failure` makes of it. */
function withFailures(
  body: ReplyBody<Uint8Array>,
  failure: (error: unknown) => Error,
): ReadableStream<Uint8Array> {
  const reader = body.getReader()
  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        const piece = await reader.read().catch((error: unknown) => {
          throw failure(error)
        })
        if (piece.done) controller.close()
        else controller.enqueue(piece.value)
      },
      cancel: (reason) => reader.cancel(reason),
    },
    { highWaterMark: 0 },
  )
}
