/*
 * Runs short lists of decisions through the merging code and compares the results position by
 * position. The helper boils each decision down to one value: the refusal reason, the id it was
 * merged into, the ids it unites, or 'alone'. The table covers unions, contradictions and rival
 * corrections, and the last test checks that a resolved list passes through untouched.
 */
import { expect, test } from 'vitest'
import { acceptedDecision } from '../../../../../test/support/questions/statements'
import type { StatementDecision } from '../../../../shared/question/statements'
import { adopted, resolveStatementConflicts } from './statement-merge'

/**
 * As strings these sort A1, A2, B1, B2. The expected leader of a union follows from that order and
 * not from the order of the list: in the chain of three, A2 leads although B2 comes first.
 */
const A1 = 'A.s1.v1'
const A2 = 'A.s2.v1'
const B1 = 'B.s1.v1'
const B2 = 'B.s2.v1'

/** What became of each decision: its reason, the statement it joined, or everything that it stands for. */
function fates(decisions: readonly StatementDecision[]) {
  // An accepted decision has a null reason, so ?? moves on to the marks of a union, and 'alone' is
  // left when neither is set.
  return resolveStatementConflicts(decisions).map(
    ({ reason, mergedInto, members }) =>
      reason ?? mergedInto ?? members?.map(({ statement }) => statement.statementId) ?? 'alone',
  )
}

test.each<[string, StatementDecision[], unknown[]]>([
  ['two that say the same', [acceptedDecision(B1, {}, { sameAs: A1 }), acceptedDecision(A1)], [A1, [B1, A1]]],
  [
    'a chain of three',
    [
      acceptedDecision(B2, {}, { sameAs: A2 }),
      acceptedDecision(A2, {}, { sameAs: B1 }),
      acceptedDecision(B1),
    ],
    [A2, [B2, A2, B1], A2],
  ],
  [
    'one that says the same as a refused one',
    [acceptedDecision(A1, {}, { sameAs: B1 }), { ...acceptedDecision(B1), reason: 'confirm_missing' }],
    ['alone', 'confirm_missing'],
  ],
  [
    'a confirmation of another wording',
    [acceptedDecision(A1, {}, { sameAs: B1, statementKey: 'other' }), acceptedDecision(B1)],
    ['alone', 'alone'],
  ],
  [
    'a contradiction, with all that is united to either side',
    [
      acceptedDecision(A1, {}, { sameAs: B1 }),
      acceptedDecision(A2, {}, { conflictsWith: [B1] }),
      acceptedDecision(B1),
      acceptedDecision(B2),
    ],
    ['conflict', 'conflict', 'conflict', 'alone'],
  ],
  [
    'the same and contradictory at once',
    [acceptedDecision(A1, {}, { sameAs: B1 }), acceptedDecision(B1, {}, { conflictsWith: [A1] })],
    ['conflict', 'conflict'],
  ],
  [
    'two corrections of one claim',
    [acceptedDecision(A1, { replaces: 'B.c1.v1' }), acceptedDecision(A2, { replaces: 'B.c1.v1' })],
    ['conflict', 'conflict'],
  ],
  [
    'two corrections in the same words',
    [
      acceptedDecision(A1, { replaces: 'B.c1.v1', text: 't' }),
      acceptedDecision(A2, { replaces: 'B.c1.v1', text: 't' }),
    ],
    ['alone', 'alone'],
  ],
])('%s', (_name, decisions, expected) => {
  expect(fates(decisions)).toEqual(expected)
})

test('resolving again changes nothing', () => {
  const resolved = resolveStatementConflicts([acceptedDecision(B1, {}, { sameAs: A1 }), acceptedDecision(A1)])
  // toBe asks for the very same array, not an equal copy.
  expect(resolveStatementConflicts(resolved)).toBe(resolved)
  expect(adopted(resolved).map(({ statement }) => statement.statementId)).toEqual([A1])
})
