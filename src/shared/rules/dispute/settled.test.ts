/*
 * Feeds `settledTargets` versions with known disputes and checks which claim ids it maps to
 * 'dropped', 'corrected' or 'kept', and which it leaves out. The versions come from a sampled run
 * altered by spreading, from an engine run with scripted checks, and from pairs of short answers
 * whose reply `replyToStore` works out before it is put in as `answer`. A missing id means that
 * the claim is not settled.
 */
import { expect, it } from 'vitest'
import { checkedAnswers } from '../../../../test/support/questions/checked-answers'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { QuickAnswer } from '../../question/answer/quick-answer'
import type { CheckFinding, CheckVerdict, CrossCheckRecord } from '../../question/checks'
import type { ConclusionCheck, VersionState } from '../../question/version-state'
import type { SeatSlot } from '../../question/vocabulary'
import { replyToStore } from './conclusions'
import { settledTargets } from './settled'

/**
 * Sampled once and shared by the tests below, which spread it into new objects, so that what one
 * case changes does not reach the next.
 */
const real = (await sampleView({ staging: { disagreement: true } })).versions[0] as VersionState

/** Seat A's answer is read, and B is not asked about the change in its own, which rests on a claim that B's check calls `verdict`. */
function withVerdict(verdict: CheckVerdict, ownClaimIds?: readonly string[]): VersionState {
  const { A, B } = real.crossChecks as Record<SeatSlot, CrossCheckRecord>
  const finding = B.findings[0] as CheckFinding
  // `claimIds` names the claim of B that the change would correct. It has no `word`, since B has
  // given no answer to it.
  const change = { passage: 'a', text: 'b', reason: 'why', claimIds: ['B.c2.v1'] }
  // By default the change rests on the very claim that B's only finding is about, so `verdict`
  // alone decides the outcome. An empty `ownClaimIds` cuts that link.
  return {
    ...real,
    crossChecks: {
      A: { ...A, edits: [{ ...change, ownClaimIds: ownClaimIds ?? [finding.targetClaimId] }] },
      B: { ...B, findings: [{ ...finding, verdict }] },
    },
  }
}

// Only 'supported' settles the matter: B then bears out itself what A's change rests on. A verdict
// that merely stops short of refuting, such as 'conditional', is not enough.
it.each<[CheckVerdict, 'dropped' | undefined]>([
  ['supported', 'dropped'],
  ['conditional', undefined],
  ['not_checked', undefined],
  ['incorrect', undefined],
  ['unsupported', undefined],
])(
  'whoever calls a claim of the reply %s leaves what that puts right in its own answer %s',
  (verdict, settled) => {
    expect(settledTargets(withVerdict(verdict)).get('B.c2.v1')).toBe(settled)
  },
)

it('settles nothing of which the reply says nothing, or about which its author is still asked', () => {
  expect(settledTargets(withVerdict('supported', [])).get('B.c2.v1')).toBeUndefined()
  const version = withVerdict('supported')
  const A = version.crossChecks.A as CrossCheckRecord
  // A second change names the same claim but rests on none of A's, so B's verdict answers only one
  // of the two and the claim stays unsettled.
  const further = { passage: 'c', text: 'd', reason: 'why', claimIds: ['B.c2.v1'] }
  const two = { ...version.crossChecks, A: { ...A, edits: [...(A.edits ?? []), further] } }
  expect(settledTargets({ ...version, crossChecks: two }).get('B.c2.v1')).toBeUndefined()
  // Here B rests a change of A's reply on the claim, so it still relies on it despite having
  // supported A's.
  const edits = [{ passage: 'a', text: 'b', reason: 'why', ownClaimIds: ['B.c2.v1'] }]
  const B = { ...(version.crossChecks.B as CrossCheckRecord), edits }
  const crossChecks = { ...version.crossChecks, B }
  expect(settledTargets({ ...version, crossChecks }).get('B.c2.v1')).toBeUndefined()
})

