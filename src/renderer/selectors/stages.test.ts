/*
 * Builds views by hand and checks the stage, step, stop cause and seat lamps derived from them.
 * First answers and `checked` tell how far a version has come, while calls with a null end stand
 * for work still going on. The fixtures are only spread into new objects, so the tests do not
 * depend on their order.
 */
import { expect, it } from 'vitest'
import {
  call,
  crossCheck,
  firstAnswer,
  timeWindow,
  versionWith,
  viewWith,
} from '../../../test/support/questions/view-parts'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionRun } from '../../shared/question/view'
import type { QuestionTier } from '../../shared/question/vocabulary'
import { seatRows } from './seat-rows'
import { type AnswerStage, progressOf, stopKindOf, versionStage } from './stages'

const one = { initial: { A: firstAnswer('A') } }
const both = { initial: { A: firstAnswer('A'), B: firstAnswer('B') } }
const running = { status: 'running' } as const
const failed = { status: 'failed' } as const

// An empty `checked` list is enough for organizing, because the code compares it with null.
// Without it, two landed answers stay at checking even while an organize call is open. After a
// failure one landed answer gives oneSeat and two give stopped, but an interrupted run gives
// stopped with one as well.
it.each<[AnswerStage, QuestionTier, Partial<QuestionRun>, Partial<VersionState>]>([
  ['answering', 'single', { ...running, phase: 'organize' }, one],
  ['answering', 'quick', running, {}],
  ['preliminary', 'quick', running, one],
  [
    'preliminary',
    'quick',
    { ...running, phase: 'cross_check' },
    { ...one, crossChecks: { B: crossCheck('B') } },
  ],
  ['checking', 'quick', running, both],
  ['checking', 'quick', { ...running, phase: 'organize' }, both],
  ['organizing', 'deep', { ...running, phase: 'revise' }, { ...both, checked: [] }],
  ['noAnswer', 'single', failed, one],
  ['noAnswer', 'quick', failed, {}],
  ['oneSeat', 'quick', failed, one],
  ['stopped', 'quick', failed, both],
  ['stopped', 'quick', { status: 'interrupted' }, one],
])('a version is at "%s" in the %s tier with the run %j', (stage, tier, run, state) => {
  // The phase goes into an open call of seat A, so the stage has to be found from the calls.
  const phases = run.phase ? [call('A', run.phase, 0, null)] : []
  // The run itself may speak of the version that a waiting message will open.
  const view = viewWith([versionWith(state)], { tier, run: { ...run, phase: null }, phases })
  expect(versionStage(view, 0)).toBe(stage)
})

it('judges an earlier version by how it closed, not by the run', () => {
  const versions = [
    versionWith({ ...one, closedAs: 'failed' }),
    versionWith({ ...one, closedAs: 'superseded' }, 2),
    versionWith({}, 3),
  ]
  const view = viewWith(versions, { run: running })
  // Index 2 is the last version and so the only one to follow the run; index 3 does not exist and
  // falls back to noAnswer.
  expect([0, 1, 2, 3].map((index) => versionStage(view, index))).toEqual([
    'oneSeat',
    'stopped',
    'answering',
    'noAnswer',
  ])
})

it('has a fourth step only in the deep tier', () => {
  expect(progressOf('organizing', 'deep', 'incremental_review')).toEqual({ current: 3, total: 4 })
  expect(progressOf('organizing', 'quick', 'incremental_review')).toEqual({ current: 2, total: 3 })
})

it('tells why a question stopped from the best evidence', () => {
  // The window stays open, so its length runs to the latest call end: `usedMs` becomes the
  // measured time, and null leaves nothing to measure.
  const stopped = (usedMs: number | null, state: Partial<VersionState> = {}) =>
    viewWith([versionWith(state)], {
      run: { status: 'stopped_at_boundary' },
      windows: [timeWindow(0, null)],
      phases: [call('A', 'initial', 0, usedMs)],
    })
  const cap = stopped(0).budget.hardCapMs
  // A failed run outranks the saved cause, the saved cause outranks the one passed in, and that
  // outranks the time used.
  expect(stopKindOf(viewWith([versionWith({ stoppedBy: 'user' })], { run: failed }), 'user')).toBe('failed')
  expect(stopKindOf(stopped(cap, { stoppedBy: 'spend' }), 'user')).toBe('spend')
  expect(stopKindOf(stopped(cap), 'user')).toBe('user')
  // The tolerance is inclusive: cap - 1000 still counts as reaching the cap, one millisecond less
  // does not.
  expect([cap - 1000, cap - 1001, null].map((ms) => stopKindOf(stopped(ms), null))).toEqual([
    'boundary',
    'unknown',
    'unknown',
  ])
})

it('shows each seat by what it still does, else by its last call of this version', () => {
  const version = versionWith({ ...both, checked: [] })
  const rows = (...phases: ReturnType<typeof call>[]) =>
    seatRows(viewWith([version], { phases }), version).map(({ state, lamp }) => `${state} ${lamp}`)
  // B's call belongs to version 2, so it does not count here, although B's answer has landed.
  expect(rows(call('A', 'initial', 0, 1), call('B', 'initial', 0, 1, { questionVersion: 2 }))).toEqual([
    'answered done',
    'waiting active',
  ])
  expect(rows(call('A', 'initial', 0, 1), call('A', 'evidence', 1, null), call('B', 'revise', 0, 1))).toEqual(
    ['searching active', 'organized done'],
  )
  expect(
    rows(
      call('A', 'organize', 0, 1, { outcome: 'failed' }),
      call('B', 'respond', 0, 1, { outcome: 'aborted' }),
    ),
  ).toEqual(['failed todo', 'stopped active'])
  // An open call wins over one that started later but has already ended.
  expect(rows(call('A', 'initial', 0, null), call('A', 'cross_check', 1, 2))[0]).toBe('answering active')

  // While `checked` is null, an open organize call is early planning, so A is still shown by its
  // finished check.
  const unchecked = versionWith(both)
  const planning = [call('A', 'cross_check', 0, 1), call('A', 'organize', 0, null)]
  expect(seatRows(viewWith([unchecked], { phases: planning }), unchecked)[0]?.state).toBe('checked')
  expect(seatRows(viewWith([version], { tier: 'single' }), version)).toHaveLength(1)
})
