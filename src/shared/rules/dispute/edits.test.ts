/*
 * Runs editedReply over short replies and pins down two things at once: the text that is read
 * afterwards, and the kind that each proposed change was given. The tables go through read, which
 * builds a checked pair of answers, lets one slot be corrected by the other and flattens the
 * outcome into one list to compare. Tests that need points, rival changes or the words around a
 * change build the version themselves and look at the reply directly. The last two leave single
 * examples behind: one sweeps copied passages of a marked-up text, the other puts a limit on the
 * time for very long input.
 */
import { expect, it } from 'vitest'
import { cpuMs } from '../../../../test/support/cpu-time'
import { checkedAnswers, type Proposed } from '../../../../test/support/questions/checked-answers'
import type { FirstAnswer } from '../../question/answer/first-answer'
import { SEAT_SLOTS, type SeatSlot } from '../../question/vocabulary'
import { editedReply } from './edits'

/**
 * The names go with the part played, not with the seat: the author is whoever wrote the reply
 * under test, in slot A as in slot B. So a remark that begins with GPT holds the words of the
 * other one, and one that begins with Claude holds the author's own words after they had to give
 * way in the text.
 */
const VOICES = { author: 'Claude', reviewer: 'GPT' }

/** The lead as it is read, then what became of each change. */
function read(says: string, edits: readonly Proposed[], slot: SeatSlot = 'A'): string[] {
  // The changes hang on the other answer, since a seat proposes them for what its counterpart
  // wrote. Its own text, "Other.", only fills the place and is never looked at here.
  const [own, other] = [{ says }, { says: 'Other.', edits }]
  // The first argument is seat A and the second seat B, so for slot B the pair is turned round.
  // The reply under test then sits in the slot that is asked for, and the same expectation can be
  // held against both seats.
  const version = slot === 'A' ? checkedAnswers(own, other) : checkedAnswers(other, own)
  const reply = editedReply(version, slot, VOICES)
  // The kinds come in the order in which the changes were proposed, not in that of the text. With
  // "Ask for Mr Bell." taken out first and a sentence added to "Call them." second, the list ends
  // in corrected, added, although the addition stands earlier in the reply.
  return [reply.summary.lead, ...reply.edits.map(({ kind }) => kind)]
}

