/*
 * Runs two generators through runInSlices at once and records their steps, with a setImmediate
 * ticker marking turns of the event loop between them.
 */
import { expect, test } from 'vitest'
import { runInSlices, type Steps } from './steps'

test('paused works take turns, and no turn of the event loop holds the slices of two', async () => {
  const order: string[] = []
  function* work(name: string): Steps<string> {
    for (let step = 0; step < 3; step += 1) {
      order.push(name)
      // Longer than a slice.
      for (const end = performance.now() + 10; performance.now() < end; );
      yield
    }
    return name
  }
  let ticker = setImmediate(function tick() {
    order.push('|')
    ticker = setImmediate(tick)
  })

  expect(await Promise.all([runInSlices(work('a')), runInSlices(work('b'))])).toEqual(['a', 'b'])
  clearImmediate(ticker)
  // Both first slices run before any tick, hence ab; after that at least one tick must part two
  // slices.
  expect(order.join('')).toMatch(/^ab\|+a\|+b\|+a\|+b\|*$/)
})
