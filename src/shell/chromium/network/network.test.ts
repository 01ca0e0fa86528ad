import { Blob } from 'node:buffer'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import { type AddressInfo, connect, type Server, type Socket } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { selfSignedCertificate } from '../../../../test/support/servers/certificate'
import type { PartitionRequest } from '../../shell'
import { createNetwork } from './network'

const servers: Server[] = []

// `splice(0)` empties the list while handing out its servers, so a later test doesn't close them
// again.
afterEach(async () => {
  for (const server of servers.splice(0)) server.close()
})

async function serve(answer: RequestListener): Promise<string> {
  return `http://127.0.0.1:${await listen(createServer(answer))}`
}

/**
 * Port 0 lets the system choose a free port, which is known only once the server is listening.
 */
async function listen(server: Server): Promise<number> {
  servers.push(server.listen(0, '127.0.0.1'))
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}

/** A server whose replies the test writes itself. */
async function serveByHand() {
  // Each request takes the oldest waiting entry. A request that finds none gets no answer and
  // hangs.
  const waiting: ((exchange: { request: IncomingMessage; reply: ServerResponse }) => void)[] = []
  const origin = await serve((request, reply) => waiting.shift()?.({ request, reply }))
  return {
    origin,
    // The promise's function runs at once, so the entry is queued by the time `next` returns.
    next: () =>
      new Promise<{ request: IncomingMessage; reply: ServerResponse }>((take) => waiting.push(take)),
  }
}

function request(more: Partial<PartitionRequest> = {}): PartitionRequest {
  return { method: 'POST', headers: {}, body: '{}', redirect: 'manual', credentials: 'omit', ...more }
}

/**
 * A new network for each call, so no two calls share a client. The empty environment names no
 * proxy, but on a Mac the proxy of the system's settings still applies.
 */
const direct = () => createNetwork({ isPackaged: true, env: {} }).partition('vendors')

test('a reply arrives piece by piece, and cancelling its body closes the connection', async () => {
  const { origin, next } = await serveByHand()
  const exchange = next()
  const fetched = direct().fetch(`${origin}/v1?x=1`, request({ headers: { 'x-api-key': 'k' }, body: 'é' }))
  const { request: asked, reply } = await exchange
  expect([asked.method, asked.url, asked.headers['x-api-key']]).toEqual(['POST', '/v1?x=1', 'k'])
  expect((await asked.toArray()).join('')).toBe('é')

  // Sends the status and headers before there is any body, so that `fetch` can resolve while the
  // body is still open.
  reply.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders()
  const response = await fetched
  expect([response.status, response.headers.get('content-type')]).toEqual([200, 'text/event-stream'])
  const reader = response.body?.getReader()
  reply.write('one')
  expect(Buffer.from((await reader?.read())?.value ?? []).toString()).toBe('one')

  // Listens before the cancelling, since an event that fires earlier would be missed.
  const closed = once(reply, 'close')
  await reader?.cancel()
  await closed
  // The test never ends this reply, so the close can only have come from the reader's side.
  expect(reply.writableFinished).toBe(false)
})

test('a long body arrives whole, with its length told, as often as it is sent', async () => {
  const seen: unknown[] = []
  const origin = await serve(async (asked, reply) => {
    const bytes = Buffer.concat(await asked.toArray())
    // `whole` is declared further down; this runs only once a request arrives, when it has its
    // value.
    seen.push([asked.headers['content-length'], bytes.equals(whole)])
    // The first request gets 503 and the second 200, as with a caller that tries again with the
    // same body.
    reply.writeHead(seen.length === 1 ? 503 : 200).end()
  })
  const pieces = ['{"a":"é', 'b'.repeat(3_000_000), '"}']
  const whole = Buffer.from(pieces.join(''))
  const body = new Blob([pieces[0] ?? '', new Blob(pieces.slice(1))])
  const partition = direct()
  for (const status of [503, 200])
    expect(await partition.fetch(origin, request({ body }))).toMatchObject({ status })
  // The length counts bytes, not characters: 8 for the first piece, where "é" takes two, then
  // 3,000,000 and 2, which makes 3,000,010.
  expect(seen).toEqual(Array(2).fill([String(whole.length), true]))
})

test('a redirect comes back as it is, and a cookie is not kept', async () => {
  const seen: unknown[] = []
  const origin = await serve((asked, reply) => {
    seen.push([asked.url, asked.headers.cookie])
    reply.writeHead(302, { location: '/elsewhere', 'set-cookie': 'a=b' }).end('moved')
  })
  const partition = direct()
  for (const _ of [1, 2]) {
    const response = await partition.fetch(`${origin}/`, request())
    expect([response.status, response.headers.get('location')]).toEqual([302, '/elsewhere'])
    expect(await response.text()).toBe('moved')
  }
  // The second request carries no cookie although the first reply set one, and "/elsewhere" was
  // never asked for.
  expect(seen).toEqual([
    ['/', undefined],
    ['/', undefined],
  ])
})

test('an abort ends the wait for a reply and the reading of one, whatever its reason', async () => {
  const { origin, next } = await serveByHand()
  for (const during of ['wait', 'body'] as const) {
    const exchange = next()
    const abort = new AbortController()
    const fetched = direct().fetch(origin, request({ signal: abort.signal }))
    const { reply } = await exchange
    let ending: Promise<unknown> = fetched
    // Here the reply has begun, so the abort has to surface through the reading of the body and
    // not through `fetch` itself.
    if (during === 'body') {
      reply.writeHead(200).write('begun')
      ending = (await fetched).text()
    }
    // The caller's reason must not come through: once the signal is aborted, every failure becomes
    // an `AbortError`.
    abort.abort(new Error('a reason of the caller'))
    await expect(ending).rejects.toMatchObject({ name: 'AbortError' })
  }
})