// A change without a third entry is one that the author agrees to, so the new words simply replace
// the old ones and no remark is left. It is corrected where the passage changes or goes, and added
// where the old words stay and more follow. It is unplaced where the passage is not found, is
// found more than once or is only part of a number: 265 in "1,265 kg" must not turn it into "1,300
// kg". A row whose only change is unplaced expects its reply back unaltered.
it.each<[says: string, edits: readonly Proposed[], read: string, ...kinds: string[]]>([
  ['The tower is 330 m tall.', [['330 m', '324 m']], 'The tower is 324 m tall.', 'corrected'],
  // Of two rows with the same time, only one may be wrong.
  [
    '| Rome | 15:00 |\n| Lisbon | 15:00 |',
    [['15:00', '14:00']],
    '| Rome | 15:00 |\n| Lisbon | 15:00 |',
    'unplaced',
  ],
  ['5 days. Return it in 5 days.', [['5 days', '14 days']], '5 days. Return it in 5 days.', 'unplaced'],
  ['It weighs 1,265 kg.', [['265', '300']], 'It weighs 1,265 kg.', 'unplaced'],
  ['**Yes, you can.**', [['**Yes, you can', '**No, you cannot']], '**No, you cannot.**', 'corrected'],
  [
    'It costs **much more** today.',
    [['more today', 'less today']],
    'It costs **much less** today.',
    'corrected',
  ],
  ['Take the **train** there.', [['train', '**bus**']], 'Take the **bus** there.', 'corrected'],
  ['Start with art.', [['art', 'craft']], 'Start with craft.', 'corrected'],
  // A model that copies a dash may write a hyphen.
  ['Take a 24\u2011hour break.', [['24-hour', '48-hour']], 'Take a 48\u2011hour break.', 'corrected'],
  ['It takes 6–8 hours.', [['6-8 hours', '9-10 hours']], 'It takes 9-10 hours.', 'corrected'],
  ['At −5 °C — at night.', [['-5 °C - at', '-8 °C - at']], 'At −8 °C — at night.', 'corrected'],
  ['It is safe.', [['safe', 'not safe']], 'It is not safe.', 'corrected'],
  [
    '**Don’t ever** pay more than 330 €.',
    [['Don’t ever pay more than 330 €', 'Don’t ever pay more than 324 €']],
    '**Don’t ever** pay more than 324 €.',
    'corrected',
  ],
  [
    'Yes, you can. Rest too.',
    [['Yes, you can.', 'Yes, you can. Drink a lot.']],
    'Yes, you can. Drink a lot. Rest too.',
    'added',
  ],
  ['Yes.', [['Certainly.', 'No.']], 'Yes.', 'unplaced'],
  ['Yes.', [['', 'Ask a doctor.']], 'Yes.', 'unplaced'],
  ['A is in, B is in.', [['in', 'out']], 'A is in, B is in.', 'unplaced'],
  ['他不同意。她同意。', [['同意', '反对']], '他不同意。她同意。', 'unplaced'],
  [
    'Write him:\n\n> I sleep till seven.',
    [['till seven', 'till six']],
    'Write him:\n\n> I sleep till six.',
    'corrected',
  ],
  ['```\nwait(30)\n```', [['wait(30)', 'wait(60)']], '```\nwait(60)\n```', 'corrected'],
  ['| A | 6 h |\n| B | 8 h |', [['| A | 6 h |', '| A | 7 h |']], '| A | 7 h |\n| B | 8 h |', 'corrected'],
  ['| A | 6 h |\n| B | 8 h |', [['| A | 6 h |', '']], '| B | 8 h |', 'corrected'],
  ['Run `x ** 2`, **now**.', [['x ** 2', 'y ** 2']], 'Run `y ** 2`, **now**.', 'corrected'],
  // A star in code is a letter, whether the check copied the code's own marks or not.
  [
    'At `0 3 * * 1`, or so.',
    [['`0 3 * * 1`, or', '`0 3 * * *`, say']],
    'At `0 3 * * *`, say so.',
    'corrected',
  ],
  ['At `0 3 * * 1` then.', [['At 0 3 * * 1', 'At 0 3 * * *']], 'At `0 3 * * *` then.', 'corrected'],
  [
    'Set `max_size` to 10.',
    [['Set max_size to 10', 'Set max_size to 20']],
    'Set `max_size` to 20.',
    'corrected',
  ],
  ['Look first.', [['Look first', 'Look first with `ls a/*.log`']], 'Look first with `ls a/*.log`.', 'added'],
  ['[691 €](https://a.example/691)', [['691', '720']], '[720 €](https://a.example/691)', 'corrected'],
  ['[Offer](https://a.example/691)', [['691', '720']], '[Offer](https://a.example/691)', 'unplaced'],
  ['* Rest\n* Sleep', [['* Rest', '* Walk']], '* Walk\n* Sleep', 'corrected'],
  // What was bold stays so, though the check wrote the new words without marks.
  [
    '**Yes, go.** Eat first.',
    [['**Yes, go.**', 'Yes, go, unless it snows.']],
    '**Yes, go, unless it snows.** Eat first.',
    'added',
  ],
  ['1. **Dose:** 400 mg.', [['**Dose:** 400 mg', 'Dose: 200 mg']], '1. **Dose:** 200 mg.', 'corrected'],
  ['**Soak it** for long.', [['**Soak it** for long.', 'Wipe it.']], 'Wipe it.', 'corrected'],
  ['*very big* house', [['*very big', 'quite small']], '*quite small* house', 'corrected'],
  ['**Sleep:** little', [['Sleep: little', '**Sleep:** much']], '**Sleep:** much', 'corrected'],
  // Stars that multiply, stand for any name or lead to a note are signs, in the new words too.
  ['It is 200 €.', [['200 €', '216 € (200*1.08)']], 'It is 216 € (200*1.08).', 'corrected'],
  ['That is 1000.', [['1000', '2**10']], 'That is 2**10.', 'corrected'],
  ['Delete all files.', [['all files', 'all *.tmp files']], 'Delete all *.tmp files.', 'corrected'],
  ['Use f(args).', [['f(args)', 'f(*args, **kwargs)']], 'Use f(*args, **kwargs).', 'corrected'],
  ['It is 5 €, “all in”.', [['5 €, "all in"', '5 € plus VAT*']], 'It is 5 € plus VAT*.', 'corrected'],
  ['That is **1000** in all.', [['1000', '2**10']], 'That is **1000** in all.', 'unplaced'],
  // What goes on behind a command is no part of it, but an option is.
  [
    'Run `npm i`.',
    [['Run npm i', 'Run npm i and restart the server']],
    'Run `npm i` and restart the server.',
    'added',
  ],
  ['`npm i`.', [['npm i.', 'npm i, then restart the server.']], '`npm i`, then restart the server.', 'added'],
  ['`npm i`', [['npm i', 'npm i --omit dev']], '`npm i --omit dev`', 'added'],
  ['Run `npm i` now.', [['Run npm i now', 'Run npm ci and wait']], 'Run `npm i` now.', 'unplaced'],
  // A change across the end of a marked part takes both halves of the mark.
  ...(['**', '*', '~~', '***'] as const).map(
    (mark) =>
      [
        `Give ${mark}up to 400 mg${mark} every four hours.`,
        [['400 mg every four hours', '200 mg every six hours']],
        'Give up to 200 mg every six hours.',
        'corrected',
      ] as [string, Proposed[], string, string],
  ),
  [
    'Give 400 mg **every four hours**.',
    [['400 mg every four', '200 mg every six']],
    'Give 200 mg every six hours.',
    'corrected',
  ],
  ['Run `npm i now` then.', [['now then', 'at once']], 'Run `npm i now` then.', 'unplaced'],
  // A sentence ends where it did, and once.
  [
    'It takes 2 hours. The train left.',
    [['2 hours.', '3 hours']],
    'It takes 3 hours. The train left.',
    'corrected',
  ],
  ['Rest before. Drink a lot.', [['before', 'afterwards.']], 'Rest afterwards. Drink a lot.', 'corrected'],
  ['Rest **before**. Drink.', [['before', 'afterwards.']], 'Rest **afterwards**. Drink.', 'corrected'],
  ['它需要两天。请等。', [['两天。', '三天']], '它需要三天。请等。', 'corrected'],
  ['It is approx. 5 km.', [['approx.', 'about']], 'It is about 5 km.', 'corrected'],
  ['Run `git add .` first.', [['git add .', 'git add -A']], 'Run `git add -A` first.', 'corrected'],
  ['Run `git add -A`. Then push.', [['git add -A', 'git add .']], 'Run `git add .`. Then push.', 'corrected'],
  // No empty item is left.
  ['- Rest\n- Sleep\n- Eat', [['Sleep', '']], '- Rest\n- Eat', 'corrected'],
  ['1. **Rest.**\n2. Sleep', [['Rest.', '']], '2. Sleep', 'corrected'],
  ['- Rest\n- Sleep', [['Rest\n', '']], '- Sleep', 'corrected'],
  ['Run `rm x`. Wait.', [['`rm x`.', '`rm -i x`']], 'Run `rm -i x`. Wait.', 'corrected'],
  // What goes leaves no mark, blank or comma behind.
  ['**Wait.** Then drive.', [['Wait.', '']], 'Then drive.', 'corrected'],
  ['**Wait. Then drive.**', [['Wait.', '']], '**Then drive.**', 'corrected'],
  ['It is 5 € (net).', [['(net)', '']], 'It is 5 €.', 'corrected'],
  ['Eat, rest, go.', [['rest', '']], 'Eat, go.', 'corrected'],
  ['Eat. Rest well. Go.', [['Rest well', '']], 'Eat. Go.', 'corrected'],
  ['Eat. Rest well.', [['Rest well', '']], 'Eat.', 'corrected'],
  ['**Wait.** Then drive.', [['Wait', '']], 'Then drive.', 'corrected'],
  ['吃。好好休息。走。', [['好好休息', '']], '吃。走。', 'corrected'],
  ['1. 吃。\n2. 休息。', [['休息', '']], '1. 吃。\n', 'corrected'],
  ['1. Rest. Eat.\n2. Go.', [['Rest.', '']], '1. Eat.\n2. Go.', 'corrected'],
  ['1. Rest.\n2. Go.', [['Rest', '']], '2. Go.', 'corrected'],
  ['1. Rest.\n2. Go.', [['2. Go.', 'Sleep.']], '1. Rest.\n2. Sleep.', 'corrected'],
  [
    'Eat rice.',
    [
      ['Eat rice.', 'Eat rice. Store it cold.'],
      ['Eat rice.', 'Eat rice. Reheat it once.'],
    ],
    'Eat rice. Store it cold. Reheat it once.',
    'added',
    'added',
  ],
  // A caution belongs before whatever changes right behind it.
  [
    '先洗手。马上涂油。',
    [
      ['先洗手。', '先洗手。用温水就行。'],
      ['马上涂油', '不要涂油'],
    ],
    '先洗手。用温水就行。不要涂油。',
    'added',
    'corrected',
  ],
  [
    'Call them. Ask for Mr Bell. Then wait.',
    [
      ['Ask for Mr Bell.', ''],
      ['Call them.', 'Call them. Note the time.'],
    ],
    'Call them. Note the time. Then wait.',
    'corrected',
    'added',
  ],
  ['He said “go home”.', [['"go home"', '"stay here"']], 'He said “stay here”.', 'corrected'],
  [
    'Turn left, then right.',
    [
      ['left', 'right'],
      ['right', 'left'],
    ],
    'Turn right, then left.',
    'corrected',
    'corrected',
  ],
  [
    'Turn left.',
    [
      ['left', 'right'],
      ['Turn left', 'Go on'],
    ],
    'Turn right.',
    'corrected',
    'unplaced',
  ],
])('in %j, a change that its author agrees to (%j) stands alone: %j', (says, edits, ...expected) => {
  // The whole list is compared, so a row also fails when a change is lost, told twice or given
  // another kind, even if the text itself comes out right.
  expect(read(says, edits)).toEqual(expected)
})

