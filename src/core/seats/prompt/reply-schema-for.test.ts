import { expect, test } from 'vitest'
import { z } from 'zod'
import { seatRequest } from '../../../../test/support/questions/seat-request'
import type { DeepSynthesis } from '../../../shared/question/answer/deep-synthesis'
import type { QuestionTier } from '../../../shared/question/vocabulary'
import type { SeatRequest } from '../seat-request'
import { engineReplySchemaFor, replySchemaFor, strictJsonSchema } from './reply-schema-for'

const structured = { structure: { thesis: 't' } } as DeepSynthesis
const paragraphs = { text: 't' } as DeepSynthesis
const analyses = (analysis: string | null) => [
  { slot: 'A' as const, summary: { lead: '', points: [] }, analysis, wasRead: true },
]

type Case = readonly [tier: QuestionTier, fields: Partial<SeatRequest>, keys: string]

test.each<Case>([
  ['quick', { phase: 'initial' }, 'summary claims candidateUrls'],
  ['single', { phase: 'initial' }, 'summary analysis claims candidateUrls'],
  ['single', { phase: 'initial', replyShape: 'legacy' }, 'summary claims candidateUrls'],
  ['deep', { phase: 'initial' }, 'summary analysis claims candidateUrls decisionConditions'],
  ['deep', { phase: 'initial', replyShape: 'legacy' }, 'summary claims candidateUrls decisionConditions'],
  [
    'quick',
    { phase: 'cross_check' },
    'sourceStatements verdicts issues premiseIssue sourceSupport edits better otherwise',
  ],
  [
    'deep',
    { phase: 'cross_check', replyShape: 'legacy' },
    'sourceStatements verdicts issues premiseIssue sourceSupport',
  ],
  [
    'quick',
    { phase: 'organize' },
    'sections keepDisagreements citeSourceIds decisionConditionsFrom equivalentClaims',
  ],
  ['deep', { phase: 'organize' }, 'structure decisionConditions equivalentClaims news'],
  [
    'deep',
    { phase: 'organize', synthesisShape: 'paragraphs' },
    'summary paragraphs usedClaimIds citeSourceIds decisionConditions equivalentClaims news',
  ],
  [
    'deep',
    { phase: 'incremental_review', analyses: analyses(null) },
    'textHash newFacts changedConditions disagreementAsConsensus',
  ],
  [
    'deep',
    { phase: 'incremental_review', analyses: analyses('a') },
    'textHash newFacts changedConditions disagreementAsConsensus depthLost',
  ],
  [
    'deep',
    { phase: 'revise', mode: 'patch', synthesis: paragraphs },
    'summary changedParagraphs decisionConditions kept news',
  ],
  [
    'deep',
    { phase: 'revise', mode: 'patch', synthesis: structured },
    'thesis insights proposals risks disagreements sequence topThree removeIds decisionConditions kept news',
  ],
  [
    'deep',
    { phase: 'revise', mode: 'full', synthesis: structured },
    'structure decisionConditions equivalentClaims news',
  ],
])('a %s seat asked %o replies with: %s', (tier, fields, keys) => {
  const schema = replySchemaFor(seatRequest(fields, { tier }))
  expect(schema).toMatchObject({ type: 'object', required: keys.split(' '), additionalProperties: false })
})

test('a deep check asks for more than a quick one', () => {
  const keysOf = (tier: QuestionTier) =>
    replySchemaFor(seatRequest({ phase: 'cross_check' }, { tier }))['required']
  expect(keysOf('deep')).toEqual(expect.arrayContaining(['strongestInsight', 'mergeable']))
  expect(keysOf('quick')).not.toContain('mergeable')
})

test('the answer to a later message holds the first answer of the tier', () => {
  const schemaFor = (tier: QuestionTier) => replySchemaFor(seatRequest({ phase: 'respond' }, { tier }))
  const first = (tier: QuestionTier) => replySchemaFor(seatRequest({ phase: 'initial' }, { tier }))
  expect(schemaFor('quick')).toMatchObject({ properties: { answer: first('quick') } })
  expect(schemaFor('deep')).toMatchObject({ properties: { answer: first('deep') } })
  expect(schemaFor('deep')).toBe(schemaFor('deep'))
})

test('strict form requires every key at any depth and shows no default', () => {
  const inner = z.object({ default: z.string().default('x'), kept: z.string().optional() })
  const schema = z.object({ list: z.array(inner.nullable()).default([]) })
  const object = {
    type: 'object',
    properties: { default: { type: 'string' }, kept: { type: 'string' } },
    required: ['default', 'kept'],
    additionalProperties: false,
  }
  expect(strictJsonSchema(schema)).toEqual({
    type: 'object',
    properties: { list: { type: 'array', items: { anyOf: [object, { type: 'null' }] } } },
    required: ['list'],
    additionalProperties: false,
  })
})

const whole = { usedClaimIds: [], citeSourceIds: [] }

test.each<readonly [name: string, fields: Partial<SeatRequest>, reply: unknown]>([
  [
    'a structure for paragraphs',
    { phase: 'organize', synthesisShape: 'paragraphs' },
    { ...whole, structure: { thesis: 't' } },
  ],
  ['paragraphs for a structure', { phase: 'organize' }, { ...whole, paragraphs: [{ text: 't' }] }],
  [
    'a whole synthesis for a patch',
    { phase: 'revise', mode: 'patch', synthesis: structured },
    { structure: { thesis: 't' } },
  ],
  [
    'a patch with only its removals',
    { phase: 'revise', mode: 'patch', synthesis: structured },
    { removeIds: ['i1'] },
  ],
])('no repair is asked for %s', (_name, fields, reply) => {
  const schema = engineReplySchemaFor(seatRequest(fields, { tier: 'deep' }))
  expect(schema.safeParse(reply).error).toBeUndefined()
})
