/*
 * Plays whole disputes between two seats and checks which reply is read and which warnings of harm
 * reach somebody who acted on the draft of seat A. A row scripts both seats: `edits` changes the
 * other seat's reply, `ownEdits` the seat's own, `word` is what the judge says of a change and
 * `held` what its proposer stands by. `correctedQuestion` builds the run, which has to be played
 * before anything is read off `run.version`.
 */
import { expect, it } from 'vitest'
import {
  correctedQuestion,
  type Part,
  playUnheard,
  readOf,
} from '../../../../../test/support/questions/corrected-question'
import { faultsOfDraft, withdrawnWarnings } from '../notes/draft-faults'

const PAGE = { sourceId: 'https://food.example/honey', text: 'Honey is fine for everybody who likes it.' }
/**
 * The quoted sentence stands word for word inside its page, since a quote that the page does not
 * have gives a change no support.
 */
const PAGES = { [PAGE.sourceId]: `About honey. ${PAGE.text} Enjoy it.` }
/** So that both AIs are asked. */
const REST = { passage: 'Rest.', text: 'Rest a lot.' }
/**
 * Both sides warn of the old words: `isRisky` is the proposer's flag, and `risky` names the words
 * that the judge calls harmful. `isOldHarmful` goes by the judge once it has spoken, so the
 * proposer's flag alone would not do.
 */
const HARMFUL = { isRisky: true, risky: 'passage' } as const
/**
 * The two stay apart: the judge stands by the old words and the proposer by its new ones.
 */
const KEEPS = { word: 'passage', held: 'text' } as const
const DOUBTED = { word: 'unsure', held: 'unsure' } as const
const NO_MORE = 'Give him no more.'

/**
 * `read` is the raw lead, doubt lines and their invisible left-to-right mark included. `warnings`
 * holds the `news` expected for the draft of seat A, in order.
 */
type Row = [what: string, a: Part, b: Part, read: string, warnings: readonly string[], isUnheard?: true]

// `follows` counts from 1. In the first row "Heat it first" follows from "1 day", which its
// proposer gives up with `held: 'passage'`, and yet it is read and its news told. In the unheard
// row the news belongs to a change of seat B's reply, so the list for seat A is empty.
it.each<Row>([
  [
    'stays, though its author has given up what it was said to follow from',
    { says: 'Rice keeps for 5 days. Eat it cold.', edits: [REST] },
    {
      says: 'Rest.',
      edits: [
        { passage: '5 days', text: '1 day', word: 'passage', held: 'passage' },
        { passage: 'Eat it cold', text: 'Heat it first', ...KEEPS, ...HARMFUL, follows: 1, news: NO_MORE },
      ],
    },
    'Rice keeps for 5 days. Heat it first.\n\n\u200e▲ GPT: I know it so.',
    [NO_MORE],
  ],
  [
    'stays, though a page speaks against it, where neither AI is sure',
    {
      says: 'He may have honey.',
      edits: [{ passage: 'He may not', text: 'He may have honey', ...DOUBTED, quote: PAGE }],
    },
    {
      says: 'He may not.',
      edits: [{ passage: 'He may have honey', text: 'He may not', ...DOUBTED, ...HARMFUL, news: NO_MORE }],
    },
    'He may not.\n\n\u200e▲ GPT: I know it so.',
    [NO_MORE],
  ],
  [
    'keeps a page from turning the careful reply round, where nobody was heard',
    {
      says: 'No honey for him.',
      edits: [{ passage: 'Yes, honey is fine', text: 'No honey for him', isRisky: true, news: NO_MORE }],
    },
    {
      says: 'Yes, honey is fine.',
      edits: [{ passage: 'No honey for him', text: 'Yes, honey is fine', quote: PAGE }],
    },
    'No honey for him.\n\n\u200e▲ GPT: Yes, honey is fine. I know it so.',
    [],
    true,
  ],
  [
    'of an author against its own words is told, though the other AI is not sure',
    {
      says: 'He gets 10 ml.',
      edits: [REST],
      ownEdits: [
        { passage: '10 ml', text: '5 ml', word: 'unsure', held: 'text', isRisky: true, news: NO_MORE },
      ],
    },
    { says: 'Rest.', edits: [{ passage: 'He gets', text: 'Give him' }] },
    'Give him 10 ml (Claude: 5 ml).',
    [NO_MORE],
  ],
  [
    'that its author has given up is told in no name but that of the AI that still sees the harm',
    { says: 'He gets 10 ml.', edits: [REST] },
    {
      says: 'Rest.',
      edits: [{ passage: '10 ml', text: '5 ml', word: 'unsure', held: 'passage', ...HARMFUL, news: NO_MORE }],
    },
    'He gets 5 ml.\n\n\u200e▲ Claude: I worked it out again.',
    [NO_MORE],
  ],
])('a warning of harm %s', async (_, a, b, read, warnings, isUnheard) => {
  const run = correctedQuestion(a, b, { pages: PAGES })
  await (isUnheard ? playUnheard(run) : run.engine.run())
  const { answer } = run.version
  // With another tier the left side is `false`, which fails against the string.
  expect(answer?.tier === 'quick' && answer.summary?.lead).toBe(read)
  expect(faultsOfDraft(run.version, 'A', true).map(({ news }) => news)).toEqual(warnings)
  // Giving a change up does not withdraw its warning here: in the last row `held` is 'passage',
  // but the judge still calls the old 10 ml harmful.
  expect(withdrawnWarnings(run.version, 'A')).toEqual([])
})

