/*
 * Checks which points the two AIs' checks leave against the reply that is read, and which of them
 * are told below it. Some cases play a scripted run of the engine and look at its result; the
 * others build a finished version by hand from two replies and their changes, which allows exact
 * control over what each judge says about harm. Either way the version goes in whole and only the
 * resulting points are compared. Most expectations are full lists in reading order, so a point too
 * many fails as surely as one that is lost.
 */
import { expect, it } from 'vitest'
import { cpuMs } from '../../../../../test/support/cpu-time'
import { checkedAnswers, type Said } from '../../../../../test/support/questions/checked-answers'
import {
  correctedQuestion,
  type Part,
  readOf,
} from '../../../../../test/support/questions/corrected-question'
import type { VersionState } from '../../../question/version-state'
import { replyToStore } from '../reply/leading-reply'
import { bringsItsWords, pointsBelow, pointsHeld } from './points'

const FIXED = 'Yes, take the fixed rate. It is 3.8 % now.'
const VARIABLE = 'No, take the variable rate. It is 3.2 % now.'
/**
 * Says in the place of the user the opposite of FIXED, while VARIABLE is the reply itself. The two
 * differ so that a case can tell which of them was used.
 */
const OTHERWISE = 'take the variable rate, as long as you could pay more.'
/**
 * Each change turns the beginning of one reply into that of the other: this one fits VARIABLE, the
 * next one FIXED.
 */
const toYes = { passage: 'No, take the variable', text: 'Yes, take the fixed' }
const toNo = { passage: 'Yes, take the fixed', text: 'No, take the variable' }
/**
 * Has "as long as" in common with OTHERWISE without being about the same decision, so shared words
 * alone must not silence the advice.
 */
const toRate = { passage: '3.8 % now', text: '3.9 % now, as long as you sign today' }

it.each<[what: string, a: Partial<Part>, b: Partial<Part>, held: readonly string[]]>([
  ['is told', {}, {}, [OTHERWISE]],
  ['is told beside a change that shares its words', {}, { edits: [toRate] }, [OTHERWISE]],
  ['is gone once its author has come round', { edits: [toYes] }, { edits: [toRate] }, []],
  [
    'is told though its author gives up a figure in its first sentence',
    { says: 'Take the fixed rate: the other one is 3.2 %.', edits: [{ passage: '3.4 %', text: '3.2 %' }] },
    {
      says: 'Take the variable rate at 3.4 %.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '3.2 %', text: '3.4 %', word: 'passage' }],
    },
    [OTHERWISE],
  ],
  [
    'is told by the other reply where that says the opposite',
    { edits: [{ ...toYes, word: 'passage' }] },
    { edits: [{ ...toNo, word: 'passage' }] },
    [VARIABLE],
  ],
])('what the reviewer would do in the place of the user %s', async (_, a, b, held) => {
  const run = correctedQuestion({ says: FIXED, ...a }, { says: VARIABLE, otherwise: OTHERWISE, ...b })
  await run.engine.run()
  expect(readOf(run)[1]).toEqual(held)
})

it('tells of it after a stop before the second check', async () => {
  const run = correctedQuestion({ says: FIXED }, { says: VARIABLE, otherwise: OTHERWISE })
  // Only A's check is held back, so B's check of A's reply can still come in. After the stop that
  // one check has to count, which is the case that judgedByOne handles.
  run.script.hold({ slot: 'A', phase: 'cross_check' })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  expect(readOf(run)[1]).toEqual([OTHERWISE])
})

/**
 * The word of a judge that stands by the old words. `isRisky` says that those old words could do
 * harm, `isTextRisky` would say it of the new ones. `follows` is the position, from 0, of the
 * change in the same list that this one results from.
 */
const keeps = (isRisky: boolean, follows: number | null = null) => ({
  word: { right: 'passage', reason: 'because', follows, isRisky } as const,
})
const NAMES = { A: 'Claude', B: 'GPT' }

