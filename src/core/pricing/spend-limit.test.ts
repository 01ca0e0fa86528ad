/*
 * Meters a saved report of two seats and asks when its version is held. In version 1 its calls
 * cost seat A 0.655 and seat B 1.56 dollars; tests move the lines around these sums, or append a
 * call to A and expect its price on top. A change to the saved report or to a listed price
 * therefore shifts the expected numbers. Ceiling prices stay registered for the whole process, so
 * a model that must stay unpriced needs an id that no test registers.
 */
import { expect, test } from 'vitest'
import { SECOND_WINDOW, savedTiming } from '../../../test/support/questions/saved-timing'
import type { SeatIdentity } from '../../shared/question/identity'
import type { PhaseRow, TimingReport } from '../../shared/question/timing'
import type { SeatSlot } from '../../shared/question/vocabulary'
import type { SeatVendor } from '../../shared/seats/seat-providers'
import { QUICK_BUDGET } from '../chat/runner/budget'
import { registerCeilingPricedModels } from './ceiling-price'
import { identityOf, seatMeteringOf } from './seat-metering'
import { type SpendReading, spendLimitHit } from './spend-limit'
import { raisesReaching } from './spend-line'
import { withStoredBounds } from './stored-usage'

const NO_LINES = { anthropic: 0, openai: 0, moonshot: 0, deepseek: 0, minimax: 0 }
const lineOf = (usd: number): SpendReading => ({ usdLineFor: () => usd })

function seatAt(report: TimingReport, slot: SeatSlot): SeatIdentity {
  const identity = identityOf(report, slot)
  if (identity === null) throw new Error(`nobody sits at ${slot}`)
  return identity
}

/**
 * Appends a copy of the first saved call, one of seat A in version 1. Fields left out of `change`
 * carry over, the identity with its requested model included, and `savedTiming` itself stays as it
 * is.
 */
function withCall(change: Partial<PhaseRow>): TimingReport {
  const [first] = savedTiming.phases
  if (first === undefined) throw new Error('the saved report has no calls')
  return { ...savedTiming, phases: [...savedTiming.phases, { ...first, ...change }] }
}

test('a seat pays for all its calls of a version, each at the price of the model that made it', () => {
  const a = seatMeteringOf(savedTiming, 1, 'A')
  expect(a).toMatchObject({ outputTokens: 14_000, unmetered: false })
  expect(a.usd).toBeCloseTo(0.655, 10)
  expect(seatMeteringOf(savedTiming, 1, 'B').usd).toBeCloseTo(1.56, 10)
  expect(seatMeteringOf(savedTiming, 1, 'B', SECOND_WINDOW).usd).toBeCloseTo(1.35, 10)
  // Without any billed call `usd` is null, not 0.
  expect(seatMeteringOf(savedTiming, 2, 'A')).toEqual({
    outputTokens: 0,
    usd: null,
    unmetered: false,
    pricedUsd: 0,
    atCeiling: false,
  })
})