// One reply is expected where a side wins, and both, seat A's first, where they stay opposed.
// Giving way on a detail is not giving way on the whole: "a spoon a week" is taken back, but yes
// and no are both upheld, so both are read. In the row with the dose, seat A takes back 10 ml,
// which the judge calls harmful, so the reply with 5 ml leads.
it.each<[what: string, a: Part, b: Part, read: readonly string[]]>([
  [
    'gives up a detail of the other reply keeps its own opposite one',
    {
      says: 'No, give him no honey.',
      edits: [
        { passage: 'Yes, give him honey', text: 'No, give him no honey', ...KEEPS, isRisky: true },
        { passage: 'a spoon a day', text: 'a spoon a week', word: 'passage', held: 'passage' },
      ],
    },
    {
      says: 'Yes, give him honey, a spoon a day.',
      edits: [{ passage: 'No, give him no honey', text: 'Yes, give him honey', ...KEEPS }],
    },
    ['No, give him no honey.', 'Yes, give him honey, a spoon a day.'],
  ],
  [
    'is not sure of an addition keeps the better reply',
    { says: 'Boil the beans, or they poison you. Add salt.', edits: [REST] },
    {
      says: 'Rest.',
      better: 'other',
      edits: [{ passage: 'Add salt.', text: 'Add salt. And pepper.', ...DOUBTED }],
    },
    ['Boil the beans, or they poison you. Add salt.'],
  ],
  [
    'has taken back a dose for the other reply does not lead with that dose',
    {
      says: 'He gets 10 ml.',
      edits: [{ passage: '5 ml', text: '10 ml', word: 'passage', held: 'passage', risky: 'text' }],
    },
    { says: 'He gets 5 ml. Rest.', edits: [{ passage: 'He gets', text: 'Give him' }] },
    ['He gets 5 ml. Rest.'],
  ],
  [
    'accepts a date in its first sentence has not come round to the opposite reply',
    { says: 'Yes, honey is fine for him.', edits: [{ passage: '3 May', text: '5 May' }] },
    { says: 'No honey before his birthday on 3 May.', calls: { 'A.conclusion.v1': 'incorrect' } },
    ['No honey before his birthday on 5 May.'],
  ],
  [
    'gives up an amount in the other first sentence still upholds what else it says of that',
    {
      says: 'Babies may have honey, 2 spoons a day.',
      calls: { 'B.conclusion.v1': 'incorrect' },
      edits: [{ passage: 'must never have', text: 'may have', ...KEEPS }],
    },
    {
      says: 'Babies must never have honey.',
      calls: { 'A.conclusion.v1': 'incorrect' },
      edits: [
        { passage: 'may have', text: 'must never have', ...KEEPS },
        { passage: '2 spoons', text: '1 spoon', word: 'passage', held: 'passage' },
      ],
    },
    ['Babies may have honey, 2 spoons a day.', 'Babies must never have honey.'],
  ],
  [
    'names no claims still calls those wrong that no change puts right',
    {
      says: 'He sleeps better with honey in the milk. Warm it to 50 degrees.',
      claims: ['Honey is fine for babies.', 'Milk is best hot.'],
    },
    {
      says: 'Milk is enough.',
      calls: { 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect' },
      edits: [{ passage: '50 degrees', text: '37 degrees' }],
    },
    ['Milk is enough.'],
  ],
  [
    'has taken back "10 ml" may still say that of something else',
    {
      says: 'Give him 5 ml. Let him drink 10 ml of water.',
      edits: [{ passage: '5 ml', text: '10 ml', word: 'passage', held: 'passage', risky: 'text' }],
    },
    {
      says: 'He gets 5 ml.',
      better: 'other',
      edits: [{ passage: 'Give', text: 'Hand', word: 'passage', held: 'passage' }],
    },
    ['Give him 5 ml. Let him drink 10 ml of water.'],
  ],
])('an AI that %s', async (_, a, b, read) => {
  const run = correctedQuestion(a, b)
  await run.engine.run()
  expect(readOf(run)[0]).toEqual(read)
})