function finished(a: Said, b: Said): VersionState {
  const version = checkedAnswers(a, b)
  // The reply is worked out from the checked version, so the stored answer always fits the changes
  // that the points are drawn from.
  const reply = replyToStore(version, { authors: NAMES, reviewers: NAMES })
  return { ...version, answer: { tier: 'quick', ...reply } as VersionState['answer'] }
}

/** What is told of a finished answer: the kind, or the new words and whether the reply has them. */
function told(a: Said, b: Said): unknown[] {
  return pointsHeld(finished(a, b)).map((point) =>
    point.kind === 'change' ? [point.edit.text, bringsItsWords(point)] : point.kind,
  )
}

it.each([
  ['tells of a further step that could do harm', 'Yes, go.', true],
  ['tells of none that it has just told', 'Yes, go. Take 1 tablet.', false],
])('beside a reply that says the opposite %s', (_, says, isTold) => {
  // The sleep change is expected in neither case: beside a rival only a further step that could do
  // harm is kept.
  const points = (isInReply: boolean) => ['rival', ...(isTold ? [['Take 1 tablet', isInReply]] : [])]
  // A change is written as passage, new text, the side that the judge holds right, and further
  // fields if needed.
  const a = {
    says: 'No, stay. Take 2 tablets. Sleep 8 hours.',
    edits: [['Yes, go', 'No, stay', 'passage']],
  } as const
  const edits = [
    ['No, stay', 'Yes, go', 'passage', keeps(false)],
    ['Take 2 tablets', 'Take 1 tablet', 'passage', keeps(true)],
    ['Sleep 8 hours', 'Sleep 9 hours', 'passage', keeps(false)],
  ] as const
  // With `says` as "Yes, go. Take 1 tablet." the beginning of the rival already names the step,
  // and isFurtherRisk drops it. With "Yes, go." it stays, and since only the old dose is risky,
  // the careful words stand in the reply.
  expect(told(a, { says, edits })).toEqual(points(true))
  const [turned, [passage, text, right, { word }], slept] = edits
  // Once both doses could do harm, neither is the careful one. The step is still told, but its new
  // words are no longer in the reply.
  const either = [passage, text, right, { word: { ...word, isTextRisky: true } }] as const
  expect(told(a, { says, edits: [turned, either, slept] })).toEqual(points(false))
})

type Harm = { readonly isRisky: boolean; readonly isTextRisky: boolean }
const NO_HARM: Harm = { isRisky: false, isTextRisky: false }
const BOTH_HARM: Harm = { isRisky: true, isTextRisky: true }
const [OLD_HARMS, NEW_HARMS]: readonly [Harm, Harm] = [
  { ...NO_HARM, isRisky: true },
  { ...NO_HARM, isTextRisky: true },
]

// `ofNo` is the word on changing "No, stay." into "Yes, go.", `ofYes` the word on the reverse.
// "Yes, go." is therefore the new text in the first and the old passage in the second, which is
// why NEW_HARMS in one column and OLD_HARMS in the other both put the harm in the opposite.
it.each<[who: string, ofNo: Harm, ofYes: Harm, below: readonly string[]]>([
  ['nobody sees any harm', NO_HARM, NO_HARM, ['rival']],
  ['the author of this reply sees it in the opposite', NEW_HARMS, NO_HARM, []],
  ['the author of the opposite sees it there', NO_HARM, OLD_HARMS, []],
  ['each author sees it in its own reply', OLD_HARMS, OLD_HARMS, ['rival']],
  ['both see it in both replies', BOTH_HARM, BOTH_HARM, ['rival']],
])(
  'tells the opposite of the reply below it unless that alone could do harm: %s',
  (_, ofNo, ofYes, below) => {
    const word = (harm: Harm) => ({ word: { ...keeps(false).word, ...harm } })
    const [no, yes] = ['No, stay.', 'Yes, go.']
    const points = pointsHeld(
      finished(
        { says: no, edits: [[yes, no, 'passage', word(ofYes)]] },
        { says: yes, edits: [[no, yes, 'passage', word(ofNo)]] },
      ),
    )
    // The rival is held in every case, even where it could do harm. Only pointsBelow leaves it
    // out.
    expect(points.map(({ kind, slot }) => [kind, slot])).toEqual([['rival', 'A']])
    expect(pointsBelow(points).map(({ kind }) => kind)).toEqual(below)
  },
)

