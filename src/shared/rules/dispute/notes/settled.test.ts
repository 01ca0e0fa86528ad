/*
 * Checks which claim ids `settledTargets` maps to an end, and which it leaves out because the
 * objection still stands. Some cases run a whole question through `correctedQuestion` with
 * scripted verdicts and changes, and must await the engine before they read the version. The
 * others build a checked version with `checkedAnswers` and put the stored answer into it
 * themselves. In both, the changes listed with one seat are those it proposes for the other seat's
 * reply, while a claim id starts with the seat that made the claim.
 */
import { expect, it } from 'vitest'
import { checkedAnswers } from '../../../../../test/support/questions/checked-answers'
import { correctedQuestion, type Part } from '../../../../../test/support/questions/corrected-question'
import { sampleView } from '../../../../../test/support/questions/question-run'
import type { QuickAnswer } from '../../../question/answer/quick-answer'
import type { CheckFinding, CrossCheckRecord } from '../../../question/checks'
import type { ConclusionCheck, VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { leadingReplies, replyToStore } from '../reply/leading-reply'
import { pointsHeld } from './points'
import { settledTargets } from './settled'

/**
 * Serves as a template: the versions built by hand below borrow its answer and its first finding,
 * and replace only the fields that matter to them.
 */
const real = (await sampleView({ staging: { disagreement: true } })).versions[0] as VersionState

/**
 * Seat A's change to B's reply corrects `B.c1.v1` and rests on `A.c1.v1`, so B's verdict on
 * `A.c1.v1` decides whether the change counts as confirmed.
 */
const CORRECTS = { passage: 'may fly', text: 'must stay', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }

// The ends are those of `B.c1.v1`, which `CORRECTS` names, and `B.c2.v1`, which no change
// corrects. They can differ either way. With `A.c2.v1` unsupported, the change still rests on a
// confirmed claim and drops the first, but B's open objection keeps the second alive. With
// `A.c1.v1` conditional, B upholds just the first. A change by B that names no claim may be about
// any, so it blocks the second; one that names only the claim of A it corrects is a third answer
// and blocks nothing.
it.each<
  [what: string, checked: Partial<Part>, word: 'text' | 'passage', ends: readonly (string | undefined)[]]
>([
  ['finds no fault with the reply', {}, 'text', ['dropped', 'dropped']],
  [
    'would limit what puts one claim right',
    { calls: { 'A.c1.v1': 'conditional' } },
    'text',
    [undefined, 'dropped'],
  ],
  ['could not judge it', { calls: { 'A.c1.v1': 'not_checked' } }, 'text', ['dropped', 'dropped']],
  ['calls a claim of it wrong', { calls: { 'A.c1.v1': 'incorrect' } }, 'text', [undefined, undefined]],
  [
    'calls another claim of it wrong',
    { calls: { 'A.c2.v1': 'unsupported' } },
    'text',
    ['dropped', undefined],
  ],
  [
    'would still change it by one claim',
    { edits: [{ passage: '3 €', text: '4 €', ownClaimIds: ['B.c2.v1'], word: 'passage' }] },
    'text',
    ['dropped', undefined],
  ],
  [
    'has changed it, and names no claim',
    { edits: [{ passage: '3 €', text: 'next to nothing' }] },
    'text',
    ['dropped', undefined],
  ],
  [
    'keeps one claim',
    { edits: [{ passage: '3 €', text: '3 € a day', claimIds: ['A.c2.v1'] }] },
    'passage',
    [undefined, 'dropped'],
  ],
])(
  'what was corrected in an answer that is not read ends unless its author upholds it: one that %s',
  async (_, checked, word, ends) => {
    // `better` lets both seats prefer A's reply, so that B's stays unread. `checked` is spread
    // last to add the calls and edits of the row to B's part.
    const run = correctedQuestion(
      {
        says: 'It must stay. A locker costs 3 €.',
        claims: ['It must stay.', 'A locker costs 3 €.'],
        calls: { 'B.c1.v1': 'incorrect', 'B.c2.v1': 'incorrect' },
        edits: [{ ...CORRECTS, word }],
        better: 'own',
      },
      {
        says: 'It may fly. A locker costs 4 €.',
        claims: ['It may fly.', 'A locker costs 4 €.'],
        better: 'other',
        ...checked,
      },
    )
    await run.engine.run()
    // With both replies read, no claim would count as left behind, and `B.c2.v1` would stay open
    // for another reason than the row tests.
    expect(leadingReplies(run.version).map(({ slot }) => slot)).toEqual(['A'])
    const settled = settledTargets(run.version)
    expect(['B.c1.v1', 'B.c2.v1'].map((id) => settled.get(id))).toEqual(ends)
  },
)

// B gives up nothing about its decision here, so its refuted claim stays open as an opinion but
// ends as a fact.
it.each([
  ['recommendation', undefined],
  ['fact', 'dropped'],
] as const)('calls no %s settled that its author would still decide by: %s', async (kind, end) => {
  const run = correctedQuestion(
    { says: 'Buy it now.', calls: { 'B.c1.v1': 'incorrect' }, better: 'own' },
    { says: 'Wait for a year.', otherwise: 'Waiting costs nothing.', better: 'other' },
  )
  // Must be set before the engine runs. It gives the claims of B's first reply the kind under
  // test, since that is what tells fact from opinion.
  run.script.rewrite({ slot: 'B', phase: 'initial' }, (reply) => ({
    ...reply,
    claims: (reply['claims'] as object[]).map((claim) => ({ ...claim, kind })),
  }))
  await run.engine.run()
  // Makes sure that B still decides otherwise. Without that, the recommendation would be dropped
  // as well.
  expect(pointsHeld(run.version).map((point) => point.kind)).toEqual(['otherwise'])
  expect(settledTargets(run.version).get('B.c1.v1')).toBe(end)
})

it('keeps no claim that its author has agreed to change, though the other reply was put right by it', async () => {
  const [yes, no, third] = ['Yes, give him the syrup', 'No, leave it', 'Only if he is miserable']
  const [ofA, ofB] = [['A.c1.v1'], ['B.c1.v1']]
  // Each seat calls the other's claim wrong and replaces it with the same third answer, resting
  // the change on its own claim.
  const run = correctedQuestion(
    {
      says: yes,
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [{ passage: no, text: third, claimIds: ofB, ownClaimIds: ofA }],
    },
    {
      says: no,
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: yes, text: third, claimIds: ofA, ownClaimIds: ofB }],
    },
  )
  await run.engine.run()
  expect(leadingReplies(run.version).map(({ summary }) => summary.lead)).toEqual([third])
  const settled = settledTargets(run.version)
  // The change accepted in A's reply rests on `B.c1.v1`, which speaks for `kept`. That must not
  // last, because B no longer stands by the claim.
  expect([...ofA, ...ofB].map((id) => settled.get(id))).toEqual(['corrected', 'dropped'])
})

