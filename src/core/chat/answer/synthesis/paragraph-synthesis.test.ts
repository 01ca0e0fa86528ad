/*
 * Feeds replies to `parseDeepSynthesis` and checks the synthesis it builds together with its
 * diagnostics. The replies go through `read`, which sets the seat, the question version and the
 * checked claims, and turns each diagnostic into a line of code and detail. The lists of notes are
 * compared in order, so a change in the order of the parser's steps shows up here as well.
 */
import { expect, test } from 'vitest'
import { CHECKED, SYNTHESIS_CONTEXT } from '../../../../../test/support/questions/checked-version'
import { REPLIES } from '../../../../../test/support/questions/sample-replies'
import { parseDeepSynthesis } from './paragraph-synthesis'

function read(reply: unknown, decisionApplies = true) {
  const context = { ...SYNTHESIS_CONTEXT, decisionApplies }
  const { synthesis, diagnostics } = parseDeepSynthesis(reply, 'A', 1, CHECKED, context)
  return { synthesis, notes: diagnostics.map(({ code, detail }) => `${code}: ${detail}`) }
}

// Each field mixes ids that the host knows with ids that it does not. The text also holds forms
// that are not read as a cite, such as `[S1, S2]` and `[S01]`.
test('what the host does not know is dropped and noted, and stays in the text', () => {
  const text = '[S2] [S3] [S1, S2] [S01] [S12345] https://a.example'
  const { synthesis, notes } = read({
    summary: { lead: 'l [S9]', points: [{ heading: 'h', text: '[S2] [S9] https://b.example' }] },
    paragraphs: [
      { text, claimIds: ['B.c2.v1', 'C'], sourceIds: ['S4', 'M1'], correctionOf: ['A.c2.v1', 'B.c2.v1'] },
    ],
    usedClaimIds: ['D', 'A.c1.v1'],
    citeSourceIds: ['S3', 'S1'],
    equivalentClaims: [
      { a: 'B.c1.v1', b: 'A.c1.v1' },
      { a: 'A.c1.v1', b: 'B.c1.v1' },
      { a: 'A.c1.v1', b: 'A.c2.v1' },
      { a: 'A.c1.v1', b: 'E' },
    ],
  })
  // The paragraph's sources are M1 from its own list and S2 from the marker in its text. S1 comes
  // only from the reply's list, so the whole list reads S1, S2, M1. The pair of claims given as B
  // and A is stored with A first.
  expect(synthesis).toStrictEqual({
    questionVersion: 1,
    text,
    decisionConditions: null,
    modelProvidedLinks: ['https://a.example', 'https://b.example'],
    summary: { lead: 'l [S9]', points: [{ heading: 'h', text: '[S2] [S9] https://b.example' }] },
    usedClaimIds: ['A.c1.v1', 'B.c2.v1'],
    citeSourceIds: ['S1', 'S2', 'M1'],
    paragraphs: [{ text, correctionOf: ['B.c2.v1'], claimIds: ['B.c2.v1'], sourceIds: ['M1', 'S2'] }],
    equivalentClaims: [['A.c1.v1', 'B.c1.v1']],
  })
  // The notes follow the parser: the reply's own lists, the paragraphs, the summary, the pairs,
  // then the links. The second pair is refused because it repeats the first one the other way
  // round.
  expect(notes).toEqual([
    'synthesis_unknown_claim: D',
    'synthesis_unknown_source: S3',
    'synthesis_unknown_claim: C',
    'synthesis_unknown_source: S4',
    'synthesis_placeholder_unknown: S3',
    'synthesis_placeholder_unknown: S9',
    'organizer_equivalence_invalid: A.c1.v1 ~ B.c1.v1',
    'organizer_equivalence_invalid: A.c1.v1 ~ A.c2.v1',
    'organizer_equivalence_invalid: A.c1.v1 ~ E',
    'model_provided_link_not_fetched: https://a.example',
    'model_provided_link_not_fetched: https://b.example',
  ])
})

const paragraphs = [{ text: 'a ' }, { text: 'b' }]

// Space at the outer ends makes no mismatch, but the space after `a` stays in the joined text.
test.each([
  ['paragraphs', { paragraphs }, 'a \n\nb', []],
  ['the same text beside them', { paragraphs, text: '\na \n\nb ' }, 'a \n\nb', []],
  [
    'another text beside them',
    { paragraphs, text: 'a' },
    'a \n\nb',
    ['synthesis_paragraphs_mismatch: 2 paragraphs'],
  ],
  ['one text', { text: 'Rent [S1] [S9].' }, 'Rent [S1] [S9].', ['synthesis_placeholder_unknown: S9']],
  ['a blank text', { text: ' ' }, undefined, ['reply_invalid: paragraphs: none, and no text']],
  [
    'a paragraph patch that does not fit its form',
    { changedParagraphs: [{ index: '1' }], summary: null },
    undefined,
    [expect.stringMatching(/^reply_invalid: summary: /)],
  ],
  [
    'the same without a summary',
    { changedParagraphs: [{ index: '1' }], usedClaimIds: ['C'] },
    undefined,
    ['synthesis_unknown_claim: C', 'reply_invalid: paragraphs: none, and no text'],
  ],
])('the text of a reply with %s', (_name, reply, text, expected) => {
  const { synthesis, notes } = read(reply)
  expect(synthesis?.text).toBe(text)
  expect(notes).toEqual(expected)
  // The text that cites `[S1]` is among these cases: a marker in a text without paragraphs adds no
  // source to the list.
  if (synthesis !== null) expect(synthesis.citeSourceIds).toEqual([])
})

test('a question that needs no decision section gets none, and no notes on it', () => {
  // The first call shows that this reply does bring a note when a decision applies, so the empty
  // list below means something.
  expect(read(REPLIES.paragraphSynthesis).notes).toHaveLength(1)
  expect(read(REPLIES.paragraphSynthesis, false)).toMatchObject({
    synthesis: { decisionConditions: null },
    notes: [],
  })
})
