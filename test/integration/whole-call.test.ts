/**
 * Seat calls as the application makes them: its seat factory over its own key store, consent and network, up to
 * a vendor that streams.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test } from 'vitest'
import type { MaterialSource } from '../../src/core/materials/material-source'
import { listedPrice } from '../../src/core/pricing/listed-price'
import { chatSeatFactoryFor } from '../../src/core/seats/seat-factory'
import { createDirectApiFetch } from '../../src/core/seats/transport/vendor-network'
import { modelRecordsOf, VENDOR_APIS } from '../../src/core/vendors/vendor-apis'
import { createConsentHost } from '../../src/main/data/consent/consent-host'
import { CredentialStore } from '../../src/main/stores/credentials'
import { copyText, vendorView } from '../../src/renderer/consent/consent-copy'
import { SETTINGS_TEXTS } from '../../src/renderer/texts/bundles/settings'
import { LANGUAGES } from '../../src/shared/question/vocabulary'
import { selectableSeatVendors } from '../../src/shared/seats/seat-providers'
import { SEAT_VENDORS, type SeatVendor, VENDORS } from '../../src/shared/seats/vendors'
import { Gate, Signal } from '../support/gate'
import { recordedMarks, seatRequest } from '../support/questions/seat-request'
import { scratchFolder } from '../support/scratch-folder'
import { startVendors } from '../support/servers/vendors'

/**
 * The lead has a single full stop, at its very end. The streaming test relies on this to tell a
 * lead still being written from a complete one.
 */
const ANSWER = {
  summary: {
    lead: 'The Nile is the longest river, if one counts from its most distant spring.',
    points: [{ heading: 'Length', text: 'About 6650 km.' }],
  },
  claims: [],
  candidateUrls: [],
}

const vendors = await startVendors()
// Replies that a test queued but did not use up would otherwise answer the calls of the next one.
afterEach(() => vendors.forgetReplies())
afterAll(() => vendors.close())

/**
 * Differs by vendor, so finding it in a request proves that the right key went to the right place.
 */
const keyOf = (vendor: SeatVendor) => `key-of-${vendor}-0123456789`

/** A profile with a key for every vendor, and the user's consent to those given. */
function application(consented: readonly SeatVendor[] = SEAT_VENDORS) {
  const userData = scratchFolder()
  const consent = createConsentHost({ userData, log: () => {}, windows: () => [] })
  const credentials = new CredentialStore(join(userData, 'credentials.enc.json'), {
    unlock: async () => {},
    isAvailable: () => true,
    keyPlace: () => 'keychain',
    // Reversing the bytes makes the stored form differ from the key: abc is kept as cba. Since
    // reverse works in place, decrypt reverses a copy and leaves the bytes it was given as they
    // were.
    encrypt: (text) => Buffer.from(text).reverse(),
    decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
  })
  // Every vendor has a key, even without consent, so a call refused for lack of consent cannot
  // have failed for lack of a key.
  for (const vendor of SEAT_VENDORS) credentials.set(vendor, keyOf(vendor))
  for (const provider of consented) consent.accept({ provider, copyVersion: '3', epoch: 0 })

  const logged: unknown[] = []
  const keysRead: string[] = []
  const factory = chatSeatFactoryFor(process.env, {
    credentials: {
      get: (vendor) => {
        // Noted before the store is asked, so even a read that finds nothing would count.
        keysRead.push(vendor)
        return credentials.get(vendor)
      },
    },
    log: (...line) => logged.push(line),
    consent,
    fetch: createDirectApiFetch(vendors),
  })
  // The server is shared by all tests and keeps counting, so sent begins with the first request
  // after this application was made.
  const first = vendors.requests.length
  return {
    consent,
    logged,
    keysRead,
    sent: () => vendors.requests.slice(first),
    /** A call that has begun. */
    call: (vendor: SeatVendor, materials: MaterialSource | null = null, control = new AbortController()) => {
      const seat = factory('A', { vendor, access: 'api', engine: 'direct', model: 'm' }, userData, materials)
      const recorded = recordedMarks()
      const drafted = new Signal()
      const marks = {
        ...recorded.marks,
        draft: (summary: unknown) => {
          // Recorded before the signal is given, so whoever waited for drafted finds the draft
          // already there.
          recorded.marks.draft(summary)
          drafted.give()
        },
      }
      const request = seatRequest({}, { materials: materials ? [{ id: 'M1', title: 'river.txt' }] : [] })
      // Not awaited: the caller gets the promise and can read drafts, cancel or withdraw consent
      // while the answer is still coming.
      const reply = seat.call(request, marks, control.signal)
      return { reply, of: recorded.of, drafted: drafted.given, cancel: () => control.abort() }
    },
  }
}

