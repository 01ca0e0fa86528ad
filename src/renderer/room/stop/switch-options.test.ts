/*
 * Checks the model that a replacement seat starts on: the vendor's default if the catalogue lists
 * it, otherwise the first one listed.
 */
import { expect, test } from 'vitest'
import { catalogView } from '../../../../test/support/window/window-answers'
import { offerableSeatSwitchOptions } from './switch-options'

const current = { vendor: 'openai', access: 'api', engine: 'direct', model: 'gpt-5.5' } as const

test.each([
  [['claude-next', 'claude-sonnet-5-5'], 'claude-sonnet-5-5'],
  [['claude-next', 'claude-opus-5-5'], 'claude-next'],
])('of the listed models %j the seat starts on %s', (listed, model) => {
  // Partner and current are the same seat, as in the single tier, and one key leaves one vendor to
  // offer.
  const input = { current, partner: current, credentials: { anthropic: true }, catalog: catalogView(listed) }
  expect(offerableSeatSwitchOptions(input)).toEqual([
    { ...current, vendor: 'anthropic', model, effort: 'low' },
  ])
})
