/*
 * Takes syntheses from the raw reply to the finished answer, with a review after each version. A
 * review is tied to its synthesis by a hash of the content, so most tests turn on which version a
 * review echoes. One test revises a structured synthesis by a patch, another has a synthesis in
 * paragraphs written anew; both expect the old review to lapse and a new one to approve. The rest
 * pin down what goes into the hash and how exactly a review must repeat it.
 */
import { expect, test } from 'vitest'
import { CHECKED, SYNTHESIS_CONTEXT } from '../../../../../test/support/questions/checked-version'
import { REPLIES } from '../../../../../test/support/questions/sample-replies'
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import { deepAnswer } from './deep-answer'
import { applyStructurePatch } from './structure/structure-patch'
import { parseSynthesis } from './structured-synthesis'
import { synthesisHash, textHash } from './synthesis-hash'
import { parseIncrementalReview } from './synthesis-review'

/**
 * Throws with the diagnostics, so a sample that no longer parses fails with its reasons and not at
 * some later expectation.
 */
function read(reply: unknown): DeepSynthesis {
  const { synthesis, diagnostics } = parseSynthesis(reply, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  if (synthesis === null) throw new Error(JSON.stringify(diagnostics))
  return synthesis
}

/**
 * Echoes the right hash, so the review is accepted for this synthesis. Without items it raises no
 * objection and stands for an approval.
 */
function review(synthesis: DeepSynthesis, items: object = {}) {
  const reply = { textHash: synthesisHash(synthesis), ...items }
  return parseIncrementalReview(reply, 'B', synthesis).review
}

test('a structured synthesis is reviewed, patched, reviewed again and becomes the answer', () => {
  const first = read(REPLIES.structuredSynthesis)
  const objection = review(first, {
    newFacts: ['The contract has no minimum term.'],
    depthLost: ['A shift.'],
  })
  // Each objection turns into a reservation with its kind in front, and one is enough to keep the
  // approval null.
  expect(deepAnswer(first, 'A', 'B', objection, 0)).toMatchObject({
    review: 'open_items',
    approval: null,
    reservations: ['new_fact: The contract has no minimum term.', 'depth_lost: A shift.'],
  })

  const patched = applyStructurePatch(REPLIES.structurePatch, 'A', CHECKED, SYNTHESIS_CONTEXT, first)
  if (!('synthesis' in patched.outcome)) throw new Error(patched.outcome.unusable)
  const second = patched.outcome.synthesis
  // The revision names the hash of the version that was objected to, which ties the patched
  // synthesis to its predecessor.
  expect(second.revision).toStrictEqual({
    of: objection?.textHash,
    paragraphs: [],
    summary: true,
    decisionConditions: false,
    items: [
      { id: 'i1', reason: 'The page says "from".' },
      { id: 'p2', reason: 'It was lost.' },
      { id: 'r1', reason: 'removed' },
    ],
  })
  // The objection echoes the hash of the first version. The patch changed the content, so that
  // review counts as missing and its reservations are not carried over.
  expect(deepAnswer(second, 'A', 'B', objection, 1)).toMatchObject({ review: 'missing', reservations: [] })

  // A round trip through JSON, as storing would do. The review is made for the object before it,
  // so the approval below holds only if the hash survives the trip.
  const saved: DeepSynthesis = JSON.parse(JSON.stringify(second))
  const answer = deepAnswer(saved, 'A', 'B', review(second), 1)
  expect(answer).toMatchObject({
    review: 'approved',
    approval: { reviewer: 'B', textHash: answer.textHash },
    revisions: 1,
    usedClaimIds: ['B.c1.v1', 'A.c1.v1', 'A.c4.v1'],
    citedSourceIds: ['S1'],
    summary: {
      lead: 'Rent the second oven for a year, then buy.',
      points: [{ heading: 'Renting buys time', text: 'From 250 a month [S1].' }],
    },
  })
  expect(answer.text).toBe(`**1. A year of rent** Rent for twelve months, then decide.

- Take the contract without a minimum term.
- 250 a month [S1]
- Ask the landlord about the electric line.

**2. A second shift** Rent for twelve months, then decide.

- Take the contract without a minimum term.
- 250 a month [S1]
- Ask the landlord about the electric line.

**Will the new orders last?**

- Not proven: Two of the three customers are new.
- Likely: All three have signed for a year.

The contracts.

- **This week** Ask the landlord.

- **A year of rent** It keeps the way back open.`)
})

test('a synthesis in paragraphs is reviewed, written anew, reviewed again and becomes the answer', () => {
  const { paragraphSynthesis } = REPLIES
  const first = read(paragraphSynthesis)
  const objection = review(first, { changedConditions: ['A year became a month.'] })
  expect(deepAnswer(first, 'A', 'B', objection, 0)).toMatchObject({
    review: 'open_items',
    reservations: ['changed_condition: A year became a month.'],
  })

  // One more paragraph is enough to change the hash, so the objection to the first version no
  // longer applies.
  const paragraphs = [...paragraphSynthesis.paragraphs, { text: 'Rent for a year.' }]
  const second = read({ ...paragraphSynthesis, paragraphs })
  expect(deepAnswer(second, 'A', 'B', objection, 1).review).toBe('missing')
  // An item of blanks is no objection, so the review still approves.
  expect(deepAnswer(second, 'A', 'B', review(second, { depthLost: [' '] }), 1)).toMatchObject({
    review: 'approved',
    text: '# Cost\n\nRenting costs 250 a month [S1].\n\n# Sequence\n\nAsk the landlord first.\n\nRent for a year.',
    usedClaimIds: ['A.c1.v1', 'B.c1.v1', 'A.c6.v1'],
    citedSourceIds: ['S1'],
    paragraphs: [
      { claimIds: ['A.c1.v1'], sourceIds: ['S1'], correctionOf: [] },
      { claimIds: ['A.c6.v1'], sourceIds: [], correctionOf: ['B.c2.v1'] },
      { claimIds: [], sourceIds: [], correctionOf: [] },
    ],
  })
})

test('the hash is that of the reviewed content in its fixed order', () => {
  // A letter outside ASCII has different bytes in different encodings, so this value fixes the
  // encoding as well as the hash.
  expect(textHash('é')).toBe('4a99557e4033c3539de2eb65472017cad5f9557f7a0625a09f1c3f6e2ba69c4c')
  // S2 stands before S1 to show that the ids are hashed in the given order and not sorted.
  const synthesis = { ...read({ text: 'Rent.' }), citeSourceIds: ['S2', 'S1'] }
  expect(synthesisHash(synthesis)).toBe(
    textHash('{"text":"Rent.","decisionConditions":null,"citeSourceIds":["S2","S1"]}'),
  )
  // A key that is present with null is hashed, while an absent one is left out, so the two give
  // different hashes. Adding an empty field to a stored synthesis would thus void its review.
  expect(synthesisHash({ ...synthesis, news: null })).toBe(
    textHash('{"text":"Rent.","decisionConditions":null,"citeSourceIds":["S2","S1"],"news":null}'),
  )
  for (const reply of [REPLIES.structuredSynthesis, REPLIES.paragraphSynthesis]) {
    // The order in which a reply happens to list its keys must not matter, at any depth.
    expect(synthesisHash(read(keysReversed(reply)))).toBe(synthesisHash(read(reply)))
  }
})

/**
 * Arrays keep their order, because there it belongs to the content; only the keys of objects are
 * turned round.
 */
function keysReversed(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(keysReversed)
  if (typeof value !== 'object' || value === null) return value
  const entries = Object.entries(value).reverse()
  return Object.fromEntries(entries.map(([key, entry]) => [key, keysReversed(entry)]))
}

test('a review that does not echo the hash exactly is refused', () => {
  const synthesis = read(REPLIES.structuredSynthesis)
  const expected = synthesisHash(synthesis)
  // The same hexadecimal value in capitals: the comparison is one of strings, so it does not
  // match, and the review is dropped whole with both hashes in the note.
  const given = expected.toUpperCase()
  expect(parseIncrementalReview({ ...REPLIES.review, textHash: given }, 'B', synthesis)).toEqual({
    review: null,
    diagnostics: [{ code: 'review_hash_mismatch', slot: 'B', detail: `${given} != ${expected}` }],
  })
})
