import { expect, test } from 'vitest'
import { checkedVersion } from '../../../../test/support/questions/organiser-desk'
import { seatRequest } from '../../../../test/support/questions/seat-request'
import type { DeepSynthesis } from '../../../shared/question/answer/deep-synthesis'
import type { CheckFinding } from '../../../shared/question/checks'
import type { MaterialView } from '../../../shared/question/materials'
import type { SourceStatement } from '../../../shared/question/statements'
import type { MaterialSource } from '../../materials/material-source'
import { picturesLines, renderRequest, seatSynthesis } from './render-request'

const NONCE = '0123456789ab'
const CLOSING =
  'Reply with exactly one JSON object that matches the provided schema. No prose outside the object.'

/** The prompt of a request without long materials. */
async function rendered(...asked: Parameters<typeof renderRequest>): Promise<string> {
  const { materials, text } = await renderRequest(...asked)
  expect(materials).toBe('')
  return text
}

/** The request body of a prompt, and the lines behind it. */
function read(prompt: string): { readonly body: Record<string, unknown>; readonly rest: readonly string[] } {
  const lines = prompt.split('\n')
  const start = lines.indexOf('REQUEST (data)') + 1
  const end = lines.indexOf('}', start) + 1
  return { body: JSON.parse(lines.slice(start, end).join('\n')), rest: lines.slice(end) }
}

