import { expect, test } from 'vitest'
import { DEEP_SEAT_SEARCH, QUICK_SEAT_SEARCH } from '../../../shared/seats/seat-search'
import { TimingRecorder } from '../../chat/runner/timing-recorder'
import { SearchLedger, SearchLedgers } from './search-ledger'

test('a revived question starts from its searches, up to its ceiling, and its next search is above it', () => {
  const ledger = new SearchLedger(QUICK_SEAT_SEARCH, 10)
  expect(ledger.toJSON()).toEqual({ perQuestion: 3, used: 6 })
  expect(ledger.remaining()).toBe(0)
  expect(ledger.allowance('initial')).toBe(0)
  expect(ledger.record()).toBe(true)
})

test.each([
  [-5, 0],
  [Number.NaN, 0],
  [Number.POSITIVE_INFINITY, 0],
  [2.9, 2],
])('a stored count of %s counts as %s', (stored, used) => {
  expect(new SearchLedger(QUICK_SEAT_SEARCH, stored).spent).toBe(used)
})

test('a phase gets its share, and never more than the question has left', () => {
  const allowances = (ledger: SearchLedger) =>
    (['respond', 'cross_check', 'evidence', 'organize'] as const).map((phase) => ledger.allowance(phase))
  expect(allowances(new SearchLedger(DEEP_SEAT_SEARCH))).toEqual([8, 3, 4, 0])
  expect(allowances(new SearchLedger(DEEP_SEAT_SEARCH, 21))).toEqual([3, 3, 3, 0])
})

test('a claim is refused at the planned number, a search under way only above twice that', () => {
  const ledger = new SearchLedger(QUICK_SEAT_SEARCH, 2)
  expect([ledger.claim(), ledger.claim(), ledger.spent]).toEqual([true, false, 3])
  expect([1, 2, 3, 4].map(() => ledger.record())).toEqual([false, false, false, true])
})

test('a version goes on from its own searches, also while a later one makes its first', () => {
  const timing = new TimingRecorder(() => 0)
  for (const version of [1, 1, 2])
    timing.begin('A', 'respond', version).marks.webSearch({ id: 's1', query: '' })
  const revived = new SearchLedgers(QUICK_SEAT_SEARCH, timing.report())
  revived.of(1).record()
  expect([1, 2, 3].map((version) => revived.of(version).spent)).toEqual([3, 1, 0])
})
