import { expect, test } from 'vitest'
import { mangledValue, seededRandom } from '../../../../../test/support/mangle'
import { SYNTHESIS_CONTEXT } from '../../../../../test/support/questions/checked-version'
import { REPLIES } from '../../../../../test/support/questions/sample-replies'
import { budgetFor } from '../../runner/budget'
import { decisionRowIds } from './decision-conditions'
import { parseInitialAnswer } from './first-answer'

function read(tier: string, reply: unknown) {
  const { answer, diagnostics } = parseInitialAnswer(reply, 'B', 3, budgetFor(tier), SYNTHESIS_CONTEXT)
  return { answer, notes: diagnostics.map(({ code, detail }) => `${code}: ${detail}`) }
}

function claim(more: object) {
  return { text: 't', kind: 'fact', ...more }
}

test('a full deep answer is kept whole, with ids from the host', () => {
  const { answer, notes } = read('deep', REPLIES.deepInitial)
  expect(notes).toEqual(['decision_threshold_without_basis: More than 1,800 loaves a week for three months'])
  expect(Object.keys(answer ?? {})).toEqual([
    'slot',
    'questionVersion',
    'conclusion',
    'summary',
    'claims',
    'candidateUrls',
    'modelProvidedLinks',
    'decisionConditions',
    'analysis',
  ])
  expect(answer?.conclusion).toBe(
    'Rent the second oven for a year, then buy.\nCost: Renting costs 250 a month and risks nothing.\nDemand: Nobody knows yet whether the new orders last.',
  )
  expect(answer?.claims).toEqual(
    REPLIES.deepInitial.claims.map((claim, index) => ({ claimId: `B.c${index + 1}.v3`, ...claim })),
  )
  expect(decisionRowIds(answer?.decisionConditions ?? null)).toEqual([
    'B.dc.f1.v3',
    'B.dc.f2.v3',
    'B.dc.a1.v3',
    'B.dc.r.v3',
    'B.dc.w1.v3',
  ])
})

test('claims over the limit are dropped before anything else is looked at', () => {
  const claims = [1, 2, 3, 4, 5].map((number) => claim({ evidenceIds: number === 5 ? ['S99'] : [] }))
  const { answer, notes } = read('quick', { conclusion: 'c', claims })
  expect(answer?.claims.map(({ claimId }) => claimId)).toEqual(['B.c1.v3', 'B.c2.v3', 'B.c3.v3', 'B.c4.v3'])
  expect(notes).toEqual(['claim_count_clipped: 5 claims; the quick tier keeps the first 4'])
})

test('evidence needs a page that was read or a material, a quote a registered page or a material', () => {
  const { answer, notes } = read('quick', {
    conclusion: 'c',
    claims: [
      claim({
        evidenceIds: ['S1', 'S3', 'M1', 'S1', 'S9'],
        quotes: ['S3', 'M1', 'M9'].map((sourceId) => ({ sourceId, text: 'q' })),
      }),
      claim({}),
    ],
  })
  expect(answer?.claims[0]?.evidenceIds).toEqual(['S1', 'M1'])
  expect(answer?.claims[0]?.quotes.map(({ sourceId }) => sourceId)).toEqual(['S3', 'M1'])
  expect(notes).toEqual(['evidence_not_fetched: S3', 'unknown_evidence_id: S9', 'unknown_evidence_id: M9'])
})

test('addresses that were not fetched are links of the model, wherever the answer writes them', () => {
  const { answer, notes } = read('single', {
    summary: { lead: 'l', points: [{ heading: 'h', text: 'See https://a.example/x.' }] },
    analysis: 'https://ovens.example/rent and https://b.example, again https://a.example/x',
    claims: [claim({}), claim({}), claim({})],
    candidateUrls: ['https://c.example', 'https://c.example'],
  })
  expect(answer).toMatchObject({
    candidateUrls: ['https://c.example'],
    modelProvidedLinks: ['https://a.example/x', 'https://b.example'],
  })
  expect(notes).toEqual([
    'model_provided_link_not_fetched: https://a.example/x',
    'model_provided_link_not_fetched: https://b.example',
  ])
})

test('a thin deep answer is kept and its gaps are noted', () => {
  expect(read('deep', { conclusion: 'c', claims: [claim({ dimension: 'why' })] }).notes).toEqual([
    'claim_count_below_min: 1 claims; the deep tier expects at least 5',
    'depth_dimension_missing: options, evidence, conditions, risks, next_steps',
  ])
  expect(read('quick', { conclusion: 'c', claims: [] }).answer).toMatchObject({ conclusion: 'c', claims: [] })
})

test.each([
  ['quick', 'text', undefined, []],
  ['single', ' \n ', undefined, []],
  ['single', ` ${'x'.repeat(20_000)} `, 'x'.repeat(20_000), []],
  [
    'single',
    'x'.repeat(20_001),
    'x'.repeat(20_000),
    ['analysis_clipped: 20001 characters; kept the first 20000'],
  ],
  [
    'single',
    `${'x'.repeat(19_999)}😀`,
    'x'.repeat(19_999),
    ['analysis_clipped: 20001 characters; kept the first 20000'],
  ],
  [
    'single',
    `${'x'.repeat(17_000)}\n\n${'y'.repeat(2_000)}\n${'z'.repeat(2_000)}`,
    'x'.repeat(17_000),
    ['analysis_clipped: 21003 characters; kept the first 20000'],
  ],
  [
    'single',
    `x\n\n${'y'.repeat(18_000)}\n${'z'.repeat(2_000)}`,
    `x\n\n${'y'.repeat(18_000)}`,
    ['analysis_clipped: 20004 characters; kept the first 20000'],
  ],
])(
  'the analysis of a %s answer is clipped at a paragraph, a line or a character',
  (tier, analysis, kept, expected) => {
    const { answer, notes } = read(tier, {
      conclusion: 'c',
      analysis,
      claims: [claim({}), claim({}), claim({})],
    })
    expect(answer?.analysis).toBe(kept)
    expect(notes).toEqual(expected)
  },
)

test('a reply that does not fit gives no answer and says why', () => {
  expect(read('quick', { claims: [] })).toEqual({
    answer: null,
    notes: ['reply_invalid: : summary or legacy conclusion required'],
  })
  expect(read('quick', { conclusion: 'c', claims: [claim({ text: '' }), 1] }).notes).toEqual([
    expect.stringMatching(/^reply_invalid: claims\.0\.text: .+; claims\.1: /),
  ])
})

test('a reply made of faults is refused at once, in few words', () => {
  const { notes } = read('quick', { conclusion: 'c', claims: Array(1_000).fill(1) })
  expect(notes).toEqual([
    expect.stringMatching(/^reply_invalid: claims\.0: .+; claims\.99: [^;]+; and 900 more$/),
  ])

  const faults = Array(500_000).fill(1)
  expect(read('quick', { conclusion: 'c', claims: [claim({ evidenceIds: faults })] })).toEqual({
    answer: null,
    notes: ['reply_invalid: : more than 10000 values'],
  })
})

test('a mangled reply still gives an answer or one reason', () => {
  const random = seededRandom(2)
  for (let run = 0; run < 200; run++) {
    const { answer, notes } = read('deep', mangledValue(REPLIES.deepInitial, random))
    if (answer === null) expect(notes).toEqual([expect.stringMatching(/^reply_invalid: /)])
  }
})
