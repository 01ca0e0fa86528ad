import { expect, test } from 'vitest'
import { chatSeatsSchema, DEFAULT_CHAT_SEATS, type SeatPair } from '../../shared/seats/chat-seats'
import type { SeatProvider, SeatVendor } from '../../shared/seats/seat-providers'
import {
  assertSwitchable,
  chatSeatsView,
  namedSeat,
  resolveSeatPair,
  resolveSingleSeat,
} from './seat-choices'

function seat(vendor: SeatVendor, model = ''): SeatProvider {
  return { vendor, access: 'api', engine: 'direct', model }
}

function settings(values: Readonly<Record<string, unknown>>) {
  return { get: (key: string) => values[key] }
}

const reversed: SeatPair = { A: seat('openai'), B: seat('anthropic') }

test('without a choice of the user the default seats stand in, and the single seat is the quick first one', () => {
  expect(chatSeatsView(settings({}))).toEqual({
    ...DEFAULT_CHAT_SEATS,
    source: 'default',
    organizer: 'A',
    organizerByTier: { quick: 'A', deep: 'A' },
    single: { ...seat('anthropic', 'claude-sonnet-5-5'), effort: 'low' },
  })
})

test('one vendor on both seats is refused when written, and read from the file brings back every default', () => {
  const chatSeats = { quick: reversed, deep: { A: seat('openai'), B: seat('openai') } }
  expect(chatSeatsSchema.safeParse(chatSeats).error?.issues).toMatchObject([
    { path: ['deep', 'B', 'vendor'], message: 'SEAT_VENDOR_DUPLICATE: both Chat seats use openai' },
  ])
  expect(chatSeatsView(settings({ chatSeats }))).toMatchObject({ ...DEFAULT_CHAT_SEATS, source: 'default' })
})

test.each([
  [undefined, 'B'],
  ['default', 'B'],
  ['peer', 'A'],
  ['A', 'A'],
  ['B', 'B'],
  ['both', 'B'],
])('the policy %j lets %s organise a deep pair, and never touches a quick one', (policy, organizer) => {
  const stored = settings({ chatSeats: { quick: reversed, deep: reversed }, chatOrganizerPolicy: policy })
  expect(resolveSeatPair('deep', { settings: stored }).organizer).toBe(organizer)
  expect(resolveSeatPair('quick', { settings: stored }).organizer).toBe('B')
  expect(chatSeatsView(stored).organizerByTier).toEqual({ quick: 'B', deep: organizer })
})

test.each([
  ['the first listed model for an open choice', '', undefined, 'claude-sonnet-5-5', false],
  ['a listed model, trimmed', ' claude-opus-5-5 ', undefined, 'claude-opus-5-5', false],
  ['the first listed model for one that is gone', 'claude-2', undefined, 'claude-sonnet-5-5', true],
  ['a model that only the vendor lists', 'claude-6', ['', 'claude-7', 'claude-6'], 'claude-6', false],
  ['the first that the vendor lists', 'claude-2', [' ', 'claude-7'], 'claude-7', true],
  ['any model where nothing is listed', 'claude-2', [], 'claude-2', false],
])('a seat runs on %s', (_name, requested, live, used, replaced) => {
  const { provider, fallback } = namedSeat(seat('anthropic', requested), { catalogModels: () => live })
  expect(provider).toEqual(seat('anthropic', used))
  expect(fallback).toEqual(replaced ? { requested, used, reason: 'not_in_live_list' } : null)
})

test('a question does not start on seats that cannot run', () => {
  expect(() => namedSeat(seat('anthropic'), { catalogModels: () => [] })).toThrow(
    'CHAT_SEAT_MODEL_UNKNOWN: anthropic direct reports no model to run',
  )
  expect(() => assertSwitchable(seat('openai'), seat('openai'))).toThrow(
    'SEAT_VENDOR_DUPLICATE: both seats use openai; choose a different vendor for one seat',
  )
  // Stored questions can name what a later build no longer runs.
  const older = { ...seat('openai'), access: 'subscription' } as unknown as SeatProvider
  expect(() => assertSwitchable(older, seat('anthropic'))).toThrow(
    'SEAT_PROVIDER_UNSUPPORTED: openai subscription does not run on direct',
  )
})

test('the single seat is the stored one when it is sound', () => {
  const stored = { chatSingleSeat: seat('moonshot') }
  expect(resolveSingleSeat({ settings: settings(stored) }).provider).toEqual(seat('moonshot', 'kimi-k3'))
  const broken = { chatSingleSeat: { ...seat('moonshot'), effort: '' } }
  expect(resolveSingleSeat({ settings: settings(broken) }).provider.vendor).toBe('anthropic')
})