it('does not take a claim for given up that its author was never asked about, though it gave way on all the rest', async () => {
  // A calls both claims of B incorrect, but its one change names only B.c1.v1. No change puts the
  // claim about Mondays to B, so its silence there must not count as giving way.
  const run = correctedQuestion(
    {
      says: 'Wait 2 hours.',
      calls: { 'B.c2.v1': 'incorrect' },
      edits: [{ passage: '4 hours', text: '2 hours', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }],
    },
    {
      says: 'Wait 4 hours.',
      claims: ['Wait 4 hours.', 'It is closed on Mondays.'],
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '2 hours', text: '4 hours', claimIds: ['A.c1.v1'], word: 'passage' }],
    },
  )
  await run.engine.run()
  const settled = settledTargets(run.version)
  expect([settled.get('B.c1.v1'), settled.get('B.c2.v1')]).toEqual(['dropped', undefined])
})

// Two changes name the claim A0, and the second is accepted in each row. So 'text' gives two
// accepted changes and 'corrected', while 'passage' or 'unsure' leaves one part of the claim in
// dispute and the whole unsettled.
it.each([
  ['text', 'corrected'],
  ['passage', undefined],
  ['unsure', undefined],
] as const)(
  'a claim that a change names is settled where its author calls the %s right: %s',
  (right, settled) => {
    const named = { claimIds: ['A0'] }
    // The claim may say two things.
    const edits = [
      ['It is 330 m', 'It is 324 m', right, named],
      ['in 1889', 'in 1887', 'text', named],
    ] as const
    const version = checkedAnswers({ says: 'It is 330 m. It was built in 1889.' }, { says: 'Other.', edits })
    const reply = replyToStore(version, { authors: { A: '', B: '' }, reviewers: { A: '', B: '' } })
    const answer = { ...(real.answer as QuickAnswer), ...reply }
    expect(settledTargets({ ...version, answer }).get('A0')).toBe(settled)
  },
)

/** Both conclusions were called wrong, and seat A's reply is read as its check has left it. */
function checkedReply(right: 'text' | 'passage') {
  const edits = [['6 km', '2 km', right, { claimIds: ['A0'], ownClaimIds: ['B0'] }]] as const
  const version = checkedAnswers({ says: 'It is 6 km away. Wait.' }, { says: 'It is 2 km away.', edits })
  const finding = (targetClaimId: string) => ({
    ...(real.crossChecks.A?.findings[0] as CheckFinding),
    targetClaimId,
    verdict: 'incorrect' as const,
  })
  const refuted = (slot: SeatSlot): ConclusionCheck => {
    const wrong = finding(`${slot}.conclusion.v1`)
    return { slot, text: '', mark: 'disputed', findings: [wrong], finding: wrong }
  }
  const check = (slot: SeatSlot, ...ids: readonly string[]) => ({
    ...(version.crossChecks[slot] as CrossCheckRecord),
    findings: ids.map(finding),
  })
  // Worked out from `version` as it was built, before the findings and conclusion checks below
  // replace its own.
  const answer: QuickAnswer = {
    ...(real.answer as QuickAnswer),
    ...replyToStore(version, { authors: { A: '', B: '' }, reviewers: { A: '', B: '' } }),
  }
  return {
    ...version,
    answer,
    crossChecks: { A: check('A', 'B0', 'B1'), B: check('B', 'A0') },
    conclusionChecks: { A: refuted('A'), B: refuted('B') },
  }
}

// Accepting "2 km" settles both sides of the dispute: A0 is corrected and B0, on which the change
// rests, is kept, and the two conclusions follow suit. B1 gets no entry although A calls it
// incorrect too, as no change names it. If A holds on to "6 km", not even the conclusions are
// settled.
it('lets whoever gives way at the beginning of its reply hold nothing more against that of the other one', () => {
  expect(Object.fromEntries(settledTargets(checkedReply('text')))).toEqual({
    A0: 'corrected',
    B0: 'kept',
    'A.conclusion.v1': 'corrected',
    'B.conclusion.v1': 'kept',
  })
  expect(settledTargets(checkedReply('passage')).size).toBe(0)
})

it('settles nothing before both checks are in, or of the answer that is read', () => {
  expect(settledTargets({ ...real, checked: null }).size).toBe(0)
  expect([...settledTargets(real).keys()].filter((id) => id.startsWith('A'))).toEqual([])
})
