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

it('names a switched seat by role, and shows the vendor of its last finished call', () => {
  const view = withCalls(
    call({ reportedModelId: 'first-1' }),
    call({ reportedModelId: 'second-1', vendor: 'deepseek' }, { phase: 'cross_check' }),
    call({ reportedModelId: 'third-1', vendor: 'moonshot' }, { phase: 'organize', outcome: 'failed' }),
  )
  const names = (['answer', 'check', 'organize'] as const).map((role) =>
    templateSeatName(view, version, 'A', role),
  )
  expect(names).toEqual(['first-1', 'second-1', seatName(view, 'A')])
  expect(seatProduct(view, version, 'A')).toBe('DeepSeek')
  expect(seatKeyOf(view, version, 'B')).toBe('codex')
})

it.each([
  [2, 1, 'BA'],
  [1, 1, 'AB'],
  [null, 1, 'BA'],
  [null, null, 'AB'],
])('orders seats that ended at %s and %s as %s', (a, b, order) => {
  const view = withCalls(call({}, { endedAt: b, slot: 'B' }), call({}, { endedAt: a }))
  expect(slotsByLanding(view, version).join('')).toBe(order)
})
