import { expect, test } from 'vitest'
import { type ConsentGate, gateFetch } from './consent-gate'
import type { VendorFetch, VendorResponse } from './vendor-network'

const ENDPOINTS = { acme: { base: 'https://api.acme.example/' } }
const ADDRESS = 'https://api.acme.example/v1/messages'

/** A gate for one request, of which the test sees every step. */
function gate(decision: ReturnType<ConsentGate['check']> = { ok: true }) {
  const control = new AbortController()
  const seen = { entered: [] as string[], releases: 0, revoked: false }
  const consent: Pick<ConsentGate, 'enter'> = {
    enter: (provider, outerSignal) => {
      seen.entered.push(provider)
      if (!decision.ok) return decision
      outerSignal?.addEventListener('abort', () => control.abort())
      const lease = {
        signal: control.signal,
        get revoked() {
          return seen.revoked
        },
        release: () => {
          seen.releases += 1
        },
      }
      return { ok: true, lease }
    },
  }
  return {
    seen,
    revoke: () => {
      seen.revoked = true
      control.abort()
    },
    fetchThrough: (inner: VendorFetch) => gateFetch(consent, inner, ENDPOINTS),
  }
}

const untilAborted: VendorFetch = (_address, { signal }) =>
  new Promise((_resolve, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason))
  })

/** A reply whose chunks the test hands out. */
function openReply() {
  let push: (chunk: string) => void = () => {}
  let end = () => {}
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => {
      push = (chunk) => controller.enqueue(Buffer.from(chunk))
      end = () => controller.close()
    },
  })
  const response: VendorResponse = { status: 200, headers: new Headers(), body }
  return { fetch: async () => response, push, end }
}

async function readerOf(fetch: VendorFetch) {
  const { body } = await fetch(ADDRESS, { method: 'POST', headers: {} })
  if (body === null) throw new Error('a reply without a body')
  return body.getReader()
}

test.each([
  ['https://api.acme.example:8443/v1/messages'],
  ['https://api.acme.example.evil.example/v1/messages'],
  ['not an address'],
])('an address of no vendor is refused before the user’s consent is looked at: %s', async (address) => {
  const { seen, fetchThrough } = gate()
  const call = fetchThrough(untilAborted)(address, { method: 'POST', headers: {} })
  await expect(call).rejects.toThrow('(consent_unavailable) cause=failed')
  expect(seen.entered).toEqual([])
})

test.each([
  ['needed', 'consent_required'],
  ['outdated', 'consent_required'],
  ['unavailable', 'consent_unavailable'],
] as const)('a refusal for "%s" fails the request with %s', async (reason, token) => {
  const { fetchThrough } = gate({ ok: false, reason })
  const call = fetchThrough(untilAborted)(ADDRESS, { method: 'POST', headers: {} })
  await expect(call).rejects.toMatchObject({ message: expect.stringContaining(token), retryable: false })
})

test('an abort from outside is no withdrawal; a withdrawal is', async () => {
  const outer = new AbortController()
  const aborted = gate()
  const call = aborted.fetchThrough(untilAborted)(ADDRESS, {
    method: 'POST',
    headers: {},
    signal: outer.signal,
  })
  outer.abort()
  await expect(call).rejects.toMatchObject({ name: 'AbortError' })

  const withdrawn = gate()
  const cut = withdrawn.fetchThrough(untilAborted)(ADDRESS, { method: 'POST', headers: {} })
  withdrawn.revoke()
  await expect(cut).rejects.toThrow('consent_revoked')
  expect([aborted.seen.releases, withdrawn.seen.releases]).toEqual([1, 1])
})

test('the lease ends with the reply: at its end, when it is left, or at once without a body', async () => {
  const ended = gate()
  const reply = openReply()
  const reader = await readerOf(ended.fetchThrough(reply.fetch))
  reply.push('a')
  expect(Buffer.from((await reader.read()).value ?? []).toString()).toBe('a')
  expect(ended.seen.releases).toBe(0)
  reply.end()
  expect((await reader.read()).done).toBe(true)
  expect(ended.seen.releases).toBe(1)

  const left = gate()
  await (await readerOf(left.fetchThrough(openReply().fetch))).cancel()
  expect(left.seen.releases).toBe(1)

  const empty = gate()
  const response = { status: 204, headers: new Headers(), body: null }
  expect(await empty.fetchThrough(async () => response)(ADDRESS, { method: 'POST', headers: {} })).toBe(
    response,
  )
  expect(empty.seen.releases).toBe(1)
})

test('a chunk that arrives after a withdrawal is dropped', async () => {
  const { seen, revoke, fetchThrough } = gate()
  const reply = openReply()
  const reader = await readerOf(fetchThrough(reply.fetch))
  const next = reader.read()
  revoke()
  reply.push('late')
  await expect(next).rejects.toThrow('consent_revoked')
  expect(seen.releases).toBeGreaterThan(0)
})
