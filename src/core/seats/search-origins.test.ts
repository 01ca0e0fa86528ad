import { expect, it } from 'vitest'
import { type SearchOrigin, SearchOriginBindings } from './search-origins'

it('takes an origin as current while an equal one is bound and live', () => {
  const origin: SearchOrigin = {
    questionId: 'q',
    questionVersion: 1,
    slot: 'A',
    session: 's',
    transportGeneration: 1,
    turnId: 't',
    phase: 'initial',
  }
  const bindings = new SearchOriginBindings()
  let live = false
  const unbind = bindings.register(origin, () => live)
  expect(bindings.isCurrent(origin)).toBe(false)

  live = true
  expect(bindings.isCurrent({ ...origin })).toBe(true)
  expect(bindings.isCurrent({ ...origin, turnId: 'later' })).toBe(false)

  unbind()
  expect(bindings.isCurrent(origin)).toBe(false)
})
