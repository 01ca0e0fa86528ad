/*
 * Runs the connector against an HTTPS server on loopback whose self-signed certificate names one
 * host. The request handler notes the Host header, server name and socket in `seen`, so an empty
 * `seen` shows that no request got past the handshake. A test can set `answer` to have raw bytes
 * sent. Both are shared and reset after each test, so the tests have to run one after another.
 */
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import tls, { type TLSSocket } from 'node:tls'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { farDeadline } from '../../../../test/support/patience'
import { selfSignedCertificate } from '../../../../test/support/servers/certificate'
import { createFetcher } from '../fetch/page-fetcher'
import { SOURCE_LIMITS } from '../source-record'
import { pinnedConnector, systemFetchDeps } from './system-deps'

const HOST = 'pinned.example.com'

const { key, cert } = selfSignedCertificate(HOST)

const seen: { host: unknown; servername: unknown; socket: TLSSocket }[] = []
/** Sent as it is, in place of a sound one. */
let answer: string | undefined
const server = createServer({ key, cert }, (request, response) => {
  const socket = request.socket as TLSSocket
  seen.push({ host: request.headers.host, servername: socket.servername, socket })
  if (answer === undefined) response.end('0123456789')
  else socket.end(answer)
})
// Port 0 lets the system pick a free one, which is known only once the server listens.
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
const { port } = server.address() as AddressInfo

afterAll(() => server.close())
afterEach(() => {
  seen.length = 0
  answer = undefined
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

/**
 * The connector has no option for a certificate authority, so the certificate is slipped in where
 * Node builds the TLS context. The name check stays in force. `create` is taken before the spy,
 * which would otherwise call itself.
 */
function trustOurCertificate(): void {
  const create = tls.createSecureContext
  vi.spyOn(tls, 'createSecureContext').mockImplementation((options) => create({ ...options, ca: cert }))
}

function get(hostname: string, maxBytes = 100) {
  return pinnedConnector({
    target: { href: `https://${hostname}/`, protocol: 'https:', hostname, port, path: '/' },
    address: '127.0.0.1',
    family: 4,
    headers: {},
    deadlineAt: farDeadline(),
    now: Date.now,
    maxBytes,
    acceptBody: () => true,
  })
}

test('the connection goes to the pinned address under the name of the site, and is used once', async () => {
  trustOurCertificate()
  // With a cap of 4, the ten bytes are cut to "0123".
  const [whole, cut] = [await get(HOST), await get(HOST, 4)]
  expect(whole).toMatchObject({ status: 200, truncated: false, remoteAddress: '127.0.0.1' })
  expect([String(whole.body), String(cut.body), cut.truncated]).toEqual(['0123456789', '0123', true])
  expect(seen[0]).toMatchObject({ host: `${HOST}:${port}`, servername: HOST })
  expect(seen[0]?.socket).not.toBe(seen[1]?.socket)
})

// The first 8 bytes of the first body are "Miete 25". What follows the announced end makes the
// parser fail, but by then the response is complete and the connector ignores the error.
test.each([
  ['characters for bytes', 'Content-Length: 8\r\n\r\nMiete 250 €', 'Miete 25'],
  ['an end and goes on', 'Transfer-Encoding: chunked\r\n\r\n5\r\nMiete\r\n0\r\n\r\nmore', 'Miete'],
])('a page is read whose server announces %s', async (_, rest, page) => {
  trustOurCertificate()
  answer = `HTTP/1.1 200 OK\r\nConnection: close\r\n${rest}`
  expect(String((await get(HOST)).body)).toBe(page)
})

// Only 5 of 8 announced bytes arrive, so the response is not complete and the same kind of error
// counts.
test('a page that breaks off is unreachable', async () => {
  trustOurCertificate()
  answer = 'HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\nMiete'
  await expect(get(HOST)).rejects.toThrow(/^unreachable: /)
})

test('a certificate for another name gets no request', async () => {
  trustOurCertificate()
  await expect(get('other.example.com')).rejects.toThrow(/^unreachable: ERR_TLS_CERT_ALTNAME_INVALID/)
  expect(seen).toEqual([])
})

test('a certificate that nobody vouches for makes the page unreachable, whatever the environment says', async () => {
  // Node would take this as leave to skip verification, but the connector sets
  // `rejectUnauthorized` itself.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0')
  vi.spyOn(process, 'emitWarning').mockImplementation(() => {})
  const deps = { ...systemFetchDeps, hasNetwork: () => true, connect: () => get(HOST) }
  expect(await createFetcher(deps, SOURCE_LIMITS)('https://8.8.8.8/')).toMatchObject({
    status: 'unreachable',
    detail: expect.stringContaining('DEPTH_ZERO_SELF_SIGNED_CERT'),
  })
  expect(seen).toEqual([])
})