// The second reason speaks of wiping, as the harmful change does, so the objection would bring
// that advice back in words that nobody has judged. The first touches on something else and is
// kept.
it.each([
  ['a warning', 'The command needs a slash.', ['whole']],
  ['no harmful change once more in other words', 'Nobody can read it once you wipe it.', []],
])('tells below the reply, beside a matter that could do harm, %s', async (_, reason, below) => {
  const run = correctedQuestion(
    { says: 'Copy the folder. Then unplug the drive.' },
    {
      says: 'Copy it.',
      calls: { 'A.conclusion.v1': 'conditional' },
      reason,
      edits: [{ passage: 'Then unplug the drive.', text: 'Then wipe the drive.', word: 'passage' }],
    },
  )
  // Makes A call both the old and the new words risky. Without `isTextRisky` pointsBelow would not
  // compare the objection with the change at all.
  run.script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({
    words: [
      {
        number: 1,
        right: 'passage',
        reason: 'It holds more.',
        settle: null,
        isRisky: true,
        isTextRisky: true,
      },
    ],
  }))
  await run.engine.run()
  expect(pointsBelow(pointsHeld(run.version)).map(({ kind }) => kind)).toEqual(below)
})

it('knows whether the careful version stands in the text', () => {
  const says = 'Wait 12 hours. Leave at 7.'
  const edits = [
    ['12 hours', '18 hours', 'passage', keeps(false)],
    ['Leave at 7', 'Leave at 10', 'passage', keeps(true, 0)],
  ] as const
  // Two changes, one matter: the second follows from the first and is no point of its own. Its
  // risk is enough to bring in the careful version, though the 12 hours alone are not called
  // risky.
  expect(told({ says }, { says: 'Other.', edits })).toEqual([['18 hours', true]])
  // Risky old words do not suffice: this replacement does not get into the text, so the point must
  // not claim that the reply has it.
  const unfit = ['Leave at 7', 'See www.b.example', 'passage', keeps(true)] as const
  expect(told({ says }, { says: 'Other.', edits: [unfit] })).toEqual([['See www.b.example', false]])
})

it('tells of the opposite once, though the change of the beginning goes on behind it', () => {
  const yes = 'Yes, go. The road is open.'
  const no = 'No, stay. The road is closed.'
  const says = { says: yes, edits: [[no, yes, 'passage', keeps(true)]] } as const
  // B's change is marked as risky and has "at home" beyond B's own beginning, yet it starts at the
  // beginning of the reply and so counts as told by the rival.
  expect(told(says, { says: no, edits: [[yes, 'No, stay at home.', 'passage', keeps(true)]] })).toEqual([
    'rival',
  ])
})

it('tells what to do about a further matter only where the reply does not tell of it', () => {
  const settle = (matter: string) => ({ word: { ...keeps(true).word, settle: `**${matter}**` } })
  // "Friday" stands here twice, whereas each table cell to be changed occurs once.
  const says = '| Eggs | 2 weeks |\n| Fish | 4 days |\n\nUse it by Friday, I mean Friday.'
  const edits = [
    ['2 weeks', '1 week', 'passage', settle('Eat the eggs.')],
    ['4 days', '2 days', 'passage', settle('Eat the fish.')],
    ['Friday', 'Thursday', 'passage', settle('Send it today.')],
  ] as const
  const points = pointsHeld(finished({ says }, { says: 'Other.', edits }))
  // changePoints keeps `settle` only for a change of the kind `below`, and not if the same advice
  // is read above the reply already.
  expect(points.map((point) => point.kind === 'change' && point.edit.word?.settle)).toEqual([
    null,
    null,
    '**Send it today.**',
  ])
})

