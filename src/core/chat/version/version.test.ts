/*
 * Checks how a version moves from its snapshot through responses, notices, history and link labels
 * to the retirement of its synthesis. The snapshots and the synthesis are built once and shared by
 * the tests, while each test makes its own working record, because the functions under test change
 * that record in place. Several tests call the same function twice or feed one result into the
 * next step, so the order of calls within a test matters.
 */
import { describe, expect, test } from 'vitest'
import {
  bakeryAnswer,
  bakerySnapshot,
  checkedVersion,
  noted,
} from '../../../../test/support/questions/organiser-desk'
import type { DeepSynthesis } from '../../../shared/question/answer/deep-synthesis'
import type { CrossCheckRecord } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import { extractUrls } from '../../../shared/web-addresses'
import { deepAnswer } from '../answer/synthesis/deep-answer'
import { synthesisHash, textHash } from '../answer/synthesis/synthesis-hash'
import { labelLinks } from './label-links'
import { nextSnapshot, responseCoverage } from './snapshot'
import { invalidateSynthesisInputs, synthesisReviewNotice } from './synthesis-state'
import { archive, newVersionState, note, previousAnswerFor, reopen } from './version-state'

/**
 * With `web` off, each record made from this snapshot starts with the offline notice, which the
 * reopening test expects. The next two snapshots build on this one, giving versions 1, 2 and 3.
 */
const first = bakerySnapshot('deep', { web: 'off', materials: [{ id: 'M1', title: 'Costs' }] })
const second = nextSnapshot(first, { id: 'u1', text: 'And used?', at: 1 })
const third = nextSnapshot(second, { id: 'u2', text: 'See this.', at: 2 }, [{ id: 'M2', title: 'Offer' }])

/**
 * Its text holds an address while `modelProvidedLinks` is empty, so a link found there later was
 * put in by the labelling.
 */
const synthesis: DeepSynthesis = {
  questionVersion: 1,
  text: 'Rent, says https://synthesis.example/a.',
  decisionConditions: null,
  modelProvidedLinks: [],
  usedClaimIds: [],
  citeSourceIds: [],
}
/**
 * The hash decides whether the review belongs to a synthesis, and an entry in `newFacts` leaves it
 * with an open item.
 */
const reviewOf = (hash: string, newFacts: string[] = []) => ({
  reviewer: 'B' as const,
  questionVersion: 1,
  textHash: hash,
  newFacts,
  changedConditions: [],
  disagreementAsConsensus: [],
})

test('each message makes a new frozen snapshot and leaves the earlier ones alone', () => {
  expect(third).toMatchObject({
    questionVersion: 3,
    additions: [{ id: 'u1' }, { id: 'u2' }],
    materials: [{ id: 'M1' }, { id: 'M2' }],
  })
  // Checked after two further versions were made from it: neither the new messages nor M2 reached
  // the first snapshot.
  expect(first).toMatchObject({ additions: [], materials: [{ id: 'M1' }], outputScope: { kind: 'answer' } })
  expect(
    [third, third.additions, third.materials, third.userFacts, third.outputScope].every(Object.isFrozen),
  ).toBe(true)
})

test('only a response of this version to the latest message counts', () => {
  // Only A's response fits on both counts. B's first has the right version but the earlier
  // message, and B's second the right message but an earlier version, so B is still missing.
  const responses = [
    { slot: 'A', questionVersion: 3, respondedToUserMessageId: 'u2' },
    { slot: 'B', questionVersion: 3, respondedToUserMessageId: 'u1' },
    { slot: 'B', questionVersion: 2, respondedToUserMessageId: 'u2' },
  ] as const
  expect(responseCoverage(third, responses)).toEqual({ complete: false, missing: ['B'] })
  expect(responseCoverage(third, responses, ['A']).complete).toBe(true)
  expect(responseCoverage(first, []).complete).toBe(true)
})

test.each([
  [false, ['offline_no_realtime_verification', 'findings_capped']],
  [true, ['offline_no_realtime_verification', 'app_restarted', 'findings_capped']],
])('reopening clears how the run ended, unless the version is committed (%s)', (committed, notices) => {
  const version = { ...newVersionState(first, 'A'), committed }
  // The repeated code shows that `note` adds a notice only once.
  for (const code of ['app_restarted', 'findings_capped', 'findings_capped'] as const) note(version, code)
  reopen(version)
  expect(version.notices).toEqual(notices)
})

test('the previous answer is the one the user last saw finished, else the newest', () => {
  // `toBe` compares identity, so the two answers must be separate objects to tell which one was
  // returned.
  const [x, y] = [bakeryAnswer('A'), bakeryAnswer('A', 'quick')]
  const history: VersionState[] = []
  archive(history, newVersionState(second, 'A'))
  // This has the same version number as the entry before it and so replaces it. Being superseded,
  // it is returned only while no finished version has an answer for the slot.
  archive(history, { ...newVersionState(second, 'A'), initial: { A: y }, closedAs: 'superseded' })
  expect(previousAnswerFor(history, 'A')).toBe(y)
  // Version 1 is archived after version 2 and must be sorted to the front. Its answer then wins
  // although it is older, because it was committed.
  archive(history, { ...newVersionState(first, 'A'), initial: { A: x }, closedAs: 'committed' })
  expect(history.map((entry) => entry.snapshot.questionVersion)).toEqual([1, 2])
  expect(previousAnswerFor(history, 'A')).toBe(x)
  expect(previousAnswerFor(history, 'B')).toBeNull()
})

