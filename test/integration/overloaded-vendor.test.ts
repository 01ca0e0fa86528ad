/** How often real seats ask a vendor for a check while it is overloaded. */
import { afterAll, expect, test } from 'vitest'
import { sleepOn } from '../../src/core/chat/runner/waiting'
import { DEFAULT_CHAT_SEATS } from '../../src/shared/seats/chat-seats'
import { HandClock } from '../support/hand-clock'
import { seatsAt } from '../support/questions/chat-service'
import { QuestionRun } from '../support/questions/question-run'
import { startVendors } from '../support/servers/vendors'

const vendors = await startVendors()
afterAll(() => vendors.close())

/** A call makes three requests. The first one is made again after 10 s, and the next step asks for the check once more. */
const WAITS_MS = [1_000, 3_000, 10_000, 1_000, 3_000, 1_000, 3_000]

test.each([
  ['is overloaded for ten seconds is asked four times, and checks the answer', 3, 3, 'committed', 4],
  ['is overloaded all the time is asked nine times', Number.POSITIVE_INFINITY, 7, 'failed', 9],
  ['breaks its reply off each time is asked twice, at once', 0, 0, 'failed', 2],
])('a vendor that %s', async (_, refusals, waits, status, requests) => {
  const clock = new HandClock()
  const seatOf = seatsAt(vendors, clock)
  const { A, B } = DEFAULT_CHAT_SEATS.quick
  const seats = { A: seatOf('A', A, '/a', null), B: seatOf('B', B, '/b', null) }
  let onDisk = ''
  const save = async () => {
    onDisk = JSON.stringify(run.engine.timingReport)
  }
  const run: QuestionRun = new QuestionRun({
    web: 'off',
    options: { seats, now: clock.now, sleep: sleepOn(clock.after), saved: save, onEvent: save },
  })
  run.script.playAt(vendors)
  const check = { slot: 'B', phase: 'cross_check' } as const
  if (refusals > 0) run.script.fail({ ...check, times: refusals }, 'unreachable')
  else run.script.cut(check, 'broken')
  const outcome = run.engine.run()
  for (const ms of WAITS_MS.slice(0, waits)) {
    await clock.armed(ms)
    // If the application ended during the long wait, a refused request would count as paid for.
    if (ms === 10_000) expect(onDisk).not.toContain('openUsage')
    clock.advance(ms)
  }
  expect((await outcome).status).toBe(status)
  expect(run.calls.filter((call) => call === 'B cross_check')).toHaveLength(requests)
})
