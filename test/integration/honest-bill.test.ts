/** Random histories of a version: whatever cuts its calls, the spend cap sees at least what the vendors bill. */
import { expect, test } from 'vitest'
import { TimingRecorder } from '../../src/core/chat/runner/timing-recorder'
import type { MaterialSource } from '../../src/core/materials/material-source'
import { seatMeteringOf } from '../../src/core/pricing/seat-metering'
import { ApiSeat } from '../../src/core/seats/api-seat'
import { SearchLedgers } from '../../src/core/seats/call/search-ledger'
import type { After } from '../../src/core/tasks/after'
import type { MaterialView } from '../../src/shared/question/materials'
import { SEAT_SLOTS, type SeatSlot } from '../../src/shared/question/vocabulary'
import type { SeatVendor } from '../../src/shared/seats/seat-providers'
import { DEEP_SEAT_SEARCH } from '../../src/shared/seats/seat-search'
import { HandClock } from '../support/hand-clock'
import { pick, type Random, seededRandom } from '../support/mangle'
import { seatRequest } from '../support/questions/seat-request'
import { HonestVendor } from '../support/servers/honest-vendor'

/**
 * Each seed gives one history of five calls, spread at random over two seats that may be replaced,
 * stopped or killed on the way. The vendor doubles keep their own bills, while the recorder notes
 * what the seats report. At the end both are added up for each seat and compared. All chance comes
 * from the seed, so a failing history can be played again.
 */
const HISTORIES = 2_000
const CALLS = 5
const MODELS: Readonly<Record<string, SeatVendor>> = {
  'claude-opus-5-5': 'anthropic',
  'claude-fable-5-1': 'anthropic',
  'gpt-6.1-sol': 'openai',
  'gpt-5.5': 'openai',
}

const FILE: MaterialSource = {
  nonce: '0123456789ab',
  // 24 characters repeated 700 times, so the file has 16,800.
  text: async () => 'The pump runs at night. '.repeat(700),
  view: () => ({ id: 'M1', title: 'a.txt', fileName: 'a.txt', extraction: null }) as MaterialView,
}

/** No call is under way while a seat waits to try again, so the clock moves on by itself. */
function hastening(clock: HandClock): After {
  // Waits of up to three seconds are passed at once; longer ones are left to whatever else moves
  // the clock. The microtask lets the caller receive the cancel function before the action can
  // run.
  return (ms, action) => {
    const cancel = clock.after(ms, action)
    if (ms <= 3_000) queueMicrotask(() => clock.advance(ms))
    return cancel
  }
}

/**
 * Returns, for each seat, the metering of version 1 next to the sum of its bills.
 */
async function history(random: Random) {
  const clock = new HandClock()
  const after = hastening(clock)
  const chance = (share: number) => random() < share
  const hasFile = chance(0.1)
  // A list for each slot, because a replaced seat leaves a bill that still has to be counted.
  const bills: Record<SeatSlot, HonestVendor[]> = { A: [], B: [] }
  let timing = new TimingRecorder(clock.now)
  timing.openWindow(1)
  let onDisk = ''
  const save = () => {
    // Kept as text, so later changes to the recorder cannot reach what counts as written.
    onDisk = JSON.stringify(timing.report())
  }

  const seated = (slot: SeatSlot) => {
    const model = pick(Object.keys(MODELS), random) ?? ''
    const vendor = MODELS[model] ?? 'openai'
    const bill = new HonestVendor(vendor, model, clock, random)
    bills[slot].push(bill)
    const searchLedgers = new SearchLedgers(DEEP_SEAT_SEARCH)
    const { transport } = bill
    const seat = new ApiSeat({
      ...{ slot, vendor, model, displayName: model, transport, search: DEEP_SEAT_SEARCH, searchLedgers },
      materials: FILE,
      now: clock.now,
      after,
    })
    timing.recordIdentity(seat.identity())
    return seat
  }
  const seats = { A: seated('A'), B: seated('B') }

  for (let call = 0; call < CALLS; call += 1) {
    const slot = chance(0.5) ? 'A' : 'B'
    // The new seat may have another model and another vendor, so one slot can mix prices within a
    // version.
    if (chance(0.1)) seats[slot] = seated(slot)
    const seat = seats[slot]
    const { row, marks } = timing.begin(slot, 'initial', 1)
    const control = new AbortController()
    const isKilled = chance(0.15)
    // An end is planned for about 40 in 100 calls: 0.15 + 0.85 × 0.3 = 0.405. It falls within 100
    // seconds of clock time and has no effect on a call that is over by then.
    const cancelEnd =
      isKilled || chance(0.3) ? clock.after(random() * 100_000, () => control.abort()) : () => {}
    const request = seatRequest(
      { slot },
      {
        tier: 'deep',
        web: chance(0.5) ? 'on' : 'off',
        materials: hasFile ? [{ id: 'M1', title: 'a.txt' }] : [],
      },
    )
    const openUsage = async (most: Parameters<typeof marks.openUsage>[0]) => {
      marks.openUsage(most)
      // Written before the call goes on, so that a kill in the middle still finds on disk the most
      // that the call can cost.
      if (most !== null) save()
    }
    // A call that fails or is aborted becomes null, and the history continues.
    const reply = await seat.call(request, { ...marks, openUsage }, control.signal).catch(() => null)
    cancelEnd()
    // A kill that came too late for its call is treated as a normal end. One that struck drops the
    // recorder in memory and goes on from the last save, where the row is still open.
    if (isKilled && control.signal.aborted) {
      // The process is gone, and with it all that it had not written.
      timing = TimingRecorder.fromReport(JSON.parse(onDisk), clock.now, clock.now())
    } else {
      timing.end(row, reply === null ? 'failed' : 'completed', seat.identity())
    }
    save()
  }
  return SEAT_SLOTS.map((slot) => ({
    ...seatMeteringOf(timing.report(), 1, slot),
    billed: bills[slot].reduce((sum, { billed }) => sum + billed, 0),
  }))
}

test('no version is held for want of a price, and none spends more than is counted', async () => {
  for (let seed = 0; seed < HISTORIES; seed += 1) {
    for (const { unmetered, pricedUsd, billed } of await history(seededRandom(seed))) {
      // A seat without a usable price would be reported as unmetered. The message names the seed
      // to repeat.
      expect(unmetered, `history ${seed}`).toBe(false)
      // The small allowance covers rounding, as both sides are sums of fractions.
      expect(pricedUsd, `history ${seed}`).toBeGreaterThanOrEqual(billed - 1e-9)
    }
  }
})
