/*
 * Applies patches to a structured synthesis and checks the revised structure, the reasons recorded
 * for each change and the notes. The helper `patch` first parses a reply into the reviewed
 * synthesis, so the ids in the tests, such as p1 to p3, d1, d2 and s1, are those that the parser
 * gave. It then applies the patch and flattens the outcome. The cases cover refusals, patches that
 * change nothing, the numbering of new items, references to removed ones, and the thesis.
 */
import { expect, test } from 'vitest'
import { CHECKED, SYNTHESIS_CONTEXT } from '../../../../../../test/support/questions/checked-version'
import { REPLIES } from '../../../../../../test/support/questions/sample-replies'
import { parseSynthesis } from '../structured-synthesis'
import { applyStructurePatch } from './structure-patch'

/**
 * These items declare `synthesis` as their origin, and the insight declares itself a view, so they
 * need no evidence and bring no notes of their own.
 */
const insight = { title: 't', text: 'x', nature: 'view', origin: 'synthesis' }
const proposal = { name: 'n', summary: 's', how: 'h', origin: 'synthesis' }
const disagreement = { question: 'q', stances: [], settledBy: 's' }

/** Three proposals and two disagreements; the organiser lists a source behind one that the structure cites. */
const reply = {
  structure: {
    thesis: 'Rent.',
    insights: [{ ...insight, text: 'x [S1]', claimIds: ['A.c1.v1'] }],
    proposals: [{ ...proposal, disagreements: [1, 2] }, proposal, proposal],
    risks: [insight],
    disagreements: [disagreement, disagreement],
    sequence: [{ when: 'w', text: 't', proposals: [1, 2] }],
    topThree: [
      { proposal: 2, reason: 'r' },
      { proposal: 1, reason: 'r' },
    ],
  },
  usedClaimIds: ['A.c1.v1', 'A.c2.v1'],
  citeSourceIds: ['S1', 'S2'],
}

