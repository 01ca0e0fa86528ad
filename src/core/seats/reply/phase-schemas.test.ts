import { expect, test } from 'vitest'
import { z } from 'zod'
import { mangledValue, seededRandom } from '../../../../test/support/mangle'
import { REPLIES } from '../../../../test/support/questions/sample-replies'
import {
  crossCheckSeatSchema,
  deepCrossCheckSeatSchema,
  evidenceReplySchema,
  sourceConfirmReplySchema,
  sourceStatementReplySchema,
} from './check-reply'
import {
  deepInitialSeatSchema,
  initialReplySchema,
  quickInitialReplySchema,
  responseReplySchema,
  singleInitialSeatSchema,
} from './initial'
import { deepSeatSchema, quickPlanSeatSchema } from './organize'
import { deepRevisionCheckSchema, deepSynthesisCheckSchema, REPLY_SCHEMAS } from './phase-schemas'
import { depthReviewSeatSchema, revisionPatchSeatSchema, structurePatchSeatSchema } from './revise'
import { deepStructuredSeatSchema } from './structure'

const respondSeatSchema = responseReplySchema.extend({ answer: quickInitialReplySchema })

test.each([
  ['quick first answer', quickInitialReplySchema, REPLIES.quickInitial, initialReplySchema],
  ['single first answer', singleInitialSeatSchema, REPLIES.singleInitial, initialReplySchema],
  ['deep first answer', deepInitialSeatSchema, REPLIES.deepInitial, initialReplySchema],
  ['answer to a message', respondSeatSchema, REPLIES.respond, REPLY_SCHEMAS.respond],
  ['cross-check', crossCheckSeatSchema, REPLIES.crossCheck, REPLY_SCHEMAS.cross_check],
  ['deep cross-check', deepCrossCheckSeatSchema, REPLIES.deepCrossCheck, REPLY_SCHEMAS.cross_check],
  ['evidence', evidenceReplySchema, REPLIES.evidence, REPLY_SCHEMAS.evidence],
  ['confirmation', sourceConfirmReplySchema, REPLIES.sourceConfirm, REPLY_SCHEMAS.source_confirm],
  ['quick plan', quickPlanSeatSchema, REPLIES.quickPlan, REPLY_SCHEMAS.organize],
  ['paragraphs', deepSeatSchema, REPLIES.paragraphSynthesis, deepSynthesisCheckSchema],
  ['structure', deepStructuredSeatSchema, REPLIES.structuredSynthesis, deepSynthesisCheckSchema],
  ['deep review', depthReviewSeatSchema, REPLIES.review, REPLY_SCHEMAS.incremental_review],
  ['paragraph patch', revisionPatchSeatSchema, REPLIES.paragraphPatch, deepRevisionCheckSchema],
  ['structure patch', structurePatchSeatSchema, REPLIES.structurePatch, deepRevisionCheckSchema],
])(
  '%s: the form shown to the seat has exactly the keys of a full reply, and the host reads it',
  (_name, sent, reply, read) => {
    expect(z.toJSONSchema(sent, { io: 'input' })).toMatchObject({ type: 'object' })
    expect(sent.parse(reply)).toEqual(reply)
    expect(read.safeParse(reply)).toMatchObject({ success: true })
  },
)

const bareDecision = { recommendation: { text: 'Rent.' }, whenToChange: [{ condition: 'c', change: 'd' }] }

