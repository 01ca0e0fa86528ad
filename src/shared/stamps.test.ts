import { expect, test } from 'vitest'
import { HybridClock, MAX_MS, Stamp } from './stamps'

const A = 'aaaaaaaa-0000-4000-8000-000000000000'
const B = 'bbbbbbbb-0000-4000-8000-000000000000'

test('stamps order by time, counter and device, and their texts sort the same way and decode again', () => {
  const rising = [
    Stamp.zero,
    new Stamp(9, 0, B),
    new Stamp(10, 2, B),
    new Stamp(10, 10, A),
    new Stamp(10, 10, B),
  ]
  const texts = rising.map((stamp) => stamp.encode())
  expect([...rising].reverse().sort(Stamp.compare)).toEqual(rising)
  expect([...texts].sort()).toEqual(texts)
  expect(texts.map(Stamp.decode)).toEqual(rising)
  expect(texts[0]).toBe('0000000000000-00000-')
  expect(new Stamp(10, 10, A).isAfter(new Stamp(10, 10, A))).toBe(false)
})

test.each([
  `000000000001-00000-${A}`,
  `0000000000001-000000-${A}`,
  `0000000000001-00000-${A.toUpperCase()}`,
  `0000000000001-00000-${A}\n`,
  '0000000000001-00000-',
  7,
])('%j is no stamp', (text) => expect(Stamp.decode(text)).toBeNull())

test('the clock rises when the wall clock goes back, carries a full counter, and passes what it observed', () => {
  const clock = new HybridClock(A, new Stamp(5000, 99_998, B))
  expect(clock.tick(10)).toEqual(new Stamp(5000, 99_999, A))
  expect(clock.tick(5000.9)).toEqual(new Stamp(5001, 0, A))
  clock.observe(new Stamp(5001, 7, B))
  clock.observe(new Stamp(5000, 9, B))
  expect(clock.tick(0)).toEqual(new Stamp(5001, 8, A))
  expect(clock.tick(6000)).toEqual(new Stamp(6000, 0, A))
  expect(() => clock.tick(MAX_MS + 1)).toThrow('stamp ms out of range')
  expect(() => new HybridClock(A.toUpperCase())).toThrow('stamp device must be a lowercase UUID')
})
