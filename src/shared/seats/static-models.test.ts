import { expect, test } from 'vitest'
import { DEFAULT_CHAT_SEATS } from './chat-seats'
import { seatCatalogModels } from './static-models'

test('a vendor without a list of models has none', () => {
  expect(seatCatalogModels({ vendor: 'minimax', access: 'api' })[0]?.id).toBe('MiniMax-M3')
  expect(seatCatalogModels({ vendor: 'minimax', access: 'subscription' })).toEqual([])
})

test('the default seats run on models that are offered, with an effort that they know', () => {
  const { quick, deep } = DEFAULT_CHAT_SEATS
  for (const seat of [quick.A, quick.B, deep.A, deep.B]) {
    const model = seatCatalogModels(seat).find((each) => each.id === seat.model)
    expect(model?.efforts).toContain(seat.effort)
  }
})