test.each([
  [
    'a first answer',
    initialReplySchema,
    {
      conclusion: 'Rent.',
      claims: [{ text: 't', kind: 'insight', quotes: [{ sourceId: 'S1', text: 'q' }], mood: 'good' }],
      decisionConditions: bareDecision,
      ...JSON.parse('{"__proto__": {"summary": {"lead": "from the prototype", "points": []}}}'),
    },
    {
      conclusion: 'Rent.',
      claims: [
        {
          text: 't',
          kind: 'insight',
          scope: '',
          evidenceIds: [],
          quotes: [{ sourceId: 'S1', text: 'q', kind: 'verbatim' }],
          uncertainty: '',
          essential: true,
          dimension: null,
        },
      ],
      candidateUrls: [],
      decisionConditions: {
        facts: [],
        assumptions: [],
        recommendation: { text: 'Rent.', goal: '', reasons: [] },
        whenToChange: [
          { condition: 'c', change: 'd', basis: '', precise: false, calculationEvidenceIds: [] },
        ],
        stillToConfirm: [],
      },
    },
  ],
  [
    'a cross-check',
    REPLY_SCHEMAS.cross_check,
    { verdicts: [{ targetClaimId: 'B.c1.v1', verdict: 'supported' }] },
    {
      findings: [],
      verdicts: [{ targetClaimId: 'B.c1.v1', verdict: 'supported', reason: '' }],
      issues: [],
      premiseIssue: null,
      sourceSupport: [],
    },
  ],
  [
    'a synthesis whose structure is a list, as paragraphs',
    deepSynthesisCheckSchema,
    { structure: [], text: 'The older form.' },
    {
      text: 'The older form.',
      paragraphs: [],
      usedClaimIds: [],
      citeSourceIds: [],
      decisionConditions: null,
      equivalentClaims: [],
    },
  ],
  [
    'a revision with changed paragraphs, as no structure patch',
    deepRevisionCheckSchema,
    { changedParagraphs: [], removeIds: 'none' },
    { summary: null, changedParagraphs: [], decisionConditions: null, kept: [] },
  ],
])('%s reads with its defaults and without strangers', (_name, schema, reply, expected) => {
  expect(schema.parse(reply)).toStrictEqual(expected)
})

const statement = { text: 'x'.repeat(300), replaces: null, quotes: [{ sourceId: 'S1', text: 'q' }] }
const quote = { sourceId: 'S1', text: 'q' }

test.each([
  ['no lead and no conclusion', initialReplySchema, { claims: [] }, ''],
  ['an empty lead', initialReplySchema, { summary: { lead: '', points: [] }, claims: [] }, 'summary.lead'],
  [
    'an unknown kind',
    initialReplySchema,
    { conclusion: 'c', claims: [{ text: 't', kind: 'rumour' }] },
    'claims.0.kind',
  ],
  [
    'null for a text',
    initialReplySchema,
    { conclusion: 'c', claims: [{ text: 't', kind: 'fact', scope: null }] },
    'claims.0.scope',
  ],
  [
    'no recommendation',
    initialReplySchema,
    { conclusion: 'c', claims: [], decisionConditions: {} },
    'decisionConditions.recommendation',
  ],
  [
    'no sameAs',
    sourceConfirmReplySchema,
    {
      ...REPLIES.sourceConfirm,
      verdicts: REPLIES.sourceConfirm.verdicts.map(({ sameAs: _, ...verdict }) => verdict),
    },
    'verdicts.0.sameAs',
  ],
  [
    'a statement that is too long',
    sourceStatementReplySchema,
    { ...statement, text: 'x'.repeat(301) },
    'text',
  ],
  ['a statement without a quote', sourceStatementReplySchema, { ...statement, quotes: [] }, 'quotes'],
  [
    'a statement with four quotes',
    sourceStatementReplySchema,
    { ...statement, quotes: [quote, quote, quote, quote] },
    'quotes',
  ],
  ['a plan without sections', REPLY_SCHEMAS.organize, { sections: [] }, 'sections'],
  ['a structure without a thesis', deepSynthesisCheckSchema, { structure: {} }, 'structure.thesis'],
  ['a patch of nothing', deepRevisionCheckSchema, { removeIds: null }, 'removeIds'],
])('%s fails the reply at its own path', (_name, schema, reply, path) => {
  const issues = schema.safeParse(reply).error?.issues ?? []
  expect(issues.map((issue) => issue.path.join('.'))).toEqual([path])
})

test('no reader throws, whatever became of a reply', () => {
  const random = seededRandom(1)
  const schemas = [...Object.values(REPLY_SCHEMAS), deepSynthesisCheckSchema, deepRevisionCheckSchema]
  let unread = 0
  for (const reply of Object.values(REPLIES)) {
    for (let run = 0; run < 40; run++) {
      const mangled = mangledValue(reply, random)
      for (const schema of schemas) if (!schema.safeParse(mangled).success) unread++
    }
  }
  expect(unread).toBeGreaterThan(1000)
})
