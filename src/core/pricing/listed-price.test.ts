import { expect, test } from 'vitest'
import { registerCeilingPricedModels } from './ceiling-price'
import { entryCostUsd } from './seat-metering'

/** A million tokens out, so that the cost is the output rate. */
const output = { output: 1_000_000, cacheWrite: 0 }

test.each([
  ['anthropic', 'claude-sonnet-5-5-20270101', output, 10],
  ['anthropic', 'claude-sonnet-5-5-2027-01-01', output, 10],
  ['anthropic', 'claude-sonnet-5-5-preview', output, null],
  ['moonshot', 'kimi-k2.6-preview', output, 4],
  ['minimax', 'MiniMax-M2.7-highspeed', output, 2.4],
  ['minimax', 'MiniMax-M2.5', output, null],
  ['constructor', 'name', output, null],
  ['openai', 'unheard-of', { input: 0, output: 0 }, 0],
  // The prompt is what was sent and what was written: 110,000 tokens are a long one.
  [
    'anthropic',
    'claude-haiku-5-5',
    { input: 90_000, cached: 30_000, output: 1_000, cacheWrite: 20_000 },
    0.0465,
  ],
  ['anthropic', 'claude-haiku-5-5', { input: 100_000, output: 0, cacheWrite: 0 }, 0.01],
  // Only where writing costs more than reading does it matter that the vendor did not tell.
  ['anthropic', 'claude-haiku-5-5', { input: 10_000 }, 0.00225],
  ['moonshot', 'kimi-k3', { input: 1_000_000 }, 3],
  // Writing costs nothing extra where no price for it is listed.
  ['openai', 'gpt-5.5', { input: 10_000, cacheWrite: 10_000 }, 0.1],
  // A vendor that reports more cache reads than input.
  ['openai', 'gpt-5.5', { input: 200_000, cached: 300_000, cacheWrite: 0 }, 0.1],
])('%s %s %j costs %s', (vendor, model, tokens, usd) => {
  const cost = entryCostUsd(vendor, model, { type: 'usage', ts: 0, ...tokens })
  if (usd === null) expect(cost).toBeNull()
  else expect(cost).toBeCloseTo(usd, 10)
})

test('a model found at its vendor costs more than any listed one, its snapshots too', () => {
  const tokens = { input: 400_000, cached: 400_000, cacheWrite: 100_000, output: 100_000 }
  const row = { type: 'usage', ts: 0, ...tokens } as const
  expect(entryCostUsd('openai', 'gpt-8', row)).toBeNull()
  registerCeilingPricedModels('openai', ['gpt-8'])
  registerCeilingPricedModels('minimax', ['MiniMax-M9'])
  expect(entryCostUsd('openai', 'gpt-8', row)).toBeCloseTo(57, 10)
  expect(entryCostUsd('openai', 'gpt-8-2027-01-01', row)).toBeCloseTo(57, 10)
  expect(entryCostUsd('openai', 'gpt-8-mini', row)).toBeNull()
  expect(entryCostUsd('minimax', 'MiniMax-M9', row)).toBeNull()
})
