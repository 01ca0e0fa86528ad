/*
 * Checks how the selectors turn first answers, cross-checks and marks into what the reader sees:
 * relation of the key claims, seat rows, open findings, remaining work and the preliminary answer.
 * Versions are built from small parts, and one fixture with a disputed claim of seat A serves
 * several tests, some of which override parts of it. The same version goes through several
 * selectors at once, so a rule that one of them applies differently shows up as a mismatch.
 */
import { describe, expect, it } from 'vitest'
import { sampleView } from '../../../test/support/questions/question-run'
import {
  call,
  claim,
  crossCheck,
  finding,
  firstAnswer,
  marked,
  versionWith,
  viewWith,
} from '../../../test/support/questions/view-parts'
import { pointsHeld } from '../../shared/rules/dispute'
import { briefCounterCheck, findingRows, keyClaimRelation, stopItems } from './findings'
import { claimTally } from './marks'
import { prelimOf } from './preliminary'
import { seatRows } from './seat-rows'

/**
 * Only A2 is not essential, so it can never make the key claims differ. B.s1 is missing from B's
 * first answer and appears among the checked claims alone, as the statement that can replace A1.
 */
const [a1, a2, b1, statement] = [claim('A1'), claim('A2', { essential: false }), claim('B1'), claim('B.s1')]
const wrong = finding('A1', 'incorrect')

/**
 * Builds a new version on each call, so a test may change its copy. Seat B objects to A1 and sets
 * a condition on A's conclusion; seat A supports B1 but doubts the premise.
 */
function disputed(replacedBy?: string) {
  return versionWith({
    initial: { A: firstAnswer('A', [a1, a2]), B: firstAnswer('B', [b1]) },
    crossChecks: {
      A: crossCheck('A', { findings: [finding('B1', 'supported')], premiseIssue: 'Doubt' }),
      B: crossCheck('B', {
        findings: [wrong, finding('A2', 'not_checked')],
        conclusionFindings: [finding('A.end', 'conditional')],
      }),
    },
    checked: [
      marked(a1, 'disputed', { finding: wrong, replacedBy }),
      marked(a2, 'one_sided'),
      marked(b1, 'agreed'),
      marked(statement, 'agreed'),
    ],
  })
}

describe('a disputed key claim', () => {
  it.each([
    [undefined, { relation: 'differ', toVerify: 2, disputed: 1 }],
    ['B.s1', { relation: null, toVerify: 1, disputed: 0 }],
  ])('counts only until a statement (%s) takes its place', (replacedBy, expected) => {
    // Without a replacement B has two open findings, A1 and A.end. With B.s1 in place of A1 only
    // A.end is left, and the relation falls to null, not to 'agree', because the check still holds
    // an 'incorrect' verdict.
    const version = disputed(replacedBy)
    expect(keyClaimRelation(version)).toBe(expected.relation)
    expect(seatRows(viewWith([version]), version)[1]).toMatchObject({
      toVerify: expected.toVerify,
      peerClaims: 2,
      withConclusion: true,
    })
    expect(stopItems(version).done).toContainEqual({
      kind: 'check',
      reviewer: 'B',
      target: 'A',
      found: expected.toVerify,
    })
    // The id 'unknown' has no checked entry and must drop out without an error or a count.
    expect(claimTally(version, ['A1', 'A2', 'B1', 'unknown'])).toEqual({
      agreed: 1,
      oneSided: 1,
      conditional: 0,
      disputed: expected.disputed,
    })
  })

  // Each row gives what the insight says of A1, the review's result, the claims named by the
  // disagreements, and then the expected relation and number of points held. With 'approved',
  // keeping, correcting or omitting A1 settles it; with 'open_items', only the correction does.
  it.each([
    ['kept', { claimIds: ['A1'] }, 'approved', [], [null, 0]],
    ['corrected', { correctionOf: ['A1'] }, 'approved', [], [null, 0]],
    ['kept', { claimIds: ['A1'] }, 'open_items', [], ['differ', 1]],
    // Nobody reads it.
    ['left out', {}, 'approved', [], [null, 0]],
    ['not named', {}, 'open_items', [], ['differ', 0]],
    ['corrected', { correctionOf: ['A1'] }, 'open_items', [], [null, 0]],
    // It is listed there, and not once more among the claims.
    ['told as a disagreement', { claimIds: ['A1'] }, 'approved', ['A1'], ['differ', 0]],
  ] as const)(
    'that a deep answer has %s (%j) and the other seat %s is open or not',
    async (_, item, review, disputedIds, expected) => {
      const answer = (await sampleView({ tier: 'deep', staging: { disagreement: true } })).versions[0]?.answer
      if (answer?.tier !== 'deep' || !answer.structure) throw new Error('No structure')
      // Clears both id lists before the row's own are spread in, so that A1 is named by nothing
      // but the case under test. Proposals, risks and paragraphs are emptied below for the same
      // reason.
      const insights = answer.structure.insights
        .slice(0, 1)
        .map((insight) => ({ ...insight, claimIds: [], correctionOf: [], ...item }))
      const disagreements = answer.structure.disagreements.map((each) => ({ ...each, claimIds: disputedIds }))
      const structure = { ...answer.structure, insights, proposals: [], risks: [], disagreements }
      // Derived from the altered insights, since the sample's own list would no longer match them.
      const usedClaimIds = insights.flatMap(({ claimIds }) => claimIds)
      const version = {
        ...disputed(),
        answer: { ...answer, review, structure, usedClaimIds, paragraphs: [] },
      }
      expect([keyClaimRelation(version), pointsHeld(version).length]).toEqual(expected)
    },
  )
})

