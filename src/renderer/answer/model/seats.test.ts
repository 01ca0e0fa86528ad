/*
 * Pins down which name the functions of `./seats` give a slot, and in what order slots come. The
 * cases share one sample question: `call` varies its first phase row, and `withCalls` puts such
 * rows in place of its whole timing, so that a case sees only the calls it lists. The sample's
 * version, seats and switches stay as they are unless a case replaces them.
 */
import { expect, it } from 'vitest'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { SeatIdentity } from '../../../shared/question/identity'
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import { seatName } from '../../texts/labels/seat-names'
import { seatKeyOf, seatProduct, slotsByLanding, templateSeatName } from './seats'

const real = await sampleView()
const version = real.versions[0] as VersionState
const realCall = real.timing.phases[0] as PhaseRow

/**
 * `identity` is spread after 'asked-1', so a case can override that too. The outcome is the sample
 * row's own, and has to be 'completed' for the call to count as a writer's.
 */
const call = (identity: Partial<SeatIdentity>, row: Partial<PhaseRow> = {}): PhaseRow => ({
  ...realCall,
  slot: 'A',
  identity: { ...(realCall.identity as SeatIdentity), requestedModelId: 'asked-1', ...identity },
  ...row,
})
const withCalls = (...phases: PhaseRow[]) => ({ ...real, timing: { ...real.timing, phases } })

it.each<[Partial<SeatIdentity>, string]>([
  [{ reportedModelId: 'told-1' }, 'told-1'],
  [{ reportedModelId: 'not_reported' }, 'asked-1'],
  [{ reportedModelId: '', fallback: { from: 'asked-1', to: 'spare-1', reason: '' } }, 'spare-1'],
])('names a seat that reported %j %s', (identity, name) => {
  expect(templateSeatName(withCalls(call(identity)), version, 'A')).toBe(name)
})

// The failed 'organize' call wrote nothing, so that role falls back to whoever holds the seat.
it('names the model that wrote a text, whoever sits there now', () => {
  const view = withCalls(
    call({ reportedModelId: 'first-1' }),
    call({ reportedModelId: 'second-1', vendor: 'deepseek' }, { phase: 'cross_check' }),
    call({ reportedModelId: 'third-1', vendor: 'moonshot' }, { phase: 'organize', outcome: 'failed' }),
    call({ reportedModelId: 'fourth-1', vendor: 'minimax' }, { phase: 'incremental_review' }),
  )
  const roles = ['answer', 'check', 'organize', 'review'] as const
  expect(roles.map((role) => templateSeatName(view, version, 'A', role))).toEqual([
    'first-1',
    'second-1',
    seatName(view, 'A'),
    'fourth-1',
  ])
  expect(roles.map((role) => seatProduct(view, version, 'A', role))).toEqual([
    'Claude',
    'DeepSeek',
    'Claude',
    'MiniMax',
  ])
  // The key goes by the 'answer' role alone, so the later calls of other vendors leave it as it
  // was.
  expect(seatKeyOf(view, version, 'A')).toBe('claude')
})

it('names a seat that never answered by who sat there in that version', () => {
  const { A: seat } = real.seats
  const to = { ...seat.provider, vendor: 'deepseek', model: 'deepseek-v4-pro' } as const
  const record = { slot: 'A', from: seat.provider, to, reason: '', at: 0 } as const
  const switchedIn = (questionVersion: number) => ({
    ...withCalls(),
    seats: { ...real.seats, A: { ...seat, provider: to } },
    seatSwitches: [{ ...record, questionVersion }],
  })
  // Only a switch in a later version counts. With the sample at version 1, 1 > 1 fails and the
  // present provider is named; 2 > 1 holds, so `from` is.
  expect(seatProduct(switchedIn(1), version, 'A')).toBe('DeepSeek')
  expect(seatProduct(switchedIn(2), version, 'A')).toBe('Claude')
  expect(templateSeatName(switchedIn(2), version, 'A')).toBe(seatName(real, 'A'))
})

// A call without an end sorts last, as `Number.MAX_VALUE`. Equal ends give a difference of 0,
// which keeps the order of `landedSlots`.
it.each([
  [2, 1, 'BA'],
  [1, 1, 'AB'],
  [null, 1, 'BA'],
  [null, null, 'AB'],
])('orders seats that ended at %s and %s as %s', (a, b, order) => {
  // B's row is listed first, so 'AB' cannot come from the order of the calls.
  const view = withCalls(call({}, { endedAt: b, slot: 'B' }), call({}, { endedAt: a }))
  expect(slotsByLanding(view, version).join('')).toBe(order)
})
