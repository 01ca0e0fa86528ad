/*
 * Checks what `sinceRead` reports to someone who wrote on from a draft that has changed since:
 * `now` holds the new wording as short sentences, `before` the words that stood there, and null
 * means that there is nothing to tell. The first tests build a version with `checkedAnswers` and
 * set `readFrom` to the seat whose draft was read. The last two drive a `QuestionRun` and hold
 * single phases, so that a message arrives at a chosen moment. There the order of holding,
 * starting and interjecting decides the result.
 */
import { expect, it } from 'vitest'
import { checkedAnswers, type Proposed } from '../../../../../test/support/questions/checked-answers'
import { correctedQuestion } from '../../../../../test/support/questions/corrected-question'
import { QuestionRun } from '../../../../../test/support/questions/question-run'
import type { JudgesWord } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { replyToStore } from '../reply/leading-reply'
import { sinceRead } from './since-read'

const YES = 'Yes, go at 8 am. You need 12 hours.'
const NO = 'No, go at 11 am. You need 18 hours.'
/**
 * The two changes mirror each other: `toNo` is proposed for the reply `YES`, `toYes` for the reply
 * `NO`.
 */
const toNo = ['Yes, go at 8 am', 'No, go at 11 am'] as const
const toYes = ['No, go at 11 am', 'Yes, go at 8 am'] as const
/**
 * Builds the judgement on a change. `right` says whether the new `text` or the old `passage`
 * holds, and `isRisky` can let the careful wording win although the author stands by its own.
 */
const word = (right: JudgesWord['right'], isRisky = false) => ({
  word: { right, reason: 'because', follows: null, isRisky, settle: '**Go at 11 am.** They disagree.' },
})

// `now` gives the whole sentence but `before` only the replaced words: "12 hours" becomes "You
// need 18 hours". Entries follow the order of the changes, not of the text, so the removed first
// sentence comes second. If the other reply takes over, both lists hold a full reply. Rows without
// the last two values expect null.
it.each<[what: string, yes: readonly Proposed[], no: readonly Proposed[], ...since: unknown[]]>([
  ['words that its author agrees to', [['12 hours', '18 hours']], [], ['You need 18 hours'], ['12 hours']],
  [
    'words that go, without those beside them, which are put right too',
    [
      ['12 hours', '18 hours'],
      ['Yes, go at 8 am. ', ''],
    ],
    [],
    ['You need 18 hours', '~~Yes, go at 8 am~~'],
    ['12 hours', 'Yes, go at 8 am. '],
  ],
  [
    'the other reply, where its author gives way',
    [toNo],
    [[...toYes, 'passage']],
    ['No, go at 11 am. You need 18 hours.'],
    [YES],
  ],
  [
    'the careful reply, though its author gives nothing up',
    [[...toNo, 'passage', word('passage', true)]],
    [[...toYes, 'passage', word('passage')]],
    [NO],
    [YES],
  ],
  ['nothing that is in dispute', [['12 hours', '18 hours', 'passage', word('passage')]], []],
  ['nothing yet, while its author thinks', [['12 hours', '18 hours', null]], []],
  ['nothing at all', [], []],
])('tells whoever wrote on of %s', (_, ofYes, ofNo, now, before) => {
  // The lists cross over, because a seat's `edits` apply to the other seat's reply: what changes
  // `YES` is proposed by the seat that says `NO`.
  const version = checkedAnswers({ says: YES, edits: ofNo }, { says: NO, edits: ofYes })
  const expected = now === undefined ? null : { now, before }
  expect(sinceRead({ ...version, readFrom: 'A' })).toEqual(expected)
  // Whoever had no draft before them has read what stands there.
  expect(sinceRead(version)).toBeNull()
})