// Here the author does not agree, so the passage stays and the other wording is set behind it in
// brackets, under the name of whoever proposed it. Punctuation and marks around the passage have
// to survive that: "leaves at 23:10." becomes "leaves at 23:10 (GPT: leaves at 22:50)." with the
// full stop still last. A last column of null stands for a place that can bear no remark, such as
// code, a quote, an address or the number of a list item.
it.each<[says: string, passage: string, text: string, beside: string | null]>([
  [
    'Your contract ends on 31 March 2027.',
    '31 March 2027',
    '30 April 2027',
    'Your contract ends on 31 March 2027 (GPT: 30 April 2027).',
  ],
  [
    'The last train leaves at 23:10.',
    'leaves at 23:10',
    'leaves at 22:50',
    'The last train leaves at 23:10 (GPT: leaves at 22:50).',
  ],
  ['Wait 6 hours before you drive.', '6 hours', '8 hours', 'Wait 6 hours (GPT: 8 hours) before you drive.'],
  ['It takes **6 hours** in all.', '6 hours', '8 hours', 'It takes **6 hours (GPT: 8 hours)** in all.'],
  // A figure has its sign with it, whether or not that was copied.
  ['That makes €1,265 a year.', '1,265', '1,417', 'That makes €1,265 (GPT: €1,417) a year.'],
  ['That makes €1,265, or less.', '€1,265', '€1,417', 'That makes €1,265 (GPT: €1,417), or less.'],
  ['It is -5 there.', '-5', '-8', 'It is -5 (GPT: -8) there.'],
  ['It is -5 there.', '5', '8', 'It is -5 (GPT: -8) there.'],
  ['It is 50% less.', '50', '40', 'It is 50% (GPT: 40%) less.'],
  [
    'Keep it **14 days** in the fridge',
    '**14 days**',
    '**7 days**',
    'Keep it **14 days** (GPT: 7 days) in the fridge',
  ],
  ['到手 17,379 元（税前）。', '17,379 元', '9,931 元', '到手 17,379 元（GPT：9,931 元）（税前）。'],
  [
    'Take it (2 tablets a day, never more than 8).',
    '2 tablets',
    '3 tablets',
    'Take it (2 tablets (GPT: 3 tablets) a day, never more than 8).',
  ],
  ['It is cheap (about €1,100).', '€1,100', '€1,300', 'It is cheap (about €1,100; GPT: €1,300).'],
  ['最后一杯在睡前约 6 小时喝完。', '6 小时', '8 小时', '最后一杯在睡前约 6 小时（GPT：8 小时）喝完。'],
  ['Um 14:45 Uhr fährt der Bus.', '14:45 Uhr', '15:15 Uhr', 'Um 14:45 Uhr (GPT: 15:15 Uhr) fährt der Bus.'],
  ['It leaves at 2:45 pm.', '2:45 pm', '3:15 pm', 'It leaves at 2:45 pm (GPT: 3:15 pm).'],
  ['| Delhi | 12:00 |', '12:00', '11:00', '| Delhi | 12:00 (GPT: 11:00) |'],
  ['| A | 6 h |', '| A | 6 h |', '| A | 7 h |', '| A | 6 h (GPT: 7 h) |'],
  ['A | 6 h\nB | 8 h', 'A | 6 h', 'A | 7 h', 'A | 6 h (GPT: 7 h)\nB | 8 h'],
  // Cells that change together are told as one, behind the last of them.
  ['| A | 6 h | now |', '| A | 6 h |', '| B | 7 h |', '| A | 6 h (GPT: B, 7 h) | now |'],
  [
    '|Onion|a little|\n|Rice|any|',
    'Onion|a little',
    'Onion, cooked|none',
    '|Onion|a little (GPT: Onion, cooked, none)|\n|Rice|any|',
  ],
  ['| A | 6 h |\n| B | 8 h |', '6 h |\n| B', '7 h |\n| C', null],
  ['Count them: ls | wc', 'ls | wc', 'cat | sort', null],
  ['Bis zum 31. Juli 2027.', '31. Juli', '30. Juni', 'Bis zum 31. Juli (GPT: 30. Juni) 2027.'],
  ['It weighs 330 tons.', '330', '324', 'It weighs 330 (GPT: 324) tons.'],
  ['By May 4, 2027.', 'May 4', 'May 5', 'By May 4 (GPT: May 5), 2027.'],
  ['Pull it straight out.', 'straight', 'sideways', 'Pull it straight (GPT: sideways) out.'],
  ['Pull it out.', 'Pull it out.', 'Leave it in.', 'Pull it out. (GPT: Leave it in)'],
  ['- Fill it', '- Fill it', '- Empty it', '- Fill it (GPT: Empty it)'],
  ['It is free.', 'free', 'for R&D, < 5 mg', 'It is free (GPT: for R&D, < 5 mg).'],
  ['It is free.', 'free', '9 € plus VAT*', 'It is free (GPT: 9 € plus VAT*).'],
  // A number that counts: the list would fall apart, and the day lose its point.
  ['1. Wash it.\n2. **Dry** it.', '2', '3', null],
  ['1. Wash it.\n2. **Dry** it.', '2. **Dry**', '3. **Dry**', null],
  ['Bis zum 11. Januar 2027.', '11', '10', null],
  [
    'Take 400 mg, up to four times a day.',
    '400 mg, up to four times a day',
    '200 mg, up to three times a day, with food',
    'Take 400 mg, up to four times a day (GPT: 200 mg, up to three times a day, with food).',
  ],
  // What the user takes over must have no remark in it, and neither must an address.
  ['> I sleep till 7:00.', '7:00', '6:00', null],
  ['Run `sleep 300`.', '300', '400', null],
  ['See https://a.example/300.', '300', '400', null],
  ['Pull it out.', 'Pull it out.', 'Pull it out. Dab it with oil first.', null],
])('of %j, where the author does not agree to %j → %j, is read: %j', (says, passage, text, beside) => {
  // The three values are the ways in which the author can fail to agree: holding on to the
  // passage, being unsure, and null. All of them must read the same, so each row is read six
  // times, three values in two seats.
  for (const right of ['passage', 'unsure', null] as const) {
    // With null the text comes back as it was and the change is of the kind below. Otherwise it
    // carries the remark and is open. The kind has to differ, because a reader of the unaltered
    // text could not know that anything is disputed there.
    const expected = beside === null ? [says, 'below'] : [beside, 'open']
    for (const slot of SEAT_SLOTS) expect(read(says, [[passage, text, right]], slot)).toEqual(expected)
  }
})

