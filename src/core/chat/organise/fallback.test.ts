import { expect, test } from 'vitest'
import {
  bakeryAnswer,
  bakerySnapshot,
  checkedVersion,
} from '../../../../test/support/questions/organiser-desk'
import type { VersionState } from '../../../shared/question/version-state'
import { CHECKED, SYNTHESIS_CONTEXT } from '../answer/fixtures/checked-version'
import { REPLIES } from '../answer/fixtures/replies'
import { parseSynthesis } from '../answer/synthesis/structured-synthesis'
import { waitingOffers, wrapUpVersion } from './fallback'

const { synthesis } = parseSynthesis(REPLIES.structuredSynthesis, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
const spendHold = { slot: 'A', spentUsd: 2, capUsd: 2, nextUsd: 4 } as const

function held(tier: 'quick' | 'deep', more: Partial<VersionState> = {}): VersionState {
  return {
    ...checkedVersion(tier),
    stoppedIn: 'organize',
    stoppedBy: 'spend',
    spendHold,
    notices: ['not_auto_upgraded'],
    ...more,
  }
}

test.each([
  ['L1', held('deep', { synthesis }), ['final_review_missing'], { text: synthesis?.text }],
  [
    'L2',
    held('deep', {
      checked: CHECKED.slice(0, 2).map((row, index) =>
        index === 0 ? { ...row, replacedBy: 'B.s1.v1' } : row,
      ),
    }),
    ['organizer_unfinished'],
    {
      text: 'A new one costs 9,000, or 36 months of rent.',
      usedClaimIds: ['A.c2.v1'],
      citedSourceIds: ['S1'],
    },
  ],
  ['L2', held('quick'), ['organizer_unfinished'], { planUsed: 'host_default' }],
  [
    'L3',
    held('deep', { checked: null, initial: { B: bakeryAnswer('B') } }),
    ['organizer_unfinished', 'cross_check_incomplete'],
    { text: bakeryAnswer('B').conclusion },
  ],
])('a version held at the dollar line wraps up as %s (%#)', (level, state, notices, answer) => {
  expect(waitingOffers(state)).toEqual(['view_current', 'continue_check', 'wrap_up'])
  expect(wrapUpVersion(state, new Set(['S1']), 7)).toBe(level)
  expect(state).toMatchObject({ answer, notices, stoppedIn: null, auto: { level, since: 7 } })
  expect([state.stoppedBy, state.spendHold]).toEqual([undefined, undefined])
})

test.each([
  ['stopped by the user', held('deep', { stoppedBy: 'user' })],
  ['quick and unchecked', held('quick', { checked: null })],
  ['deep and unanswered', held('deep', { checked: null, initial: {} })],
  ['of a single seat', held('quick', { snapshot: bakerySnapshot('single') })],
])('a version %s cannot be wrapped up and stays as it is', (_name, state) => {
  const before = structuredClone(state)
  expect(waitingOffers(state)).toEqual(['view_current', 'continue_check'])
  expect(wrapUpVersion(state, new Set(), 7)).toBeNull()
  expect(state).toEqual(before)
})

test('spending that cannot be priced cannot be continued', () => {
  const state = held('deep', { spendHold: { ...spendHold, metering: 'unavailable' } })
  expect(waitingOffers(state)).toEqual(['view_current', 'wrap_up'])
})