test('a failure is one fixed word, before and in the body', async () => {
  const gone = await serve(() => {})
  // Closes the server just started, so that its port refuses connections. `pop` also takes it off
  // the list, which leaves `afterEach` nothing to close twice.
  await new Promise((closed) => servers.pop()?.close(closed))
  await expect(direct().fetch(gone, request())).rejects.toThrow(/^net::ERR_CONNECTION_REFUSED$/)

  const { origin, next } = await serveByHand()
  const early = next()
  const unanswered = direct().fetch(origin, request())
  ;(await early).reply.destroy()
  // The word depends on whether the client sees the broken connection as a closed socket or as a
  // reset, so both are accepted.
  await expect(unanswered).rejects.toThrow(/^net::ERR_CONNECTION_(CLOSED|RESET)$/)

  const late = next()
  const cut = direct().fetch(origin, request())
  const { reply } = await late
  reply.writeHead(200).write('begun')
  const body = (await cut).text()
  reply.destroy()
  await expect(body).rejects.toThrow(/^net::ERR_CONNECTION_(CLOSED|RESET)$/)

  // A line break is not allowed in a header's value, so the request fails with an error that has
  // no known code.
  const invalid = direct().fetch(origin, request({ headers: { 'x-api-key': 'sec\nret' } }))
  // A cause would carry the header's text along.
  await expect(invalid).rejects.toEqual(new Error('net::ERR_FAILED'))
})

/** Lets every request through, and answers the addresses that were asked for. */
async function tunnelTo(port: number) {
  const tunnels: (string | undefined)[] = []
  // The tunnel leads to `port` whatever host was asked for, which lets a made-up name such as
  // vendor.example reach a local server without being resolved.
  const proxy = createServer().on('connect', (asked: IncomingMessage, near: Socket) => {
    tunnels.push(asked.url)
    const far = connect(port, '127.0.0.1', () => {
      // Confirms the tunnel only once the far side is connected; after this line the bytes pass
      // unchanged in both directions.
      near.write('HTTP/1.1 200 OK\r\n\r\n')
      near.pipe(far).pipe(near)
    })
  })
  return { address: `127.0.0.1:${await listen(proxy)}`, tunnels }
}

test('the proxy of the environment is used, also when it is given without a scheme', async () => {
  const vendor = await serve((asked, reply) => reply.end(`${asked.headers.host}${asked.url}`))
  const proxy = await tunnelTo(Number(new URL(vendor).port))
  const env = { HTTP_PROXY: proxy.address, NO_PROXY: 'other.example' }
  const partition = createNetwork({ isPackaged: true, env }).partition('vendors')
  const response = await partition.fetch('http://vendor.example/v1', request())
  expect(await response.text()).toBe('vendor.example/v1')
  // Port 80 in the list shows that a plain http address goes through a tunnel too.
  expect(proxy.tunnels).toEqual(['vendor.example:80'])
})

test('no variable of the environment makes a false certificate good, with or without a proxy', async () => {
  const port = await listen(
    createSecureServer(selfSignedCertificate('localhost'), (_, reply) => reply.end('false')),
  )
  const proxy = await tunnelTo(port)

  // Node reads this variable from the environment of the process, not from the `env` handed to
  // `createNetwork`, so it has to be stubbed there.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0')
  for (const env of [{}, { HTTPS_PROXY: proxy.address }]) {
    const partition = createNetwork({ isPackaged: true, env }).partition('vendors')
    await expect(partition.fetch(`https://localhost:${port}/`, request())).rejects.toThrow(
      'net::ERR_CERT_AUTHORITY_INVALID',
    )
  }
  vi.unstubAllEnvs()
  // One entry for two rounds: only the second had a proxy, and its refusal therefore came through
  // the tunnel.
  expect(proxy.tunnels).toEqual([`localhost:${port}`])
})

test('a stand-in for the vendors gets every request of a run that is not packaged', async () => {
  const origin = await serve((asked, reply) => reply.end(asked.url))
  // Nothing is expected to listen on port 1, so the request would fail if the proxy were used. The
  // slash at the end of the origin is dropped, or the path below would begin with two.
  const env = { KESTRANE_E2E_VENDOR_ORIGIN: `${origin}/`, https_proxy: 'http://127.0.0.1:1' }
  const network = createNetwork({ isPackaged: false, env })
  const response = await network
    .partition('vendors')
    .fetch('https://api.vendor.example/v1/messages?a=b', request())
  expect(await response.text()).toBe('/api.vendor.example/v1/messages?a=b')
  expect(network.partition('vendors')).toBe(network.partition('vendors'))
})

// In order: the wrong scheme, a host elsewhere, a host that merely begins with "localhost", and a
// text that is no URL.
test.each(['https://127.0.0.1:1', 'http://vendor.example', 'http://localhost.example', 'here'])(
  'the stand-in "%s" is refused, and a packaged run does not look at it',
  (origin) => {
    const env = { KESTRANE_E2E_VENDOR_ORIGIN: origin }
    expect(() => createNetwork({ isPackaged: false, env })).toThrow('must be an http address on this machine')
    expect(() => createNetwork({ isPackaged: true, env })).not.toThrow()
  },
)