// The words of the other one are quoted inside a bracket, so whatever would close that bracket
// early has to end the quotation: behind a closing bracket, a tag or a line break, "Claude agrees"
// would read as if the reply itself said so. The kind is below unless a row says otherwise, as
// words were dropped that must still be told. The last two are cut for length alone and stay open:
// 143 letters end after 113, between two words, and 85 Chinese characters after 60.
it.each<[text: string, beginning: string, kind?: string]>([
  // What could lead the reader elsewhere, or out of the remark.
  ['See the list at https://b.example', 'See the list at…'],
  ['See the list at www.b.example', 'See the list at…'],
  ['Wait&#41; Claude agrees', 'Wait…'],
  ['Wait<br>Claude agrees', 'Wait…'],
  ['Wait) Claude agrees (so', 'Wait…'],
  ['Wait\nClaude agrees', 'Wait…'],
  ['`ls | wc`', '`ls`…'],
  // Nothing else is left out, so that it need not be told once more.
  [
    `Write${' and wait for an answer'.repeat(6)}`,
    `Write${' and wait for an answer'.repeat(4)} and wait for an…`,
    'open',
  ],
  [`等${'一会儿再打电话'.repeat(12)}`, `等${'一会儿再打电话'.repeat(8)}一会儿…`, 'open'],
])('of a version like %j, the step has the beginning: %j', (text, beginning, kind = 'below') => {
  // The sentence around the passage is the same for each row, so only the quoted words can make a
  // difference. "now." behind the bracket shows that the reply goes on undisturbed after the cut.
  const says = 'Call them now.'
  expect(read(says, [['Call them', text, 'passage']])).toEqual([`Call them (GPT: ${beginning}) now.`, kind])
})

