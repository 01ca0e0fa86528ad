/*
 * Drives `CycleTimer` through its default `after`, on fake time.
 */
import { expect, test, vi } from 'vitest'
import { CycleTimer } from './scheduling'

test('a wait that no timer can hold does not end at once', ({ onTestFinished }) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const run = vi.fn()
  // About 35 years, well past the 2 ** 31 - 1 ms cap.
  new CycleTimer(run, Date.now).within(2 ** 40)
  vi.advanceTimersByTime(60_000)
  expect(run).not.toHaveBeenCalled()
})
