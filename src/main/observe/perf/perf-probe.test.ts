/*
 * Drives the probe by hand: except in the last test, clock, uptime, timer and loop monitors are
 * all replaced, so time moves only when a test changes `now`. `start` connects the probe to a
 * logger that collects into `written`, `hold` feeds a reading to a monitor, and `advance` moves
 * the time and runs the periodic work once, however long the step. Monitors and the periodic work
 * come into being with `start`, so `hold` and `advance` have to follow it.
 */
import { beforeEach, expect, test } from 'vitest'
import { createPerfProbe, type PerfProbe } from './perf-probe'

let now: number
let tick: () => void
let monitors: StandInMonitor[]
let written: Record<string, unknown>[]
let shuttingDown: boolean
let probe: PerfProbe

/** Readings are given in milliseconds of delay. */
class StandInMonitor {
  samples: number[] = []
  enabled = false

  get count(): number {
    return this.samples.length
  }
  get max(): number {
    // Without samples this is -Infinity, so a reader has to look at `count` first, as the loop
    // watch does.
    return Math.max(...this.samples)
  }
  percentile(percentile: number): number {
    // Takes the nearest rank: of three samples, p50 is the second (1.5 rounded up) and p99 the
    // third.
    return this.samples.toSorted((a, b) => a - b)[Math.ceil((percentile / 100) * this.count) - 1] ?? 0
  }
  reset(): void {
    this.samples = []
  }
  enable(): void {
    this.enabled = true
  }
  disable(): void {
    this.enabled = false
  }
}

beforeEach(() => {
  now = 0
  monitors = []
  written = []
  shuttingDown = false
  // The probe marks `main_start` as it is created, so `now` must be 0 by then.
  probe = createPerfProbe({
    clock: () => now,
    uptimeMs: () => now,
    createMonitor: () => {
      const monitor = new StandInMonitor()
      // The order of creation matters to `hold`: index 0 is the monitor read every second, index 1
      // the one for the minute.
      monitors.push(monitor)
      return monitor
    },
    every: (_intervalMs, work) => {
      tick = work
      return () => {
        tick = () => {}
      }
    },
  })
})

function start(gate = false): void {
  const logger = { info: (record: object, message: string) => void written.push({ ...record, message }) }
  probe.start({ logger, isShuttingDown: () => shuttingDown, gate })
}

function hold(monitor: number, ms: number): void {
  // Adds the 20 ms sampling period that the loop watch subtracts again, and converts to
  // nanoseconds: 100 becomes 120,000,000 and is reported as 100.
  monitors[monitor]?.samples.push((ms + 20) * 1_000_000)
}

function advance(ms: number): void {
  now += ms
  tick()
}

test('repeated notes of a slow request are summed up after a second, whatever their window', () => {
  // Not running yet, so this note leaves no trace, not even in a later peak.
  probe.noteIpcSync('chat.get', 99)
  start()
  probe.noteIpcSync('chat.get', 79.6)
  // Another channel has its own key, so this is written at once as well, but the record leaves out
  // the channel name.
  probe.noteIpcSync('../secret', 79)
  for (const ms of [60, 95, 70]) probe.noteIpcSync('chat.get', ms)
  advance(999)
  const first = { event: 'ipc.slow', ipcChannel: 'chat.get', ms: 80, message: 'ipc slow' }
  expect(written.splice(0)).toEqual([first, { event: 'ipc.slow', ms: 79, message: 'ipc slow' }])

  advance(1)
  expect(written.splice(0)).toEqual([{ ...first, ms: 95, suppressed: 3, peakMs: 95 }])

  // The window runs from the summary on.
  now += 4_999
  // The summary came at 1,000, so at 5,999 the window of 5,000 is still open and 51 is held back.
  // At 6,000 the next note is written and carries it along.
  probe.noteIpcSync('chat.get', 51)
  now += 1
  probe.noteIpcSync('chat.get', 52)
  expect(written).toEqual([{ ...first, ms: 52, suppressed: 1, peakMs: 51 }])
})

test('a large result is noted, and one that cannot be read is not', () => {
  start()
  probe.noteIpcResult('chat.list', 'x'.repeat(1_048_577))
  // Exactly the limit is not large yet.
  probe.noteIpcResult('chat.get', 'x'.repeat(1_048_576))
  const unreadable = {
    get text(): string {
      throw new Error('gone')
    },
  }
  probe.noteIpcResult('chat.get', unreadable)
  expect(written).toEqual([
    { event: 'ipc.large', ipcChannel: 'chat.list', bytes: 1_048_577, message: 'ipc large' },
  ])
})

test('a held loop is told by the larger of two monitors, once', () => {
  start()
  // A delay of exactly 100 ms is not a stall.
  hold(0, 100)
  advance(1_000)
  expect(written).toEqual([])
  hold(0, 150)
  hold(1, 280)
  advance(1_000)
  // The minute monitor still holds 280 here, but that is no new maximum, so it is not told again.
  advance(1_000)
  expect(written).toEqual([{ event: 'main.loop_stall', lagMs: 280, message: 'event loop stall' }])
})

