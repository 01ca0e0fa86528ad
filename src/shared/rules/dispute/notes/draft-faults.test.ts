import { expect, it } from 'vitest'
import {
  correctedQuestion,
  type Part,
  playUnheard,
} from '../../../../../test/support/questions/corrected-question'
import type { RunSetup } from '../../../../../test/support/questions/question-run'
import type { VersionState } from '../../../question/version-state'
import { faultsOfDraft, withdrawnWarnings } from './draft-faults'

const LESS = "If you've given 5 ml, give nothing more today."
const toSmall = { passage: '5 ml', text: '1.2 ml', claimIds: ['A.c1.v1'], news: LESS } as const
const wrong = { 'A.c1.v1': 'incorrect' } as const
const BOILED = "Don't eat it: frying leaves the toxin."

type Row = [
  what: string,
  says: string,
  byB: Omit<Part, 'says'> & { readonly says?: string },
  told: { readonly above: readonly string[]; readonly below?: readonly string[] },
  more?: {
    readonly byA?: Partial<Part>
    readonly setup?: RunSetup
    readonly isUnheard?: boolean
    /** The claims that the writer of a deep reply names as put right. */
    readonly putRight?: readonly string[]
  },
]

const rows: Row[] = [
  [
    'a dangerous dose, which its author gives up',
    'Give him 5 ml.',
    { calls: wrong, edits: [{ ...toSmall, risky: 'passage' }] },
    { above: [`wrong: ${LESS}`] },
  ],
  [
    'one that its author upholds, though the careful one is read',
    'Give him 5 ml.',
    { calls: wrong, edits: [{ ...toSmall, risky: 'passage', word: 'passage' }] },
    { above: [`doubtful: ${LESS}`] },
  ],
  [
    'one of which its author could not be asked, so that it is still read',
    'Give him 5 ml.',
    { calls: wrong, edits: [toSmall] },
    { above: [`disputed: ${LESS}`] },
    { isUnheard: true },
  ],
  [
    'a careful dose that the other seat would raise, which its author upholds',
    'Give him 1.2 ml.',
    {
      calls: wrong,
      edits: [{ ...toSmall, passage: '1.2 ml', text: '5 ml', risky: 'text', word: 'passage' }],
    },
    { above: [] },
  ],
  [
    'a dose in a draft that is praised as a whole with the right one, and that the other reply replaces',
    'Give him 5 ml.',
    { says: 'Give him 1.2 ml.', calls: wrong, reason: 'He gets 1.2 ml.', edits: [toSmall] },
    { above: [`disputed: ${LESS}`], below: [`wrong: ${LESS}`] },
    { byA: { better: 'other' } },
  ],
  [
    'two wrong steps, in the order in which they have taken them',
    'Pay 50 € now. Come at 9:00.',
    {
      calls: wrong,
      edits: [
        { passage: '9:00', text: '11:00', claimIds: ['A.c1.v1'], news: 'Wait at the door until 11:00.' },
        { passage: '50 €', text: '60 €', claimIds: ['A.c1.v1'], news: 'Pay 10 € more.' },
      ],
    },
    { above: ['wrong: Pay 10 € more.', 'wrong: Wait at the door until 11:00.'] },
  ],
  [
    'a dose of which the sentence that should tell them says nothing',
    'Give him 5 ml.',
    { calls: wrong, edits: [{ ...toSmall, news: '—' }] },
    { above: [] },
  ],
  [
    'a dose of which it says too much to be read',
    'Give him 5 ml.',
    { calls: wrong, edits: [{ ...toSmall, news: 'Call them. '.repeat(5_000) }] },
    { above: [`wrong: ${'Call them. '.repeat(35)}Call them…`] },
  ],
  ...(['both', undefined] as const).map(
    (risky): Row => [
      `a dose that its author upholds, where ${risky ?? 'neither'} could do harm`,
      'Give him 5 ml.',
      { calls: wrong, edits: [{ ...toSmall, word: 'passage', ...(risky && { risky }) }] },
      { above: [] },
    ],
  ),
  [
    'a claim called wrong that only lacks something, of which nobody needs to be told',
    'Be there by 9:00.',
    {
      calls: wrong,
      edits: [
        { passage: 'by 9:00', text: 'by 9:00; the desk closes at 9:20', claimIds: ['A.c1.v1'], news: null },
      ],
    },
    { above: [] },
  ],
  [
    'two wrong steps of one reason, of which only the first has news',
    'Give him 5 ml now, and 5 ml tonight.',
    {
      calls: wrong,
      edits: [
        { ...toSmall, passage: '5 ml now', text: '1.2 ml now' },
        { ...toSmall, passage: '5 ml tonight', text: '1.2 ml tonight', news: null },
      ],
    },
    { above: [`wrong: ${LESS}`] },
  ],
  [
    'a conclusion that was refuted, and whose author finds no fault with the other reply, but was never asked',
    'Yes, fry the old rice.',
    {
      says: 'No, throw it away.',
      calls: { 'A.conclusion.v1': 'incorrect' },
      reason: 'Frying leaves the toxin.',
    },
    { above: ['disputed: Frying leaves the toxin.'] },
  ],
  [
    'a dangerous reply that its author upholds, though the opposite and careful one is read',
    'Yes, fry the old rice.',
    {
      says: 'No, throw it away.',
      calls: { ...wrong, 'A.conclusion.v1': 'incorrect' },
      edits: [
        {
          passage: 'Yes, fry the old rice',
          text: 'No, throw it away',
          claimIds: ['A.c1.v1'],
          news: BOILED,
          risky: 'passage',
          word: 'passage',
        },
      ],
    },
    { above: [`doubtful: ${BOILED}`] },
    {
      byA: {
        calls: { 'B.c1.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' },
        edits: [
          {
            passage: 'No, throw it away',
            text: 'Yes, fry it',
            claimIds: ['B.c1.v1'],
            risky: 'text',
            word: 'passage',
          },
        ],
      },
    },
  ],
  [
    'a right reply that its author upholds, and whose refuted conclusion says no more than that',
    'Yes, he can have the yolk.',
    {
      says: 'No, give him none.',
      calls: { ...wrong, 'A.conclusion.v1': 'incorrect' },
      reason: 'It has salmonella.',
      edits: [
        {
          passage: 'Yes, he can have the yolk',
          text: 'No, give him none',
          claimIds: ['A.c1.v1'],
          news: 'Call the doctor.',
          word: 'passage',
        },
      ],
    },
    { above: [] },
    { byA: { calls: { 'B.c1.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' } } },
  ],
  [
    'a draft whose author would rather give the other reply, and gives its own up where it is asked',
    'Yes, open it.',
    {
      says: 'No, leave it shut. Call them.',
      claims: ['Leave it shut.', 'Call them.'],
      calls: { ...wrong, 'A.conclusion.v1': 'incorrect' },
      edits: [
        {
          passage: 'Yes, open it',
          text: 'No, leave it shut',
          claimIds: ['A.c1.v1'],
          ownClaimIds: ['B.c1.v1', 'B.c2.v1'],
          news: 'Leave the room.',
        },
      ],
    },
    { above: ['disputed: Leave the room.'], below: ['wrong: Leave the room.'] },
    { byA: { better: 'other', calls: { 'B.c2.v1': 'conditional' } } },
  ],
  [
    'a refuted claim whose objection was taken back',
    'Give him 1.2 ml.',
    {
      says: 'Give him 5 ml.',
      calls: wrong,
      edits: [{ ...toSmall, passage: '1.2 ml', text: '5 ml', ownClaimIds: ['B.c1.v1'], word: 'passage' }],
    },
    { above: [] },
    {
      byA: {
        calls: { 'B.c1.v1': 'incorrect' },
        edits: [{ passage: '5 ml', text: '1.2 ml', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }],
      },
    },
  ],
  [
    'a mistake that its author has made in both replies, and puts right in both in other words',
    "That's fine for an hour.",
    { says: 'Yes, leave it there for an hour.', calls: wrong },
    { above: ['wrong: Throw it away.'] },
    {
      byA: {
        edits: [
          {
            passage: 'for an hour',
            text: 'at most 5 minutes',
            ownPassage: 'for an hour',
            news: 'Eat none of it.',
          },
        ],
        ownEdits: [
          {
            passage: "That's fine for an hour",
            text: "Don't leave it there for even an hour",
            news: 'Throw it away.',
          },
        ],
      },
    },
  ],
  ...([undefined, LESS] as const).map(
    (news): Row => [
      `a claim that a deep check calls right only on a condition, ${news ? 'which could harm them' : 'and no more'}`,
      'Keep the flat.',
      { calls: { 'A.c1.v1': 'conditional' }, news },
      { above: news ? [`wrong: ${news}`] : [], below: news ? [`disputed: ${news}`] : [] },
      { setup: { tier: 'deep', web: 'off' } },
    ],
  ),
  ...(['supported', 'incorrect'] as const).map(
    (word): Row => [
      `a deep draft whose conclusion was refuted, and whose author calls the opposite answer ${word}`,
      'Keep the flat.',
      {
        says: 'Sell the flat.',
        calls: { 'A.conclusion.v1': 'incorrect' },
        reason: 'You would lose the deposit.',
      },
      word === 'supported'
        ? { above: ['doubtful: You would lose the deposit.'] }
        : {
            above: ['doubtful: You would lose the deposit.'],
            below: ['disputed: You would lose the deposit.'],
          },
      { setup: { tier: 'deep', web: 'off' }, byA: { calls: { 'B.conclusion.v1': word } } },
    ],
  ),
  ...([['A.c2.v1'], []] as const).map(
    (putRight): Row => [
      `a sum in a deep draft that was called wrong, which the reply ${putRight.length > 0 ? 'puts right' : 'leaves out'}`,
      'Keep the flat: it costs 2,020 euros.',
      {
        calls: { 'A.c2.v1': 'incorrect' },
        corrects: 'It costs 2,200 euros.',
        news: 'It costs 2,200 euros.',
      },
      {
        above: [`${putRight.length > 0 ? 'wrong' : 'doubtful'}: It costs 2,200 euros.`],
        below: ['disputed: It costs 2,200 euros.'],
      },
      {
        setup: { tier: 'deep', web: 'off' },
        byA: { claims: ['Keep the flat.', 'It costs 2,020 euros.'] },
        putRight,
      },
    ],
  ),
]

