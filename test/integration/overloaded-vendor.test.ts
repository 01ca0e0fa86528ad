/** How often real seats ask a vendor for a check while it is overloaded or asks them to wait. */
import { afterAll, expect, test } from 'vitest'
import type { ChatEngineOptions } from '../../src/core/chat/engine/engine-options'
import type { WaitingNote } from '../../src/core/chat/runner/phase-call'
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

const CHECK = { slot: 'B', phase: 'cross_check' } as const

function checkedAtVendors(options: Partial<ChatEngineOptions>) {
  const clock = new HandClock()
  const seatOf = seatsAt(vendors, clock)
  const { A, B } = DEFAULT_CHAT_SEATS.quick
  const seats = { A: seatOf('A', A, '/a', null), B: seatOf('B', B, '/b', null) }
  const run = new QuestionRun({
    web: 'off',
    options: { seats, now: clock.now, sleep: sleepOn(clock.after), ...options },
  })
  run.script.playAt(vendors)
  return { run, clock }
}

const requestsFor = ({ calls }: QuestionRun) => calls.filter((call) => call === 'B cross_check').length

test.each([
  ['is overloaded for ten seconds is asked four times, and checks the answer', 3, 3, 'committed', 4],
  ['is overloaded all the time is asked nine times', Number.POSITIVE_INFINITY, 7, 'failed', 9],
  ['breaks its reply off each time is asked twice, at once', 0, 0, 'failed', 2],
])('a vendor that %s', async (_, refusals, waits, status, requests) => {
  let onDisk = ''
  const save = async () => {
    onDisk = JSON.stringify(run.engine.timingReport)
  }
  const { run, clock } = checkedAtVendors({ saved: save, onEvent: save })
  if (refusals > 0) run.script.fail({ ...CHECK, times: refusals }, 'unreachable')
  else run.script.cut(CHECK, 'broken')
  const outcome = run.engine.run()
  for (const ms of WAITS_MS.slice(0, waits)) {
    await clock.armed(ms)
    // If the application ended during the long wait, a refused request would count as paid for.
    if (ms === 10_000) expect(onDisk).not.toContain('openUsage')
    clock.advance(ms)
  }
  expect((await outcome).status).toBe(status)
  expect(requestsFor(run)).toBe(requests)
})

test.each([
  ['40 s once', 40_000, 1, 1, 'committed', 2],
  // The next step asks for the check once more, at once.
  ['40 s each time', 40_000, Number.POSITIVE_INFINITY, 1, 'failed', 3],
  // The seat itself waits twice.
  ['20 s three times', 20_000, 3, 3, 'committed', 4],
])(
  'a vendor that asks for %s is waited for, and the user is told',
  async (_, ms, refusals, waits, status, requests) => {
    const told: WaitingNote[] = []
    const { run, clock } = checkedAtVendors({ onWaiting: (note) => told.push(note) })
    run.script.fail({ ...CHECK, times: refusals }, 'quota', ms)
    const outcome = run.engine.run()
    for (let wait = 1; wait <= waits; wait += 1) {
      await clock.armed(ms)
      expect(told).toHaveLength(wait)
      expect(told.at(-1)).toMatchObject({ ...CHECK, ms })
      // The window counts down beside a call that runs.
      expect(run.engine.timingReport.phases).toContainEqual(
        expect.objectContaining({ ...CHECK, outcome: 'running' }),
      )
      clock.advance(ms)
    }
    expect((await outcome).status).toBe(status)
    expect(requestsFor(run)).toBe(requests)
  },
)
