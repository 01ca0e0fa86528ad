/*
 * Exercises the cache's limits, idle expiry and scopes on a clock moved by hand, so that no test
 * waits for real time.
 */
import { expect, test } from 'vitest'
import { HandClock } from '../../../../test/support/hand-clock'
import { MATERIAL_CACHE_IDLE_MS, MaterialCache } from './material-cache'

const reading = (chars = 1) => ({ text: 'x'.repeat(chars), tool: '' })

test('the reading that was used longest ago makes room', () => {
  const cache = new MaterialCache(new HandClock())
  for (let key = 0; key < 60; key += 1) cache.set(String(key), reading())
  // Moves '0' behind '59', so the 61st entry pushes out '1' instead.
  cache.get('0')
  cache.set('60', reading())
  expect(['0', '1', '60'].map((key) => cache.get(key) !== undefined)).toEqual([true, false, true])
})

test('a replaced reading counts once, and one that is too long for the whole cache displaces none', () => {
  const cache = new MaterialCache(new HandClock())
  cache.set('small', reading())
  cache.set('large', reading(20_000_000))
  // Counted twice, 'large' would reach 40,000,000 characters and push out 'small'.
  cache.set('large', reading(20_000_000))
  cache.set('huge', reading(32_000_001))
  expect(cache.size).toBe(2)
  // Dropping 'small' is not enough to get under 32,000,000, so 'large' goes too.
  cache.set('other', reading(20_000_000))
  expect(cache.size).toBe(1)
})

test('idle readings go without anybody asking', () => {
  const clock = new HandClock()
  const cache = new MaterialCache(clock)
  cache.set('first', reading())
  clock.advance(5_000)
  cache.set('second', reading())
  clock.advance(MATERIAL_CACHE_IDLE_MS - 5_000)
  // Reading size does not expire anything, so the drop comes from the timer, which then arms
  // itself again for 'second'.
  expect(cache.size).toBe(1)
  clock.advance(5_000)
  expect(cache.size).toBe(0)
})

test('a saved send drops what it used, and only that', () => {
  const cache = new MaterialCache(new HandClock())
  for (const key of ['sent', 'previewed']) cache.set(key, reading())
  const scope = cache.scope()
  // Both reads and writes through the scope are noted; 'previewed' is touched by neither and
  // stays.
  scope.get('sent')
  scope.set('new', reading())
  scope.discardUsed()
  expect([cache.size, cache.get('previewed')]).toEqual([1, reading()])
})
