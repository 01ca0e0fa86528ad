/*
 * Runs the consent host against a real file in a fresh temporary folder, with the clock, the log
 * and the windows replaced. Log events and window messages collect in `events` and `pushes`, so a
 * test can compare what was decided with what was written, logged and asked. Starting a second
 * host on the same folder plays a restart. The tests follow a consent from acceptance through
 * withdrawal to clearing, with damaged files, failed writes and failing windows on the way.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { gateFetch } from '../../../core/seats/transport/consent-gate'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import { type ConsentHost, type ConsentHostDeps, createConsentHost } from './consent-host'
import type { ConsentEvent } from './consent-log'

const NOW = Date.parse('2026-12-21T18:23:00Z')
const ACCEPTED = { version: '3', acceptedAtMs: NOW }

let userData: string
let path: string
let events: ConsentEvent[]
let pushes: unknown[]

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'consent-'))
  path = join(userData, 'consent.json')
  events = []
  pushes = []
})

/** A run of the application; a second one is a restart. */
function start(deps: Partial<ConsentHostDeps> = {}): ConsentHost {
  // `deps` is spread last, so a test can replace any of these defaults. The folder stays the same
  // for all hosts of one test.
  return createConsentHost({
    userData,
    log: (event) => events.push(event),
    // Half a millisecond too much, while `ACCEPTED` expects `NOW` itself: the host has to store a
    // whole number, because an entry with a fraction counts as no consent.
    now: () => NOW + 0.5,
    windows: () => [
      { isDestroyed: () => false, send: (channel, payload) => pushes.push([channel, payload]) },
    ],
    ...deps,
  })
}

/**
 * The exact text of the file, with its indentation, order of keys and final newline. The fields in
 * `rest` come before the acceptances.
 */
function stored(acceptances: object, rest: object = { schemaVersion: 1 }): string {
  return `${JSON.stringify({ ...rest, aiDataAcceptances: acceptances }, null, 2)}\n`
}

/**
 * Takes the epoch from a fresh status, so the acceptance is never stale. Tests of stale answers
 * call `host.accept` directly.
 */
function accept(host: ConsentHost, provider: SeatVendor) {
  return host.accept({ provider, copyVersion: '3', epoch: rowOf(host, provider).epoch })
}

function rowOf(host: ConsentHost, provider: SeatVendor) {
  const row = host.status().providers.find((each) => each.provider === provider)
  if (row === undefined) throw new Error(`no row for ${provider}`)
  return row
}

/**
 * Answers the lease of an allowed request and fails the test on a refusal.
 */
function entered(host: ConsentHost, provider: SeatVendor, signal?: AbortSignal) {
  const entry = host.enter(provider, signal)
  if (!entry.ok) throw new Error(`refused: ${entry.reason}`)
  return entry.lease
}

test('a vendor is allowed from the acceptance on, also after a restart', () => {
  const host = start()
  expect(host.check('openai')).toEqual({ ok: false, reason: 'needed' })
  // Asking for a decision creates no file.
  expect(readdirSync(userData)).toEqual([])

  expect(accept(host, 'openai')).toEqual({ result: 'saved' })
  expect(host.check('openai')).toEqual({ ok: true })
  expect(readFileSync(path, 'utf8')).toBe(stored({ openai: ACCEPTED }))
  // The new host knows the acceptance from the file alone. The epoch is not stored there, so it is
  // 0 again.
  expect(rowOf(start(), 'openai')).toEqual({
    provider: 'openai',
    state: 'granted',
    epoch: 0,
    acceptedAtMs: NOW,
    acceptedVersion: '3',
  })
  // Only the two calls of `check` are logged here; accepting and reading the status add nothing.
  expect(events).toEqual([
    { event: 'consent.deny', provider: 'openai', reason: 'needed' },
    { event: 'consent.allow', provider: 'openai' },
  ])
})

