/** The real network: the system's resolver, and a connection that goes to the pinned address and nowhere else. */
import { lookup } from 'node:dns/promises'
import { request as httpRequest, type IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { networkInterfaces } from 'node:os'
import { errorCode } from '../../../shared/basics/error-code'
import { reachableAddresses } from '../../../shared/basics/reachable-addresses'
import { type FetchDeps, PinnedError, type PinnedRequest, type PinnedResponse } from './fetch-deps'
import { inOwnNetwork } from './own-networks'

/** Some sites send policies and cookies of tens of kilobytes. */
const MAX_HEADER_BYTES = 262_144

export const systemFetchDeps: FetchDeps = Object.freeze({
  resolve: (name: string) => lookup(name, { all: true }),
  connect: pinnedConnector,
  now: Date.now,
  hasNetwork: () => reachableAddresses(networkInterfaces()).length > 0,
  isOwnNetwork: (address: string, family: 4 | 6) => inOwnNetwork(networkInterfaces(), address, family),
})

/** The Host header and the certificate check go by the target's name. The connection serves this one request. */
export function pinnedConnector(request: PinnedRequest): Promise<PinnedResponse> {
  const { target, address, family } = request
  const timeLeft = request.deadlineAt - request.now()
  if (timeLeft <= 0) return Promise.reject(new PinnedError('timeout', 'deadline already passed'))

  return new Promise((resolve, reject) => {
    const outgoing = (target.protocol === 'https:' ? httpsRequest : httpRequest)({
      host: target.hostname,
      port: target.port,
      path: target.path,
      headers: request.headers,
      agent: false,
      maxHeaderSize: MAX_HEADER_BYTES,
      // Said here, so that no variable of the environment can switch it off.
      rejectUnauthorized: true,
      ...(target.literal === undefined && { servername: target.hostname }),
      lookup: (_name, { all }, answer) =>
        all ? answer(null, [{ address, family }]) : answer(null, address, family),
    })
    const timer = setTimeout(() => settle(new PinnedError('timeout', 'deadline reached')), timeLeft)
    const settle = (result: PinnedResponse | PinnedError) => {
      clearTimeout(timer)
      outgoing.destroy()
      if (result instanceof PinnedError) reject(result)
      else resolve(result)
    }
    let response: IncomingMessage | undefined
    const fail = (error: Error) => {
      // Some servers send more than they announced. As in a browser, what was announced is the page.
      if (response?.complete) return
      settle(new PinnedError('unreachable', `${errorCode(error) ?? error.name}: ${error.message}`))
    }

    outgoing.on('error', fail)
    // Without this, an answer that switches protocols is neither a response nor an error.
    outgoing.on('upgrade', (_response, socket) => {
      socket.destroy()
      fail(new Error('the server switched protocols'))
    })
    outgoing.on('response', (incoming) => {
      response = incoming
      incoming.on('error', fail)
      receive(incoming, request, settle)
    })
    outgoing.end()
  })
}

function receive(
  incoming: IncomingMessage,
  { acceptBody, maxBytes }: PinnedRequest,
  done: (response: PinnedResponse) => void,
): void {
  // A socket forgets its peer when it closes.
  const head = {
    status: incoming.statusCode ?? 0,
    headers: incoming.headers,
    remoteAddress: incoming.socket.remoteAddress,
  }
  if (!acceptBody(head.status, head.headers)) {
    done({ ...head, body: Buffer.alloc(0), truncated: false, bodySkipped: true })
    return
  }

  // One buffer that grows: a list of chunks would let a server that sends single bytes cost a hundredfold.
  let room = Buffer.alloc(0)
  let length = 0
  const finish = (truncated: boolean) =>
    done({ ...head, body: room.subarray(0, length), truncated, bodySkipped: false })
  incoming.on('data', (chunk: Buffer) => {
    const needed = Math.min(maxBytes, length + chunk.length)
    if (needed > room.length)
      room = Buffer.concat([room], Math.min(maxBytes, Math.max(needed, 2 * room.length)))
    length += chunk.copy(room, length)
    if (length === maxBytes) finish(true)
  })
  incoming.on('end', () => finish(false))
}