test('every minute tells the delay of the loop, and begins anew', () => {
  start()
  for (const ms of [0, 2, 90]) hold(1, ms)
  advance(59_999)
  expect(written).toEqual([])
  advance(1)
  // A second full minute without samples writes no report.
  advance(60_000)
  expect(written).toEqual([
    { event: 'main.loop_delay', p50: 2, p99: 90, max: 90, windowMs: 60_000, message: 'event loop delay' },
  ])
})

test('the timeline of a start is written once: when complete, else after two minutes', () => {
  now = 300
  probe.markStartup('app_ready')
  now = 400
  // The first mark of a name counts, so `appReadyMs` stays 300.
  probe.markStartup('app_ready')
  start()
  now = 119_000
  advance(0)
  expect(written).toEqual([])
  // An uptime of exactly 120,000 is not yet past the limit; the tick at 121,000 writes the
  // timeline.
  advance(1_000)
  advance(1_000)
  expect(written.filter(({ event }) => event === 'main.startup_timeline')).toEqual([
    {
      event: 'main.startup_timeline',
      complete: false,
      totalMs: 300,
      mainStartMs: 0,
      appReadyMs: 300,
      message: 'startup timeline',
    },
  ])
})

test('marks that were all taken before the start are written with it', () => {
  const marks = ['app_ready', 'services_ready', 'ipc_registered', 'window_created'] as const
  for (const mark of marks) probe.markStartup(mark)
  probe.handlePerfMark({ kind: 'startup', name: 'renderer_dom_ready' })
  now = 700
  probe.handlePerfMark({ kind: 'startup', name: 'first_list_painted' })
  // The timeline was complete before there was a logger, so `start` has to write it itself.
  start()
  expect(written).toMatchObject([
    { complete: true, totalMs: 700, windowCreatedMs: 0, firstListPaintedMs: 700 },
  ])
})

test('the first tick of the shutdown ends the probe and drops what was held back', () => {
  start()
  probe.noteIpcSync('chat.get', 60)
  probe.noteIpcSync('chat.get', 70)
  hold(0, 500)
  // The tick checks for the shutdown before it sums up or reads the loop, so neither the held-back
  // 70 nor the 500 ms stall is written; the one record is the 60.
  shuttingDown = true
  advance(1_000)
  probe.noteIpcSync('chat.ask', 80)
  expect(written).toHaveLength(1)
  expect(monitors.map(({ enabled }) => enabled)).toEqual([false, false])
})

test('slices and window marks pass only known fields in known forms', () => {
  start()
  const missionId = '6F9619FF-8B86-4D01-B42D-00CF4FC964FF'
  // 3.4 is rounded to 3, the mission id comes out as 16 hex digits, and the other three fields are
  // dropped.
  probe.recordSlice('maintenance.slice', 3.4, { missionId, missionRef: 'no', queueLeft: -1, path: '/home' })
  probe.recordSlice('history.maintenance.phase', 0, { phase: 'Upper', done: 1, total: 2.5 })
  probe.recordSlice('remote.tick', 10)
  probe.recordSlice('remote.tick', 11, { hubMs: 4 })
  probe.handlePerfMark({ kind: 'long_task', ms: 100 })
  probe.handlePerfMark({ kind: 'long_task', ms: 101 })
  probe.handlePerfMark({ kind: 'interaction', name: 'send-*', type: 'click', ms: 99 })
  // An interaction counts from 100 ms on, whereas a long task must exceed 100.
  probe.handlePerfMark({ kind: 'interaction', name: 'send-*', type: 'click', ms: 100 })
  expect(written.map(({ message, ...record }) => record)).toEqual([
    { event: 'maintenance.slice', missionRef: expect.stringMatching(/^[\da-f]{16}$/), ms: 3 },
    { event: 'history.maintenance.phase', ms: 0, done: 1 },
    { event: 'remote.tick', ms: 11, hubMs: 4 },
    { event: 'renderer.long_task', ms: 101 },
    { event: 'renderer.interaction', name: 'send-*', type: 'click', ms: 100 },
  ])
})

test('gate mode writes every interaction and answers so', () => {
  start(true)
  for (const ms of [1, 2]) {
    expect(probe.handlePerfMark({ kind: 'interaction', name: 'a--b', type: 'scroll', ms })).toEqual({
      gate: true,
    })
  }
  // Gate mode lowers the threshold for this kind from 10 to 0, so 1 ms is enough.
  probe.recordSlice('remote.tick', 1)
  expect(written).toMatchObject([{ ms: 1 }, { ms: 2 }, { event: 'remote.tick' }])
  expect(written[0]).toEqual({ event: 'renderer.interaction', ms: 1, message: 'renderer interaction' })
})

test('without monitors the requests are still noted', () => {
  const logger = { info: (record: object) => void written.push({ ...record }) }
  // This throws before the timer is set up, so the probe runs without ticks: first notes are
  // written, but no periodic summary follows.
  const createMonitor = () => {
    throw new Error('none')
  }
  const bare = createPerfProbe({ createMonitor })
  bare.start({ logger, isShuttingDown: () => false })
  bare.noteIpcSync('chat.get', 60)
  expect(written).toEqual([{ event: 'ipc.slow', ipcChannel: 'chat.get', ms: 60 }])
})