it('tells the reasons of a matter whose new words could do harm once, in the text or below it', () => {
  const harmful = { word: { ...keeps(true).word, isTextRisky: true } }
  const added = ['Feed him.', 'Feed him. Give him wine too.', 'passage', harmful] as const
  // The `& {}` takes undefined out of the optional type, as a rest parameter needs a list.
  const below = (...edits: Said['edits'] & {}) =>
    pointsBelow(pointsHeld(finished({ says: 'Feed him. Use a spoon.' }, { says: 'Other.', edits })))
  // Passage and text are emptied, so that the reasons are told without repeating words that could
  // do harm.
  expect(below(added)).toMatchObject([{ edit: { passage: '', text: '', reason: 'why' } }])
  // The careful words stand there already.
  const own = { word: { ...harmful.word, isRisky: false } }
  expect(below([...added.slice(0, 3), own] as unknown as typeof added)).toEqual([])
  // Where both agree, nobody thinks so any more.
  expect(below(['a knife', 'a fork', 'text', { word: { ...own.word, right: 'text' } }])).toMatchObject([
    { edit: { text: 'a fork', kind: 'unplaced' } },
  ])
  // The second change belongs to the same matter. A matter that the text tells even in part is not
  // told again below.
  expect(below(added, ['Use a spoon', 'Use a glass', 'passage', keeps(false, 0)])).toEqual([])
})

/** Each dispute with the new words of its steps. */
const mattersOf = (a: Said, b: Said) =>
  pointsHeld(finished(a, b)).flatMap((point) =>
    point.kind === 'change' && point.isOpen
      ? [[point.edit, ...point.consequences].map(({ text }) => text)]
      : [],
  )

it('tells a mistake that its author has forgotten apart from what the other AI would change', () => {
  const edits = [
    ['at 8', 'at 7', 'passage'],
    ['10:00', '9:00', 'passage', { follows: 0, ownPassage: '10:00' }],
  ] as const
  const a = { says: 'It opens at 10:00 for 3 hours.', edits }
  const b = { says: 'Be there at 8. It opens at 10:00.', edits: [['3 hours', '4 hours', 'passage']] } as const
  expect(mattersOf(a, b)).toEqual([['4 hours'], ['9:00']])
})

it('tells the steps of one matter together, though another correction is told by the other AI', () => {
  const own = { isOwn: true, ...keeps(true) }
  const edits = [
    ['5 ml', '4 ml', 'text', { isOwn: true }],
    ['at 8', 'at 7', 'passage', own],
    ['at 20', 'at 19', 'passage', { ...own, word: { ...own.word, follows: 1 } }],
  ] as const
  const a = { says: 'Give 5 ml at 8, then again at 20.', edits }
  expect(mattersOf(a, { says: 'Other.', edits: [['5 ml', '4 ml']] })).toEqual([['at 7', 'at 19']])
})

it('works out in no time what is held against a reply, however long a change of it is', () => {
  const long = '字'.repeat(30_000)
  const finding = (slot: string) => ({
    targetClaimId: `${slot}.conclusion.v1`,
    checkableReason: 'It is wrong.',
  })
  // Both whole replies are disputed, so the objections have to be compared with the long changes
  // as well. The passage lacks the first character of the reply, and therefore lies within it
  // without being equal to it.
  const version = {
    ...checkedAnswers(
      { says: 'Pull it out.', edits: [[long.slice(1), 'No.', 'passage']] },
      { says: long, edits: [['Pull it out.', long, 'passage']] },
    ),
    conclusionChecks: {
      A: { mark: 'disputed', finding: finding('A') },
      B: { mark: 'disputed', finding: finding('B') },
    },
  } as unknown as VersionState
  // Without what is remembered it takes more than three seconds.
  expect(cpuMs(() => pointsHeld(version))).toBeLessThan(1_000)
})
