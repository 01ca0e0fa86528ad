/*
 * Feeds hand-made decision sections to the validator and checks which facts and thresholds keep
 * their ground, which are marked as lacking it, and which diagnostics come with that. The tables
 * share one user text and one set of citable ids, and their rows go through `check`, which fills
 * in the rest of a section. The last test covers when a section is called for at all.
 */
import { expect, test } from 'vitest'
import type {
  DecisionConditions,
  DecisionFact,
  DecisionThreshold,
} from '../../../../shared/question/answer/decision-conditions'
import { decisionSectionApplies, validateDecisionConditions } from './decision-conditions'

/**
 * S2 is absent, so a row that cites it shows what becomes of an id that cannot be cited: it is
 * dropped from the evidence.
 */
const citable = new Set(['M1', 'S1'])
/**
 * The comma, the line break, the run of spaces and the capitals matter: rows below write "1200"
 * and "KEEP the\nold" and must still match.
 */
const userText =
  'We bake 1,200 loaves in 3 shifts and want\nto keep the   Old Oven. 我们的面包房需要第二个烤箱'

/** Checks the section twice; the second time must change nothing. */
function check(rows: Partial<DecisionConditions>) {
  const section = {
    facts: [],
    assumptions: [],
    recommendation: { text: 'Rent.', goal: '', reasons: [] },
    whenToChange: [],
    stillToConfirm: [],
    ...rows,
  }
  const first = validateDecisionConditions(section, citable, 'A', userText)
  // The diagnostics are compared too, so a second pass must report the same codes and may not
  // replace the stored original with the masked text.
  expect(validateDecisionConditions(first.conditions, citable, 'A', userText)).toStrictEqual(first)
  return { ...first.conditions, codes: first.diagnostics.map(({ code }) => code) }
}

// Quoted words are tested on both sides of the limit: "keep the old" is 12 characters with single
// spaces and passes, "eep the old" is 11 and fails. In Chinese 们的面包房 passes with 5, 的面包房 fails
// with 4. A number the user never wrote fails even when the words match.
test.each<[string, DecisionFact, DecisionFact['basis']]>([
  ['the user said it without a number', fact('user_stated', 'The kitchen is small.'), 'user_stated'],
  ['the user wrote the number another way', fact('user_stated', '1200 loaves a week'), 'user_stated'],
  ['the user never wrote the number', fact('user_stated', '1,300 loaves a week', 'S1'), 'unsupported'],
  ['a page that was read', fact('calculation', '36 months', 'S1'), 'calculation'],
  ['a page that was not read', fact('source', '36 months', 'S2'), 'unsupported'],
  ['a material', fact('user_material', '36 months', 'M1'), 'user_material'],
  ['12 characters of the user', fact('user_material', '(KEEP the\nold)'), 'user_material'],
  ['11 characters of the user', fact('user_material', '(eep the old)'), 'unsupported'],
  ['5 characters of the user, Chinese', fact('user_material', '他们的面包房很小'), 'user_material'],
  ['4 characters of the user, Chinese', fact('user_material', '新的面包房很小'), 'unsupported'],
  ['words of the user with a new number', fact('user_material', 'keep the old oven 5 years'), 'unsupported'],
  ['words of the user, said to be from a source', fact('source', 'keep the old oven'), 'unsupported'],
])('a fact shows its ground: %s', (_name, given, basis) => {
  const { facts, codes } = check({ facts: [given] })
  const evidenceIds = given.evidenceIds.filter((id) => id !== 'S2')
  if (basis === 'unsupported') {
    expect(facts).toStrictEqual([{ text: given.text, basis, evidenceIds, declaredBasis: given.basis }])
    // The code follows the basis that the fact claimed, not the one it ends with.
    expect(codes).toEqual([
      given.basis === 'user_stated' ? 'decision_user_fact_unverified' : 'decision_fact_without_source',
    ])
  } else {
    expect(facts).toStrictEqual([{ text: given.text, basis, evidenceIds }])
    expect(codes).toEqual([])
  }
})

function fact(basis: DecisionFact['basis'], text: string, ...evidenceIds: string[]): DecisionFact {
  return { text, basis, evidenceIds }
}

/**
 * The 2024 in the address is no number of the user's, yet it must neither count as invented nor be
 * masked.
 */
const link = 'https://ovens.example/oven_(2024)'

// The last column is the condition after masking, or null where the threshold stands. A string
// equal to the input still means a refusal: "Under 1200 loaves" has nothing to mask, but loses its
// claim to be precise. Numbers match as written apart from the thousands comma, so 3.0 is masked
// although the user wrote 3.
test.each<[string, Partial<DecisionThreshold>, string | null]>([
  ['numbers of the user only', { condition: `Under 1200 loaves, see ${link}` }, null],
  ['the same, said to be precise', { condition: 'Under 1200 loaves', precise: true }, 'Under 1200 loaves'],
  [
    'an invented number',
    { condition: `Over $1,800.50 or 15 % of 1,200, see ${link}` },
    `Over … or … of 1,200, see ${link}`,
  ],
  ['the same value in another form', { condition: 'In 3.0 shifts' }, 'In … shifts'],
  [
    'a calculation that can be cited',
    { condition: 'Over 1,800', calculationEvidenceIds: ['S1'], precise: true },
    null,
  ],
  ['a calculation that cannot', { condition: 'Over 1,800', calculationEvidenceIds: ['S2'] }, 'Over …'],
])('a threshold with %s', (_name, given, masked) => {
  const row = {
    condition: '',
    change: 'Buy in 3 shifts',
    basis: '',
    precise: false,
    calculationEvidenceIds: [],
    ...given,
  }
  const { whenToChange, codes } = check({ whenToChange: [row] })
  expect(whenToChange).toStrictEqual([
    {
      ...row,
      condition: masked ?? row.condition,
      precise: masked === null && row.precise,
      calculationEvidenceIds: row.calculationEvidenceIds.filter((id) => id === 'S1'),
      thresholdWithoutBasis: masked !== null,
      original: { condition: row.condition, change: row.change },
    },
  ])
  expect(codes).toEqual(masked === null ? [] : ['decision_threshold_without_basis'])
})

test('a choice needs a decision section, and so does advice on an essential assumption', () => {
  const applies = (
    kind: 'answer' | 'choice',
    ...claims: { kind: 'assumption' | 'recommendation'; essential: boolean }[]
  ) => decisionSectionApplies({ outputScope: { language: 'en', kind } }, [{ claims }])
  expect(applies('choice')).toBe(true)
  const advice = { kind: 'recommendation', essential: false } as const
  // Neither claim is enough alone: the advice need not be essential, but the assumption must be.
  expect(applies('answer', advice, { kind: 'assumption', essential: true })).toBe(true)
  expect(applies('answer', advice, { kind: 'assumption', essential: false })).toBe(false)
})
