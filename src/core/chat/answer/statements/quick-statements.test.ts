/*
 * Checks how accepted statements are worked into a finished quick answer: its sections,
 * disagreements, omitted items, sources, equivalences and groups. Answers are laid out from bare
 * claim ids, and the results are mostly compared as ids again, so a failure shows which claim
 * moved. The decisions must carry the answer's question version to count. Several cases feed the
 * result back in, because an answer that already holds the statements must come out unchanged.
 */
import { expect, test } from 'vitest'
import { acceptedDecision, checkedClaim } from '../../../../../test/support/questions/statements'
import type { QuickAnswer, QuickItem } from '../../../../shared/question/answer/quick-answer'
import { applyQuickSourceStatements } from './quick-statements'

const CLAIMS = ['A.c1.v1', 'A.c2.v1', 'A.c3.v1', 'B.c1.v1', 'B.c2.v1', 'B.c3.v1']
const checked = CLAIMS.map((claimId) => checkedClaim(claimId))

/**
 * The text is the bare id, unlike the "text of …" in the checked claims, so an expectation can
 * tell which of the two a value came from.
 */
function item(claimId: string, more: Partial<QuickItem> = {}): QuickItem {
  return {
    claimId,
    owner: claimId.startsWith('A') ? 'A' : 'B',
    text: claimId,
    scope: '',
    uncertainty: '',
    mark: 'agreed',
    evidenceIds: [],
    qualifier: null,
    dispute: null,
    otherFindings: [],
    ...more,
  }
}

/**
 * Version 1 is what a decision has to match. `groups` and `equivalentClaims` are absent unless a
 * test passes them, and then the result has none either.
 */
function answerWith(sections: string[][], more: Partial<QuickAnswer> = {}): QuickAnswer {
  return {
    tier: 'quick',
    questionVersion: 1,
    organizer: 'A',
    planUsed: 'organizer',
    sections: sections.map((ids) => ({ items: ids.map((claimId) => item(claimId)) })),
    disagreements: [],
    omitted: [],
    citedSourceIds: ['S3'],
    decisionConditions: null,
    decisionConditionsFrom: null,
    decisionChecks: [],
    modelProvidedLinks: [],
    ...more,
  }
}

const idsOf = (items: readonly QuickItem[]) => items.map(({ claimId }) => claimId)
const layout = (answer: QuickAnswer) => answer.sections.map(({ items }) => idsOf(items))

test('supplements stand in front, corrections in place, and what was given up among the omitted', () => {
  const answer = answerWith([['B.c1.v1', 'A.c1.v1'], ['A.c2.v1'], ['A.c3.v1', 'B.c2.v1']], {
    disagreements: [item('B.c3.v1'), item('B.c2.v1')],
    omitted: [item('A.c9.v1')],
    equivalentClaims: [
      ['A.c1.v1', 'B.c2.v1'],
      ['A.c3.v1', 'B.c1.v1'],
    ],
    groups: [
      { title: 'Rent', claimIds: ['B.c1.v1', 'A.c1.v1'] },
      { title: 'Demand', claimIds: ['B.c1.v1'] },
      { title: null, claimIds: ['A.c2.v1', 'B.c2.v1'] },
    ],
  })
  // A.s1.v0 belongs to version 0 and leaves no trace in any expectation below.
  const decisions = [
    acceptedDecision('B.s1.v1', {}, { supersedes: ['A.c2.v1'] }),
    acceptedDecision('A.s1.v1', { replaces: 'B.c1.v1' }),
    acceptedDecision('A.s2.v1'),
    acceptedDecision('A.s3.v1', { replaces: 'B.c3.v1' }),
    acceptedDecision('A.s1.v0', { questionVersion: 0 }),
  ]
  const applied = applyQuickSourceStatements(answer, decisions, checked)
  // The additions come sorted by owner, then id, so A.s2.v1 precedes B.s1.v1 whatever the order of
  // the decisions. A.s3.v1 joins them at the end because B.c3.v1 stood only among the
  // disagreements and had no place in a section to give. The section that held just A.c2.v1 is
  // empty and disappears.
  expect(layout(applied)).toEqual([
    ['A.s2.v1', 'B.s1.v1', 'A.s3.v1'],
    ['A.s1.v1', 'A.c1.v1'],
    ['A.c3.v1', 'B.c2.v1'],
  ])
  expect(idsOf(applied.disagreements)).toEqual(['B.c2.v1'])
  expect(idsOf(applied.omitted)).toEqual(['A.c9.v1', 'A.c2.v1'])
  expect(applied.citedSourceIds).toEqual(['S3', 'S1'])
  // One lost member is enough to drop a pair: B.c1.v1 was replaced, so its pair with A.c3.v1 goes.
  expect(applied.equivalentClaims).toEqual([['A.c1.v1', 'B.c2.v1']])
  // "Demand" held only B.c1.v1, whose statement A.s1.v1 is already listed under "Rent", so that
  // group ends empty and is removed. The three statements without a place form a last group in
  // section order.
  expect(applied.groups).toEqual([
    { title: 'Rent', claimIds: ['A.s1.v1', 'A.c1.v1'] },
    { title: null, claimIds: ['A.c2.v1', 'B.c2.v1'] },
    { title: null, claimIds: ['A.s2.v1', 'B.s1.v1', 'A.s3.v1'] },
  ])
  expect(applyQuickSourceStatements(applied, decisions, checked).groups).toEqual(applied.groups)
  // The original wording comes from the checked claim, not from the answer's item, whose text is
  // just "B.c1.v1".
  expect(applied.sections[1]?.items[0]).toMatchObject({
    mark: 'agreed',
    source: { originalText: 'text of B.c1.v1' },
  })
})