test('decisions do not touch the disk', () => {
  let reads = 0
  const read = () => {
    reads += 1
    return stored({ openai: ACCEPTED })
  }
  const host = start({ fs: { read } })
  for (const provider of ['openai', 'anthropic', 'openai']) host.check(provider)
  entered(host, 'openai')
  // Three checks and one entered request share a single read.
  expect(reads).toBe(1)
})

// An older version is "outdated" and still shown to the user. A malformed entry (empty or numeric
// version, fractional or negative time, null) counts as if there were none.
test.each([
  [{ version: '2', acceptedAtMs: 5 }, 'outdated'],
  [{ version: '', acceptedAtMs: 5 }, 'needed'],
  [{ version: '3', acceptedAtMs: 1.5 }, 'needed'],
  [{ version: '3', acceptedAtMs: -1 }, 'needed'],
  [{ version: 3, acceptedAtMs: 5 }, 'needed'],
  [null, 'needed'],
])('an entry %j counts as %s, and an acceptance takes its place', (entry, reason) => {
  writeFileSync(path, stored({ anthropic: entry, openai: ACCEPTED }))
  const host = start()
  expect(host.check('anthropic')).toEqual({ ok: false, reason })
  expect(rowOf(host, 'anthropic').acceptedVersion).toBe(reason === 'outdated' ? '2' : undefined)
  accept(host, 'anthropic')
  expect(readFileSync(path, 'utf8')).toBe(stored({ anthropic: ACCEPTED, openai: ACCEPTED }))
})

test('what the file holds besides survives every change', () => {
  const rest = { note: ['kept'], schemaVersion: 1, last: { a: 1 } }
  // One vendor that the host does not know, and one known vendor with a broken entry. Neither may
  // be lost when other entries change.
  const foreign = { newcomer: { version: '9' }, minimax: 'broken' }
  writeFileSync(path, stored({ ...foreign, openai: ACCEPTED }, rest))
  const host = start()
  accept(host, 'anthropic')
  host.revoke('openai')
  expect(readFileSync(path, 'utf8')).toBe(stored({ ...foreign, anthropic: ACCEPTED }, rest))
})

// In turn: cut-off JSON, no object at the top, another schema number, the number as a string, and
// acceptances that are not an object.
test.each([
  '{"schemaVersion": 1',
  '[]',
  '{"schemaVersion": 2}',
  '{"schemaVersion": "1"}',
  '{"schemaVersion": 1, "aiDataAcceptances": []}',
])('a damaged or foreign file is set aside: %s', (text) => {
  writeFileSync(path, text)
  const host = start()
  expect(host.status().storage).toBe('ok')
  expect(host.check('openai')).toEqual({ ok: false, reason: 'needed' })
  expect(events[0]).toEqual({ event: 'consent.store.set_aside' })
  // The file is moved, not copied. Its new name carries the time with dashes for the colons and
  // the dot, so 18:23:00.000Z becomes 18-23-00-000Z.
  expect(readdirSync(userData)).toEqual(['consent.json.corrupt-2026-12-21T18-23-00-000Z'])
  expect(readFileSync(`${path}.corrupt-2026-12-21T18-23-00-000Z`, 'utf8')).toBe(text)
})

test('an unreadable file refuses everything, asks nothing, and is tried again', () => {
  // A folder in place of the file makes the read fail with EISDIR, which differs from a missing
  // file: there may be consents that cannot be seen.
  mkdirSync(path)
  const host = start()
  // The vendors are still reported as missing, so calls are refused, but nothing becomes pending
  // because an acceptance could not be saved.
  expect(host.registerMissing(['openai', 'anthropic'])).toEqual(['anthropic', 'openai'])
  expect(host.status()).toMatchObject({ storage: 'unreadable', pending: [] })
  expect(rowOf(host, 'openai').state).toBe('needed')
  expect(() => accept(host, 'openai')).toThrow(/^CONSENT_NOT_SAVED$/)
  expect(pushes).toEqual([])
  expect(events[0]).toEqual({ event: 'consent.store.unreadable', reason: 'EISDIR' })

  // The same host recovers without a restart once the path is free.
  rmdirSync(path)
  expect(accept(host, 'openai')).toEqual({ result: 'saved' })
})

