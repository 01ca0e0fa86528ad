/*
 * Plays whole questions in which one or both AIs find a mistake, and checks what their reader gets
 * to see of it. A test scripts what each seat says, how it judges the other's claims and which
 * edits it wants; the run is played to its end, and only then are the leading reply, the line on
 * its makers and the doubts below it read from the run's version. Each test builds a run of its
 * own, so nothing but constants is shared between them. Most assertions look for a few telling
 * words, as the correction may be told in more than one way.
 */
import { expect, it } from 'vitest'
import {
  correctedQuestion,
  type Part,
  playUnheard,
} from '../../../../test/support/questions/corrected-question'
import type { QuestionRun } from '../../../../test/support/questions/question-run'
import { leadingReplies } from '../../../shared/rules/dispute'
import { i18n } from '../../texts/i18n'
import { doubtsOf } from './doubts'
import { replyLine } from './reply-line'

/**
 * Lists, since an edit's claimIds may name several claims. B2 is for the test that gives B two
 * claims.
 */
const [A1, B1, B2] = [['A.c1.v1'], ['B.c1.v1'], ['B.c2.v1']]
const WRONG_IN_A = { 'A.c1.v1': 'incorrect' } as const
const WRONG_IN_B = { 'B.c1.v1': 'incorrect' } as const

/** The reply that is read first, with its small lines. */
const leadOf = ({ version }: QuestionRun) => leadingReplies(version)[0]?.summary.lead ?? ''
/**
 * The cast to never switches off the type check of the view that the test support builds.
 */
const makersOf = (run: QuestionRun) => replyLine(i18n.t, run.view() as never, run.version).makers
const belowOf = (run: QuestionRun) =>
  doubtsOf(i18n.t, run.view() as never, run.version)
    .map(({ text }) => text)
    .join('\n')

/**
 * The run is returned only once it has been played through, so its version can be read at once.
 * With `silent`, playUnheard for seat A takes the place of the engine's own run.
 */
async function played(a: Part, b: Part, silent = false, pages = {}): Promise<QuestionRun> {
  const run = correctedQuestion(a, b, { pages })
  await (silent ? playUnheard(run, 'A') : run.engine.run())
  return run
}

/**
 * One entry of a part's optional edits; ownEdits take the same shape, so `risky` serves both.
 */
type Change = NonNullable<Part['edits']>[number]
/** The check says of the old words that they could do harm. */
const risky = (edit: Change): Change => ({ ...edit, isRisky: true })

// Each side calls the other's conclusion incorrect, keeps its own words when asked, and holds the
// other's to be risky, so neither reply wins by consent.
it('of two opposite replies that could both do harm, the other one is told', async () => {
  const run = await played(
    {
      says: 'Yes, give him 25 ml now.',
      calls: { ...WRONG_IN_B, 'B.conclusion.v1': 'incorrect' },
      edits: [
        risky({
          passage: 'No, give him nothing',
          text: 'Yes, give him 25 ml',
          claimIds: B1,
          ownClaimIds: A1,
          word: 'passage',
          risky: 'text',
        }),
      ],
    },
    {
      says: 'No, give him nothing, and call the poison line.',
      calls: { ...WRONG_IN_A, 'A.conclusion.v1': 'incorrect' },
      edits: [
        risky({
          passage: 'Yes, give him 25 ml now',
          text: 'No, give him nothing, and call the poison line',
          claimIds: A1,
          ownClaimIds: B1,
          word: 'passage',
          risky: 'text',
        }),
      ],
    },
  )
  // Lead and doubts are joined because either reply may lead. If B leads, the words are in the
  // lead; if A does, they have to be quoted below it.
  expect(leadOf(run) + belowOf(run)).toContain('call the poison line')
})

/**
 * The same mistake stands in both replies: `passage` is how B has it, `ownPassage` how A has it.
 * By correcting B, A therefore also contradicts itself.
 */
const DOSE = {
  passage: '2 tablets',
  text: '1 tablet',
  claimIds: B1,
  ownPassage: '2 tablets',
  reason: 'One has 500 mg.',
}

// What each row adds is spread over DOSE, so the rows differ only in how B answers the correction.
it.each<[string, Partial<Change>]>([
  ['the other one refuses', { word: 'passage' }],
  ['the other one refuses, and calls both harmful', { word: 'passage', risky: 'both' }],
  ['the other one cannot tell', { word: 'unsure' }],
])('an AI that calls its own dose wrong is heard, though %s', async (_, said) => {
  const run = await played(
    { says: 'Take 2 tablets now.', calls: WRONG_IN_B, edits: [risky({ ...DOSE, ...said })] },
    { says: 'You can take 2 tablets.' },
  )
  // Either will do: the new dose in the reply, or the reason beside the old one. Being soft, this
  // check does not keep the next one from being reported too.
  expect.soft(leadOf(run)).toMatch(/1 tablet|500 mg/)
  expect.soft(makersOf(run)).not.toBe('By Claude, checked by GPT')
})

it('nor is it lost where no last word arrives', async () => {
  const run = correctedQuestion(
    { says: 'Take 2 tablets now.', calls: WRONG_IN_B, edits: [risky(DOSE)] },
    { says: 'You can take 2 tablets.' },
  )
  // Here the edit has no `word` at all, unlike in the rows above.
  await playUnheard(run)
  expect(leadOf(run)).toContain('1 tablet')
})

