/*
 * Exercises parseRevision with replies that are paragraph patches, structure patches, whole
 * syntheses or nothing usable. A fixture is first parsed into the synthesis under review, and the
 * reply is then applied to it with the same slot, question version, claims and context. The tests
 * look at the resulting synthesis and its revision record, at the diagnostics, or at the reason
 * for a refusal.
 */
import { expect, test } from 'vitest'
import { CHECKED, SYNTHESIS_CONTEXT } from '../../../../../test/support/questions/checked-version'
import { noted } from '../../../../../test/support/questions/organiser-desk'
import { REPLIES } from '../../../../../test/support/questions/sample-replies'
import { parseSynthesis } from '../../answer/synthesis/structured-synthesis'
import { parseRevision } from './revision'

const { paragraphSynthesis: PARAGRAPHS } = REPLIES

function revise(reply: unknown, written: unknown = PARAGRAPHS) {
  const { synthesis } = parseSynthesis(written, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  // Without this stop, a fixture that cannot be parsed would look like a result of the revision
  // itself.
  if (synthesis === null) throw new Error('the fixture does not read')
  return parseRevision(reply, 'A', 1, CHECKED, SYNTHESIS_CONTEXT, synthesis)
}

const patchOf = (...changedParagraphs: unknown[]) => ({ changedParagraphs })

test('a patch replaces what it names, and the lists of ids follow the paragraphs', () => {
  const result = revise({
    ...patchOf({ index: 1, text: 'Mind the line [S2].', claimIds: ['A.c5.v1', 'X'], reason: 'No price.' }),
    summary: { lead: 'Rent [S3].', points: [] },
  })
  expect(result.outcome).toMatchObject({
    synthesis: {
      text: 'Mind the line [S2].\n\n# Sequence\n\nAsk the landlord first.',
      usedClaimIds: ['B.c1.v1', 'A.c6.v1', 'A.c5.v1'],
      citeSourceIds: ['S2'],
      decisionConditions: { recommendation: { text: 'Rent for a year.' } },
      equivalentClaims: [['A.c1.v1', 'B.c1.v1']],
      revision: { paragraphs: [{ index: 1, reason: 'No price.' }], summary: true, decisionConditions: false },
    },
  })
  // The index of a patch entry must not end up in the stored paragraph; it belongs in the revision
  // record alone.
  expect(JSON.stringify(result.outcome)).not.toContain('"index":1,"text"')
  expect(noted(result)).toEqual(['synthesis_unknown_claim X', 'synthesis_placeholder_unknown S3'])
})

// The fixture has two paragraphs, so 0 and 3 are the nearest positions outside it. An empty patch
// is still refused when the synthesis has no paragraphs to patch.
test.each([
  [patchOf({ index: 3, text: 'x' }), PARAGRAPHS, 'out_of_range: 3 of 2'],
  [patchOf({ index: 0, text: 'x' }), PARAGRAPHS, 'out_of_range: 0 of 2'],
  [patchOf({ index: 1, text: 'x' }, { index: 1, text: 'y' }), PARAGRAPHS, 'duplicate: 1'],
  [patchOf({ index: 2, text: ' ' }), PARAGRAPHS, 'empty_text: 2'],
  [patchOf({ text: 'x' }), PARAGRAPHS, 'invalid: changedParagraphs.0.index '],
  [patchOf(), REPLIES.structuredSynthesis, 'structured: '],
  [patchOf(), { text: 'One text.' }, 'no_paragraphs: '],
  [null, PARAGRAPHS, 'invalid: no usable patch or whole synthesis'],
])('an unusable revision is refused with its reason (%#)', (reply, written, reason) => {
  expect(revise(reply, written).outcome).toEqual({ unusable: expect.stringContaining(reason) })
})

test('a patch without another text keeps the one that was reviewed', () => {
  const given = patchOf({ index: 1, ...PARAGRAPHS.paragraphs[0] })
  expect(revise(given).outcome).toEqual({
    synthesis: expect.not.objectContaining({ revision: expect.anything() }),
  })
})

test.each([
  ['paragraphs', PARAGRAPHS, patchOf()],
  ['a structure', REPLIES.structuredSynthesis, { removeIds: [] }],
])('a patch of %s can change what is told of the first draft alone', (_name, written, patch) => {
  const newsAfter = (news: unknown) => {
    const { outcome } = revise({ ...patch, news }, { ...written, news: 'Stop.' })
    // A refusal gives false here, so it cannot pass for unchanged news.
    return 'synthesis' in outcome && [outcome.synthesis.news, outcome.synthesis.revision?.news]
  }
  // A text replaces the news and an empty text clears it to null. Null, a missing value and a
  // number leave it as it was, and then the revision does not mention it.
  expect(['Go on.', '', null, undefined, 7].map(newsAfter)).toEqual([
    ['Go on.', true],
    [null, true],
    ['Stop.', undefined],
    ['Stop.', undefined],
    ['Stop.', undefined],
  ])
})

// The reply leaves out the news, so the reviewed news is kept. Only the third paragraph is new,
// and its reason is empty because a whole synthesis gives none.
test('a whole synthesis is compared with the reviewed one by position', () => {
  const { news: _, ...whole } = PARAGRAPHS
  const { outcome } = revise(
    { ...whole, paragraphs: [...PARAGRAPHS.paragraphs, { text: 'More.' }] },
    { ...whole, news: 'Stop.' },
  )
  expect(outcome).toMatchObject({
    synthesis: { news: 'Stop.', revision: { paragraphs: [{ index: 3, reason: '' }], summary: false } },
  })
})
