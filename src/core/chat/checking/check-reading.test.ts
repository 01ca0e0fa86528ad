/*
 * Feeds hand-written replies of reviewer A on answer B through `parseCrossCheck`, then compares
 * what the record keeps with the diagnostics noted for what it drops. `parse` fixes the
 * surroundings of the check, `read` unwraps a record that must exist, and `on` builds one entry
 * about one target. Some tests pass the record on to the marking rules, because the weight of a
 * kept finding shows only in the mark it leads to. The tier decides which extras are read: edits
 * in a quick check, challenges and strengthenings in a deep one.
 */
import { expect, test } from 'vitest'
import { bakeryAnswer, noted } from '../../../../test/support/questions/organiser-desk'
import { conclusionsCoincide } from '../../../shared/rules/dispute'
import {
  hasNoSupportVerdict,
  holdBlindVerdicts,
  substantiveFindings,
} from '../../../shared/rules/verdicts/check-verdicts'
import { checkConclusion, markClaims } from '../../../shared/rules/verdicts/claim-marks'
import { decisionRowIds } from '../answer/first/decision-conditions'
import { budgetFor } from '../runner/budget'
import { parseCrossCheck } from './check-reading'
import { markDecisionRows } from './decision-rows'
import { ownIds } from './targets'

// Its claims 1, 2, 4 and 6 are essential; 3, 4 and 6 are views.
const peer = bakeryAnswer('B')
const peerRowIds = decisionRowIds(peer.decisionConditions)
/**
 * Must equal the id that `parseCrossCheck` derives for target B at version 1; otherwise findings
 * on the conclusion would be dropped as unknown targets.
 */
const CONCLUSION = 'B.conclusion.v1'
/**
 * A number becomes a claim id, so 2 gives `B.c2.v1`; a string passes unchanged, for the
 * conclusion, decision rows and A's own claims. Issues leave out the verdict.
 */
const on = (claim: number | string, verdict?: string, more = {}) => ({
  targetClaimId: typeof claim === 'number' ? `B.c${claim}.v1` : claim,
  verdict,
  ...more,
})

/**
 * M1 and S1 can both be cited, but only S1 counts as fetched, so M1 may be evidence yet not the
 * subject of a support judgement. Two summary points make 0 and 1 the valid point indexes.
 */
function parse(reply: unknown, tier = 'quick') {
  const scope = { fetchedIds: new Set(['S1']), peerRowIds, summaryPointCount: 2 }
  return parseCrossCheck(
    reply,
    'A',
    'B',
    1,
    peer.claims,
    ownIds(bakeryAnswer('A')),
    budgetFor(tier),
    new Set(['M1', 'S1']),
    scope,
  )
}

/**
 * Throws the first diagnostic's detail when there is no record, so a misshapen fixture fails with
 * its cause instead of a null error further on.
 */
function read(reply: unknown, tier?: string) {
  const { check, diagnostics } = parse(reply, tier)
  if (check === null) throw new Error(diagnostics[0]?.detail)
  return { check, diagnostics }
}

test('a reply that does not fit its form gives no check', () => {
  expect(parse({ verdicts: [on(1, 'fine')] })).toMatchObject({
    check: null,
    diagnostics: [{ code: 'reply_invalid', slot: 'A' }],
  })
})

test('a change is kept once with all its claims, and with its reason alone when it names no passage; it costs no other change', () => {
  const none = { isRisky: false, claimIds: [], ownClaimIds: [], quote: null }
  const sound = { passage: '260', text: '240', reason: 'Miscounted.' }
  const other = { ...sound, passage: '380' }
  const grounds = { claimIds: ['B.c1.v1', 'C9'], ownClaimIds: ['A.c1.v1', 'B.c1.v1'] }
  // The two changes from 260 to 240 unite at the first one's place, joining claims 1 and 2. C9 is
  // no claim of B and `B.c1.v1` is not A's own, so both go. S9 is not citable, which costs the 380
  // change its quote but not its place. The last change differs only in outer whitespace and
  // disappears.
  const { check } = read({
    verdicts: [],
    edits: [
      { passage: null, reason: 'Ask the landlord first.' },
      { ...sound, ...grounds, quote: { sourceId: 'S1', text: 'So.' } },
      { ...sound, claimIds: ['B.c1.v1', 'B.c2.v1'] },
      { ...other, claimIds: 'B.c1.v1', quote: { sourceId: 'S9', text: 'So.' } },
      { passage: 'As it ', text: 'As it', reason: 'Nothing.' },
    ],
  })
  expect(check.edits).toEqual([
    { passage: '', text: '', reason: 'Ask the landlord first.', ...none },
    {
      ...sound,
      isRisky: false,
      claimIds: ['B.c1.v1', 'B.c2.v1'],
      ownClaimIds: ['A.c1.v1'],
      quote: { sourceId: 'S1', text: 'So.' },
    },
    { ...other, ...none },
  ])
})

