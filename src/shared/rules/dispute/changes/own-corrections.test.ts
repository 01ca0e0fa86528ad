import { expect, it } from 'vitest'
import {
  correctedQuestion,
  type Part,
  readOf,
} from '../../../../../test/support/questions/corrected-question'
import { settledTargets } from '../notes/settled'

const WRONG = 'The pass runs out on 19 January 2027.'
const RIGHT = 'The pass runs out on 19 January 2026.'
const YEAR = { passage: '2027', text: '2026', claimIds: ['A.c1.v1'] }
const QUOTE = { sourceId: 'https://passes.example/end', text: 'Passes of this kind end on 19 January 2026.' }
const PAGES = { [QUOTE.sourceId]: `About passes. ${QUOTE.text} Bring it along.` }

/** Seat A finds the page while it checks; its own reply is the one that is read. */
it.each<[what: string, a: Partial<Part>, b: Partial<Part>, read: string, claim: string | undefined]>([
  ['it stands by it', { ownEdits: [YEAR] }, { calls: { 'A.c1.v1': 'not_checked' } }, RIGHT, 'amended'],
  [
    'it takes it back when it is asked',
    { ownEdits: [{ ...YEAR, word: 'passage' }] },
    { calls: { 'A.c1.v1': 'not_checked' } },
    WRONG,
    undefined,
  ],
  ['the other one found the old words right', { ownEdits: [YEAR] }, {}, WRONG, undefined],
  [
    'the other one found them right, and was convinced in its own reply',
    { ownEdits: [YEAR], edits: [{ ...YEAR, claimIds: ['B.c1.v1'] }] },
    {},
    RIGHT,
    'amended',
  ],
  [
    'the other one found them right, and refuses the same in its own reply',
    { ownEdits: [YEAR], edits: [{ ...YEAR, claimIds: ['B.c1.v1'], word: 'passage' }] },
    {},
    WRONG,
    undefined,
  ],
  [
    'the other one was convinced by the same quote, in other words',
    {
      ownEdits: [{ ...YEAR, quote: QUOTE }],
      edits: [{ passage: 'on 19 January 2027', text: 'this January', claimIds: ['B.c1.v1'], quote: QUOTE }],
    },
    {},
    RIGHT,
    'amended',
  ],
  [
    'the other one was convinced of the same date in full',
    {
      ownEdits: [YEAR],
      edits: [{ passage: '19 January 2027', text: '19 January 2026', claimIds: ['B.c1.v1'] }],
    },
    {},
    RIGHT,
    'amended',
  ],
  [
    'the other one did not judge them, and refuses the same in its own reply',
    { ownEdits: [YEAR], edits: [{ ...YEAR, claimIds: ['B.c1.v1'], word: 'passage' }] },
    { calls: { 'A.c1.v1': 'not_checked' } },
    WRONG,
    undefined,
  ],
  [
    'the other one would have come round to the old words, and gives that up',
    { ownEdits: [YEAR] },
    { says: RIGHT, ownEdits: [{ passage: '2026', text: '2027', word: 'passage' }] },
    RIGHT,
    'amended',
  ],
  [
    'it names no claim',
    { ownEdits: [{ passage: '2027', text: '2026' }] },
    { calls: { 'A.c1.v1': 'not_checked' } },
    RIGHT,
    'amended',
  ],
  [
    'it names a claim too many, which is right',
    { claims: [WRONG, 'It is blue.'], ownEdits: [{ ...YEAR, claimIds: ['A.c1.v1', 'A.c2.v1'] }] },
    { calls: { 'A.c1.v1': 'not_checked' } },
    RIGHT,
    'amended',
  ],
  [
    'the other one has corrected the same words',
    { ownEdits: [YEAR] },
    { calls: { 'A.c1.v1': 'incorrect' }, edits: [YEAR] },
    RIGHT,
    'corrected',
  ],
  ['nobody says anything', {}, {}, WRONG, undefined],
])('an AI puts its own reply right: %s', async (_, a, b, read, claim) => {
  const run = correctedQuestion({ says: WRONG, ...a }, { says: WRONG, ...b }, { pages: PAGES })
  await run.engine.run()
  expect(readOf(run)).toEqual([[read], expect.anything()])
  expect(settledTargets(run.version).get('A.c1.v1')).toBe(claim)
})

it('a correction goes with the one that it follows from', async () => {
  const says = 'Take 2 tablets. The pack of 20 lasts 10 days.'
  const ownEdits = [
    { passage: '2 tablets', text: '1 tablet', claimIds: ['A.c1.v1'] },
    { passage: '10 days', text: '20 days', claimIds: ['A.c2.v1'], follows: 1 },
  ]
  const claims = ['Take 2 tablets.', 'The pack of 20 lasts 10 days.']
  const run = correctedQuestion(
    { says, claims, ownEdits },
    { says, claims, calls: { 'A.c2.v1': 'not_checked' } },
  )
  await run.engine.run()
  expect(readOf(run)[0]).toEqual([says])
})

it('where the two stay apart, the careful version stays', async () => {
  const says = 'Take 2 tablets now.'
  const run = correctedQuestion(
    { says, ownEdits: [{ passage: '2 tablets', text: '3 tablets' }] },
    {
      says: 'Ask first.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '2 tablets', text: '1 tablet', word: 'passage', risky: 'passage' }],
    },
  )
  await run.engine.run()
  expect(readOf(run)[0]).toEqual(['Take 1 tablet now.'])
})