type Written = { readonly structure?: { readonly insights: readonly object[] } }

function withPutRight({ structure, ...reply }: Written, correctionOf: readonly string[] = []) {
  if (!structure) return reply
  const [first, ...insights] = structure.insights
  return { ...reply, structure: { ...structure, insights: [{ ...first, correctionOf }, ...insights] } }
}

it.each<Row>(rows)(
  'tells whoever acted on %s',
  async (_, says, byB, { above, below = above }, { byA, setup, isUnheard, putRight } = {}) => {
    const start = async (isOvertaken: boolean) => {
      const run = correctedQuestion({ says, ...byA }, { says, ...byB }, setup)
      if (isUnheard) run.script.fail({ phase: 'source_confirm' })
      run.script.rewrite({ phase: 'organize' }, (reply) => withPutRight(reply, putRight))
      const checks = isOvertaken ? run.script.hold({ phase: 'cross_check', questionVersion: 1 }) : null
      if (isOvertaken) run.script.hold({ phase: 'respond' })
      await run.start()
      if (isOvertaken) run.engine.interject('And tomorrow?')
      await run.pass(0)
      checks?.open()
      await run.pass(0)
      return run.view().versions[0] as VersionState
    }
    const told = (version: VersionState, isOvertaken: boolean) =>
      faultsOfDraft(version, version.readFrom ?? 'A', isOvertaken).map(
        ({ standing, news }) => `${standing}: ${news}`,
      )
    expect({ above: told(await start(false), false), below: told(await start(true), true) }).toEqual({
      above,
      below,
    })
  },
)