function patch(given: object, of: object = reply) {
  const { synthesis: reviewed } = parseSynthesis(of, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  if (reviewed === null) throw new Error('the reviewed synthesis must read')
  // The copy lets each test also prove that a patch leaves the reviewed synthesis as it was.
  const before = structuredClone(reviewed)
  const { outcome, diagnostics } = applyStructurePatch(given, 'A', CHECKED, SYNTHESIS_CONTEXT, reviewed)
  expect(reviewed).toEqual(before)
  const revised = 'synthesis' in outcome ? outcome.synthesis : undefined
  // `isKept` compares identity: a patch without effect must hand back the reviewed object itself,
  // not an equal copy.
  return {
    unusable: 'unusable' in outcome ? outcome.unusable : undefined,
    revised,
    isKept: revised === reviewed,
    structure: revised?.structure,
    changed: revised?.revision?.items?.map(({ id, reason }) => `${id}: ${reason}`),
    notes: diagnostics.map(({ code, detail }) => `${code}: ${detail}`),
  }
}

const named = (id: string, item: object) => [{ ...item, id, reason: 'why' }]

// The step s1 counts as unknown because steps cannot be removed one by one. In the last case four
// entries are wrong, but the pattern allows exactly three in the message.
test.each([
  ['an unknown item to remove', { removeIds: ['r1', 's1'] }, 'unknown_id: remove s1'],
  ['an item of another kind', { risks: named('i1', insight) }, 'unknown_id: risks i1'],
  ['an item twice', { risks: [...named('r1', insight), ...named('r1', insight)] }, 'duplicate: r1'],
  [
    'an item that it removes',
    { disagreements: named('d1', disagreement), removeIds: ['d1'] },
    'removed_and_changed: d1',
  ],
  [
    'four faults',
    { insights: [1, 2, 3, 4] },
    expect.stringMatching(/^invalid: insights\.0 [^;]+(; insights\.\d [^;]+){2}$/),
  ],
])('a patch that names %s is refused', (_name, given, unusable) => {
  // A refusal for wrong ids or a wrong form comes before any item is built, hence no notes.
  expect(patch(given)).toMatchObject({ unusable, notes: [] })
})

// The rewritten risk carries a reason, but a reason alone is not a change of content.
test.each([
  ['nothing', { removeIds: [] }],
  ['an item as it was', { risks: named('r1', insight) }],
  ['a blank thesis', { thesis: ' ' }],
])('a patch of %s keeps the synthesis that was reviewed', (_name, given) => {
  expect(patch(given)).toMatchObject({ isKept: true, notes: [] })
})

test('a synthesis in paragraphs cannot be patched like a structure', () => {
  expect(patch({ removeIds: [] }, REPLIES.paragraphSynthesis).unusable).toBe(
    'no_structure: the reviewed synthesis is not structured',
  )
})

test('a new item never gets the number of a removed one', () => {
  // p3 is removed, yet the new items are p4 and p5, because the old numbers are counted with the
  // removed one. The second new item gives no reason and is recorded with an empty one.
  const given = { proposals: [{ ...proposal, name: 'new', reason: 'lost' }, proposal], removeIds: ['p3'] }
  const { structure, changed } = patch(given)
  expect(structure?.proposals.map(({ id }) => id)).toEqual(['p1', 'p2', 'p4', 'p5'])
  expect(changed).toEqual(['p4: lost', 'p5: ', 'p3: removed'])
})

test('what referred to a removed item no longer does, without a note', () => {
  const { structure, changed, notes } = patch({ removeIds: ['d1', 'p2'] })
  expect(structure).toMatchObject({
    proposals: [{ id: 'p1', disagreementIds: ['d2'] }, { id: 'p3' }],
    sequence: [{ id: 's1', proposalIds: ['p1'] }],
    topThree: [{ proposalId: 'p1' }],
  })
  // p1 is listed although the patch does not name it: it lost its reference to d1. Such changes
  // have an empty reason, since the organizer gave none. p3 referred to nothing that was removed
  // and is not listed.
  expect(changed).toEqual(['p1: ', 'p2: removed', 'd1: removed', 'sequence: ', 'topThree: '])
  expect(notes).toEqual([])
})

test('what a patch itself refers to must be there after it', () => {
  // The new disagreement becomes d3 and the new proposal p4, and the patch may already refer to
  // them by those ids. d1 and p1 are gone after the same patch, so references to them are dropped
  // with a note.
  const { structure, notes } = patch({
    proposals: [{ ...proposal, disagreementIds: ['d3', 'd1', 'd3'] }],
    disagreements: [disagreement],
    removeIds: ['d1', 'p1'],
    sequence: [{ when: 'w', text: 't', proposalIds: ['p4', 'p1'] }],
    topThree: [
      { proposalId: 'p1', reason: 'r' },
      { proposalId: 'p4', reason: ' r ' },
    ],
  })
  expect(structure?.proposals.at(-1)).toMatchObject({ id: 'p4', disagreementIds: ['d3'] })
  expect(structure?.sequence).toMatchObject([{ id: 's1', proposalIds: ['p4'] }])
  expect(structure?.topThree).toEqual([{ proposalId: 'p4', reason: 'r' }])
  // The order shows how the structure is built: disagreements, proposals, sequence, then the top
  // three. d3 was named twice and d1 once, and only d1 is noted.
  expect(notes).toEqual([
    'synthesis_stances_incomplete: d3: seats none; 0 stances given',
    'synthesis_ref_invalid: p4.disagreementIds: d1',
    'synthesis_ref_invalid: s1.proposalIds: p1',
    'synthesis_ref_invalid: topThree.1: p1',
  ])
})

test('a claim or source leaves the lists with the last item that rested on it', () => {
  // The insight i1 was the only item on A.c1.v1 and on S1, which it cites in its text. A.c2.v1 and
  // S2 were listed by the reply itself and belong to no item, so they stay.
  const { revised } = patch({ removeIds: ['i1'] })
  expect(revised).toMatchObject({ usedClaimIds: ['A.c2.v1'], citeSourceIds: ['S2'] })
})

/**
 * This thesis is stored although it is unfit, which gives the last case below an unfit one to
 * replace.
 */
const unfit = { ...reply, structure: { ...reply.structure, thesis: 'I checked it: rent.' } }

test.each([
  ['fit', 'Buy.', reply, 'Buy.', []],
  ['unfit', 'Buy, see www.a.example', reply, undefined, ['thesis_kept_unfit: rewrite: has_link']],
  ['fit in the place of an unfit one', 'Buy.', unfit, 'Buy.', ['thesis_rewritten: opens_with_work -> fits']],
])('a new thesis that is %s', (_name, thesis, of, expected, notes) => {
  // The patch holds nothing but the thesis. If the thesis is turned down, no change is left, and
  // the patch is refused as empty with the note that explains why.
  const result = patch({ thesis, removeIds: [] }, of)
  expect(result.structure?.thesis).toBe(expected)
  // For the unfit thesis `expected` is undefined, and so is `changed`, because there is no revised
  // synthesis.
  expect(result.changed).toEqual(expected && ['thesis: '])
  expect(result.unusable).toBe(expected ? undefined : 'empty: the patch changes nothing')
  expect(result.notes).toEqual(notes)
})