test.each([
  ['Rent it. ', 'Rent it.'],
  [' ', undefined],
  [null, undefined],
  [['Rent it.'], undefined],
])('what the reviewer would do instead (%j) is kept only where it says something', (otherwise, kept) => {
  const { check } = read({ verdicts: [], edits: [], better: 'own', otherwise })
  // Reading a missing key also gives undefined, so `in` is needed to prove that the key itself is
  // absent.
  expect([check.better, 'otherwise' in check, check.otherwise]).toEqual(['own', kept !== undefined, kept])
  expect(read({ verdicts: [], otherwise }, 'deep').check).not.toHaveProperty('otherwise')
})

test('a verdict that finds fault takes the first issue of its target; the other issues are orphans', () => {
  const result = read({
    verdicts: [on(1, 'incorrect', { reason: 'It is 260.' }), on(2, 'supported'), on(4, 'conditional')],
    issues: [
      on(1, undefined, {
        summary: ` ${'It is less. '.repeat(20)}`,
        evidenceIds: ['S1', 'S9'],
        pointIndex: 0,
      }),
      on(1, undefined, { summary: 'second' }),
      on(2, undefined, { summary: 'none needed' }),
    ],
  })
  // The evidence loses S9, which is not citable, and the point index 0 becomes null because only a
  // finding on the conclusion may name a summary point. The summary is cut to 159 characters,
  // ellipsis included.
  expect(result.check.findings).toMatchObject([
    {
      checkableReason: 'It is 260.',
      summary: `${'It is less. '.repeat(13)}It…`,
      evidenceIds: ['S1'],
      pointIndex: null,
    },
    { verdict: 'supported', summary: null },
    { verdict: 'conditional', issueType: null },
  ])
  // Claim 4 is conditional without an issue to explain it. Claim 1 has already used its first
  // issue, and claim 2 is supported, so their remaining issues have no taker. Of the essential
  // claims 1, 2, 4 and 6, only 6 got no verdict.
  expect(noted(result)).toEqual([
    'finding_details_missing B.c4.v1: conditional',
    'finding_details_orphan B.c1.v1',
    'finding_details_orphan B.c2.v1',
    'essential_claim_unjudged B.c6.v1',
  ])
})

test('findings and support off the checked answer are dropped; a second finding stays and the gravest marks', () => {
  const result = read({
    verdicts: [on(1, 'supported'), on(2, 'not_checked')],
    findings: [
      on(1, 'conditional'),
      on('A.conclusion.v1', 'supported'),
      on(7, 'incorrect'),
      on(peerRowIds[0] ?? '', 'unsupported'),
    ],
    sourceSupport: [
      { sourceId: 'S1', claimId: 'B.c1.v1', judgement: 'partial' },
      { sourceId: 'M1', claimId: 'B.c1.v1', judgement: 'supports' },
      { sourceId: 'S1', claimId: CONCLUSION, judgement: 'supports' },
    ],
  })
  // Entries from `findings` are read before those from `verdicts`, hence "conditional + supported"
  // in that order.
  expect([...noted(result, 'finding'), ...noted(result, 'support')]).toEqual([
    'finding_target_own_claim A.conclusion.v1',
    'finding_target_unknown B.c7.v1',
    'finding_duplicate_target B.c1.v1: conditional + supported',
    'support_target_unknown M1 -> B.c1.v1',
    `support_target_unknown S1 -> ${CONCLUSION}`,
  ])
  expect(result.check.sourceSupport).toEqual([
    { sourceId: 'S1', claimId: 'B.c1.v1', judgement: 'partial', judge: 'A' },
  ])
  // A `not_checked` finding stays in the list but decides nothing, so claim 2 is as one-sided as
  // claim 3, which has no finding at all.
  expect(markClaims(peer, result.check).slice(0, 3)).toMatchObject([
    { mark: 'conditional', finding: { verdict: 'conditional' }, findings: [{}, {}], evidence: 'cited' },
    { mark: 'one_sided', finding: null, findings: [{ verdict: 'not_checked' }] },
    { mark: 'one_sided', finding: null, findings: [], evidence: 'none' },
  ])
  expect(markDecisionRows(peer, result.check).slice(0, 2)).toMatchObject([
    { mark: 'unsupported' },
    { mark: 'one_sided' },
  ])
})

test('a page that a check found to bear out a claim becomes its source', () => {
  const judged = (judgement: string, claim: number) => ({
    sourceId: 'S1',
    claimId: `B.c${claim}.v1`,
    judgement,
  })
  const { check } = read({
    sourceSupport: [judged('supports', 3), judged('partial', 4), judged('supports', 3)],
  })
  // Claims are indexed from zero, so index 2 is claim 3. S1 is listed once although two rows
  // support it, and a partial judgement leaves claim 4 unchanged.
  const marked = markClaims(peer, check)
  expect(marked[2]).toMatchObject({ claim: { evidenceIds: ['S1'] }, evidence: 'cited' })
  expect(marked[3]?.claim).toEqual(peer.claims[3])
})

