import { expect, test } from 'vitest'
import { recordedMarks, seatRequest } from '../../../test/support/questions/seat-request'
import type { SeatVendor } from '../../shared/seats/seat-providers'
import { QUICK_SEAT_SEARCH } from '../../shared/seats/seat-search'
import { chatSeatFactoryFor } from './seat-factory'
import type { ConsentGate } from './transport/consent-gate'

const consent: ConsentGate = {
  check: () => ({ ok: true }),
  enter: () => ({ ok: false, reason: 'needed' }),
}

function seatOf(vendor: SeatVendor, readKey = (): string | null => null) {
  const logged: unknown[] = []
  const factory = chatSeatFactoryFor(process.env, {
    credentials: { get: readKey },
    log: (...line) => logged.push(line),
    consent,
    fetch: () => Promise.reject(new Error('nothing may be sent')),
  })
  const provider = { vendor, access: 'api', engine: 'direct', model: 'm' } as const
  return { seat: factory('A', provider, '', null, QUICK_SEAT_SEARCH), logged }
}

test('a key that cannot be read is logged without its reason, and counts as missing', async () => {
  const { seat, logged } = seatOf('deepseek', () => {
    throw new Error('could not decrypt key-0123456789')
  })
  const call = seat.call(seatRequest(), recordedMarks().marks, new AbortController().signal)
  await expect(call).rejects.toThrow('(key_missing) cause=bad_key')
  expect(logged).toEqual([
    ['direct seat: key unreadable', { provider: 'deepseek', reason: 'credential_store' }],
  ])
})

test.each<[SeatVendor, string, string]>([
  ['anthropic', 'read_only_search', 'Claude · m'],
  ['openai', 'read_only_search', 'OpenAI · m'],
  ['moonshot', 'none', 'Kimi · m'],
])('%s searches the web: %s; it is shown as "%s"', (vendor, web, displayName) => {
  const { seat } = seatOf(vendor)
  expect([seat.capabilities().web, seat.identity().displayName]).toEqual([web, displayName])
})
