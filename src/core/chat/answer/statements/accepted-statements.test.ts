/*
 * Checks what accepted source statements do to the checked claims, to the source layers and to the
 * support kept with the pages. Decisions built by a support helper go through the real functions,
 * and `united`, a pair that says the same thing, serves the context, the layers and the recording
 * alike. Its id, `A.s1.v1`, therefore stands for both members in the expectations. Only the
 * registry's write is replaced, so that a failure can be raised for one page and not the other.
 */
import { expect, test } from 'vitest'
import { acceptedDecision, checkedClaim } from '../../../../../test/support/questions/statements'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { StatementDecision } from '../../../../shared/question/statements'
import { statementKey } from '../../../seats/reply/source-statements'
import { SourceRegistry } from '../sources/source-registry'
import {
  acceptedStatementContext,
  recordStatementSupportWithDiagnostics,
  statementCheckedClaims,
  statementLayers,
} from './accepted-statements'

const checked = ['A.c1.v1', 'A.c2.v1', 'B.c1.v1', 'B.c2.v1'].map((claimId) => checkedClaim(claimId))
/**
 * Gives B's statement another page than the S1 that A's statement quotes, so the results show
 * which member a page came from.
 */
const onS2 = [{ sourceId: 'S2', text: 'other', kind: 'verbatim' }] as const

/** A corrects B's first claim; B says the same without correcting anything; A gives up a claim of its own for it. */
const united = [
  acceptedDecision('A.s1.v1', { replaces: 'B.c1.v1' }, { sameAs: 'B.s1.v1' }),
  acceptedDecision('B.s1.v1', { quotes: onS2 }, { supersedes: ['A.c2.v1', 'B.c2.v1', 'A.c9.v1'] }),
]

test('a union becomes one agreed claim, and what it replaces stays with a mark', () => {
  // B.c2.v1 stays unmarked although B.s1.v1 lists it as superseded: the confirmer there is A, and
  // a confirmer can give up only claims of its own. A.c9.v1 drops out because no checked row has
  // that id.
  const rows = acceptedStatementContext(checked, united)
  expect(rows.map(({ claim, replacedBy }) => [claim.claimId, replacedBy])).toEqual([
    ['A.c1.v1', undefined],
    ['A.c2.v1', 'A.s1.v1'],
    ['B.c1.v1', 'A.s1.v1'],
    ['B.c2.v1', undefined],
    ['A.s1.v1', undefined],
  ])
  // The two id lists differ in order. `replacedClaimIds` follows the members, so A.s1.v1 puts
  // B.c1.v1 first, while `originals` follows the checked rows, where A.c2.v1 comes earlier.
  expect(rows.at(-1)).toMatchObject({
    claim: { text: 'text of A.s1.v1', evidenceIds: ['S1', 'S2'], essential: true },
    owner: 'A',
    mark: 'agreed',
    finding: { targetClaimId: 'A.s1.v1', verdict: 'supported', checkableReason: 'reason for A.s1.v1' },
    evidence: 'cited',
    source: {
      statementId: 'A.s1.v1',
      confirmer: 'B',
      replaces: 'B.c1.v1',
      originalText: 'text of B.c1.v1',
      mergedStatementIds: ['A.s1.v1', 'B.s1.v1'],
      replacedClaimIds: ['B.c1.v1', 'A.c2.v1'],
      originals: [{ claimId: 'A.c2.v1' }, { claimId: 'B.c1.v1' }],
      contributions: [
        { author: 'A', sourceIds: ['S1'] },
        { author: 'B', sourceIds: ['S2'] },
      ],
    },
  })
  // A second pass takes out the old A.s1.v1 row before adding it anew, so nothing is doubled.
  expect(acceptedStatementContext(rows, united)).toEqual(rows)
  // Without checked rows nobody's ownership can be shown, so A.c2.v1 is missing here; B.c1.v1
  // remains because `replaces` is taken without a lookup.
  expect(statementCheckedClaims(united)[0]?.source).toMatchObject({
    originals: [],
    replacedClaimIds: ['B.c1.v1'],
  })
})

