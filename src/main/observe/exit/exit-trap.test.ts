/*
 * Installs the exit trap on a made-up process and application and compares two lists: `written`
 * holds what the trap recorded, `called` what reached the original functions. The clock and the
 * CPU time are plain variables that the tests move by hand, while fake timers fire the sampler.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installExitTrap } from './exit-trap'

type Written = { event: string; detail: Record<string, unknown> }

let written: Written[]
let called: unknown[]
let now: number
let cpuMs: number
let uninstall: (() => void) | null

/**
 * One function serves `app.exit`, `self.exit` and `self.reallyExit`, so a test can tell by
 * identity whether the original is back.
 */
const exit = (code?: unknown): unknown => called.push(code)
const app = { exit, quit: () => {} }
const self = {
  pid: 77,
  exit,
  reallyExit: exit,
  abort: () => {},
  kill: (...args: unknown[]) => called.push(args) > 0,
  // In microseconds, as Node reports it; the trap divides by 1,000.
  cpuUsage: () => ({ user: cpuMs * 1_000, system: 0 }),
}

beforeEach(() => {
  vi.useFakeTimers()
  written = []
  called = []
  now = 0
  cpuMs = 0
  // Comes last, because the trap starts its interval and takes its first clock and CPU readings on
  // installation.
  uninstall = install({ KESTRANE_EXIT_TRAP: '1' })
})

afterEach(() => {
  uninstall?.()
  vi.useRealTimers()
})

function install(env: NodeJS.ProcessEnv) {
  const record = (event: string, detail = {}): void => {
    written.push({ event, detail })
  }
  return installExitTrap({ env, writer: { file: '', record, stop: () => {} }, app, self, now: () => now })
}

test('every function that ends the process is recorded, then does its work', () => {
  // Drops the `trap.installed` record.
  written.splice(0)
  app.exit(2)
  self.reallyExit()
  // The negative of the own pid aims at the process group. The record names the default signal,
  // but the original gets only the argument that was passed.
  self.kill(-77)
  self.kill(77, 'SIGKILL')
  // Another process: the call goes through without a record, hence five calls but four records.
  self.kill(78, 'SIGKILL')
  expect(written.map(({ event, detail: { stack, ...fields } }) => [event, fields, typeof stack])).toEqual([
    ['trap.app_exit', { code: 2 }, 'string'],
    ['trap.process_really_exit', { code: null }, 'string'],
    ['trap.process_kill', { aim: 'own_group', target: -77, signal: 'SIGTERM' }, 'string'],
    ['trap.process_kill', { aim: 'self', target: 77, signal: 'SIGKILL' }, 'string'],
  ])
  expect(called).toEqual([2, undefined, [-77], [77, 'SIGKILL'], [78, 'SIGKILL']])
  uninstall?.()
  expect([app.exit, self.exit]).toEqual([exit, exit])
})

test('a held event loop is recorded with its load, at most 200 times', () => {
  written.splice(0)
  // Moves the clock by `ms` and the CPU time by half of it, then fires one tick of the sampler.
  // Each gap is therefore 50 percent busy.
  const hold = (ms: number): void => {
    now += ms
    cpuMs += ms / 2
    vi.advanceTimersByTime(50)
  }
  // The lag is 800 - 50 = 750 ms, which is just not above the threshold.
  hold(800)
  expect(written).toEqual([])
  hold(2_000)
  // The lag is 1,000 - 50 = 950 ms, so the worst one stays at the 1,950 ms of the tick before.
  hold(1_000)
  expect(written.map(({ detail }) => detail)).toEqual([
    { lagMs: 1950, worstLagMs: 1950, stalls: 1, sampleMs: 50, gapMs: 2000, cpuMsInGap: 1000, busyPct: 50 },
    { lagMs: 950, worstLagMs: 1950, stalls: 2, sampleMs: 50, gapMs: 1000, cpuMsInGap: 500, busyPct: 50 },
  ])
  // Makes 252 stalls with the two above; the records end at 200.
  for (let i = 0; i < 250; i++) hold(1_000)
  expect(written).toHaveLength(200)
})

test('what cannot be replaced is left out, and nothing is touched unless asked for', () => {
  expect(written.at(-1)?.detail['wrapped']).toEqual([
    'trap.process_exit',
    'trap.process_really_exit',
    'trap.process_abort',
    'trap.process_kill',
    'trap.app_exit',
    'trap.app_quit',
  ])
  uninstall?.()
  // Setting a property on a frozen object fails, so both application functions are left out and
  // the four of the process remain.
  const frozen = Object.freeze({ ...app })
  const record = (event: string, detail = {}): void => void written.push({ event, detail })
  const writer = { file: '', record, stop: () => {} }
  installExitTrap({ env: { KESTRANE_EXIT_TRAP: '1' }, writer, app: frozen, self })?.()
  expect(written.at(-1)?.detail['wrapped']).toHaveLength(4)
  // Only the exact value `1` turns the trap on.
  expect(install({ KESTRANE_EXIT_TRAP: 'true' })).toBeNull()
  expect(self.exit).toBe(exit)
})