// A's check has no end time and sorts last, behind B's, which ended at 9. Its doubt about the
// premise still leads, as premises come before all findings; then follow B's A1 and A.end, and
// finally A's B1.
it('lists doubts about the premise first, then the check that ended first', () => {
  const version = disputed()
  version.crossChecks.A = crossCheck('A', { findings: [finding('B1', 'unsupported')], premiseIssue: 'Doubt' })
  const view = viewWith([version], {
    phases: [call('A', 'cross_check', 0, null), call('B', 'cross_check', 5, 9)],
  })
  expect(findingRows(view, version).map((row) => row.premise ?? row.finding.targetClaimId)).toEqual([
    'Doubt',
    'A1',
    'A.end',
    'B1',
  ])
})

// Only B has landed, so its first answer is done and A's is pending, along with both checks, the
// organizing and the review. The review is listed for the deep tier alone.
it('knows what a stopped version has still to do', () => {
  const { done, pending } = stopItems(versionWith({ initial: { B: firstAnswer('B') } }))
  expect(done).toEqual([{ kind: 'initial', slot: 'B' }])
  expect(pending.map((item) => item.kind)).toEqual(['initial', 'check', 'check', 'organize', 'review'])
})

// A line break with a space counts as one space, and outer spaces are ignored, but a space inside
// the text is not dropped: 'takeit' stays different.
it('takes conclusions for the same when they differ in case and spacing only', () => {
  const same = (a: string, b: string) =>
    briefCounterCheck(versionWith({ initial: { A: firstAnswer('A', [], a), B: firstAnswer('B', [], b) } }))
  expect([same(' Take\n it', 'take it '), same('take it', 'takeit')]).toEqual([true, false])
})

describe('the preliminary answer', () => {
  it('is the one that began to be read first, among those that the version holds', () => {
    const text = (lead: string) => ({ lead, points: [] })
    // The order of the keys matters: B stands first and wins where the version holds both answers.
    // Where it holds A's alone, B's stream is passed over.
    const summaryStreams = { B: text('B'), A: text('A') }
    const initial = { A: firstAnswer('A') }
    const versions = [
      { ...disputed(), summaryStreams },
      disputed(),
      versionWith({ initial, summaryStreams }),
      versionWith(),
    ]
    expect(versions.map((version) => prelimOf(version)?.slot)).toEqual(['B', 'A', 'A', undefined])
  })

  // A0 is out as a recommendation and A2 as not essential. That leaves A1, A3, A4 and A5, of which
  // the first three are shown.
  it('shows three key points, and no recommendation for a choice', () => {
    const claims = [claim('A0', { kind: 'recommendation' }), a1, a2, claim('A3'), claim('A4'), claim('A5')]
    const snapshot = { ...versionWith().snapshot, outputScope: { language: 'en', kind: 'choice' } } as const
    const version = versionWith({ snapshot, initial: { A: firstAnswer('A', claims) } })
    expect(prelimOf(version)?.points.map((point) => point.claimId)).toEqual(['A1', 'A3', 'A4'])
  })
})