it.each([
  ['text', 'corrected'],
  ['passage', undefined],
  ['unsure', undefined],
] as const)(
  'a claim that a change names is settled where its author calls the %s right: %s',
  (right, settled) => {
    // Both changes name `A0`. The one about 1889 is agreed to in each row and would mark the claim
    // `corrected`; if the one about 330 m is not agreed to, that mark is deleted again.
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
  // B proposes this change to A's reply. `right` is A's word on it: `text` gives way to B,
  // `passage` stands by 6 km.
  const edits = [['6 km', '2 km', right, { claimIds: ['A0'], ownClaimIds: ['B0'] }]] as const
  const version = checkedAnswers({ says: 'It is 6 km away. Wait.' }, { says: 'It is 2 km away.', edits })
  const finding = (targetClaimId: string) => ({
    ...(real.crossChecks.A?.findings[0] as CheckFinding),
    targetClaimId,
    verdict: 'incorrect' as const,
  })
  // Here `slot` is the seat whose conclusion is refuted, whereas in `check` below it is the seat
  // that raises the findings.
  const refuted = (slot: SeatSlot): ConclusionCheck => {
    const wrong = finding(`${slot}.conclusion.v1`)
    return { slot, text: '', mark: 'disputed', findings: [wrong], finding: wrong }
  }
  const check = (slot: SeatSlot, ...ids: readonly string[]) => ({
    ...(version.crossChecks[slot] as CrossCheckRecord),
    findings: ids.map(finding),
  })
  const answer: QuickAnswer = {
    ...(real.answer as QuickAnswer),
    ...replyToStore(version, { authors: { A: '', B: '' }, reviewers: { A: '', B: '' } }),
  }
  // `B1` is refuted although no change names it, so it can end only by being left behind.
  return {
    ...version,
    answer,
    crossChecks: { A: check('A', 'B0', 'B1'), B: check('B', 'A0') },
    conclusionChecks: { A: refuted('A'), B: refuted('B') },
  }
}

// The claim and the passage put the same thing in different words, and neither change carries
// claim ids. B takes back the change about the toxin, so the claim must end as `kept`; the change
// of "soon" must not be taken for the one about it.
it('ends an objection with the change that is about the claim, though no change names any', async () => {
  const run = correctedQuestion(
    {
      says: 'Throw the rice away: its toxin survives frying. Put fresh rice into the fridge soon.',
      claims: ['The toxin in old rice stays active after frying.', 'Warm rice spoils.'],
      edits: [{ passage: 'Fry it', text: 'Throw it away' }],
    },
    {
      says: 'Fry it.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [
        { passage: 'soon', text: 'within an hour' },
        {
          passage: 'its toxin survives frying',
          text: 'heat destroys its toxin',
          word: 'passage',
          held: 'passage',
        },
      ],
    },
  )
  await run.engine.run()
  expect(settledTargets(run.version).get('A.c1.v1')).toBe('kept')
})

// A accepts 2 km, so `A0` is corrected and `B0`, on which the change rests, is kept. The two
// conclusions follow in the same way.
it('lets whoever gives way at the beginning of its reply hold nothing more against that of the other one', () => {
  expect(Object.fromEntries(settledTargets(checkedReply('text')))).toEqual({
    A0: 'corrected',
    B0: 'kept',
    // The reply has no fault left, so nobody upholds what was held against the rest of the other answer.
    B1: 'dropped',
    'A.conclusion.v1': 'corrected',
    'B.conclusion.v1': 'kept',
  })
  // Once A refuses the change, `A0` is open again. B then still objects to the answer that is
  // read, so `B1` is not dropped either.
  expect(settledTargets(checkedReply('passage')).size).toBe(0)
})

// Without both checks no reply counts as read, and the map is empty. The prefix `A` covers the
// claims of the reply that is read as well as its conclusion.
it('settles nothing before both checks are in, or of the answer that is read', () => {
  expect(settledTargets({ ...real, checked: null }).size).toBe(0)
  expect([...settledTargets(real).keys()].filter((id) => id.startsWith('A'))).toEqual([])
})
