/*
 * Checks how a version reports what it made of the user's added messages. One half covers the
 * state of a message, which depends on the seats' responses, the run and any later version; the
 * other covers the rows of changed claims. The two meet in the count, since a fully answered
 * message counts as changed when there is at least one row. An index names the version under test,
 * and the earlier versions supply the old texts.
 */
import { expect, it } from 'vitest'
import { claim, firstAnswer, marked, versionWith, viewWith } from '../../../test/support/questions/view-parts'
import type { QuickAnswer } from '../../shared/question/answer/quick-answer'
import type { ClaimChange, ResponseRecord } from '../../shared/question/version-state'
import type { SeatSlot } from '../../shared/question/vocabulary'
import { changeRows, interjectionState } from './follow-ups'

/**
 * The message id decides whether a response counts for a version; the empty texts play no part in
 * these tests.
 */
function response(slot: SeatSlot, respondedToUserMessageId: string): ResponseRecord {
  return {
    slot,
    respondedToUserMessageId,
    questionVersion: 2,
    understanding: '',
    handling: '',
    affectedClaimIds: [],
    unresolved: null,
  }
}

const initial = { A: firstAnswer('A'), B: firstAnswer('B') }

it('tells how a message fares that one seat has not answered', () => {
  // B's response is to u0, which is not new in version 2, so B counts as missing although it has a
  // response and a first answer.
  const half = versionWith({ initial, responses: [response('A', 'u1'), response('B', 'u0')] }, 2)
  const versions = [versionWith(), half]
  expect(interjectionState(viewWith(versions, { run: { status: 'running' } }), 1)).toEqual({
    kind: 'received',
    changed: 0,
    missing: ['B'],
  })
  expect(interjectionState(viewWith(versions, { run: { status: 'failed' } }), 1).kind).toBe('incomplete')
  // A single question expects one seat only, so B is no longer missed. No claims were touched,
  // hence 'unchanged'.
  expect(interjectionState(viewWith(versions, { tier: 'single' }), 1).kind).toBe('unchanged')
  // The state is 'merged' only if the version was superseded and another follows it; this is
  // tested before the running state, which would otherwise give 'received'.
  const superseded = [versionWith(), { ...half, closedAs: 'superseded' } as const, versionWith({}, 3)]
  expect(interjectionState(viewWith(superseded, { run: { status: 'running' } }), 1).kind).toBe('merged')
})

// Without a list of changes, the one touched claim A1 gives one row.
it('counts the touched claims where the seats did not say what became of them', () => {
  const answered = versionWith(
    { initial, responses: [response('A', 'u1'), response('B', 'u1')], affectedClaimIds: ['A1'] },
    2,
  )
  const view = viewWith([versionWith(), answered])
  expect(interjectionState(view, 1)).toEqual({ kind: 'changed', changed: 1, missing: [] })
  // The notice outranks the comparison of claims: the kind turns to 'incomplete' though no seat is
  // missing, and the count then comes straight from the touched ids. The push works because the
  // view shares this array.
  answered.notices.push('interjection_response_incomplete')
  expect(interjectionState(view, 1)).toEqual({ kind: 'incomplete', changed: 1, missing: [] })
})

// Version 2 holds no claims, so the old texts must be found in version 1. A1 has a new text and A3
// is gone, so both are listed. A2 is left out: its text is the same, and a mark that went from
// agreed to disputed is no change of the claim.
it('lists what changed since the last version that held a claim', () => {
  const same = claim('A1', { text: 'Same' })
  const remarked = claim('A2', { text: 'Remarked' })
  const first = versionWith({
    initial: { A: firstAnswer('A', [same, remarked, claim('A3')]) },
    checked: [marked(remarked, 'agreed')],
  })
  const third = versionWith(
    {
      initial: {
        A: firstAnswer('A', [
          { ...same, claimId: 'N1', text: 'New' },
          { ...remarked, claimId: 'N2' },
        ]),
      },
      checked: [marked({ ...remarked, claimId: 'N2' }, 'disputed')],
      changes: [
        { claimId: 'A1', newClaimId: 'N1', reason: 'kept' },
        { claimId: 'A2', newClaimId: 'N2', reason: 'kept' },
        { claimId: 'A3', newClaimId: null, reason: 'dropped' },
      ],
    },
    3,
  )
  const view = viewWith([first, versionWith({}, 2), third])
  expect(changeRows(view, 2)).toEqual({
    detailed: true,
    rows: [
      { claimId: 'A1', before: 'Same', after: 'New', removed: false, reason: 'kept' },
      { claimId: 'A3', before: 'Text of A3', after: null, removed: true, reason: 'dropped' },
    ],
  })
  // The first version has nothing before it to compare with.
  expect(changeRows(view, 0)).toEqual({ detailed: false, rows: [] })
})

/** Both seats have two claims, and each claim of one says the same as a claim of the other. */
function sayingTheSame(n: number, changes?: readonly ClaimChange[]) {
  // The pairs carry the version number, as A1.1 with B1.1, because equivalence is looked up once
  // in the old version and once in the new.
  const answer: QuickAnswer = {
    tier: 'quick',
    questionVersion: n,
    organizer: 'A',
    planUsed: 'organizer',
    sections: [],
    disagreements: [],
    omitted: [],
    citedSourceIds: [],
    decisionConditions: null,
    decisionConditionsFrom: null,
    decisionChecks: [],
    modelProvidedLinks: [],
    equivalentClaims: [
      [`A1.${n}`, `B1.${n}`],
      [`A2.${n}`, `B2.${n}`],
    ],
  }
  const initial = {
    A: firstAnswer('A', [claim(`A1.${n}`), claim(`A2.${n}`)]),
    B: firstAnswer('B', [claim(`B1.${n}`), claim(`B2.${n}`)]),
  }
  return versionWith({ initial, answer, ...(changes && { changes }) }, n)
}

// B1.1 repeats A1.1: the two were equivalent before, and so are B1.2 and A1.2 now. B2.1 was
// equivalent to A2.1 but was dropped while A2.1 lives on as A2.2, so it keeps a row of its own.
it('lists once what both seats said before, and both say now', () => {
  const changed = (claimId: string, newClaimId: string | null) => ({ claimId, newClaimId, reason: '' })
  const second = sayingTheSame(2, [
    changed('A1.1', 'A1.2'),
    changed('A2.1', 'A2.2'),
    changed('B1.1', 'B1.2'),
    changed('B2.1', null),
  ])
  const { rows } = changeRows(viewWith([sayingTheSame(1), second]), 1)
  expect(rows.map(({ claimId }) => claimId)).toEqual(['A1.1', 'A2.1', 'B2.1'])
})