describe('labelling links', () => {
  // Knows just the given addresses as fetched. `unfetchedLinks` takes the addresses out of the
  // texts, each once and in order of first appearance, and leaves out the fetched ones.
  const having = (...fetched: string[]) => ({
    isFetchedUrl: (address: string) => fetched.includes(address),
    unfetchedLinks: (texts: readonly string[]) =>
      [...new Set(texts.flatMap(extractUrls))].filter((address) => !fetched.includes(address)),
  })

  test('the answer lists every shown address that was not fetched, and a page that arrives loses its label', () => {
    const version = checkedVersion('deep')
    version.initial.A = { ...bakeryAnswer('A'), analysis: 'See https://answer.example/a.' }
    version.synthesis = synthesis
    // The hash is not that of the synthesis, yet the address in this review must be listed too.
    version.reviews = [reviewOf('other', ['Not on https://review.example/a'])]
    // The author refused a change, so its address is shown nowhere.
    const refused = { right: 'passage', reason: '', follows: null } as const
    const edits = [{ passage: 'here', text: 'at https://refused.example/a', reason: '', word: refused }]
    version.crossChecks.B = {
      findings: [],
      premiseIssue: null,
      edits,
    } as Partial<CrossCheckRecord> as CrossCheckRecord
    version.answer = deepAnswer(synthesis, 'A', 'B', null, 0)
    labelLinks(version, having())
    expect(version.answer.modelProvidedLinks).toEqual([
      'https://synthesis.example/a',
      'https://answer.example/a',
      'https://review.example/a',
    ])
    expect(version.initial.A.modelProvidedLinks).toEqual(['https://answer.example/a'])

    // The second run starts from the lists that the first one filled, so the label of the page
    // fetched since must be taken away, and those of the others must not be doubled.
    labelLinks(version, having('https://answer.example/a'))
    expect(version.initial.A.modelProvidedLinks).toEqual([])
    expect(version.synthesis.modelProvidedLinks).toEqual(['https://synthesis.example/a'])
    expect(noted(version)).toEqual([
      'model_provided_link_not_fetched https://synthesis.example/a',
      'model_provided_link_not_fetched https://review.example/a',
    ])
  })

  test("a switched seat's start moves with the diagnostics that are removed before it", () => {
    const version = newVersionState(first, 'A')
    version.diagnostics.push(
      { code: 'seat_call_failed', slot: 'A', detail: '' },
      { code: 'model_provided_link_not_fetched', slot: 'A', detail: 'https://late.example/' },
      { code: 'seat_call_failed', slot: 'B', detail: '' },
    )
    // A start is an index into `diagnostics`, so B's 3 means that all three entries came before
    // it. Removing the entry at index 1 moves B to 2, while A stays at 1, as nothing before its
    // start goes.
    version.seatDiagnosticStarts = { A: 1, B: 3 }
    labelLinks(version, having('https://late.example/'))
    expect(version.diagnostics).toHaveLength(2)
    expect(version.seatDiagnosticStarts).toEqual({ A: 1, B: 2 })
  })
})

// The first hash matches no synthesis, so the review counts as missing. The second matches but has
// a new fact, which leaves an open item. The third matches and has none, so there is no notice.
test.each([
  [reviewOf('of the text before its revision'), 'final_review_missing'],
  [reviewOf(synthesisHash(synthesis), ['A new price']), 'final_review_open_items'],
  [reviewOf(synthesisHash(synthesis)), null],
])('the notice of a synthesis that is not the answer yet (%#)', (review, notice) => {
  expect(synthesisReviewNotice({ ...newVersionState(first, 'A'), synthesis, reviews: [review] })).toBe(notice)
})

test('a retired synthesis is kept with its reviews and a hashed key, and its answer goes', () => {
  const reviews = [reviewOf(synthesisHash(synthesis))]
  const answer = deepAnswer(synthesis, 'A', 'B', null, 1)
  const version = {
    ...newVersionState(first, 'A'),
    synthesis,
    reviews,
    answer,
    revisions: 1,
    synthesisInputKey: 'abc',
  }
  invalidateSynthesisInputs(version)
  // The second call finds neither a synthesis nor reviews, so it must not add another entry to
  // `supersededSynthesis`.
  invalidateSynthesisInputs(version)
  // The key 'abc' is not 64 hexadecimal digits, so it is hashed before it is kept. The used
  // revision still counts, and everything else equals a new record.
  expect(version).toEqual({
    ...newVersionState(first, 'A'),
    revisions: 1,
    supersededSynthesis: [{ synthesis, reviews, inputKey: textHash('abc') }],
  })
})
