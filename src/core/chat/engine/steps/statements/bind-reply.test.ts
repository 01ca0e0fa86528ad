/*
 * Checks which of a confirmer's verdicts are bound to the statements that were sent, and which
 * diagnostics the others leave. Seat B is the confirmer throughout: it is normally sent two
 * statements by A, while its own statement is merely eligible, so a verdict may refer to it but
 * not judge it. Each case changes one thing in a verdict that would otherwise hold.
 */
import { expect, test } from 'vitest'
import { sampleView } from '../../../../../../test/support/questions/question-run'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { SourceStatement } from '../../../../../shared/question/statements'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { bindSourceConfirmReply } from './bind-reply'

/**
 * Claims of a sample run. The supersedes test relies on B.c1.v1 belonging to B and A.c1.v1 not.
 */
const checked = (await sampleView()).versions[0]?.checked ?? []

function statement(author: SeatSlot, place: number): SourceStatement {
  // S1 is quoted twice on purpose: a verdict owes one judgement for each page, so two rows answer
  // these three quotes.
  const quotes = ['S1', 'S1', 'S2'].map((sourceId) => ({ sourceId, text: 'So.', kind: 'verbatim' as const }))
  const statementId = `${author}.s${place}.v1`
  return { statementId, questionId: 'q', questionVersion: 1, author, text: 'So.', replaces: null, quotes }
}
const sent = [statement('A', 1), statement('A', 2)]
const eligible = [...sent, statement('B', 1)]

function verdict(statementId: string, more: object = {}) {
  // The pages come in another order than in the quotes, which must not matter.
  const sourceSupport = ['S2', 'S1'].map((sourceId) => ({ sourceId, judgement: 'supports' }))
  return {
    statementId,
    verdict: 'supported',
    reason: '',
    sameAs: null,
    conflictsWith: [],
    sourceSupport,
    ...more,
  }
}

function bind(verdicts: object[], supersedes: string[] = [], asked = sent) {
  const diagnostics: Diagnostic[] = []
  const bound = bindSourceConfirmReply(
    { verdicts, supersedes },
    asked,
    eligible,
    checked,
    'B',
    'q',
    1,
    5,
    diagnostics,
  )
  // Shortens a diagnostic to its kind and detail, so that source_confirm_missing for A.s1.v1 reads
  // "missing A.s1.v1".
  return {
    bound,
    noted: diagnostics.map(({ code, detail }) => `${code.replace('source_confirm_', '')} ${detail}`),
  }
}

test.each<[string, object[]]>([
  ['given twice', [verdict('A.s1.v1'), verdict('A.s1.v1')]],
  ['silent on a page', [verdict('A.s1.v1', { sourceSupport: [{ sourceId: 'S1', judgement: 'supports' }] })]],
  ["the same as another of the author's", [verdict('A.s1.v1', { sameAs: 'A.s2.v1' })]],
  ['in conflict with itself', [verdict('A.s1.v1', { conflictsWith: ['A.s1.v1'] })]],
  ["on the confirmer's own statement", [verdict('B.s1.v1')]],
])('a verdict that is %s costs only itself', (_name, faulty) => {
  const { bound, noted } = bind([
    ...faulty,
    verdict('A.s2.v1', { sameAs: 'B.s1.v1', conflictsWith: ['A.s1.v1'] }),
  ])
  expect(bound).toMatchObject([{ statementId: 'A.s2.v1', confirmer: 'B', receivedAt: 5 }])
  // One refusal for each faulty verdict, and one note that A.s1.v1 has no confirmation. The
  // verdict given twice is refused both times, which makes three.
  expect(noted).toHaveLength(faulty.length + 1)
  expect(noted.at(-1)).toBe('missing A.s1.v1')
})

test("only the confirmer's own claims are superseded, and only by the one supported statement", () => {
  // With one supported verdict the list can only belong to that statement. B's own claim is kept,
  // and A's is dropped with a note.
  const one = bind([verdict('A.s1.v1')], ['B.c1.v1', 'A.c1.v1'], sent.slice(0, 1))
  expect(one).toMatchObject({
    bound: [{ supersedes: ['B.c1.v1'] }],
    noted: ['invalid supersedes ignored: A.c1.v1'],
  })

  // With two supported verdicts nothing tells which one the list belongs to, so both are confirmed
  // but supersede nothing.
  expect(bind([verdict('A.s1.v1'), verdict('A.s2.v1')], ['B.c1.v1'])).toMatchObject({
    bound: [{ supersedes: [] }, { supersedes: [] }],
    noted: ['invalid ambiguous supersedes batch: retained originals'],
  })
})

test('a seat that was sent its own statement confirms nothing', () => {
  // The binding is tested before the reply is read, so the whole reply is refused with one note
  // and no statement is reported as missing.
  expect(bind([verdict('B.s1.v1')], [], eligible)).toEqual({
    bound: [],
    noted: ['invalid host binding invalid'],
  })
})