test('a version is held once a seat reaches its line, and a raise lets it go on', () => {
  expect(spendLimitHit(savedTiming, QUICK_BUDGET, 1)).toBeNull()
  // A is below 1.5 and is passed over. B has reached it, and one step of 1.5 leads to 3, which is
  // above 1.56.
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

test.each([
  ['the same line', { anthropic: 0.5, openai: 0.5 }, 2],
  ['a lower line for the second', { anthropic: 0.5, openai: 0.2 }, 4],
  ['a higher line for the second', { anthropic: 0.5, openai: 1.5 }, 1],
])('with both seats over %s, one raise of the first covers the second too', (_, lines, next) => {
  const reading = { usdLineFor: (vendor: SeatVendor) => ({ ...NO_LINES, ...lines })[vendor] }
  const limit = spendLimitHit(savedTiming, QUICK_BUDGET, 1, 0, reading)
  expect(limit).toMatchObject({ slot: 'A', spent: expect.closeTo(0.655, 10), next })
  const raises = raisesReaching(0.5, next)
  expect(spendLimitHit(savedTiming, QUICK_BUDGET, 1, raises, reading)).toBeNull()
})

// No call means `usd` is null, so only the check for a cap of 0 can hold the version. A base of 0
// rises by the default line, hence the offer of 2.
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

/**
 * The requested id has to be unpriced as well, because metering falls back to it when the reported
 * name has no price.
 */
const UNPRICED = { ...seatAt(savedTiming, 'A'), requestedModelId: 'claude-2' }

test('a model without a price holds the version, far below its line', () => {
  // The tokens must not all be 0, since such a row costs 0 whatever its model.
  const usage = [{ type: 'usage', ts: 0, model: 'claude-2', input: 5, output: 5, cacheWrite: 0 }] as const
  const report = withCall({ usage, identity: UNPRICED })
  expect(spendLimitHit(report, QUICK_BUDGET, 1)).toEqual({
    slot: 'A',
    kind: 'usd',
    spent: expect.closeTo(0.655, 10),
    cap: 2,
    next: 2,
    metering: 'unavailable',
  })
})

test('a hold tells that the model has no known price, whoever else is over the line', () => {
  registerCeilingPricedModels('anthropic', ['claude-next'])
  const usage = [
    { type: 'usage', ts: 0, model: 'claude-next', input: 5_000, output: 5_000, cacheWrite: 0 },
  ] as const
  const identity = { ...seatAt(savedTiming, 'A'), requestedModelId: 'claude-next' }
  const report = withCall({ usage, identity })
  // At the ceiling, 5,000 tokens in cost 0.3 and 5,000 out cost 1.35. The total of 2.305 is below
  // the next line of 3.
  expect(spendLimitHit(report, QUICK_BUDGET, 1, 0, lineOf(1.5))).toMatchObject({
    slot: 'A',
    spent: expect.closeTo(0.655 + 1.65, 10),
    next: 3,
    metering: 'ceiling',
  })
  const bothOver = spendLimitHit(report, QUICK_BUDGET, 1, 0, {
    usdLineFor: (vendor) => (vendor === 'openai' ? 0.5 : 2),
  })
  // A alone would be offered 4. B needs three raises from 0.5 to 2, and three raises take A from 2
  // to 8.
  expect(bothOver).toMatchObject({ slot: 'A', metering: 'ceiling', next: 8 })
})

test.each([
  // The call was asked of the model that costs 10 and 50 dollars.
  ['a name without a price', { model: 'fable-latest', input: 10_000, output: 1_000, cacheWrite: 0 }, 0.15],
  ['cache writes that were not told', { model: 'claude-sonnet-5-5', input: 10_000, output: 1_000 }, 0.055],
] as const)('%s is no reason to hold a version', (_, usage, usd) => {
  // The first row costs 0.1 in and 0.05 out at the requested model's rates. In the second, the
  // 10,000 input tokens count once as input and once more as written, 0.045 together, plus 0.01
  // for output.
  const report = withCall({ usage: [{ type: 'usage', ts: 0, ...usage }] })
  expect(seatMeteringOf(report, 1, 'A').usd).toBeCloseTo(0.655 + usd, 10)
})

test('a stored reply of unknown cost has a bound, and so has a call that a crash cut', () => {
  const [first] = savedTiming.phases
  if (first === undefined) throw new Error('the saved report has no calls')
  const openUsage = {
    type: 'usage',
    ts: 0,
    input: 10_000,
    output: 32_000,
    cacheWrite: 0,
    bound: true,
  } as const
  const report = withStoredBounds({
    ...savedTiming,
    phases: [
      // 20 seconds of output, and a prompt as long as the longest of the question.
      { ...first, usage: [{ type: 'usage', ts: 0, model: 'claude-sonnet-5-5', unmetered: true }] },
      { ...first, outcome: 'running', endedAt: null, identity: null, usage: [], openUsage },
      { ...first, usage: [{ type: 'usage', ts: 0, input: 50_000, output: 0, cacheWrite: 0 }] },
    ],
  })
  // A bound replaces the row of unknown cost, and the open usage becomes the only row of the cut
  // call.
  expect(report.phases.map(({ usage }) => usage.length)).toEqual([1, 1, 1])
  // The cut call takes the model of the seat in the report: 0.02 for its prompt and 0.32 for its
  // output. The third call keeps the first call's dearer model, 50,000 tokens at 10 dollars a
  // million.
  expect(seatMeteringOf(report, 1, 'A').usd).toBeCloseTo(0.166 + 0.34 + 0.5, 10)
  // Whoever sits there later does not change what the call cost.
  const switched = { ...report, identities: [UNPRICED] }
  // This holds because the bounds wrote the seat into the cut call; a null identity would now be
  // read as the unpriced one.
  expect(seatMeteringOf(switched, 1, 'A').unmetered).toBe(false)
})

test('output tokens count for the current window only, also where dollars are waived', () => {
  const usage = [{ type: 'usage', ts: 0, model: 'claude-haiku-5-5', output: 595_000, cacheWrite: 0 }] as const
  const reading = { waiveUsd: true, windowStartedAt: SECOND_WINDOW }
  // The copied call started before the window, so its 595,000 tokens are left out.
  expect(spendLimitHit(withCall({ usage }), QUICK_BUDGET, 1, 0, reading)).toBeNull()
  // A start exactly at the window counts, and so does a sum that just equals the cap: 595,000 and
  // the 5,000 already saved there.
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
  // The subscription call adds tokens but no dollars, and the sum of the other calls stays known.
  const subscription = withCall({ usage, identity: { ...identity, billing: 'subscription' } })
  expect(seatMeteringOf(subscription, 1, 'A').usd).toBeCloseTo(0.655, 10)
  // The price is looked up under the call's own vendor, which adds 1.2.
  const otherVendor = withCall({ usage, identity: { ...identity, vendor: 'minimax' } })
  expect(seatMeteringOf(otherVendor, 1, 'A').usd).toBeCloseTo(1.855, 10)
})
