/*
 * Checks how a structured reply becomes a synthesis: which origins, quotes, facts and references
 * survive, what is noted about the rest, and which text and summary come out. Most cases send a
 * small structure through `read`, which calls `parseSynthesis` with seat A as organiser and the
 * shared checked claims. Others take whole sample replies, to fix the order of fields, to bind the
 * hash to the structure, and to run the readers on mangled input.
 */
import { expect, test } from 'vitest'
import { mangledValue, seededRandom } from '../../../../../test/support/mangle'
import { CHECKED, SYNTHESIS_CONTEXT } from '../../../../../test/support/questions/checked-version'
import { REPLIES } from '../../../../../test/support/questions/sample-replies'
import type { DeepStructure } from '../../../../shared/question/answer/deep-structure'
import { deepAnswer } from './deep-answer'
import { applyStructurePatch } from './structure/structure-patch'
import { parseSynthesis } from './structured-synthesis'
import { synthesisHash } from './synthesis-hash'
import { parseIncrementalReview } from './synthesis-review'

/**
 * The thesis stands before the spread, so a case can override it, as the blank thesis does. Lists
 * that a case leaves out are left to the reply schema. Notes become `code: detail` strings, so one
 * comparison covers both.
 */
function read(structure: object) {
  const reply = { structure: { thesis: 'Rent.', ...structure } }
  const { synthesis, diagnostics } = parseSynthesis(reply, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  return { synthesis, notes: diagnostics.map(({ code, detail }) => `${code}: ${detail}`) }
}

const insight = { title: 't', text: 'x', nature: 'view', origin: 'synthesis' }
const proposal = { name: 'n', summary: 's', how: 'h', origin: 'synthesis' }
/**
 * The spaces at the ends and the double space are deliberate: the quote must still be found in
 * what seat A wrote.
 */
const ofA = { slot: 'A', quote: ' Two of the  three customers are new. ' }
const ofB = { slot: 'B', quote: 'Ask the landlord' }

// Key order is part of the contract, because `differ` compares revisions by their JSON form. A
// field that moves would make equal records look changed.
test('every record of a structure has its fields in order', () => {
  const { synthesis } = parseSynthesis(REPLIES.structuredSynthesis, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  const fieldsOf = (record: object | undefined) => Object.keys(record ?? {}).join(' ')
  const structure = synthesis?.structure
  const head = 'id origin claimIds sourceIds correctionOf seatQuotes'
  expect(fieldsOf(synthesis ?? undefined)).toBe(
    'questionVersion text decisionConditions modelProvidedLinks summary usedClaimIds citeSourceIds paragraphs equivalentClaims structure',
  )
  expect(fieldsOf(synthesis?.paragraphs?.[0])).toBe('text claimIds sourceIds correctionOf')
  expect(fieldsOf(structure)).toBe('thesis insights proposals risks disagreements sequence topThree')
  expect(fieldsOf(structure?.insights[0])).toBe(`${head} title text nature`)
  expect(fieldsOf(structure?.proposals[0])).toBe(
    `${head} name summary how cost precedent firstStep disagreementIds`,
  )
  expect(fieldsOf(structure?.disagreements[0])).toBe('id question topic stances settledBy claimIds sourceIds')
  expect(fieldsOf(structure?.disagreements[0]?.stances[0])).toBe('slot label quote verbatim')
  expect(fieldsOf(structure?.sequence[0])).toBe('id when text proposalIds sourceIds')
})

// The columns after the name are the claimed origin, the quotes, the claims, the expected origin
// and the number of quotes kept. The first row quotes seat A twice and expects 2, so a repeated
// quote counts once. In the fifth row seat B keeps its item through its claim, while the quote of
// seat A is dropped.
test.each([
  ['both seats by their quotes', 'both', [ofA, ofB, ofA], [], 'both', 2],
  ['both seats by a quote and a claim', 'both', [ofA], ['B.c1.v1'], 'both', 1],
  ['one seat alone', 'both', [ofA], ['A.c1.v1'], 'A', 1],
  ['nobody', 'both', [], [], 'synthesis', 0],
  ['a seat by its claim', 'B', [ofA], ['B.c1.v1'], 'B', 0],
  ['a seat by its quote', 'B', [ofB], [], 'B', 1],
  ['the other seat', 'B', [ofA], ['A.c1.v1'], 'synthesis', 0],
  ['the synthesis, whoever is quoted', 'synthesis', [ofA, ofB], ['A.c1.v1'], 'synthesis', 0],
])('an item comes from %s', (_name, origin, seatQuotes, claimIds, actual, quotes) => {
  const { synthesis, notes } = read({
    insights: [{ ...insight, origin, seatQuotes, claimIds, mergeNote: ' new ' }],
  })
  const item = synthesis?.structure?.insights[0]
  expect(item?.origin).toBe(actual)
  expect(item?.seatQuotes?.length ?? 0).toBe(quotes)
  // The merge note is kept, trimmed, just where the item ends up as the synthesis's own. That
  // includes items which claimed a seat and lost it.
  expect(item?.mergeNote).toBe(actual === 'synthesis' ? 'new' : undefined)
  expect(notes).toEqual(actual === origin ? [] : [`synthesis_origin_corrected: i1: ${origin} -> ${actual}`])
})

// The rows sit on both sides of the length limits. With the double space as one, `ented deck o`
// has 12 characters and passes for an item, while `rented deck` has 11 and passes for a stance
// alone. For a stance, `ted deck` with 8 passes and `ted dec` with 7 does not. Chinese text needs
// fewer: 5 for an item, 4 for a stance. Markup and link targets are not counted, so twelve
// asterisks are no quote.
test.each([
  ['A', 'ented  deck o', true, true],
  ['A', 'rented  deck', false, true],
  ['A', 'ted deck', false, true],
  ['A', 'ted dec', false, false],
  ['A', '**ented**  deck o', true, true],
  ['A', 'ented [deck](https://ovens.example/deck_(oven)) o', true, true],
  ['A', '************', false, false],
  ['A', '先租一年再', true, true],
  ['A', '先租一年', false, true],
  ['A', '先租一', false, false],
  ['A', 'Rented deck oven', false, false],
  ['B', 'All three have signed', false, true],
  ['A', 'All three have signed', false, false],
])('seat %s is quoted with "%s"', (slot, quote, inItem, inStance) => {
  const { synthesis, notes } = read({
    insights: [{ ...insight, origin: slot, seatQuotes: [{ slot, quote }] }],
    disagreements: [{ question: 'q', stances: [{ slot, label: 'l', quote }], settledBy: 's' }],
  })
  // The two places treat a failed quote differently: an item loses it, but a stance keeps it as
  // written and is marked as not verbatim.
  expect(synthesis?.structure?.insights[0]?.seatQuotes !== undefined).toBe(inItem)
  expect(synthesis?.structure?.disagreements[0]?.stances).toEqual([
    { slot, label: 'l', quote, verbatim: inStance },
  ])
  expect(notes.includes(`synthesis_quote_not_verbatim: i1: origin ${slot}`)).toBe(!inItem)
  expect(notes.includes(`synthesis_quote_not_verbatim: d1: ${slot}`)).toBe(!inStance)
  // One stance can never cover both seats, so this note is expected in every row, however good the
  // quote.
  expect(notes).toContain(`synthesis_stances_incomplete: d1: seats ${slot}; 1 stances given`)
})

test.each([
  ['a source', { text: 'x [S1]' }, 'fact'],
  ['a source that was not read', { sourceIds: ['S3'] }, 'view'],
  ['a checked fact', { claimIds: ['A.c1.v1'] }, 'fact'],
  ['a disputed fact', { claimIds: ['B.c2.v1'] }, 'view'],
  ['a view', { claimIds: ['A.c3.v1'] }, 'view'],
])('a fact that rests on %s', (_name, item, nature) => {
  // The item always claims to be a fact. Where nothing it rests on bears that out, it is lowered
  // to a view and noted, not dropped.
  const { synthesis, notes } = read({ risks: [{ ...insight, ...item, nature: 'fact' }] })
  expect(synthesis?.structure?.risks[0]?.nature).toBe(nature)
  expect(notes.includes('synthesis_fact_unsourced: r1')).toBe(nature === 'view')
})

test('an item corrects only what its writer says, as far as a check proposed a correction', () => {
  const claimIds = ['A.c1.v1', 'B.c2.v1']
  const { synthesis } = read({
    insights: [
      { ...insight, claimIds },
      { ...insight, correctionOf: claimIds },
    ],
  })
  // Naming claims in `claimIds` corrects nothing by itself. Of the two claims named in
  // `correctionOf`, just the second has a proposed correction, so it alone remains.
  expect(synthesis?.structure?.insights.map(({ correctionOf }) => correctionOf)).toEqual([[], ['B.c2.v1']])
})

test('references that lead nowhere are dropped, and so are top picks past the third', () => {
  const { synthesis, notes } = read({
    proposals: [{ ...proposal, disagreements: [1, 0, 2, 1] }, proposal, proposal, proposal],
    disagreements: [{ question: 'q', stances: [], settledBy: 's' }],
    sequence: [{ when: 'w', text: 't', proposals: [4, 5] }],
    topThree: [7, 4, 3, 2, 1].map((position) => ({ proposal: position, reason: ' r ' })),
  })
  // References are positions counted from 1. Of `[1, 0, 2, 1]` with one disagreement, 0 and 2 fail
  // and the repeated 1 is merged. Among the top picks 7 fails first, then 4, 3 and 2 fill the
  // three places: an invalid pick takes up no place.
  expect(synthesis?.structure).toMatchObject({
    proposals: [{ disagreementIds: ['d1'] }, {}, {}, {}],
    sequence: [{ id: 's1', proposalIds: ['p4'] }],
    topThree: ['p4', 'p3', 'p2'].map((proposalId) => ({ proposalId, reason: 'r' })),
  })
  // The notes follow the order of building: disagreements, proposals, steps, top picks. The
  // repeated reference leaves no note.
  expect(notes).toEqual([
    'synthesis_stances_incomplete: d1: seats none; 0 stances given',
    'synthesis_ref_invalid: p1.disagreements: 0 of 1',
    'synthesis_ref_invalid: p1.disagreements: 2 of 1',
    'synthesis_ref_invalid: s1.proposals: 5 of 4',
    'synthesis_ref_invalid: topThree.1: 7 of 4',
    'synthesis_ref_invalid: topThree: 4; kept 3',
  ])
})

// The number is the count of summary points. Insights alone give 0, because they then serve as the
// paragraphs; beside a risk they move into the summary. In the code case, the lines after the
// first are indented by two spaces to stay in their bullet, and the blank line stays empty.
test.each<[string, Partial<Record<keyof DeepStructure, object[]>>, string, number]>([
  ['the thesis alone', {}, 'Rent.', 0],
  ['insights', { insights: [insight, insight] }, '**t** x\n\n**t** x', 0],
  ['insights and a risk', { insights: [insight], risks: [{ ...insight, text: 'y' }] }, '**t** y', 1],
  ['a proposal', { proposals: [{ ...proposal, cost: ' ' }] }, '**1. n** s\n\n- h', 0],
  [
    'code and its cost',
    { proposals: [{ ...proposal, how: '```\na\n\nb\n```', cost: 'c' }] },
    '**1. n** s\n\n- ```\n  a\n\n  b\n  ```\n- c',
    0,
  ],
  [
    'a list under a title with a bold word',
    { risks: [{ ...insight, title: 'a **b**', text: '- c\n- d' }] },
    '**a b**\n\n- c\n- d',
    0,
  ],
])('the text that stands for %s', (_name, structure, text, points) => {
  const { synthesis } = read(structure)
  expect(synthesis?.text).toBe(text)
  expect(synthesis?.summary?.lead).toBe('Rent.')
  expect(synthesis?.summary?.points).toHaveLength(points)
})

test('a structure with a blank thesis is no answer', () => {
  // The single space overrides the default thesis, and the whole reply is refused with one note
  // instead of giving an empty answer.
  expect(read({ thesis: ' ' })).toEqual({
    synthesis: null,
    notes: ['reply_invalid: structure.thesis: blank'],
  })
})

test('no reader throws, whatever became of a reply', () => {
  // A fixed seed gives the same mangled replies in each run, so a failure can be repeated.
  const random = seededRandom(4)
  const { structuredSynthesis, paragraphSynthesis, structurePatch, review } = REPLIES
  const { synthesis: reviewed } = parseSynthesis(structuredSynthesis, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  if (reviewed === null) throw new Error('the whole reply must read')
  const outcomes = { read: 0, refused: 0, patched: 0, unusable: 0 }
  for (let run = 0; run < 300; run++) {
    // Even runs mangle the structured form and odd runs the paragraph form, so both branches of
    // `parseSynthesis` are reached.
    const reply = mangledValue(run % 2 === 0 ? structuredSynthesis : paragraphSynthesis, random)
    const { synthesis, diagnostics } = parseSynthesis(reply, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
    // A refusal must say why in its last note, and whatever is accepted must still give a text
    // that is not blank.
    if (synthesis === null) expect(diagnostics.at(-1)?.code).toBe('reply_invalid')
    else expect(deepAnswer(synthesis, 'A', 'B', null, 0).text.trim()).not.toBe('')
    outcomes[synthesis === null ? 'refused' : 'read'] += 1

    const patch = mangledValue(structurePatch, random)
    const { outcome } = applyStructurePatch(patch, 'A', CHECKED, SYNTHESIS_CONTEXT, reviewed)
    outcomes['unusable' in outcome ? 'unusable' : 'patched'] += 1
    expect(parseIncrementalReview(mangledValue(review, random), 'B', reviewed).review).toBeNull()
  }
  // Reading and patching each add up to 300 outcomes. Requiring more than 30 of each kind shows
  // that the mangling neither spoils nearly everything nor leaves nearly everything whole.
  expect(Math.min(...Object.values(outcomes))).toBeGreaterThan(30)
})

test('a review is bound to what only the structure says, too', () => {
  const { synthesis } = parseSynthesis(REPLIES.structuredSynthesis, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  if (synthesis?.structure === undefined) throw new Error('The reply was not read')
  // The text and the paragraphs stay as they were and just the top three is emptied, so a changed
  // hash must come from the structure itself.
  const other = { ...synthesis, structure: { ...synthesis.structure, topThree: [] } }
  expect(synthesisHash(other)).not.toBe(synthesisHash(synthesis))
})