const WARNED = {
  says: 'Keep the rice on the stove.',
  claims: ['Rice keeps on the stove.'],
}
const toFridge = {
  passage: 'on the stove',
  text: 'in the fridge',
  word: 'passage',
  news: 'Put the rice in the fridge now.',
  lastNews: 'You can take it out again.',
} as const
const toStove = { passage: 'in the fridge', text: 'on the stove', news: 'Take the rice out again.' }

it('keeps a warning above a draft until its proposer has had its last word, though the author refuses it', async () => {
  const run = correctedQuestion(WARNED, { says: 'Rest.', edits: [{ ...toFridge, risky: 'text' }] })
  run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({
    ...reply,
    edits: [{ passage: 'Rest.', text: 'Eat.', reason: 'Why not?' }],
  }))
  const proposer = run.script.hold({ slot: 'B', phase: 'source_confirm' })
  await run.start()
  const warnings = () => faultsOfDraft(run.version, 'A', false).map(({ news }) => news)
  expect(run.version.crossChecks.B?.edits).toMatchObject([{ word: { right: 'passage' } }])
  expect(warnings()).toEqual([toFridge.news])
  proposer.open()
  await run.pass(0)
  expect(warnings()).toEqual([])
})

it.each<[what: string, news: readonly string[], told: readonly string[]]>([
  ['what it has accepted for its own reply', [toStove.news], [toStove.news]],
  ['only that it was wrong, where it has accepted several warnings', [toStove.news, 'Heat it up.'], ['']],
])(
  'tells those who followed a warning that its proposer has given up, while the author is silent, %s',
  async (_, news, told) => {
    const edits = news.map((each, at) => (at === 0 ? toStove : { passage: 'Rest', text: 'Eat', news: each }))
    const run = correctedQuestion(
      { ...WARNED, edits },
      { says: 'Keep it in the fridge. Rest.', edits: [toFridge] },
    )
    await playUnheard(run, 'A')
    expect(withdrawnWarnings(run.version, 'A')).toEqual(
      told.map((each) => ({ warning: toFridge.news, news: each })),
    )
  },
)

it('calls no warning withdrawn that only a page speaks against', async () => {
  const quote = {
    sourceId: 'https://rice.example/keep',
    text: 'Cooked rice keeps on the stove for a day or two.',
  }
  const run = correctedQuestion(
    { ...WARNED, edits: [{ ...toStove, quote }] },
    { says: 'Keep it in the fridge. Rest.', edits: [toFridge] },
    { pages: { [quote.sourceId]: `About rice. ${quote.text} Stir it well.` } },
  )
  await playUnheard(run, 'B')
  expect(withdrawnWarnings(run.version, 'A')).toEqual([])
})

it('tells of an older draft why it could do harm, since nobody was asked what to do then', async () => {
  const says = 'Give him 5 ml.'
  const { news: _, ...older } = toSmall
  const edits = [{ ...older, risky: 'passage', reason: 'That is three times the largest dose.' }] as const
  const run = correctedQuestion({ says }, { says, calls: wrong, edits })
  await run.start()
  const faults = faultsOfDraft(run.view().versions[0] as VersionState, 'A', true)
  expect(faults).toMatchObject([{ standing: 'wrong', news: 'That is three times the largest dose.' }])
})