test('of two corrections in the same words the first takes the claim’s place', () => {
  const same = { replaces: 'B.c1.v1', text: 't' }
  const decisions = [acceptedDecision('A.s1.v1', same), acceptedDecision('A.s2.v1', same)]
  expect(layout(applyQuickSourceStatements(answerWith([['B.c1.v1']]), decisions, checked))).toEqual([
    ['A.s1.v1'],
  ])

  // A statement already in the answer is found by its own id before any replacement is looked up.
  // A.s2.v1 thus keeps its place, its repetition is dropped, and B.c1.v1 still gives way to
  // A.s1.v1.
  const listed = answerWith([['A.s2.v1', 'B.c1.v1', 'A.s2.v1']])
  expect(layout(applyQuickSourceStatements(listed, decisions, checked))).toEqual([['A.s2.v1', 'A.s1.v1']])
})

test('a statement stands in the answer once, however the answer was laid out before', () => {
  const decisions = [
    acceptedDecision('A.s1.v1', {}, { sameAs: 'B.s1.v1', supersedes: ['B.c2.v1'] }),
    acceptedDecision('B.s1.v1'),
    acceptedDecision('A.s2.v1', { replaces: 'B.c1.v1' }),
  ]
  const paired = item('A.c1.v1', { equivalentClaimIds: ['B.c1.v1', 'B.c2.v1', 'B.c3.v1'] })
  const answer = answerWith([['B.s1.v1', 'B.c1.v1', 'B.c2.v1']], { omitted: [item('A.s1.v1'), paired] })
  const once = applyQuickSourceStatements(answer, decisions, checked)
  // B.s1.v1 resolves to the union's item A.s1.v1, which already stands in front as a supplement,
  // so its old place yields nothing.
  expect(layout(once)).toEqual([['A.s1.v1'], ['A.s2.v1']])
  expect(idsOf(once.omitted)).toEqual(['A.c1.v1', 'B.c2.v1'])
  // The second pass finds B.c2.v1 among the omitted items and lists it last again, and A.s2.v1,
  // whose corrected claim is now gone, is not added twice.
  expect(applyQuickSourceStatements(once, decisions, checked)).toEqual(once)

  // Equivalent ids are pruned on items in sections: B.c1.v1 was replaced and B.c2.v1 given up,
  // which leaves B.c3.v1.
  const shown = applyQuickSourceStatements({ ...answer, sections: [{ items: [paired] }] }, decisions, checked)
  expect(shown.sections.at(-1)?.items[0]?.equivalentClaimIds).toEqual(['B.c3.v1'])
})

test('without an accepted statement the answer stays the same record', () => {
  const answer = answerWith([['A.c1.v1']])
  const refused = { ...acceptedDecision('A.s1.v1'), reason: 'confirm_rejected' } as const
  // `toBe` demands the same object, not an equal copy.
  expect(applyQuickSourceStatements(answer, [refused], checked)).toBe(answer)
})
