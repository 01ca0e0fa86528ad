/*
 * Pins how windows and calls become durations, and how usage and automatic steps are told for a
 * version. Times are small numbers of milliseconds measured against a fixed `NOW`, so each
 * expected figure can be worked out by hand. Null means that nothing could be measured or was
 * reported, and must stay distinct from 0.
 */
import { expect, it } from 'vitest'
import { call, timeWindow, versionWith, viewWith } from '../../../test/support/questions/view-parts'
import type { PhaseRow, TimingWindow } from '../../shared/question/timing'
import type { RunStatus } from '../../shared/question/vocabulary'
import { autoLineOf, autoWaitOf, spentOf } from './spend'
import { parallelPhases, phaseElapsedMs, phaseTimeMs, versionTimeMs, versionTotal } from './timing'

const NOW = 1000
const version = versionWith()
/**
 * Belongs to the window that starts at 0. Its end at 40 must not be used, because a restart set
 * it.
 */
const cutOff = call('A', 'initial', 0, 40, { endedBy: 'app_restarted', windowStartedAt: 0 })

// The last two columns are the union and the sum. Windows 0-100 and 50-120 cover 120 together but
// add up to 100 + 70 = 170. An answer stable at 80 shortens the sum to 80, while the union runs to
// the close at 100. A window left open by a failed run ends at its last known activity, here the
// call's start at 30.
it.each<[string, RunStatus, TimingWindow[], PhaseRow[], number | null, number | null]>([
  ['no window', 'failed', [], [], null, null],
  ['overlapping windows', 'committed', [timeWindow(0, 100), timeWindow(50, 120)], [], 120, 170],
  [
    'an answer that stood before the close',
    'committed',
    [timeWindow(0, 100, { finalStableAt: 80 })],
    [],
    100,
    80,
  ],
  ['a running window', 'running', [timeWindow(0, 100), timeWindow(900, null)], [], 200, 200],
  ['a window left open', 'failed', [timeWindow(0, null)], [call('A', 'initial', 30, null)], 30, 30],
  ['a window cut by a restart', 'interrupted', [timeWindow(0, 40)], [cutOff], null, null],
  [
    'a resumed window',
    'running',
    [timeWindow(0, 40), timeWindow(700, null, { resumedAfterRestart: true })],
    [cutOff],
    300,
    300,
  ],
])('measures a version with %s', (_case, status, windows, phases, union, sum) => {
  const view = viewWith([version], { run: { status }, windows, phases })
  expect(versionTimeMs(view, 0, NOW)).toBe(union)
  // `windows` also counts those left out of `ms`; the resumed case has two but measures just 1000
  // - 700 = 300.
  expect(versionTotal(view, 0, NOW)).toEqual({
    ms: sum,
    windows: windows.length,
    partial: phases.includes(cutOff),
  })
})

it('measures a phase within the windows, counting overlaps once and running calls not at all', () => {
  const phases = [
    call('A', 'initial', 0, 60),
    call('B', 'initial', 20, 150),
    call('A', 'cross_check', 60, null),
    call('B', 'organize', 200, 210),
  ]
  const view = viewWith([version], { windows: [timeWindow(10, 100)], phases })
  // Clipped to 10-100, the initial calls become 10-60 and 20-100, a union of 90. The open call
  // ends where it starts, and the organize call lies outside, so its negative length counts as 0.
  expect(
    (['initial', 'cross_check', 'organize'] as const).map((phase) => phaseTimeMs(view, version, phase)),
  ).toEqual([90, 0, 0])
  expect(phaseTimeMs(viewWith([version], { phases }), version, 'initial')).toBe(150)
})

it('finds the phases that ran side by side', () => {
  const parallel = (...phases: PhaseRow[]) => parallelPhases(viewWith([version], { phases }), version)
  // Two calls of the same phase do not count, nor does a call that starts at the very moment
  // another ends.
  expect(
    parallel(call('A', 'initial', 0, 10), call('B', 'initial', 0, 10), call('A', 'cross_check', 10, null)),
  ).toEqual([])
  expect(parallel(call('A', 'initial', 0, 10), call('B', 'cross_check', 9, null))).toEqual([
    'initial',
    'cross_check',
  ])
})

it('measures one call', () => {
  const running = call('A', 'initial', 500, null)
  // Without `now` an open call has no length, and an end before the start gives 0, not -4.
  expect([
    phaseElapsedMs(running, NOW),
    phaseElapsedMs(running),
    phaseElapsedMs(cutOff),
    phaseElapsedMs(call('A', 'initial', 9, 5)),
  ]).toEqual([500, null, null, 0])
})

it('does not take an unreported cost for none', () => {
  const spent = (costUsd?: number) => {
    const usage = [
      { type: 'usage', ts: 0, output: 7, costUsd },
      { type: 'usage', ts: 0 },
    ] as const
    return spentOf(viewWith([version], { phases: [call('A', 'initial', 0, 1, { usage })] }), version)
  }
  // A missing output adds 0, but a missing cost is dropped, so only a reported 0 makes the cost 0.
  expect([spent(), spent(0)]).toEqual([
    { usd: null, output: 7 },
    { usd: 0, output: 7 },
  ])
})

it('tells of automatic steps only while they run', () => {
  const waiting = { kind: 'quota', since: 5, slots: ['B'] } as const
  const auto = { n: 2, rung: {}, changed: ['fewer_points', 'unheard_of'], since: 0, idle: 0, waiting }
  const told = (status: RunStatus, userStopped = false) => {
    const state = versionWith({ auto: { ...auto, userStopped } })
    const view = viewWith([state], { run: { status } })
    return [autoLineOf(view, state), autoWaitOf(view, state)]
  }
  // The unknown token `unheard_of` is filtered out, so a stored value without a known wording is
  // not shown.
  expect(told('running')).toEqual([
    { n: 2, changed: ['fewer_points'], usd: null },
    { kind: 'quota', since: 5, seats: ['B'] },
  ])
  expect([...told('running', true), ...told('failed')]).toEqual([null, null, null, null])
})
