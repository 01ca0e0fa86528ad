/** What was not checked must not look checked. */
import { expect, it } from 'vitest'
import { citedAnswer } from '../../../../../test/support/questions/cited-answers'
import { correctedQuestion, type Part } from '../../../../../test/support/questions/corrected-question'
import type { CheckVerdict } from '../../../../shared/question/checks'
import { sourceItems } from '../../../selectors/sources/source-items'
import { i18n } from '../../../texts/i18n'
import { factCheckLines, factFindingCount, openFacts } from './fact-checks'
import { stateOf } from './source-row'

const { view, version } = await citedAnswer('quick', { disagreement: true })
const LINE_OF_A = "Claude checked 2 facts of GPT's: wrong 1, explicitly supported 1"

it('counts the verdicts on facts, and none on views', () => {
  expect(factCheckLines(i18n.t, view, version)).toEqual([
    LINE_OF_A,
    "GPT checked 2 facts of Claude's: explicitly supported 2",
  ])
  expect(factFindingCount(version)).toBe(4)
})

it.each<[string, CheckVerdict[], string[], number]>([
  ['declined both facts', ['not_checked', 'not_checked'], [], 2],
  ['said nothing on them', [], [], 2],
  [
    'declined one',
    ['supported', 'not_checked'],
    ["GPT checked 1 fact of Claude's: explicitly supported 1"],
    3,
  ],
])('counts only what was checked when a reviewer %s', (_, verdicts, lines, count) => {
  const { B } = version.crossChecks
  if (B === undefined) throw new Error('Seat B made no check')
  const findings = verdicts.flatMap((verdict, place) =>
    B.findings.slice(place, place + 1).map((finding) => ({ ...finding, verdict })),
  )
  const unchecked = { ...version, crossChecks: { ...version.crossChecks, B: { ...B, findings } } }
  expect(factCheckLines(i18n.t, view, unchecked)).toEqual([LINE_OF_A, ...lines])
  expect(factFindingCount(unchecked)).toBe(count)
})

it.each([
  ['fetched', 'verbatim', 'ok', 'Quote located in the page'],
  ['fetched', 'not_found', 'warn', 'Page retrieved, but the quoted text was not found in it'],
  ['fetched', null, 'none', 'No quote given'],
  ['http_error', 'source_unavailable', 'warn', 'Could not retrieve this page: HTTP 404'],
  ['offline', 'source_unavailable', 'none', 'Not retrieved: offline'],
] as const)('shows a source that is %s with the quote %s as %s', (status, quote, dot, text) => {
  const sources = view.sources.map((source) => ({
    ...source,
    record: { ...source.record, status, httpStatus: 404 },
  }))
  const [item] = sourceItems({ ...view, sources }, version)
  expect(item && stateOf(i18n.t, { ...item, quote: quote && { status: quote, text: null } })).toEqual({
    dot,
    text,
  })
})

it.each<[string, better: 'own' | 'other', Partial<Part>, listed: readonly string[]]>([
  ['not one that was given up for it', 'other', { corrects: 'A driving licence is enough.' }, []],
  ['one that still holds', 'other', { corrects: 'Not with an expired passport.' }, ['A.c1.v1']],
  ['not one on what its author has left out for it', 'own', { calls: {} }, []],
])('of the conditions on claims, once both accept the same one, lists %s', async (_, better, b, listed) => {
  const toPassport = {
    passage: 'A driving licence is enough',
    text: 'You need a passport',
    claimIds: ['B.c1.v1'],
    ownClaimIds: ['A.c1.v1'],
  }
  const run = correctedQuestion(
    { says: 'You need a passport.', better, calls: { 'B.c1.v1': 'conditional' }, edits: [toPassport] },
    { says: 'A driving licence is enough.', calls: { 'A.c1.v1': 'conditional' }, ...b },
  )
  await run.engine.run()
  expect(openFacts(run.version).map(({ claim }) => claim.claimId)).toEqual(listed)
})
