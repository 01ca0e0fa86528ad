/*
 * Compares the usage sum of one call with the sum over a list holding the same call. A real
 * scripted call is the base, and each case overrides a few of its fields. The two sums may differ,
 * because only the single-call sum looks at turns and at how the call ended.
 */
import { expect, it } from 'vitest'
import { sampleView } from '../../../test/support/questions/question-run'
import type { PhaseRow } from '../../shared/question/timing'
import { usageOfCall, usageOfCalls } from './usage'

const [scripted] = (await sampleView({ tier: 'single' })).timing.phases
if (scripted === undefined) throw new Error('No seat was called')
// Seats in the test's process report no turns.
const turn = { ...scripted, sessionId: 's1', turnId: null, reportedModels: [] }
const call = { ...scripted, turns: [turn] }
const lacking = [...call.usage, { type: 'usage', ts: 0 }] as const
const whole = { value: 500, precision: 'exact' }
const partial = { value: 500, precision: 'atLeast' }
const bound = { type: 'usage', ts: 0, output: 200, bound: true } as const
/**
 * The bound of 200 comes on top of the 500 reported, which gives the 700 in `most`.
 */
const cut = { turns: [], outcome: 'aborted', usage: [...call.usage, bound] } as const
const most = { value: 700, precision: 'atMost' }

// The third column is the call by itself, the fourth the total. A bound makes a cut call complete
// even after a restart, but `openUsage` cancels that for the call's own sum, which drops back to
// the 500 known.
it.each<[string, Partial<PhaseRow>, unknown, unknown]>([
  ['a finished call', {}, whole, whole],
  ['a finished call of a seat that has no turns', { turns: [] }, whole, whole],
  ['a cut call of such a seat', { turns: [], outcome: 'aborted' }, partial, whole],
  ['a running call', { endedAt: null, outcome: 'running' }, partial, whole],
  ['a call cut off by a restart', { endedBy: 'app_restarted' }, partial, whole],
  ['a turn without a report', { turns: [turn, { ...turn, usage: [] }] }, partial, whole],
  ['a report without the figure', { usage: lacking }, partial, partial],
  ['such a report in a file without turns', { usage: lacking, turns: undefined }, null, partial],
  ['a cut call with a bound', cut, most, most],
  ['such a call that a restart cut', { ...cut, endedBy: 'app_restarted' }, most, most],
  ['such a call that is being tried again', { ...cut, outcome: 'running', openUsage: bound }, partial, most],
  ['no report', { usage: [] }, null, null],
])('sums the output of %s by itself and in the total', (_name, change, own, total) => {
  expect(usageOfCall({ ...call, ...change }, 'output')).toEqual(own)
  expect(usageOfCalls([{ ...call, ...change }], 'output')).toEqual(total)
})

it('has only a part of the total while one call has not reported, and no cost where none was told', () => {
  expect(usageOfCalls([call, { ...call, usage: [] }], 'output')).toEqual(partial)
  // The silent second call makes the total incomplete, so the bound is left out and the result is
  // 500, not 700.
  expect(
    usageOfCalls(
      [
        { ...call, ...cut },
        { ...call, usage: [] },
      ],
      'output',
    ),
  ).toEqual(partial)
  expect(usageOfCalls([call], 'costUsd')).toBeNull()
})