test.each<[SeatVendor, string, Readonly<Record<string, string>>]>([
  ['anthropic', '/v1/messages', { 'x-api-key': keyOf('anthropic'), 'anthropic-version': '2023-06-01' }],
  ['openai', '/v1/responses', { authorization: `Bearer ${keyOf('openai')}` }],
  ['deepseek', '/anthropic/v1/messages', { 'x-api-key': keyOf('deepseek') }],
  ['moonshot', '/anthropic/v1/messages', { authorization: `Bearer ${keyOf('moonshot')}` }],
  ['minimax', '/anthropic/v1/messages', { authorization: `Bearer ${keyOf('minimax')}` }],
])('%s answers, and its summary can be read while it is written', async (vendor, path, headers) => {
  const { call, sent } = application()
  const gate = new Gate()
  // Of 40 pieces the vendor sends 15 and then waits at the gate, so the checks before its opening
  // see a half-written answer however fast the machine is.
  vendors.reply(vendor, { json: ANSWER, pieces: 40, pause: { after: 15, gate } })
  const { reply, of, drafted } = call(vendor)

  await drafted
  // The pattern allows no full stop, so the lead has begun but not ended, and no point has been
  // read yet.
  expect(of('draft')[0]).toEqual({ lead: expect.stringMatching(/^T[^.]*$/), points: [] })
  expect(of('summary')).toEqual([])
  gate.open()
  expect(await reply).toEqual(ANSWER)
  expect([of('draft').at(-1), of('summary').at(-1)]).toEqual([ANSWER.summary, ANSWER.summary])
  expect(of('usage')).toEqual([expect.objectContaining({ input: 100, output: 50, cacheWrite: 0 })])
  expect(sent()).toEqual([expect.objectContaining({ path, headers: expect.objectContaining(headers) })])
})

test.each(selectableSeatVendors(false))('%s can be used once it can be chosen', async (vendor) => {
  const { label, colour, models } = VENDORS[vendor]
  for (const [index, language] of LANGUAGES.entries()) {
    // The texts stand in the order of LANGUAGES, so the language's index picks its wording.
    const told = (key: 'searchHintQuestion' | 'modelNewNote') => SETTINGS_TEXTS.chat[key][index]
    expect(vendorView(vendor, language), 'its consent wording').toBeDefined()
    expect(told('searchHintQuestion'), 'whether it can search').toContain(label.product)
    if (VENDOR_APIS[vendor].pictures !== 'direct') continue
    expect(copyText('dialog.row2', language), 'that it is sent pictures').toContain(label.company)
    expect(told('modelNewNote'), 'that its new models are sent pictures').toContain(label.company)
  }
  const tokens = readFileSync('src/renderer/styles/tokens.css', 'utf8')
  // Three parts mean that the colour is defined exactly twice, once for each theme. The path is
  // relative, so the tests must be run from the root of the project.
  expect(tokens.split(`--seat-${colour}: #`), 'its colour in both themes').toHaveLength(3)
  expect(tokens, 'the use of its colour').toContain(`--seat: var(--seat-${colour});`)

  const prices = new Map(modelRecordsOf(vendor).map(([id, { price }]) => [id, price]))
  for (const id of Object.keys(models)) {
    // A model without a price in its vendor's own records must have none listed either, since both
    // sides are then undefined.
    expect(listedPrice(vendor, id), `the price of ${id}, and no other's`).toBe(prices.get(id))
  }

  const { call, sent, keysRead } = application()
  vendors.reply(vendor, { json: ANSWER })
  expect(await call(vendor).reply).toEqual(ANSWER)
  expect(keysRead).toEqual([vendor])
  expect(JSON.stringify(sent()[0]?.headers)).toContain(keyOf(vendor))
})

