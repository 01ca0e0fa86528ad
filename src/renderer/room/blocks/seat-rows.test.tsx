/*
 * Holds a simulated run at a chosen phase and renders the rows of its seats, to check a running
 * seat's time and the words for what a seat does. The time is tried both ways: ticking by itself,
 * and taken from a clock that the caller gives.
 */
import { act, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { QuestionRun } from '../../../../test/support/questions/question-run'
import { seatRows } from '../../selectors/seat-rows'
import '../../texts/i18n'
import { SeatRows } from './seat-rows'

afterEach(() => void vi.useRealTimers())

it("counts a running seat's time up, unless the caller gives the clock", async () => {
  const run = new QuestionRun({ tier: 'deep' })
  run.script.hold({ slot: 'B', phase: 'cross_check' })
  await run.start()
  const view = run.view()
  const rows = seatRows(view, run.version)
  // The faked clock begins at the run's own time, so the held seat starts from 0.0 s.
  vi.useFakeTimers({ now: run.clock.now() })

  const { container, rerender } = render(<SeatRows view={view} rows={rows} />)
  const times = () => [...container.querySelectorAll('time')].map((time) => time.textContent)
  await act(() => vi.advanceTimersByTimeAsync(1200))
  expect(times()).toEqual(['0.0 s', '1.2 s'])

  rerender(<SeatRows view={view} rows={rows} now={run.clock.now() + 5000} />)
  expect(times()).toEqual(['0.0 s', '5.0 s'])
  // No timer may be left once the caller gives the clock.
  expect(vi.getTimerCount()).toBe(0)
})

it('says when a seat looks for further evidence', async () => {
  const run = new QuestionRun({ tier: 'deep', staging: { disagreement: true } })
  run.script.hold({ phase: 'evidence' })
  await run.start()
  const rows = seatRows(run.view(), run.version)
  const { container } = render(<SeatRows view={run.view()} rows={rows} now={run.clock.now()} />)
  expect(container.textContent).toContain('Looking for further evidence')
})
