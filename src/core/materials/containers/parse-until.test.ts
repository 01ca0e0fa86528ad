/*
 * Steps `until` by hand on a fake clock, moving time separately inside a step and between steps,
 * to show that waiting counts towards the deadline but not towards the work limit.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { until } from './parse-until'

/** On a clock that only the work and the waiting between its steps move. */
function parse(
  { steps, workMs, waitMs }: Record<'steps' | 'workMs' | 'waitMs', number>,
  deadline = Infinity,
) {
  // `until` measures work by `performance` and the deadline is set from `Date`, so both must be
  // faked before `run` is made.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  function* work() {
    for (let step = 0; step < steps; step += 1) {
      vi.advanceTimersByTime(workMs)
      yield
    }
    return 'parsed'
  }
  const run = until(Date.now() + deadline, work())
  for (let step = run.next(); ; step = run.next()) {
    if (step.done) return step.value
    vi.advanceTimersByTime(waitMs)
  }
}

afterEach(() => {
  vi.useRealTimers()
})

test('a file that others keep waiting is parsed, and one that takes too much work is not', () => {
  expect(parse({ steps: 100, workMs: 10, waitMs: 500 })).toBe('parsed')
  // Work reaches 5,000 ms after 500 of the 600 steps.
  expect(() => parse({ steps: 600, workMs: 10, waitMs: 0 })).toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
  // Each round takes 510 ms, so 20,000 ms are over after 40 rounds, with only 400 ms worked.
  expect(() => parse({ steps: 100, workMs: 10, waitMs: 500 }, 20_000)).toThrow(
    'ATTACHMENT_EXTRACTION_TIMEOUT',
  )
})
