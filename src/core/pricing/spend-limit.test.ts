import { expect, test } from 'vitest'
import type { PhaseRow, TimingReport } from '../../shared/question/timing'
import { QUICK_BUDGET } from '../chat/engine/budget'
import { SECOND_WINDOW, savedTiming } from './fixtures/saved-timing'
import { seatMeteringOf } from './seat-metering'
import { type SpendReading, spendLimitHit } from './spend-limit'

const lineOf = (usd: number): SpendReading => ({ usdLineFor: () => usd })

function withCall(change: Partial<PhaseRow>): TimingReport {
  const [first] = savedTiming.phases
  if (first === undefined) throw new Error('the saved report has no calls')
  return { ...savedTiming, phases: [...savedTiming.phases, { ...first, ...change }] }
}

test('a seat pays for all its calls of a version, each at the price of the model that made it', () => {
  const a = seatMeteringOf(savedTiming, 1, 'A')
  expect(a).toMatchObject({ outputTokens: 14_000, unmetered: false })
  expect(a.usd).toBeCloseTo(0.67, 10)
  expect(seatMeteringOf(savedTiming, 1, 'B').usd).toBeCloseTo(1.56, 10)
  expect(seatMeteringOf(savedTiming, 1, 'B', SECOND_WINDOW).usd).toBeCloseTo(1.35, 10)
  expect(seatMeteringOf(savedTiming, 2, 'A')).toEqual({
    outputTokens: 0,
    usd: null,
    unmetered: false,
    pricedUsd: 0,
  })
})

test('a version is held once a seat reaches its line, and a raise lets it go on', () => {
  expect(spendLimitHit(savedTiming, QUICK_BUDGET, 1)).toBeNull()
  expect(spendLimitHit(savedTiming, QUICK_BUDGET, 1, 0, lineOf(1.5))).toEqual({
    slot: 'B',
    kind: 'usd',
    spent: expect.closeTo(1.56, 10),
    cap: 1.5,
    next: 3,
  })
  expect(spendLimitHit(savedTiming, QUICK_BUDGET, 1, 1, lineOf(1.5))).toBeNull()
  expect(spendLimitHit(savedTiming, QUICK_BUDGET, 1, 0, { ...lineOf(1.5), waiveUsd: true })).toBeNull()
})

test('with a line of 0 not even the first call starts', () => {
  const unused = { ...savedTiming, phases: [] }
  expect(spendLimitHit(unused, QUICK_BUDGET, 1, 0, lineOf(0))).toEqual({
    slot: 'A',
    kind: 'usd',
    spent: 0,
    cap: 0,
    next: 2,
  })
})

test.each([
  ['an attempt whose usage stayed unknown', { input: 5, output: 5, unmetered: true }],
  ['a model without a price', { model: 'claude-2', input: 5, output: 5, cacheWrite: 0 }],
  ['cache writes that were not told', { model: 'claude-sonnet-5-5', input: 5, output: 5 }],
] as const)('%s holds the version, far below its line', (_, usage) => {
  const report = withCall({ usage: [{ type: 'usage', ts: 0, ...usage }] })
  expect(spendLimitHit(report, QUICK_BUDGET, 1)).toEqual({
    slot: 'A',
    kind: 'usd',
    spent: expect.closeTo(0.67, 10),
    cap: 2,
    next: 2,
    metering: 'unavailable',
  })
})

test('output tokens count for the current window only, also where dollars are waived', () => {
  const usage = [{ type: 'usage', ts: 0, model: 'claude-haiku-5-5', output: 595_000, cacheWrite: 0 }] as const
  const reading = { waiveUsd: true, windowStartedAt: SECOND_WINDOW }
  expect(spendLimitHit(withCall({ usage }), QUICK_BUDGET, 1, 0, reading)).toBeNull()
  expect(spendLimitHit(withCall({ usage, startedAt: SECOND_WINDOW }), QUICK_BUDGET, 1, 0, reading)).toEqual({
    slot: 'A',
    kind: 'output',
    spent: 600_000,
    cap: 600_000,
  })
})

test('a call is billed as the seat that made it, not as the one that holds the slot now', () => {
  const [first] = savedTiming.phases
  const identity = first?.identity ?? null
  if (identity === null) throw new Error('the first call has no identity')
  const usage = [{ type: 'usage', ts: 0, model: 'MiniMax-M3', output: 1_000_000, cacheWrite: 0 }] as const
  const subscription = withCall({ usage, identity: { ...identity, billing: 'subscription' } })
  expect(seatMeteringOf(subscription, 1, 'A').usd).toBeCloseTo(0.67, 10)
  const otherVendor = withCall({ usage, identity: { ...identity, vendor: 'minimax' } })
  expect(seatMeteringOf(otherVendor, 1, 'A').usd).toBeCloseTo(1.87, 10)
})