test('a name that is no vendor is refused and never written to the log', () => {
  const host = start()
  // Every plain object inherits a property of this name, so a careless lookup in a table of
  // vendors would find something.
  expect(host.check('constructor')).toEqual({ ok: false, reason: 'unavailable' })
  expect(events).toEqual([{ event: 'consent.deny', reason: 'unavailable' }])
  expect(host.registerMissing(['constructor'])).toEqual([])
})

test('a withdrawal cuts what is under way, and an acceptance given before it counts no more', () => {
  const host = start()
  accept(host, 'openai')
  accept(host, 'anthropic')
  const before = rowOf(host, 'openai').epoch
  const leases = [entered(host, 'openai'), entered(host, 'openai')]
  const ended = entered(host, 'openai')
  // A released lease is over: the withdrawal below counts two aborted requests, not three, and
  // leaves this one untouched.
  ended.release()
  const other = entered(host, 'anthropic')

  expect(host.revoke('openai')).toEqual({ revoked: true, aborted: 2 })
  expect(leases.map(({ revoked, signal }) => [revoked, signal.reason.name])).toEqual([
    [true, 'AbortError'],
    [true, 'AbortError'],
  ])
  expect([ended, other].map(({ revoked, signal }) => revoked || signal.aborted)).toEqual([false, false])
  expect(readFileSync(path, 'utf8')).toBe(stored({ anthropic: ACCEPTED }))

  // The withdrawal raised the epoch, so an answer to a question shown before it cannot restore the
  // consent.
  expect(host.accept({ provider: 'openai', copyVersion: '3', epoch: before })).toEqual({ result: 'stale' })
  expect(host.check('openai')).toEqual({ ok: false, reason: 'needed' })
  expect(accept(host, 'openai')).toEqual({ result: 'saved' })
  expect(host.check('openai')).toEqual({ ok: true })
  // The epoch is the current one here, `before + 1`, so the old version of the text is the sole
  // cause of the refusal.
  expect(host.accept({ provider: 'openai', copyVersion: '2', epoch: before + 1 })).toEqual({
    result: 'stale',
  })
})

test('a withdrawal in the middle of a reply ends it, and what arrives after it is dropped', async () => {
  const host = start()
  accept(host, 'openai')
  // Kept outside the stream so that the test can deliver bytes before and after the withdrawal.
  let vendor: ReadableStreamDefaultController<Uint8Array> | undefined
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      vendor = controller
    },
  })
  const fetch = gateFetch(host, async () => ({ status: 200, headers: new Headers(), body }))
  const response = await fetch('https://api.openai.com/v1/responses', {
    method: 'POST',
    headers: {},
    body: '',
    signal: new AbortController().signal,
  })
  const reader = response.body?.getReader()
  vendor?.enqueue(Uint8Array.of(1))
  await expect(reader?.read()).resolves.toEqual({ done: false, value: Uint8Array.of(1) })

  // This read is already waiting when the consent is withdrawn. It has to reject rather than hand
  // over the byte 2 that follows.
  const next = reader?.read()
  expect(host.revoke('openai')).toEqual({ revoked: true, aborted: 1 })
  vendor?.enqueue(Uint8Array.of(2))
  await expect(next).rejects.toThrow('consent_revoked')
})

test("an abort by the request's own signal is no withdrawal", () => {
  const host = start()
  accept(host, 'openai')
  const outer = new AbortController()
  const running = entered(host, 'openai', outer.signal)
  // One request is under way at the abort and one enters after it. Both carry the outer reason,
  // and `revoked` stays false, so the two causes remain distinguishable.
  outer.abort('stopped by the user')
  const late = entered(host, 'openai', outer.signal)
  for (const { signal, revoked } of [running, late]) {
    expect([signal.reason, revoked]).toEqual(['stopped by the user', false])
  }
})