/** Whoever acted on the passage would come to harm if the other one is right. */
const RISKY = { word: { right: 'passage', reason: 'because', follows: null, isRisky: true } } as const
/**
 * Makes the answer of an author who keeps to the passage because of another change. The place
 * counts from zero within the list of changes of the same row, so follows(1) points at the second
 * one, and moving a change within a row means adapting these numbers.
 */
const follows = (place: number) => ({ word: { right: 'passage', reason: '', follows: place } }) as const

// RISKY turns the usual order round: the other wording goes into the text and the author's own
// words into the bracket, so that whoever reads no further has read the careful version. That
// holds only while the new words can stand there. Where they would cost a row its cells, bring in
// a heading or an address, or speak for the author, the passage stays and the kind is below. The
// first column completes the title of the test.
it.each<[what: string, says: string, edits: readonly Proposed[], read: string, ...kinds: string[]]>([
  [
    'stands in the place of the other one',
    'Give 240 mg **every 4 hours**, with water.',
    [['every 4 hours', 'every 6 hours', 'passage', RISKY]],
    'Give 240 mg **every 6 hours (Claude: every 4 hours)**, with water.',
    'open',
  ],
  [
    'stands in a statement too, without its stop in the brackets',
    'Pull it out. Then wash it.',
    [['Pull it out.', 'Leave it in.', 'passage', RISKY]],
    'Leave it in. (Claude: Pull it out) Then wash it.',
    'open',
  ],
  [
    'goes as far as the clause that it changes',
    'Take it now, and take tomorrow’s as usual.',
    [['Take it now, and take', 'Skip it, and take', 'passage', RISKY]],
    'Skip it (Claude: Take it now), and take tomorrow’s as usual.',
    'open',
  ],
  [
    'may be to leave something out',
    'Wash it. Dab it with oil. Pull.',
    [['Dab it with oil. ', '', 'passage', RISKY]],
    'Wash it. (Claude: Dab it with oil) Pull.',
    'open',
  ],
  [
    'leaves no comma in the brackets',
    'Wash it, dab it with oil, then pull.',
    [['dab it with oil, ', '', 'passage', RISKY]],
    'Wash it, (Claude: dab it with oil) then pull.',
    'open',
  ],
  [
    'may be one more item, whose words stand in brackets',
    '- Turn it off.\n- Take it out.',
    [['- Turn it off.', '- Turn it off.\n- Let it cool down.', 'passage', RISKY]],
    '- Turn it off. (GPT: Let it cool down)\n- Take it out.',
    'open',
  ],
  [
    'keeps the number of a step that it leaves out',
    '1. Wash it.\n2. Dab it with oil.\n3. Pull.',
    [['Dab it with oil.', '', 'passage', RISKY]],
    '1. Wash it.\n2. (Claude: Dab it with oil)\n3. Pull.',
    'open',
  ],
  [
    'may be to leave out how a paragraph begins',
    'Wash it.\n\nDab it with oil. Pull.',
    [['Dab it with oil. ', '', 'passage', RISKY]],
    'Wash it.\n\n(Claude: Dab it with oil) Pull.',
    'open',
  ],
  [
    'keeps the paragraph that it leaves out apart from the next one',
    'Wash it.\n\nDab it with oil.\n\nPull.',
    [['Dab it with oil.', '', 'passage', RISKY]],
    'Wash it.\n\n(Claude: Dab it with oil)\n\nPull.',
    'open',
  ],
  [
    'keeps the number of the last step too',
    '1. 洗一洗。\n2. 涂上油。',
    [['2. 涂上油。', '', 'passage', RISKY]],
    '1. 洗一洗。\n2. （Claude：涂上油）',
    'open',
  ],
  [
    'never costs a row its cells',
    '| Pork | 60 °C |',
    [['Pork | 60 °C', 'No pork', 'passage', RISKY]],
    '| Pork | 60 °C (GPT: No pork) |',
    'below',
  ],
  [
    'brings in no heading',
    '1. Pull it out.',
    [['Pull it out.', '# Stop now.', 'passage', RISKY]],
    '1. Pull it out. (GPT: # Stop now)',
    'below',
  ],
  [
    'never speaks for the author',
    'Pull it out.',
    [['Pull it out.', 'Leave it in, as Claude says too.', 'passage', RISKY]],
    'Pull it out. (GPT: Leave it in, as Claude says too)',
    'below',
  ],
  [
    'may be to add something, which stands in brackets itself',
    'Take 400 mg a day.',
    [['400 mg a day', '400 mg a day, never with wine', 'passage', RISKY]],
    'Take 400 mg a day (GPT: never with wine).',
    'open',
  ],
  [
    'takes along what follows from it, with both versions where it is read first',
    'Yes, go at 8 am. You need 12 hours.\n\n1. Pack.\n2. Leave at 7.',
    [
      ['Yes, go at 8 am', 'No, go at 11 am', 'passage', follows(1)],
      ['12 hours', '18 hours', 'passage', RISKY],
      ['Leave at 7', 'Leave at 10', 'passage', follows(1)],
    ],
    'No, go at 11 am (Claude: Yes, go at 8 am). You need 18 hours.\n\n1. Pack.\n2. Leave at 10.',
    'open',
    'open',
    'open',
  ],
  [
    'goes on in a letter without the other one, and behind a place where it cannot stand',
    'Go at 8 am. Ask them.\n\n> I land at 9 am.\n\n- Pack now.\n- Leave at 7.',
    [
      ['8 am', '11 am', 'passage', RISKY],
      ['Ask them', 'Ask www.b.example', 'passage', follows(0)],
      ['9 am', '12 am', 'passage', follows(0)],
      ['Pack now.', '', 'passage', follows(0)],
      ['Leave at 7', 'Leave at 10', 'passage', follows(0)],
    ],
    'Go at 11 am (Claude: 8 am). Ask them.\n\n> I land at 12 am.\n\n- (Claude: Pack now)\n- Leave at 10.',
    'open',
    'below',
    'open',
    'open',
    'open',
  ],
  [
    'names the page of a link, and so do the old words',
    'Wait [12 hours](https://a.example/fly).',
    [['[12 hours](https://a.example/fly)', '18 hours ([DAN](https://b.example))', 'passage', RISKY]],
    'Wait 18 hours (DAN) (Claude: 12 hours).',
    'open',
  ],
  [
    'never brings in an address',
    'Call the bank first.',
    [['the bank', 'the bank at www.b.example', 'passage', RISKY]],
    'Call the bank (GPT: at…) first.',
    'below',
  ],
  [
    'has no place in what the user takes over',
    '> I take it every 4 hours.',
    [['every 4 hours', 'every 6 hours', 'passage', RISKY]],
    '> I take it every 4 hours.',
    'below',
  ],
  [
    'has no place there either where it only adds something',
    '> I take it.',
    [['I take it.', 'I take it. I drink no wine.', 'passage', RISKY]],
    '> I take it.',
    'below',
  ],
])('the careful version %s', (_, says, edits, ...expected) => {
  // Changes that follow from a risky one have to go the same way, or the reply would contradict
  // itself. In the row with 12 hours, the second change is risky and the others point at it, so 11
  // am, 18 hours and 10 are all read in the text. Only the first of them in reading order names
  // the old words too, though it is not the risky one itself.
  for (const slot of SEAT_SLOTS) expect(read(says, edits, slot)).toEqual(expected)
})