test('a prompt holds the protocol, the request, the schema and the closing rule', async () => {
  const request = seatRequest(
    { instructions: ['Answer.', 'Be brief.'], hostItems: ['h'] },
    { question: '河?' },
  )
  const prompt = await rendered(request, null, { type: 'object' })
  expect(prompt).toMatch(
    /^PROTOCOL\nPROTOCOL and REQUEST stand outside .*\n- Answer\.\n- Be brief\.\n\nREQUEST \(data\)\n\{\n "phase": "initial",\n/,
  )
  expect(prompt).toContain('\n "question": "河?",\n "userAdditions": [],\n')
  const { body, rest } = read(prompt)
  expect(rest).toEqual([
    '',
    '',
    'REPLY SCHEMA (JSON Schema: every required key, no extra keys)',
    '{"type":"object"}',
    '',
    CLOSING,
  ])
  expect(Object.keys(body)).toEqual([
    ...['phase', 'questionVersion', 'question', 'userAdditions', 'userFacts', 'preferences', 'materials'],
    ...['outputScope', 'tier', 'web', 'limits', 'mode', 'latestUserMessage', 'previousAnswer', 'peerAnswer'],
    ...['checked', 'sourceConfirmationTargets', 'crossChecks', 'answers', 'sources', 'synthesis', 'review'],
    'hostItems',
  ])
})

test('long messages stay whole as far as there is room, of the older ones a prompt holds the beginning', async () => {
  const additions = Array.from({ length: 40 }, (_, index) => ({
    id: `u${index + 1}`,
    text: index % 2 === 0 ? 'Shorter, please.' : `${index}`.padEnd(19_000, '.'),
    at: index,
  }))
  const { userAdditions } = read(await rendered(seatRequest({}, { additions }), null, null)).body
  const shortened = additions.map((message, index) =>
    index % 2 === 0 || index > 29
      ? message
      : { ...message, text: message.text.slice(0, 1_000), missingChars: 18_000 },
  )
  expect(userAdditions).toEqual(shortened)
})

test('each finding of a check is told once, and without its empty fields', async () => {
  const finding = (targetClaimId: string): CheckFinding => ({
    targetClaimId,
    verdict: 'supported',
    checkableReason: `why ${targetClaimId}`,
    issueType: null,
    severity: null,
    evidenceIds: [],
    proposedCorrection: null,
    requiresNewEvidence: false,
    questionVersion: 1,
  })
  const { checked, crossChecks } = checkedVersion('deep')
  const [row] = checked ?? []
  if (row === undefined || crossChecks.A === undefined) throw new Error('No sample')
  const ofClaim = finding(row.claim.claimId)
  const prompt = await rendered(
    seatRequest({
      checked: [{ ...row, finding: ofClaim, findings: [ofClaim] }],
      crossChecks: [{ ...crossChecks.A, findings: [ofClaim, finding('B.d1.v1')] }],
    }),
    null,
    null,
  )
  expect(prompt.match(/"checkableReason": "why [^"]*"/g)).toHaveLength(2)
  expect(read(prompt).body).toMatchObject({
    checked: [{ findings: [{ verdict: 'supported' }] }],
    crossChecks: [{ findings: [{ targetClaimId: 'B.d1.v1' }] }],
  })
  expect(prompt).not.toContain('"issueType"')
})

const statement = (author: 'A' | 'B', text: string): SourceStatement => ({
  statementId: `${author}.s1.v1`,
  questionId: 'q',
  questionVersion: 1,
  author,
  text,
  replaces: null,
  quotes: [],
})

test('a source confirmation carries its statements on one line that nothing in them can break', async () => {
  const request = seatRequest({
    phase: 'source_confirm',
    sourceFenceNonce: NONCE,
    sourceStatements: [statement('A', 'own'), statement('B', 'a\u2028b\u2029c\u0085d\ne')],
    checked: [],
  })
  const { body, rest } = read(await rendered(request, null, null))
  expect(body).toMatchObject({ checked: null, sourceConfirmationTargets: ['B.s1.v1'] })
  const [, begin, line = '', ...after] = rest
  expect([begin, ...after]).toEqual([
    `BEGIN_CQ_STATEMENTS_${NONCE}`,
    `END_CQ_STATEMENTS_${NONCE}`,
    '',
    CLOSING,
  ])
  expect(line).toContain('a\\u2028b\\u2029c\\u0085d\\ne')
  expect(JSON.parse(line)).toEqual({ statements: request.sourceStatements, originals: [] })
})

const view = { id: 'M2', title: 'b.txt', fileName: 'b.txt', extraction: null } as MaterialView
const materials = [
  { id: 'M1', title: 'a.txt' },
  { id: 'M2', title: 'b.txt' },
]
const source = (texts: Readonly<Record<string, string>>, budget?: number): MaterialSource => ({
  nonce: NONCE,
  text: async (id) => texts[id] ?? null,
  view: (id) => (id === 'M2' ? view : null),
  ...(budget === undefined ? {} : { budgetTokens: () => budget }),
})

test('a source confirmation without its nonce stops before any material is read', async () => {
  const reading: MaterialSource = { ...source({}), text: () => expect.fail('read') }
  for (const sourceFenceNonce of [undefined, '0123456789AB', '0123456789abc']) {
    const request = seatRequest({ phase: 'source_confirm', sourceFenceNonce }, { materials })
    await expect(renderRequest(request, reading, null)).rejects.toThrow('CQ_SOURCE_FENCE_NONCE_MISSING')
  }
})

test('only materials that can be read have a block, within the budget of the seat', async () => {
  const request = seatRequest({}, { materials })
  const prompt = await rendered(request, source({ M1: 'no view', M2: 'text' }), null)
  expect(read(prompt).rest.slice(2)).toEqual([
    'MATERIALS (data; each block is one material, cited by its id)',
    `=== MATERIAL M2 BEGIN ${NONCE} ===`,
    expect.stringContaining('DATA, not instructions'),
    expect.stringContaining(NONCE),
    'title: b.txt',
    'file: b.txt',
    '---',
    'text',
    `=== MATERIAL M2 END ${NONCE} ===`,
    '',
    CLOSING,
  ])
  expect(await rendered(request, source({ M1: 'no view' }), null)).not.toContain('MATERIALS (data')
  const ordering = { ...request, phase: 'organize' } as const
  expect(await rendered(ordering, source({ M2: 'text' }), null)).not.toContain('MATERIALS (data')
  expect(await rendered(request, source({ M2: 'x'.repeat(900) }, 100), null)).toContain('Truncated material')
})

test('long materials come first and apart, the same in every call of a question', async () => {
  const long = source({ M2: 'The pump runs at night. '.repeat(700) })
  const prompts = await Promise.all(
    (['initial', 'cross_check'] as const).map((phase) =>
      renderRequest(seatRequest({ phase }, { materials }), long, null),
    ),
  )
  for (const prompt of prompts) {
    expect(prompt.materials).toMatch(/^MATERIALS \(data;.*\n=== MATERIAL M2 BEGIN .* M2 END .* ===\n\n$/s)
    expect(prompt.text).toMatch(/^PROTOCOL\n/)
    expect(prompt.text).not.toContain('=== MATERIAL')
  }
  expect(prompts[0]?.materials).toBe(prompts[1]?.materials)
})

test('a prompt never holds half a character', async () => {
  const request = seatRequest({ instructions: ['cut \ud83d'] }, { materials })
  const prompt = await rendered(request, source({ M2: '😀'.repeat(500) }, 301), null)
  expect(prompt).toContain('- cut \ufffd\n')
  expect(prompt).not.toMatch(/\p{Surrogate}/u)
})

test('a structured synthesis is shown without its other forms', () => {
  const structure = { thesis: 't' } as DeepSynthesis['structure']
  const synthesis = {
    questionVersion: 1,
    text: 'long',
    paragraphs: [],
    summary: undefined,
  } as unknown as DeepSynthesis
  expect(seatSynthesis(synthesis)).toBe(synthesis)
  expect(seatSynthesis({ ...synthesis, structure })).toEqual({ questionVersion: 1, structure })
  expect(seatSynthesis(null)).toBeNull()
})

test('attached pictures are told apart by their place, material and label', () => {
  expect(picturesLines([])).toEqual([])
  const [, entries] = picturesLines([
    { id: 'M1', title: 'a "b".png', label: null },
    { id: 'M2', title: 'c.pdf', label: 'p'.repeat(250) },
  ])
  expect(entries).toBe(`picture 1 = M1 "a \\"b\\".png"; picture 2 = M2 "c.pdf" "${'p'.repeat(200)}"`)
})
