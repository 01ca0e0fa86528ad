/*
 * Feeds organiser replies to organizeQuick and checks where each claim ends up: in a section,
 * under the disagreements or among the omitted. Most tests go through organised, which returns the
 * version beside the answer because dropped parts of a reply are noted in its diagnostics, and
 * layoutOf, which shortens the result for comparison. The rest call the host's default layout, the
 * title filter and the choice of a decision section directly.
 */
import { expect, test } from 'vitest'
import { SYNTHESIS_CONTEXT } from '../../../../../test/support/questions/checked-version'
import {
  bakeryAnswer,
  bakerySnapshot,
  checkedVersion,
  noted,
} from '../../../../../test/support/questions/organiser-desk'
import { acceptedDecision } from '../../../../../test/support/questions/statements'
import type { QuickAnswer, QuickItem } from '../../../../shared/question/answer/quick-answer'
import { contentGroups } from '../../../../shared/rules/quick-groups'
import { acceptedStatementContext } from '../../answer/statements/accepted-statements'
import { layOutQuickDefault, organizeQuick } from './organize-quick'
import { pickDecisionSection } from './quick-assembly'
import { groupTitle, hostDefaultPlan } from './quick-plan'

/**
 * An undefined reply becomes null, the case where there is no reply to read; any other value is
 * wrapped, even a malformed one.
 */
function organised(reply: unknown, version = checkedVersion('quick')) {
  const asked = reply === undefined ? null : { reply }
  return { version, answer: organizeQuick(version, asked, SYNTHESIS_CONTEXT.citable) }
}

/**
 * Keeps the first four characters, so A.c1.v1 becomes A.c1. The joined string also pins the order,
 * and an empty list gives ''.
 */
function layoutOf({ sections, disagreements, omitted }: QuickAnswer) {
  const ids = (items: readonly QuickItem[]) => items.map((item) => item.claimId.slice(0, 4)).join(' ')
  return {
    sections: sections.map((section) => ids(section.items)),
    disagreements: ids(disagreements),
    omitted: ids(omitted),
  }
}

test.each([
  [[], ['A.c1 B.c1']],
  [['B.c2.v1'], ['A.c1 B.c1', 'B.c2']],
])(
  'a disputed claim always stands under the disagreements, and inline only when kept (%j)',
  (keepDisagreements, sections) => {
    // X is unknown and is dropped. A.c1.v1 is named twice and stays in the first section. That
    // leaves the second section with only the disputed B.c2.v1, so the section disappears unless
    // that claim is kept.
    const { version, answer } = organised({
      sections: [
        { title: ' Cost ', claimIds: ['A.c1.v1', 'X', 'B.c1.v1'] },
        { title: 'Over 3 years', claimIds: ['A.c1.v1', 'B.c2.v1'] },
      ],
      keepDisagreements,
      citeSourceIds: ['S2', 'S3'],
      equivalentClaims: [{ a: 'B.c1.v1', b: 'A.c1.v1' }],
    })
    expect(layoutOf(answer)).toEqual({ sections, disagreements: 'B.c2', omitted: 'A.c2' })
    // S2 comes from the reply and S3 is dropped as unknown; S1 and M1 are added from the evidence
    // of the placed claims. The group of B.c2.v1 remains even when its section does not, with a
    // null title because "Over 3 years" holds a digit.
    expect(answer).toMatchObject({
      planUsed: 'organizer',
      citedSourceIds: ['S2', 'S1', 'M1'],
      groups: [{ title: 'Cost' }, { title: null, claimIds: ['B.c2.v1'] }],
      disagreements: [{ dispute: { reviewer: 'A', reason: '9,000 / 250 is 36.' }, otherFindings: [] }],
    })
    // The reply states the pair once, from B to A, yet both items must point to each other.
    expect(answer.sections[0]?.items.map((item) => item.equivalentClaimIds)).toEqual([
      ['B.c1.v1'],
      ['A.c1.v1'],
    ])
    expect(noted(version)).toEqual([
      'organizer_unknown_claim X',
      'organizer_unknown_source S3',
      'organizer_title_dropped 12 characters',
    ])
  },
)

test('of two claims that say the same, the one shown carries the condition that the check put on the other', () => {
  const version = checkedVersion('quick')
  const [objection] = version.checked?.flatMap(({ finding }) => finding ?? []) ?? []
  if (!objection) throw new Error('No sample')
  const finding = { ...objection, verdict: 'conditional' as const, checkableReason: 'Only on weekdays.' }
  // The mark, finding and findings change together, so that the row does not contradict itself.
  version.checked = (version.checked ?? []).map((row) =>
    row.claim.claimId === 'B.c1.v1' ? { ...row, mark: 'conditional', finding, findings: [finding] } : row,
  )
  const { answer } = organised(
    { sections: [{ claimIds: ['A.c1.v1', 'A.c2.v1'] }], equivalentClaims: [{ a: 'A.c1.v1', b: 'B.c1.v1' }] },
    version,
  )
  expect(answer.sections[0]?.items.map(({ qualifier }) => qualifier)).toEqual(['Only on weekdays.', null])
})