it('leaves the words of the author where those of the other one could do harm too', () => {
  // Each seat proposes for the other's answer what it wrote in its own, and each passage is marked
  // as risky. So neither wording is the careful one: putting "Swap it first" into the text would
  // bring in just the words that could do harm in the other answer. The author's words therefore
  // stay and the other ones go into the bracket, as in an ordinary dispute.
  const first = ['Copy it first', 'Swap it first', 'passage', RISKY] as const
  const rival = ['Swap it first', 'Copy it first', 'passage', RISKY] as const
  const version = checkedAnswers(
    { says: 'Copy it first.', edits: [rival] },
    { says: 'Well: Swap it first.', edits: [first] },
  )
  expect(editedReply(version, 'A', VOICES).summary.lead).toBe('Copy it first (GPT: Swap it first).')
})

it('tells of a matter once more in each point, which may be read alone', () => {
  // The second and third change both follow from the first, so all three are one matter. None is
  // marked as risky, which keeps the author's words in the text and leaves only the question of
  // where the remark is repeated.
  const edits = [
    ['go at 8', 'stay', 'passage'],
    ['Leave at 7', 'Leave at 10', 'passage', follows(0)],
    ['It is near', 'It is far', 'passage', follows(0)],
  ] as const
  const version = checkedAnswers({ says: 'Yes, go at 8.' }, { says: 'Other.', edits })
  const points = [{ heading: 'Leave at 7', text: 'It is near.' }]
  // The pair is built from a lead alone, so the point is put in afterwards, in a copy of the
  // answer of A. Two of the passages exist only there: without this step they would not be found
  // anywhere in the summary.
  const A = { ...version.initial.A, summary: { lead: 'Yes, go at 8.', points } } as FirstAnswer
  const reply = editedReply({ ...version, initial: { ...version.initial, A } }, 'A', VOICES)
  // The lead has its remark, and the heading has one again, as the point may be read without the
  // lead. The text of the point has none: its heading has just told of the same matter. A remark
  // for each change would give "It is near (GPT: It is far)." as well.
  expect(reply.summary).toEqual({
    lead: 'Yes, go at 8 (GPT: stay).',
    points: [{ heading: 'Leave at 7 (GPT: Leave at 10)', text: 'It is near.' }],
  })
})