test('of two corrections in the same words the last one marks the claim', () => {
  const more = { replaces: 'B.c1.v1', text: 't' }
  const rows = acceptedStatementContext(checked, [
    acceptedDecision('A.s1.v1', more),
    acceptedDecision('A.s2.v1', more),
  ])
  // Both decisions yield a pair for B.c1.v1, and a Map built from pairs keeps the later value.
  expect(rows.find(({ claim }) => claim.claimId === 'B.c1.v1')?.replacedBy).toBe('A.s2.v1')
})

test('the layers name every page under the statement that stands for the union', () => {
  // The judge is the confirmer of the member that quotes the page, not of the union as a whole: B
  // confirmed A's statement on S1, A confirmed B's on S2.
  const { quotes, support } = statementLayers(united)
  expect(quotes).toEqual(
    ['S1', 'S2'].map((sourceId) => ({ claimId: 'A.s1.v1', sourceId, status: 'verbatim' })),
  )
  expect(support.map(({ sourceId, judge }) => [sourceId, judge])).toEqual([
    ['S1', 'B'],
    ['S2', 'A'],
  ])
})

test('a confirmation that says nothing of its pages speaks for a single one only', () => {
  const silent = { sourceSupport: undefined }
  const one = acceptedDecision('A.s1.v1', {}, silent)
  const two = acceptedDecision('A.s2.v1', { quotes: [...one.statement.quotes, ...onS2] }, silent)
  // The second decision quotes S1 and S2, so its silence cannot be tied to either page and it adds
  // no row.
  expect(statementLayers([one, two]).support).toMatchObject([{ claimId: 'A.s1.v1', judgement: 'supports' }])
})

test('support that cannot be kept is noted, and the rest is kept', async () => {
  const kept: unknown[] = []
  const registry = new SourceRegistry(null, null, 'on', null)
  // Throwing inside an async function rejects the promise, which is how a failed write reaches the
  // caller's catch.
  registry.recordStatementSupport = async (sourceId, claimId, judgedBy, note) => {
    if (sourceId === 'S1') throw new Error('disk full')
    kept.push([sourceId, claimId, judgedBy, note])
  }
  const context = {
    questionId: 'q1',
    questionVersion: 1,
    web: 'on',
    checked,
    crossChecks: [],
    registry,
  } as const
  // Each run gets its own `notes`, so the counts below belong to one call; `kept` is shared by
  // both.
  const record = async (decisions: readonly StatementDecision[], active: boolean) => {
    const notes: Diagnostic[] = []
    const label = (slot: string) => `${slot}:openai`
    await recordStatementSupportWithDiagnostics(decisions, { ...context, active: () => active }, label, notes)
    return notes.map(({ detail }) => detail)
  }
  expect(await record(united, true)).toEqual(['disk full'])
  // S2 is still written after S1 failed, since the catch sits inside the loop over pages. The row
  // carries the union's id but the reason of the member B.s1.v1.
  expect(kept).toEqual([['S2', 'A.s1.v1', 'A:openai', 'reason for B.s1.v1']])
  // `active` is asked before each write, so both pages end as a note and the registry is not
  // called.
  expect(await record(united, false)).toEqual(Array(2).fill('source support persistence revoked'))
})

test('the key of a statement is the same text whatever order its record has', () => {
  const { statement } = acceptedDecision('A.s1.v1')
  // The fields run kind, text, sourceId here but sourceId, text, kind in the key, so a key that
  // copied the record's own order would fail.
  const quotes = [{ kind: 'verbatim', text: 'q', sourceId: 'S1' }] as const
  expect(statementKey({ ...statement, quotes })).toBe(
    '["q1",1,"A.s1.v1","A","text of A.s1.v1",null,[{"sourceId":"S1","text":"q","kind":"verbatim"}]]',
  )
})