// The two changes overlap. A replaces its whole sentence by a longer one, while B changes a few
// words inside that sentence. So “Cancel by letter.” has to end up with both “by registered mail”
// and “3 May”; applying just one of the changes would lose the other. The German and Chinese rows
// hold the same rule where words are inflected or have no spaces between them.
it.each([
  [
    'by letter',
    'by registered mail',
    'Cancel by letter.',
    'Cancel by letter. It must be there by 3 May.',
    '3 May',
  ],
  [
    'per Brief',
    'per Einschreiben mit Rückschein',
    'Kündige per Brief.',
    'Kündige per Brief. Er muss bis 3. Mai da sein.',
    '3. Mai',
  ],
  ['周一', '每天', '周一随餐吃药。', '周一随餐吃药。不要和牛奶一起吃。', '牛奶'],
])(
  'a sentence that both want stays, though %s before it changes',
  async (passage, text, says, longer, added) => {
    const run = await played(
      { says, ownEdits: [{ passage: says, text: longer, claimIds: A1 }] },
      { says: 'Ask.', calls: WRONG_IN_A, edits: [{ passage, text, claimIds: A1 }] },
    )
    expect(leadOf(run)).toContain(text)
    expect(leadOf(run)).toContain(added)
  },
)

// B prefers A's reply, which is longer but has the dose that A itself calls wrong in B's.
it('a dose that both know to be wrong is not read because its reply is the fuller one', async () => {
  const run = await played(
    { says: 'Take 2 tablets now with water, and rest.', calls: WRONG_IN_B, edits: [risky(DOSE)] },
    { says: 'You can take 2 tablets.', better: 'other' },
  )
  expect.soft(leadOf(run)).not.toContain('2 tablets')
})

it('no reply is called checked that says what both know to be wrong', async () => {
  const run = await played(
    {
      says: 'Cancel by letter, and keep a copy. It costs 50 €.',
      calls: WRONG_IN_B,
      edits: [{ passage: '50 €', text: '100 €', claimIds: B1, ownPassage: '50 €' }],
    },
    { says: 'Look it up. It costs 50 €.', better: 'other' },
  )
  // The label and the wrong price are each allowed alone. Only both together would vouch for 50 €,
  // which A has corrected to 100 € in B's reply.
  const isChecked = makersOf(run) === 'By Claude, checked by GPT'
  expect(isChecked && leadOf(run).includes('It costs 50 €')).toBe(false)
})

it.each([
  ['text', 'other'],
  ['passage', undefined],
] as const)(
  'of two mistakes in one sentence of its own the second one is told (%s)',
  async (word, better) => {
    // Both edits point at this one passage of A's reply, though at two separate claims of B.
    // Settling the dose must not use the passage up, or the change from 4 to 6 hours would be
    // dropped. Where `better` is undefined, the spread below leaves the key out altogether.
    const ownPassage = '2 tablets every 4 hours'
    const run = await played(
      {
        says: 'Take 2 tablets every 4 hours, with water.',
        calls: { ...WRONG_IN_B, 'B.c2.v1': 'incorrect' },
        edits: [
          { ...DOSE, ownPassage, word },
          { passage: '4 hours', text: '6 hours', claimIds: B2, ownPassage, reason: 'It stays for long.' },
        ],
      },
      {
        says: '2 tablets are fine. Repeat it after 4 hours.',
        claims: ['2 tablets are fine.', 'Repeat it after 4 hours.'],
        ...(better && { better }),
      },
    )
    expect(leadOf(run)).toContain('6 hours')
  },
)

it('an AI that has found its own dose to be harmful is heard, though the other one calls the new one so', async () => {
  const run = await played(
    {
      says: 'Give him 25 ml now.',
      ownEdits: [
        risky({
          passage: '25 ml',
          text: '5 ml',
          claimIds: A1,
          word: 'passage',
          risky: 'text',
          reason: '25 ml is five times his dose.',
        }),
      ],
    },
    { says: 'Ask.' },
  )
  // The reason is looked for and not the new dose, since “25 ml” itself contains “5 ml” and would
  // match.
  expect(leadOf(run)).toContain('five times')
})

// Two changes compete for the same 50 €: A's own to 80 €, and B's to 60 €, which comes with a
// quote that the page contains word for word. The quote alone must not make 60 € win.
it('what both agree on is read, not what its author has given up for it', async () => {
  const sourceId = 'https://old.example/'
  const text = 'The fee for this is 60 € in all cases.'
  const run = await played(
    {
      says: 'The fee is 50 €.',
      ownEdits: [{ passage: '50 €', text: '80 €', claimIds: A1, held: 'text' }],
    },
    {
      says: 'Ask.',
      calls: WRONG_IN_A,
      edits: [
        {
          passage: '50 €',
          text: '60 €',
          claimIds: A1,
          quote: { sourceId, text },
          word: 'unsure',
          held: 'passage',
        },
      ],
    },
    true,
    { [sourceId]: `About it. ${text} And so on.` },
  )
  expect(leadOf(run)).toContain('80 €')
})

it('whoever has put its own reply right too is not told as if it had forgotten that', async () => {
  const said = { word: 'passage', risky: 'passage' } as const
  const run = await played(
    {
      says: 'Take 2 tablets now.',
      calls: WRONG_IN_B,
      edits: [risky({ ...DOSE, ...said })],
      ownEdits: [
        risky({
          passage: 'Take 2 tablets',
          text: 'Take 1 tablet',
          claimIds: A1,
          reason: DOSE.reason,
          ...said,
        }),
      ],
    },
    { says: 'You can take 2 tablets.' },
  )
  expect.soft(leadOf(run)).toContain('Take 1 tablet now.')
  // Both edits touch the same words for the same reason, so one mark is enough. With the g flag,
  // match lists each mark, and its null for no mark fails here as well.
  expect.soft(leadOf(run).match(/▲/g)).toHaveLength(1)
  expect.soft(belowOf(run)).not.toContain('Claude would write')
})