// Several changes in one sentence give one entry. List numbers, bold marks, table bars and the
// final stop go, while code keeps its backticks. Only words without a replacement are struck
// through: "week" simply turns into "month", but "with `sudo`" appears between tildes. With
// `fitsEverywhere` a change applies to each place of the passage, so both doses become 2 ml, and
// two steps that end up alike are told once. A long sentence starts with an ellipsis shortly
// before the new words.
it.each<[what: string, says: string, edits: readonly Proposed[], now: string]>([
  [
    'once, with all that was put right in it',
    'Give it every 4 hours, up to six times a day.',
    [
      ['4', '6'],
      ['six', 'four'],
    ],
    'Give it every 6 hours, up to four times a day',
  ],
  [
    'as a step that says what it is about',
    '1. Red to the plus\n2. Black to the **minus**\n\nThen start.',
    [['the **minus**', '**bare metal**']],
    'Black to bare metal',
  ],
  [
    'as a row of a table',
    '| Food | Keeps |\n|---|---|\n| Cooked rice | 5 days |\n| Soup | 3 days |',
    [['5 days', '1 day']],
    'Cooked rice 1 day',
  ],
  [
    'with what was taken out of it, in code too',
    'Run `docker system prune -a --volumes` once a week, with `sudo`.',
    [
      ['`docker system prune -a --volumes`', '`docker system prune -a`'],
      ['week', 'month'],
      [', with `sudo`', ''],
    ],
    'Run `docker system prune -a` ~~`--volumes`~~ once a month, ~~with `sudo`~~',
  ],
  [
    'with a sign that was taken out of its code, and each word apart',
    'Run `rm -rf build/ ~/` or ask the owner to do it.',
    [
      ['`rm -rf build/ ~/`', '`rm -rf build/`'],
      ['ask the owner to do it', 'do it'],
    ],
    'Run `rm -rf build/` ~~`~/`~~ or ~~ask the owner to~~ do it',
  ],
  [
    'that was a step of its own',
    '- Cover it.\n- Pour water on it.\n- Call for help.',
    [['- Cover it.\n- Pour water on it.', '- Cover it.']],
    '~~Pour water on it~~',
  ],
  [
    'without the brackets around what is gone',
    '每天（最多六次）服用。',
    [['（最多六次）', '']],
    '每天~~最多六次~~服用',
  ],
  [
    'once, though it stands in two places',
    '1. Press 30 times.\n2. Wait.\n3. Press 30 times.',
    [['30', '15', 'text', { word: { ...word('text').word, fitsEverywhere: true } }]],
    'Press 15 times',
  ],
  [
    'with all its places of the same words',
    'Give 5 ml now and 5 ml tonight.',
    [['5 ml', '2 ml', 'text', { word: { ...word('text').word, fitsEverywhere: true } }]],
    'Give 2 ml now and 2 ml tonight',
  ],
  [
    'from shortly before the new words on, where it is long',
    'If he has not answered your second letter by the end of the month, you may keep half of the rent.',
    [['half', 'a fifth']],
    '…by the end of the month, you may keep a fifth of the rent',
  ],
])('tells a changed sentence %s', (_, says, edits, now) => {
  const since = sinceRead({ ...checkedAnswers({ says }, { says: NO, edits }), readFrom: 'A' })
  // The list must have exactly one entry, which also shows that changes to the same sentence are
  // not told one by one.
  expect(since?.now).toEqual([now])
})

it('tells of no further step that stayed as it was, though it belongs to a matter that changed', () => {
  const risky = { isRisky: true, right: 'passage', reason: '' } as const
  // `follows: 0` ties the second change to the first by its index. Both are risky and both
  // authors' words say `passage`, yet only the first has altered the reply.
  const edits = [
    ['12 hours', '18 hours', 'passage', { word: { ...risky, follows: null } }],
    ['Leave at 7', 'See www.b.example', 'passage', { word: { ...risky, follows: 0 } }],
  ] as const
  const version = checkedAnswers({ says: 'Wait 12 hours. Leave at 7.' }, { says: NO, edits })
  const names = { A: 'Claude', B: 'GPT' }
  // The stored reply is built from the same version and put into it as its answer, so that the
  // report can be compared with what the reply really says.
  const reply = replyToStore(version, { authors: names, reviewers: names })
  const answer = { tier: 'quick', ...reply } as VersionState['answer']
  // "Leave at 7" must appear in neither list, since that step still reads as it did.
  expect(sinceRead({ ...version, answer, readFrom: 'A' })).toEqual({
    now: ['Wait 18 hours'],
    before: ['12 hours'],
  })
})

it.each([
  ['written since', 'organize'],
  ['refuted since', 'cross_check'],
] as const)('tells of a deep answer that was %s, to whoever wrote on', async (_, phase) => {
  const run = new QuestionRun({ tier: 'deep', web: 'off' })
  // Turns all of B's verdicts into `incorrect`, so that the check which comes in later refutes
  // something.
  if (phase === 'cross_check')
    run.script.rewrite({ slot: 'B', phase }, (reply) => ({
      ...reply,
      verdicts: (reply['verdicts'] as object[]).map((verdict) => ({ ...verdict, verdict: 'incorrect' })),
    }))
  // Both holds have to be in place before the run starts. The first stops version 1 in the phase
  // under test, so the message arrives before its outcome is known.
  const held = run.script.hold({ phase, questionVersion: 1 })
  run.script.hold({ phase: 'respond' })
  await run.start()
  run.engine.interject('And in winter?')
  await run.pass(0)
  // Takes a new view on each call, because the same question is asked before and after the phase
  // is let through.
  const since = () => sinceRead(run.view().versions[0] as VersionState)
  expect(since()).toBeNull()
  held.open()
  await run.pass(0)
  // Only the number of entries is checked, as the wording depends on the scripted replies.
  expect(since()?.before).toHaveLength(1)
})

// `begunOn` names the seat whose draft was on show when the writer began. In the quick rows it
// alone makes the difference: with `A` the correction to 18 hours is news, without it the writer
// counts as having read the corrected answer.
it.each([
  ['while the whole text of a deep answer is checked', 'deep', undefined, true],
  ['after a quick answer was put right, but was begun before', 'quick', 'A', true],
  ['after a quick answer was put right', 'quick', undefined, false],
] as const)('to a message that comes %s', async (_, tier, begunOn, isTold) => {
  const run =
    tier === 'deep'
      ? new QuestionRun({ tier, web: 'off' })
      : correctedQuestion({ says: YES }, { says: NO, edits: [{ passage: '12 hours', text: '18 hours' }] })
  run.script.hold({ phase: 'incremental_review' })
  await run.start()
  // Set after the first start and before the message, so that the reply to the message is the one
  // held back.
  run.script.hold({ phase: 'respond' })
  run.engine.interject('And in winter?', 'soft', [], begunOn)
  void run.start()
  await run.pass(0)
  // Compares only whether there is something to tell, not what it says.
  expect(sinceRead(run.view().versions[0] as VersionState) !== null).toBe(isTold)
})