test('of two claims that say the same, the one left out comes before the one named once the check contests that', () => {
  const version = checkedVersion('quick')
  const plan = {
    sections: [{ title: 'Cost', claimIds: ['B.c2.v1'] }],
    equivalentClaims: [{ a: 'A.c2.v1', b: 'B.c2.v1' }],
  }
  const { answer } = organised(plan, version)
  // B.c2 is disputed and was not kept, so its undisputed equivalent A.c2 fills the section
  // although no section of the plan named it.
  expect(layoutOf(answer)).toEqual({ sections: ['A.c2'], disagreements: 'B.c2', omitted: 'A.c1 B.c1' })
  expect(contentGroups({ ...version, answer }, answer)).toMatchObject([
    { rows: [{ entry: { claimId: 'A.c2.v1' } }, { entry: { claimId: 'B.c2.v1' } }] },
  ])
})

// An empty plan is an invalid reply, while a plan with only unknown claims can be read but places
// nothing. Without a reply no diagnostic is added, so the last code is undefined.
test.each([
  ['reply_invalid', { sections: [] }],
  ['organizer_plan_invalid', { sections: [{ claimIds: ['X'] }] }],
  [undefined, undefined],
])('after %s the host lays out every claim, also of a restored version', (code, reply) => {
  // The JSON round trip leaves plain data, as in a version read from disk: objects shared between
  // its parts become separate copies.
  const { version, answer } = organised(reply, JSON.parse(JSON.stringify(checkedVersion('quick'))))
  // Unlike a plan of the organiser, the host's layout keeps the disputed B.c2 inline as well as
  // under the disagreements, so nothing is omitted.
  expect(layoutOf(answer)).toEqual({ sections: ['B.c1 A.c1 A.c2 B.c2'], disagreements: 'B.c2', omitted: '' })
  expect(answer).toMatchObject({
    planUsed: 'host_default',
    citedSourceIds: ['S1', 'M1'],
    disagreements: [{ otherFindings: [] }],
  })
  expect(version.diagnostics.at(-1)?.code).toBe(code)
})

test("in the host's order a disputed essential claim comes before every claim that is not essential", () => {
  const order = hostDefaultPlan(checkedVersion('deep').checked ?? [], 1).sections[0]?.claimIds
  expect(order?.slice(-5)).toEqual(['B.c2.v1', 'A.c3.v1', 'A.c5.v1', 'B.c3.v1', 'B.c5.v1'])
})

test('a plan cites the evidence of what it places, and takes the accepted statements in', () => {
  const version = checkedVersion('quick')
  version.sourceDecisions = [acceptedDecision('A.s1.v1', { replaces: 'B.c2.v1' })]
  const { answer } = organised({ sections: [{ claimIds: ['A.c2.v1'] }] }, version)
  // The reply never names A.s1, yet it is placed first. The disagreements are empty because it
  // replaced the disputed B.c2.
  expect(layoutOf(answer)).toMatchObject({ sections: ['A.s1', 'A.c2'], disagreements: '' })
  expect(answer.citedSourceIds).toEqual(['S1', 'M1'])
  // Without a titled section the key itself must be absent, which a partial match would not
  // notice.
  expect(answer).not.toHaveProperty('groups')
})

test("the host's own layout for an organiser that was cut shows a statement in the place of the claim it replaced", () => {
  const version = checkedVersion('quick')
  version.sourceDecisions = [acceptedDecision('A.s1.v1', { replaces: 'B.c2.v1' })]
  // layOutQuickDefault works from the checked rows, so the accepted statement has to be merged
  // into them first; in the test above, organizeQuick is given only the decisions.
  version.checked = acceptedStatementContext(version.checked ?? [], version.sourceDecisions)
  layOutQuickDefault(version)
  const { answer } = version
  if (answer?.tier !== 'quick') throw new Error('no quick answer')
  expect(layoutOf(answer)).toEqual({ sections: ['A.s1 B.c1 A.c1 A.c2'], disagreements: '', omitted: '' })
  expect(answer.citedSourceIds).toContain('S1')
})

// Among these are a full-width digit, an upper-case web prefix and 41 emoji, which count as 82 in
// a string's length.
test.each(['a\nb', '第３点', 'ftp://x', 'WWW.x', 'As [S]', '😀'.repeat(41)])(
  'the title %j could state something',
  (title) => {
    expect(groupTitle(title)).toBeNull()
  },
)

// With B preferred, a quick answer from B makes the pick fall back to A's deep one; two quick
// answers give no section and no checks.
test.each([
  ['deep', 'deep', 'B'],
  ['deep', 'quick', 'A'],
  ['quick', 'quick', null],
] as const)("B's decision section is preferred where it has one (%s, %s)", (ofA, ofB, from) => {
  const initial = { A: bakeryAnswer('A', ofA), B: bakeryAnswer('B', ofB) }
  const pick = pickDecisionSection(bakerySnapshot('quick', { kind: 'choice' }), initial, {}, 'B')
  expect(pick.from).toBe(from)
  expect(pick.checks).toHaveLength(from === null ? 0 : 5)
})