test('a rate limit passes, and a reply that does not fit is mended: two replies are paid for', async () => {
  const { call, sent } = application()
  // Used up in this order, one per request: the refusal for the rate, a reply whose claims are
  // text instead of a list, and the proper one.
  vendors.reply(
    'openai',
    { status: 429, headers: { 'retry-after': '0' } },
    { json: { ...ANSWER, claims: 'none' } },
    { json: ANSWER },
  )
  const { reply, of } = call('openai')
  expect(await reply).toEqual(ANSWER)
  expect(sent()).toHaveLength(3)
  // The retry-after of 0 seconds is reported as a wait of 0 ms. The 429 brings no usage, so three
  // requests give two reports.
  expect([of('waiting'), of('usage').length]).toEqual([[{ ms: 0 }], 2])
})

test.each([
  ['a refusal', { status: 401, body: { error: keyOf('anthropic') } }, '(http_401) cause=bad_key'],
  [
    'a redirect',
    { status: 307, headers: { location: '/api.openai.com/v1/responses' } },
    '(redirect_refused) cause=failed',
  ],
  ['a cut reply', { json: ANSWER, pieces: 9, breakAfter: 4 }, '(stream_interrupted) cause=unreachable'],
])('%s ends the call', async (_name, answer, message) => {
  const { call, sent } = application()
  vendors.reply('anthropic', answer)
  await expect(call('anthropic').reply).rejects.toThrow(`api turn failed ${message}`)
  // Holds for all three: the call is not repeated, and the redirect is not followed, though its
  // target lies on the same server.
  expect(sent()).toHaveLength(1)
})

test('a cancelled call leaves the vendor in the middle of its answer', async () => {
  const { call, sent, logged } = application()
  const gate = new Gate()
  vendors.reply('openai', { json: ANSWER, pieces: 40, pause: { after: 15, gate } })
  const { reply, drafted, cancel, of } = call('openai')
  await drafted
  cancel()
  await expect(reply).rejects.toMatchObject({ name: 'AbortError', message: 'aborted' })
  // Awaited before the gate opens. The other way round, the vendor could finish its answer, and
  // nothing would show that the connection was given up.
  await sent()[0]?.abandoned
  gate.open()
  // Usage is reported once even for a cancelled call, and a cancellation leaves nothing in the
  // log.
  expect([of('usage').length, logged]).toEqual([1, []])
})

test('a call that is cancelled while its materials are read asks nobody, whatever became of them', async () => {
  const { call, sent, keysRead } = application()
  const control = new AbortController()
  const removed: MaterialSource = {
    nonce: '0123456789ab',
    text: async () => {
      // Aborts first and then fails, so the call meets both at once. It must end as cancelled and
      // not with the missing file's error.
      control.abort()
      throw new Error('no such file')
    },
    view: () => null,
  }
  await expect(call('anthropic', removed, control).reply).rejects.toMatchObject({ name: 'AbortError' })
  expect([sent(), keysRead]).toEqual([[], []])
})

test('a withdrawn consent ends the answer at once; without consent no key is read and nothing is sent', async () => {
  const { call, sent, consent, logged, keysRead } = application(['anthropic'])
  const gate = new Gate()
  vendors.reply('anthropic', { json: ANSWER, pieces: 40, pause: { after: 15, gate } })
  const { reply, drafted } = call('anthropic')
  await drafted
  // The count is that of the calls cut off: the one waiting at the gate.
  expect(consent.revoke('anthropic')).toEqual({ revoked: true, aborted: 1 })
  await expect(reply).rejects.toThrow('(consent_revoked) cause=failed')
  await sent()[0]?.abandoned
  gate.open()

  // The first vendor's consent was withdrawn, the second's never given; both must end the same
  // way.
  for (const vendor of ['anthropic', 'openai'] as const) {
    await expect(call(vendor).reply).rejects.toThrow('(consent_required) cause=failed')
  }
  // The one request and the one key read belong to the call made before the withdrawal; the two
  // refused calls added nothing.
  expect([sent().length, keysRead, logged]).toEqual([1, ['anthropic'], []])
})