test('the cap keeps material issues first, cuts whole targets, and spares the conclusion', () => {
  const material = [2, 3, 4, 6].map((claim) => on(claim, 'incorrect', { severity: 'material' }))
  const result = read({
    findings: [
      on(1, 'incorrect', { severity: 'minor' }),
      on(6, 'supported'),
      ...material,
      on(CONCLUSION, 'conditional', { pointIndex: 2 }),
      on(CONCLUSION, 'incorrect', { pointIndex: 1 }),
    ],
  })
  // Claims 1, 2, 3, 4 and 6 have issues and three may stay: 2, 3 and 6. Claim 1 goes for being
  // minor, despite coming first. No essential claim counts as unjudged, since that is worked out
  // before the cap removes findings.
  expect(result.check).toMatchObject({ cappedTargets: ['B.c4.v1', 'B.c1.v1'], unjudgedEssential: [] })
  expect(noted(result, 'finding_cap')).toEqual([
    'finding_cap_exceeded 5 targets with issues; the quick tier keeps 3; cut: B.c4.v1, B.c1.v1',
  ])
  // Three incorrect claims remain, plus two findings on the conclusion, which the cap does not
  // touch; the supported finding on claim 6 is not counted.
  expect(substantiveFindings(result.check)).toBe(5)
  // The graver finding comes first although it was given last. Its index 1 is in range, while 2 is
  // past the last of two points and becomes null.
  expect(checkConclusion(peer, result.check)).toMatchObject({
    mark: 'disputed',
    findings: [{ pointIndex: 1 }, { pointIndex: null }],
  })
})

test('only a deep check strengthens, and only a supported view', () => {
  const stronger = { strengthening: ' Sharper. ' }
  const reply = {
    verdicts: [
      on(1, 'supported', stronger),
      on(3, 'supported', stronger),
      on(4, 'conditional', stronger),
      on(CONCLUSION, 'supported', stronger),
    ],
    missedAngles: ['A used oven'],
  }
  const { check } = read(reply, 'deep')
  // Claim 1 is supported but a fact, and claim 4 is a view but only conditional, so claim 3 alone
  // keeps its text.
  expect(check.findings.map((finding) => finding.strengthening)).toEqual([undefined, 'Sharper.', undefined])
  expect(check.conclusionFindings).toMatchObject([{ strengthening: 'Sharper.' }])
  expect(JSON.stringify(read(reply).check)).not.toMatch(/strengthening|missedAngles/)
})

test("a deep check's extras are cut to what is known and to their caps", () => {
  const result = read(
    {
      strongestInsight: { claimId: 'A.c1.v1', text: 'Waiting has a price.' },
      missedAngles: [' a ', ' ', 'b', 'c', 'd'],
      mergeable: [
        { peerClaimId: 'B.c9.v1', how: 'dropped' },
        { peerClaimId: 'B.c3.v1', ownClaimId: 'B.c1.v1', how: 'kept' },
      ],
    },
    'deep',
  )
  // An unknown claim costs `strongestInsight` only its reference, and an unknown own claim does
  // the same to a merge. An unknown peer claim drops the whole merge. The blank angle is removed
  // before counting, so four are reported and three kept.
  expect(result.check).toMatchObject({
    strongestInsight: { claimId: null },
    missedAngles: ['a', 'b', 'c'],
    mergeable: [{ ownClaimId: null, how: 'kept' }],
  })
  expect(result.check).not.toHaveProperty('weakestArgument')
  expect(noted(result, 'challenge')).toEqual([
    'challenge_target_unknown strongestInsight: A.c1.v1',
    'challenge_cap_exceeded missedAngles: 4; kept 3',
    'challenge_target_unknown mergeable.peerClaimId: B.c9.v1',
    'challenge_target_unknown mergeable.ownClaimId: B.c1.v1',
  ])
})

test('faulty extras cost no verdict', () => {
  const result = read({ verdicts: [on(1, 'supported')], missedAngles: 'none' }, 'deep')
  expect(result.check.findings).toHaveLength(1)
  expect(noted(result, 'challenge')).toEqual([
    'challenge_target_unknown challenge fields unusable: missedAngles',
  ])
})

test('a check without pages cannot call anything unsupported, and the next gravest finding then decides', () => {
  const { check } = read({
    findings: [on(1, 'unsupported'), on(CONCLUSION, 'unsupported'), on(CONCLUSION, 'conditional')],
  })
  const held = holdBlindVerdicts(check)
  expect([check, held].map(hasNoSupportVerdict)).toEqual([true, false])
  // The claim's only finding turns into `not_checked` and asks for new evidence. On the
  // conclusion, the conditional finding is left to set the mark.
  expect(held.findings).toMatchObject([{ verdict: 'not_checked', requiresNewEvidence: true }])
  expect(checkConclusion(peer, held).mark).toBe('conditional')
})

// Case and whitespace are ignored in the comparison, but a closing full stop still makes two
// conclusions differ.
test.each([
  [' RENT \n it', true],
  ['Rent it.', false],
])('whether %j coincides with "Rent it"', (conclusion, coincide) => {
  expect(conclusionsCoincide({ conclusion }, { conclusion: 'Rent it' })).toBe(coincide)
})
