/*
 * Builds versions that stopped in the organise step and checks what can still be made of them. The
 * helper held makes the stopped version and the tables override parts of it. Each test reads
 * waitingOffers first; the two tables then run wrapUpVersion, which changes the version in place.
 * One table expects a level, an answer and a cleared stop, the other null and an untouched
 * version.
 */
import { expect, test } from 'vitest'
import { CHECKED, SYNTHESIS_CONTEXT } from '../../../../test/support/questions/checked-version'
import {
  bakeryAnswer,
  bakerySnapshot,
  checkedVersion,
} from '../../../../test/support/questions/organiser-desk'
import { REPLIES } from '../../../../test/support/questions/sample-replies'
import type { FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { CheckedClaim } from '../../../shared/question/checks'
import type { ConclusionCheck, VersionState } from '../../../shared/question/version-state'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { parseSynthesis } from '../answer/synthesis/structured-synthesis'
import { voicesOf } from '../version/voices'
import { waitingOffers, wrapUpVersion } from './fallback'

/**
 * Were this null, assembleFallback would pass over it to the seats' replies, so the L1 row also
 * fails once the sample reply no longer parses.
 */
const { synthesis } = parseSynthesis(REPLIES.structuredSynthesis, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
const spendHold = { slot: 'A', spentUsd: 2, capUsd: 2, nextUsd: 4 } as const

/**
 * The expected texts join the lead and the analysis with a blank line; the "Tone" point does not
 * appear in them.
 */
const LETTER: FirstAnswer = {
  ...bakeryAnswer('A'),
  summary: { lead: 'Here is the letter.', points: [{ heading: 'Tone', text: 'Polite.' }] },
  analysis: '> Dear landlord',
}

const [ROW] = CHECKED
if (ROW === undefined) throw new Error('the fixture has no claim')
/**
 * Takes the place of A.c1.v1, so its row expects B.s1.v1 among the used claims and A.c1.v1 gone.
 * It rests on S1 and S2, but the test passes only S1 as citable, and only S1 is cited.
 */
const STATEMENT: CheckedClaim = {
  ...ROW,
  claim: {
    ...ROW.claim,
    claimId: 'B.s1.v1',
    text: 'A rented oven costs 260 a month.',
    evidenceIds: ['S1', 'S2'],
  },
  source: {
    statementId: 'B.s1.v1',
    author: 'B',
    confirmer: 'A',
    reason: '',
    sourceIds: ['S1'],
    replaces: 'A.c1.v1',
    originalText: null,
  },
}

const refuted = (slot: SeatSlot): ConclusionCheck => ({
  slot,
  text: '',
  mark: 'disputed',
  finding: null,
  findings: [],
})

/**
 * The overrides are spread last, so a row can replace even the reason for the stop. The notice is
 * there to be dropped by a wrap-up.
 */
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

// Answers are matched in part, but notices must match in full and in order: without checks, L3
// adds cross_check_incomplete after organizer_unfinished.
test.each([
  ['L1', held('deep', { synthesis }), ['final_review_missing'], { text: synthesis?.text }],
  [
    'L2',
    held('deep', { initial: { A: LETTER, B: LETTER } }),
    ['organizer_unfinished'],
    { text: 'Here is the letter.\n\n> Dear landlord', replyFrom: ['A'], page: true },
  ],
  [
    'L2',
    held('deep', {
      initial: { A: LETTER, B: { ...LETTER, slot: 'B', conclusion: 'Do not write.' } },
      conclusionChecks: { A: refuted('A'), B: refuted('B') },
    }),
    ['organizer_unfinished'],
    {
      text: '**Model A**\n\nHere is the letter.\n\n> Dear landlord\n\n**Model B**\n\nHere is the letter.\n\n> Dear landlord',
      replyFrom: ['A', 'B'],
    },
  ],
  [
    'L2',
    held('deep', {
      checked: [
        ...CHECKED.map((row, index) => (index === 0 ? { ...row, replacedBy: 'B.s1.v1' } : row)),
        STATEMENT,
      ],
    }),
    ['organizer_unfinished'],
    {
      text: expect.stringMatching(/^Rent the second oven .*\n\nA rented oven costs 260 a month\.$/s),
      usedClaimIds: ['A.c2.v1', 'A.c3.v1', 'A.c4.v1', 'A.c5.v1', 'A.c6.v1', 'B.s1.v1'],
      citedSourceIds: ['S1'],
    },
  ],
  ['L2', held('quick'), ['organizer_unfinished'], { planUsed: 'host_default' }],
  [
    'L3',
    held('deep', { checked: null, initial: { B: bakeryAnswer('B') } }),
    ['organizer_unfinished', 'cross_check_incomplete'],
    { text: expect.stringContaining(bakeryAnswer('B').analysis ?? '-'), replyFrom: ['B'] },
  ],
])('a version held at the dollar line wraps up as %s (%#)', (level, version, notices, answer) => {
  // Must come before the wrap-up: once the version has an answer, wrapUpPossible is false and
  // wrap_up is no longer offered.
  expect(waitingOffers(version)).toEqual(['view_current', 'continue_check', 'wrap_up'])
  expect(wrapUpVersion(version, new Set(['S1']), voicesOf(version, []), 7)).toBe(level)
  expect(version).toMatchObject({ answer, notices, stoppedIn: null, auto: { level, since: 7 } })
  // Read one by one, so that a deleted key and one set to undefined both pass.
  expect([version.stoppedBy, version.spendHold]).toEqual([undefined, undefined])
})

// Each row fails a different condition of wrapUpPossible.
test.each([
  ['stopped by the user', held('deep', { stoppedBy: 'user' })],
  ['quick and unchecked', held('quick', { checked: null })],
  ['deep and unanswered', held('deep', { checked: null, initial: {} })],
  ['of a single seat', held('quick', { snapshot: bakerySnapshot('single') })],
])('a version %s cannot be wrapped up and stays as it is', (_name, version) => {
  // A deep copy, since comparing the version with itself would hide a change made in place.
  const before = structuredClone(version)
  expect(waitingOffers(version)).toEqual(['view_current', 'continue_check'])
  expect(wrapUpVersion(version, new Set(), voicesOf(version, []), 7)).toBeNull()
  expect(version).toEqual(before)
})

test('spending that cannot be priced cannot be continued', () => {
  // Only continue_check looks at the metering; wrap_up depends on the stop and on what the version
  // holds.
  const version = held('deep', { spendHold: { ...spendHold, metering: 'unavailable' } })
  expect(waitingOffers(version)).toEqual(['view_current', 'wrap_up'])
})
