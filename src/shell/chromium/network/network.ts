/**
 * The network for the vendors' interfaces. A reply streams for as long as its reader wants: the only time
 * limit is the caller's signal. Nothing is remembered from one request for the next.
 */
import type { NetworkPartition, ShellNetwork } from '../../shell'
import type { ChromiumShellOptions } from '../options'
import type { Environment } from '../system/outside-program'
import { type SleepWatch, watchSleep } from '../system/sleep-watch'
import { networkAddresses } from './connectivity'
import { type HttpClient, loadHttpClient } from './http-client'
import { type LinkChange, networkErrorWord } from './network-errors'
import { proxySettings } from './proxy-settings'

const LOOPBACK_HOSTS: ReadonlySet<string> = new Set(['127.0.0.1', 'localhost', '[::1]'])

/**
 * In a run that is not packaged, `KESTRANE_E2E_VENDOR_ORIGIN` sends every request to a stand-in on this
 * machine: "https://HOST/v1/messages" goes to "ORIGIN/HOST/v1/messages".
 */
export function createNetwork(options: Pick<ChromiumShellOptions, 'isPackaged' | 'env'>): ShellNetwork {
  const standIn = options.isPackaged ? null : standInOrigin(options.env)
  const partitions = new Map<string, NetworkPartition>()
  let sleep: SleepWatch | undefined
  return {
    partition(name) {
      const known = partitions.get(name)
      if (known !== undefined) return known
      sleep ??= watchSleep()
      const partition = createPartition(options.env, standIn, sleep)
      partitions.set(name, partition)
      return partition
    },
  }
}

function standInOrigin(env: Environment): string | null {
  const value = env['KESTRANE_E2E_VENDOR_ORIGIN']
  if (value === undefined || value === '') return null
  const url = URL.canParse(value) ? new URL(value) : null
  if (url?.protocol !== 'http:' || !LOOPBACK_HOSTS.has(url.hostname)) {
    throw new Error('KESTRANE_E2E_VENDOR_ORIGIN must be an http address on this machine')
  }
  return url.origin
}

function createPartition(env: Environment, standIn: string | null, sleep: SleepWatch): NetworkPartition {
  const clientNow = standIn === null ? clientByProxy(env) : directClient()
  return {
    async fetch(address, request) {
      const began = { time: Date.now(), addresses: networkAddresses() }
      const failure = (error: unknown): Error => {
        if (request.signal?.aborted === true) return new DOMException('aborted', 'AbortError')
        const link = isOnThisMachine(address, standIn) ? 'none' : linkChange(began, sleep)
        return new Error(networkErrorWord(error, link))
      }
      try {
        const client = await clientNow()
        return await client(standIn === null ? address : standInAddress(address, standIn), request, failure)
      } catch (error) {
        throw failure(error)
      }
    },
  }
}

function directClient(): () => Promise<HttpClient> {
  let client: Promise<HttpClient> | undefined
  return () => {
    client ??= loadHttpClient(null)
    return client
  }
}

/** Asks for the proxy at each request, since people turn theirs on when a vendor does not answer. */
function clientByProxy(env: Environment): () => Promise<HttpClient> {
  let known: { readonly proxy: string; readonly client: Promise<HttpClient> } | undefined
  return async () => {
    const settings = await proxySettings(env)
    const proxy = JSON.stringify(settings)
    if (known?.proxy !== proxy) known = { proxy, client: loadHttpClient(settings) }
    return known.client
  }
}

function standInAddress(address: string, origin: string): string {
  const { host, pathname, search } = new URL(address)
  return `${origin}/${host}${pathname}${search}`
}

function isOnThisMachine(address: string, standIn: string | null): boolean {
  return standIn !== null || (URL.canParse(address) && LOOPBACK_HOSTS.has(new URL(address).hostname))
}

function linkChange(
  began: { readonly time: number; readonly addresses: readonly string[] },
  sleep: SleepWatch,
): LinkChange {
  const addresses = networkAddresses()
  if (addresses.length === 0) return 'lost'
  // A connection dies with the address it stands on; a new address harms none.
  if (began.addresses.some((address) => !addresses.includes(address))) return 'changed'
  return sleep.sleptSince(began.time) ? 'slept' : 'none'
}