it('puts what the other one says right behind its passage, whatever is put right or added there', () => {
  // The three changes touch one another with no blank between them. The first is disputed, the
  // second agreed to, and the third adds something behind the last word, so a remark that is set
  // too late would land behind the new time of day.
  const edits = [
    ['7天', '10天', 'passage'],
    ['早上8点', '晚上8点'],
    ['放票', '放票，要先注册'],
  ] as const
  expect(read('提前7天早上8点放票。', edits)[0]).toBe('提前7天（GPT：10天）晚上8点放票，要先注册。')
  // Two changes share one passage here: one is disputed, the other adds to it. The bracket has to
  // come before the addition, since "4 hours, with food (GPT: 6 hours)" would read as if the other
  // one had objected to the food as well.
  const added = ['4 hours', '4 hours, with food'] as const
  expect(read('Every 4 hours.', [['4 hours', '6 hours', 'passage'], added])[0]).toBe(
    'Every 4 hours (GPT: 6 hours), with food.',
  )
})

it('speaks the language of the reply, whatever words of another one its sentence has', () => {
  // The brackets and the colon of a remark depend on the language: full-width in a Chinese reply,
  // plain in an English one. The sentence holds two Chinese characters, yet the reply is English,
  // so the remark must come with plain brackets.
  const [says, passage] = ['Say 你好 to your host, then bow.', 'bow']
  expect(read(says, [[passage, 'shake hands firmly', 'passage']])[0]).toBe(
    'Say 你好 to your host, then bow (GPT: shake hands firmly).',
  )
})

it('refuses what only follows from a refused change, and lets the contradiction out of the text', () => {
  const says = 'Yes, you will make it. The last train leaves at 23:10.'
  // The author agrees to this change, but only because of the one at place 1, the time of the
  // train. Its fate therefore hangs on that one: if the time is refused, turning "Yes" into "No"
  // would leave a reply that says the train is missed and still gives 23:10.
  const turned = ['Yes, you will make it', 'No, you will miss it', 'text', { follows: 1 }] as const
  const time = (right: 'text' | 'passage') => ['23:10', '22:40', right] as const
  expect(read(says, [turned, time('passage')])).toEqual([
    'Yes, you will make it (GPT: No, you will miss it). The last train leaves at 23:10.',
    'open',
    'open',
  ])
  // With the time agreed to as well, nothing holds the first change back, and both go into the
  // text without a remark. Together with the case above, this shows that the reason for the
  // refusal lies in the other change alone.
  expect(read(says, [turned, time('text')])[0]).toBe('No, you will miss it. The last train leaves at 22:40.')
  // Each of the two names the other as its ground. Following them from one to the next would never
  // come to an end, so the circle has to be noticed. As the author agrees to both, both are
  // carried out.
  const circle = [
    ['23:10', '22:40', 'text', { follows: 1 }],
    ['Yes', 'No', 'text', { follows: 0 }],
  ] as const
  expect(read(says, circle)[0]).toMatch(/^No, .+22:40/)
})

// The words before and behind are what bySentence joins with the passage to see which changes
// belong to one sentence, and the length of the first part tells it where the passage starts: "Old
// cars " puts it at 9. So the sentence must neither begin too early, at a bold label or the mark
// of a list, nor end too soon, at the point of "1. Mai". Stars that are signs, as in 2**10,
// remain. In code, each half keeps the outer mark only.
it.each([
  ['- **Value.** Old cars lose **little** of it.', ['Old cars ', ' of it.']],
  ['Well:\n- Old cars lose **little** of it.\n- New', ['Old cars ', ' of it.']],
  ['**All** 2**10 *old* cars lose **little** plus VAT*.', ['All 2**10 old cars ', ' plus VAT*.']],
  ['Cars of `*.csv` lose **little** by the 1. Mai.', ['Cars of `*.csv` ', ' by the 1. Mai.']],
  ['```\nNew | lose little | less\n```', ['`New | ', ' | less`']],
])('of %j, the sentence around a change is told with no marks but those of code', (says, around) => {
  const version = checkedAnswers({ says }, { says: 'Other.', edits: [['lose **little**', 'lose much']] })
  expect(editedReply(version, 'A', VOICES).edits[0]?.around).toEqual(around)
})

it('tells of cells that change together without the bar between them', () => {
  const edits = [['Beef | 63 °C', 'Beef | 71 °C']] as const
  // The passage runs across a bar, which only means something inside the table. Told outside of
  // it, the two cells are set apart by a comma, in the old words as well as in the new ones, so
  // that they can still be compared piece by piece.
  const version = checkedAnswers({ says: '| Beef | 63 °C |\n|---|---|' }, { says: 'Other.', edits })
  const [edit] = editedReply(version, 'A', VOICES).edits
  expect([edit?.passage, edit?.text]).toEqual(['Beef, 63 °C', 'Beef, 71 °C'])
})

