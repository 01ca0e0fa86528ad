/**
 * The way to the vendors: one network partition of their own, in which no redirect is followed and no cookie
 * or stored credential is sent or kept.
 */
import { isAbort } from '../call/abort'
import type { RequestBody } from './seat-transport'

export type VendorRequest = {
  readonly method: string
  readonly headers: Readonly<Record<string, string>>
  readonly body?: RequestBody
  readonly signal?: AbortSignal
}

export type VendorResponse = {
  readonly status: number
  readonly headers: { get(name: string): string | null }
  readonly body: ReadableStream<Uint8Array> | null
}

export type VendorFetch = (address: string, init: VendorRequest) => Promise<VendorResponse>

type PartitionRequest = VendorRequest & { readonly redirect: 'manual'; readonly credentials: 'omit' }

interface Partition {
  fetch(address: string, request: PartitionRequest): Promise<Response>
}

/** The part of the desktop that reaches the network. */
export interface VendorNetwork {
  readonly network: { partition(name: string): Partition }
}

const DIRECT_API_PARTITION = 'direct-api'

export function vendorInit({ method, headers, body, signal }: VendorRequest): PartitionRequest {
  return { method, headers, body, signal, redirect: 'manual', credentials: 'omit' }
}

export function createDirectApiFetch(
  shell: VendorNetwork,
): (address: string, init: VendorRequest) => Promise<Response> {
  // At the first request: the network must not be touched while the program starts.
  let partition: Partition | null = null
  return (address, init) => {
    partition ??= shell.network.partition(DIRECT_API_PARTITION)
    return partition.fetch(address, vendorInit(init))
  }
}

export function createDirectApiGet(
  shell: VendorNetwork,
): (address: string, init: Pick<VendorRequest, 'headers' | 'signal'>) => Promise<Response> {
  const fetch = createDirectApiFetch(shell)
  return (address, init) => fetch(address, { ...init, method: 'GET' })
}

/** The inner fetch, with a line in the log for every request that failed and was not cancelled. */
export function loggedVendorFetch(
  inner: VendorFetch,
  log: (message: string, fields: Readonly<Record<string, unknown>>) => void,
): VendorFetch {
  return async (address, init) => {
    try {
      return await inner(address, init)
    } catch (error) {
      if (init.signal?.aborted !== true && !isAbort(error)) {
        log('direct seat: request failed', { reason: fixedFetchFailureWord(error) })
      }
      throw error
    }
  }
}

const NET_ERROR_WORD = /^net::ERR_[A-Z0-9_]+$/
const ERROR_NAME_WORDS: readonly string[] = ['TypeError', 'RangeError', 'SyntaxError', 'Error']

/** What may be told of a failed request. An error's own text can hold an address, a header or the key. */
export function fixedFetchFailureWord(error: unknown): string {
  try {
    if (typeof error !== 'object' || error === null) return 'other'
    const message: unknown = Reflect.get(error, 'message')
    if (typeof message === 'string' && NET_ERROR_WORD.test(message)) return message
    const name: unknown = Reflect.get(error, 'name')
    return typeof name === 'string' && ERROR_NAME_WORDS.includes(name) ? name : 'other'
  } catch {
    return 'other'
  }
}

/** No connection came about. A machine that has lost its link hears nothing of its open connections; they stay silent. */
const UNREACHED_WORD =
  /^net::ERR_(?:NAME_NOT_RESOLVED|CONNECTION_REFUSED|ADDRESS_UNREACHABLE|INTERNET_DISCONNECTED|CERT_|SSL_|PROXY_|TUNNEL_)/

/** Whether a request that failed with that word cannot have reached its vendor. */
export function neverReached(word: string | undefined): boolean {
  return word !== undefined && UNREACHED_WORD.test(word)
}