test('a withdrawal that cannot be written holds for this run and is written with the next change', () => {
  let failing = false
  const texts: string[] = []
  const write = (_path: string, text: string) => {
    if (failing) throw new Error('disk full')
    texts.push(text)
  }
  const host = start({ fs: { write } })
  accept(host, 'openai')
  const lease = entered(host, 'openai')
  failing = true
  // The error reports the failed write only: the lease is cut and the vendor refused all the same.
  expect(() => host.revoke('openai')).toThrow(/^CONSENT_REVOKE_NOT_SAVED$/)
  expect(lease.revoked).toBe(true)
  expect(host.check('openai')).toEqual({ ok: false, reason: 'needed' })
  // A failed acceptance works the other way round and grants nothing, since it would be gone after
  // a restart.
  expect(() => accept(host, 'anthropic')).toThrow(/^CONSENT_NOT_SAVED$/)
  expect(host.check('anthropic')).toEqual({ ok: false, reason: 'needed' })

  failing = false
  // There is nothing of these two to remove: the first one writes what is owed, the second one nothing.
  host.revoke('moonshot')
  host.revoke('deepseek')
  // Two writes in all. The second is the owed removal of openai, made by the call for moonshot;
  // anthropic is absent because its acceptance failed.
  expect(texts).toEqual([stored({ openai: ACCEPTED }), stored({})])
})

test('the user is asked once about each vendor that they can allow', () => {
  const host = start()
  accept(host, 'moonshot')
  // Moonshot already has consent and drops out, the repeated openai counts once, and the order of
  // the request is not kept.
  expect(host.registerMissing(['openai', 'moonshot', 'anthropic', 'openai'])).toEqual(['anthropic', 'openai'])
  expect(pushes).toEqual([['consent.required', { providers: ['anthropic', 'openai'] }]])
  accept(host, 'openai')
  // Accepting openai took it off the pending list. `takePending` empties the list as it answers,
  // so the next status finds nothing.
  expect(host.status({ takePending: true }).pending).toEqual(['anthropic'])
  expect(host.status().pending).toEqual([])
})

test('a window that is gone or fails keeps the question from no other one', () => {
  const gone = { isDestroyed: () => true, send: () => pushes.push('to nobody') }
  const failing = {
    isDestroyed: () => false,
    send: () => {
      throw new Error('closed')
    },
  }
  const open = { isDestroyed: () => false, send: (channel: string) => pushes.push(channel) }
  // The failing window stands before the open one, so the message arrives only if the loop goes on
  // after the error.
  start({ windows: () => [gone, failing, open] }).registerMissing(['openai'])
  expect(pushes).toEqual(['consent.required'])
  expect(events).toContainEqual({ event: 'consent.push_failed' })
})

test('once a clearing has begun nothing is written or moved, and after it nothing is allowed', () => {
  const host = start()
  accept(host, 'openai')
  const lease = entered(host, 'openai')
  const before = readFileSync(path, 'utf8')
  host.freeze()
  // Freezing stops writes but leaves consents already given in force; `reset` is what ends them.
  expect(host.check('openai')).toEqual({ ok: true })
  expect(() => accept(host, 'anthropic')).toThrow('CONSENT_NOT_SAVED')
  host.reset()
  expect(lease.revoked).toBe(true)
  expect(host.check('openai')).toEqual({ ok: false, reason: 'needed' })
  // Every vendor's epoch went from 0 to 1, so acceptances prepared before the reset are stale for
  // all of them.
  expect(host.status().providers.filter(({ epoch }) => epoch !== 1)).toEqual([])
  expect(readFileSync(path, 'utf8')).toBe(before)

  writeFileSync(path, 'damaged')
  const late = start()
  // Frozen before its first read. The damaged file would otherwise be renamed; now it keeps its
  // name and counts as unreadable.
  late.freeze()
  expect(late.status().storage).toBe('unreadable')
  expect(readdirSync(userData)).toEqual(['consent.json'])
})

test('a log that fails changes no decision', () => {
  // Both the acceptance and the check have to succeed although each event that reaches this log
  // throws.
  const host = start({
    log: () => {
      throw new Error('closed')
    },
  })
  accept(host, 'openai')
  expect(host.check('openai')).toEqual({ ok: true })
})