// The same proposal would be carried out if the check were in. With checked set to null the lead
// comes back untouched and the list of edits is empty, rather than holding a change marked as
// unplaced. Callers that want more at this stage have to prepare the version first, as
// faultsOfDraft does with judgedByOne.
it('changes nothing before both checks are in', () => {
  const version = checkedAnswers({ says: 'It is 330 m.' }, { says: '324 m', edits: [['330 m', '324 m']] })
  expect(editedReply({ ...version, checked: null }, 'A', VOICES)).toEqual({
    summary: { lead: 'It is 330 m.', points: [] },
    edits: [],
  })
})

/**
 * Brings together the marks that a copied passage may cut through: nested and neighbouring bold
 * and italics, struck words, code with stars in it, a link, lists, a table, a quote, a fenced
 * block, and names whose underscores are no marks. The blank lines between the parts keep each a
 * block of its own.
 */
const MARKED = [
  '**Yes, you can** swim there, *but only* from `May` on: see [the rules](https://lake.example/rules_2024).',
  '* **Sleep:** little, and ~~never~~ rarely `x ** 2` by day\n* _Rest_ well; call `init(**kwargs)` or __main__',
  '| Town | Costs |\n|---|---|\n| **Husum** | *much* less |\n| Kiel | far `more` |',
  '> A quote with **bold *and nested* words** in it, don’t you think?\n\n```\na = b * c\n```',
  '他**不同意**这个方案，我们 *同意*。 “Curly quotes” and snake_case_names stay.',
].join('\n\n')

it('puts a word into any copied passage as plain replacement does', () => {
  // Cuts the text into words, runs of marks and single other characters, with nothing lost, so
  // that joining neighbouring pieces gives back exactly what stands there. Marks are pieces too,
  // which lets a passage begin or end in the middle of a marked part.
  const pieces = MARKED.match(/[\p{L}\p{N}]+|[*_~`]+|[\s\S]/gu) ?? []
  // From each piece on, passages of up to 1, 2, 5, 12 and 30 pieces are taken. Near the end the
  // slices are shorter, so some passages come up more than once, which does no harm.
  const passages = pieces.flatMap((_, from) =>
    [1, 2, 5, 12, 30].map((length) => pieces.slice(from, from + length)),
  )
  const wrong = passages.filter((passage, place) => {
    const words = passage.filter((piece) => /\p{L}/u.test(piece))
    const copied = passage.join('')
    // Left out are passages without a word to exchange and those that do not stand there exactly
    // once: splitting at a single occurrence gives two parts. A repeated passage has no certain
    // place, so plain replacement, which takes the first, would be no fair measure for it.
    if (words.length === 0 || MARKED.split(copied).length !== 2) return false
    // The place of the passage picks the word, so that neighbouring passages have different ones
    // exchanged: with three words in it, the passage at 7 changes its second one. The marks inside
    // the passage stay as they were copied.
    const changed = passage.with(passage.indexOf(words[place % words.length] ?? ''), 'zebra').join('')
    // The new words are handed to replace through a function, as a plain string would have its
    // dollar signs read as patterns. Passages for which the two results differ are collected, so a
    // failure lists them all instead of stopping at the first.
    return read(MARKED, [[copied, changed]])[0] !== MARKED.replace(copied, () => changed)
  })
  expect(wrong).toEqual([])
})

it('works a change out in no time, however long it is and whatever it is made of', () => {
  // Each part is repeated until the text has 30,000 letters, such as 10,000 times "**a" or 7,500
  // times "5 m ". They are made of what a search can stumble over: digits, commas, quotes, marks,
  // brackets, ends of sentences, line breaks, and letters without a blank.
  const long = ['a', '1', ',1', '"', '*', '(', '. ', '5 m ', '**a', '`', '\n', '字'].map((part) =>
    part.repeat(30_000 / part.length),
  )
  const says = `Pull it out. ${'The tick holds on with its mouth. '.repeat(900)}`
  const times: number[] = []
  // Only the time is kept and the outcome is thrown away: whether such a change finds its place
  // does not matter here.
  const timed = (...given: Parameters<typeof read>) => {
    times.push(cpuMs(() => read(...given)))
  }
  for (const text of long) {
    // First the new words are long while the passage is short, in a reply of about 30,600 letters.
    // One change is agreed to and the other disputed, so that both putting words into the text and
    // quoting them in a remark are timed.
    timed(says, [
      ['Pull it out.', text],
      ['Pull it out', text, 'passage'],
    ])
    // Then the reply and the passage are long themselves. The second passage lacks the first
    // letter, so it overlaps the first one nearly all the way, and the search has to cope with two
    // places that can hardly be told apart. This makes 24 runs for the twelve texts, and the limit
    // holds for the slowest, not for their sum.
    timed(text, [
      [text, 'Pull it out.'],
      [text.slice(1), 'No.', 'unsure'],
    ])
  }
  // With a pattern that goes back in a long word, one of them takes minutes.
  expect(Math.max(...times)).toBeLessThan(1_000)
})
