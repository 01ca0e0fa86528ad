import { expect, it } from 'vitest'
import { citedAnswer, withAnswer } from '../../../test/support/questions/cited-answers'
import { sampleView } from '../../../test/support/questions/question-run'
import type { EquivalentPair, QuickAnswer, QuickItem } from '../question/answer/quick-answer'
import type { CheckedClaim, ClaimMark } from '../question/checks'
import type { VersionState } from '../question/version-state'
import { contentGroups, quickAnswerProjection, quickGroups } from './quick-groups'

const real = (await sampleView()).versions[0] as VersionState
const realAnswer = real.answer as QuickAnswer
const quick = await citedAnswer('quick')

/** Rows in this order, each with one source that is named after it. */
function laidOut(marks: Record<string, ClaimMark>, equivalentClaims: EquivalentPair[] = []) {
  const row = real.checked?.[0] as CheckedClaim
  const items = Object.entries(marks).map(([claimId, mark]) => ({
    ...(realAnswer.sections[0]?.items[0] as QuickItem),
    claimId,
    mark,
    owner: claimId.startsWith('B') ? ('B' as const) : ('A' as const),
    evidenceIds: [`of ${claimId}`],
  }))
  const checked = items.map(({ claimId, mark, owner, evidenceIds }) => ({
    ...row,
    mark,
    owner,
    claim: { ...row.claim, claimId, evidenceIds },
  }))
  const answer = { ...realAnswer, sections: [{ items }], disagreements: [], omitted: [], equivalentClaims }
  return { ...real, checked, answer }
}

const rowsOf = (version: VersionState) =>
  quickGroups(version).map(({ items }) =>
    items.map(({ entry, paired }) => (paired ? `${entry.claimId}+${paired}` : entry.claimId)),
  )

it('lets the row met first stand for both, with the evidence of both', () => {
  const version = laidOut({ B1: 'agreed', A2: 'agreed', A1: 'agreed' }, [['A1', 'B1']])
  const { answer, canonical } = quickAnswerProjection(version, version.answer)
  expect(answer.sections[0]?.items.map(({ evidenceIds }) => evidenceIds)).toEqual([
    ['of B1', 'of A1'],
    ['of A2'],
  ])
  expect(Object.fromEntries(canonical)).toEqual({ B1: 'B1', A1: 'B1', A2: 'A2' })
})

it('merges a claim with its like that holds on a condition, which then holds for both', () => {
  const version = laidOut({ A1: 'agreed', B1: 'conditional', A2: 'conditional', B2: 'conditional' }, [
    ['A1', 'B1'],
    ['A2', 'B2'],
  ])
  expect(rowsOf(version)).toEqual([['B1+A1', 'A2', 'B2']])
})

it('keeps a claim whose like with a condition the organiser left out, under that condition', () => {
  const version = laidOut({ A1: 'agreed', B1: 'conditional' }, [['A1', 'B1']])
  const { sections } = version.answer
  const [own, like] = sections[0]?.items ?? []
  if (!own || !like) throw new Error('No rows')
  const answer = { ...version.answer, sections: [{ items: [own] }], omitted: [like] }
  expect(quickGroups({ ...version, answer })).toMatchObject([
    { mark: 'conditional', items: [{ entry: { claimId: 'B1' }, paired: 'A1' }] },
  ])
})

it('calls nothing disputed or unjudged that was corrected, or that the other seat has come to accept', () => {
  const version = laidOut({
    A1: 'disputed',
    A2: 'unsupported',
    A3: 'one_sided',
    A4: 'one_sided',
    B1: 'disputed',
    B2: 'agreed',
    B3: 'disputed',
    B4: 'one_sided',
  })
  const settled = new Map([
    ['A1', 'corrected' as const],
    ['A2', 'corrected' as const],
    ['A3', 'corrected' as const],
    ['A4', 'dropped' as const],
    ['B1', 'kept' as const],
    ['B4', 'kept' as const],
  ])
  const groups = quickGroups(version, settled).map((group) => [
    group.settled ?? group.mark,
    ...group.items.map(({ entry }) => entry.claimId),
  ])
  expect(groups).toEqual([
    ['agreed', 'B1', 'B2', 'B4'],
    ['one_sided', 'A4'],
    ['disputed', 'B3'],
    ['corrected', 'A1', 'A2', 'A3'],
  ])
})

it('puts last what the writer of the reply has corrected, and the other seat no longer upholds', () => {
  const version = laidOut({ A1: 'disputed', A2: 'agreed', B1: 'disputed' })
  const settled = new Map([['A1', 'dropped' as const]])
  expect(quickGroups(version, settled).map((group) => [group.settled, group.items.length])).toEqual([
    [null, 1],
    [null, 1],
    ['dropped', 1],
  ])
  const answer = { ...version.answer, groups: [{ title: 'All', claimIds: ['A1', 'A2', 'B1'] }] }
  const [group] = contentGroups(version, answer, settled)
  expect(group?.rows.map(({ entry }) => entry.claimId)).toEqual(['A2', 'B1', 'A1'])
})

it('merges only agreed claims of two seats, each once', () => {
  const version = laidOut({ A1: 'agreed', A2: 'agreed', B1: 'agreed', B2: 'agreed', B3: 'disputed' }, [
    ['A1', 'A2'],
    ['A1', 'B3'],
    ['A1', 'B1'],
    ['A1', 'B2'],
  ])
  expect(rowsOf(version)).toEqual([['A1+B1', 'A2', 'B2'], ['B3']])
})

it('ranks the groups, and keeps those of one rank in the order met', () => {
  const version = laidOut({
    A1: 'unsupported',
    A2: 'disputed',
    B1: 'one_sided',
    A3: 'conditional',
    A4: 'one_sided',
    B2: 'one_sided',
    B3: 'agreed',
  })
  expect(rowsOf(version)).toEqual([['B3'], ['B1', 'B2'], ['A4'], ['A3'], ['A1'], ['A2']])
})

it('leaves out the claim that the decision section repeats', () => {
  const advice = real.initial.A?.claims.find(({ kind, essential }) => kind === 'recommendation' && essential)
  if (!advice) throw new Error('No sample')
  const version = laidOut({ [advice.claimId]: 'agreed' })
  const advising = (text: string): VersionState => ({
    ...version,
    answer: {
      ...version.answer,
      decisionConditionsFrom: 'A',
      decisionConditions: {
        recommendation: { text, goal: '', reasons: [] },
        facts: [],
        assumptions: [],
        whenToChange: [],
        stillToConfirm: [],
      },
    },
  })
  expect(rowsOf(advising(advice.text))).toEqual([])
  expect(rowsOf(advising('Something else.'))).toEqual([[advice.claimId]])
})

it('puts a row into the first group that names it or its partner', () => {
  const { version, answer } = withAnswer(quick, {
    groups: [
      { title: 'First', claimIds: ['B.c1.v1', 'A.c1.v1', 'A.c2.v1'] },
      { title: 'Left empty', claimIds: ['A.c2.v1', 'A.c9.v1'] },
      { title: null, claimIds: ['B.c2.v1'] },
    ],
  })
  const groups = contentGroups(version, answer)
  expect(
    groups.map(({ title, rows }) => [
      title,
      ...rows.map(({ entry, paired }) => `${entry.claimId} ${paired}`),
    ]),
  ).toEqual([
    ['First', 'A.c1.v1 B.c1.v1', 'A.c2.v1 null'],
    [null, 'B.c2.v1 null'],
  ])
})
