/*
 * Feeds small made-up answers and proposed changes to editedReply, and compares the Markdown lead
 * and the kind of each change with texts written out in full. Two answers go through
 * checkedAnswers, which yields a checked version; editedReply turns it into the reply for one
 * seat, and read flattens that into a list, lead first, kinds after. The tables go from changes
 * that are agreed to, over figures, small lines and careful versions, to matters that hang
 * together. Single tests build the version themselves where read gives too little, as for points
 * or shown edits. The last two tests try many passages against plain replacement, and very long
 * input against the clock.
 */
import { expect, it } from 'vitest'
import { cpuMs } from '../../../../../test/support/cpu-time'
import { checkedAnswers, type Proposed } from '../../../../../test/support/questions/checked-answers'
import type { FirstAnswer } from '../../../question/answer/first-answer'
import { SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { editedReply } from './edited-reply'

/**
 * The names stay the same whichever seat is read, so one expected text serves for both seats: the
 * lines begin with "GPT" for the one who proposes the change and "Claude" for the one whose reply
 * it is.
 */
const VOICES = { author: 'Claude', reviewer: 'GPT', idOf: () => null }

/** The lead as it is seen, then what became of each change. */
function read(says: string, edits: readonly Proposed[], slot: SeatSlot = 'A'): string[] {
  // The changes hang on the other answer, since it is the other one that wants them made in this
  // reply. The word "Other." only fills its place.
  const [own, other] = [{ says }, { says: 'Other.', edits }]
  // The first answer given takes seat A. The two are swapped for any other slot, so that the reply
  // under test sits in the seat that is then asked for.
  const version = slot === 'A' ? checkedAnswers(own, other) : checkedAnswers(other, own)
  const reply = editedReply(version, slot, VOICES)
  // The kinds come in the order in which the changes were proposed, not in that of the text. With
  // "Call them. Ask for Mr Bell." the later sentence is listed first, so "corrected" comes before
  // "added".
  return [seen(reply.summary.lead), ...reply.edits.map(({ kind }) => kind)]
}

/** Without the unseen sign before a small line. */
const seen = (text: string) => text.replaceAll('\u200e', '')

// A row holds the reply, the changes, the lead that is expected, and one kind per change. A change
// without a third entry counts as agreed to. "added" means that the passage stays and goes on:
// "Look first" with a command behind it is "added", but "safe" to "not safe" is "corrected".
// "unplaced" leaves the words alone; where the passage is found more than once, as "5 days" is, a
// small line tells the new words instead.
it.each<[says: string, edits: readonly Proposed[], read: string, ...kinds: string[]]>([
  ['The tower is 330 m tall.', [['330 m', '324 m']], 'The tower is 324 m tall.', 'corrected'],
  // Of two rows with the same time, only one may be wrong: both stay, with a line that says so.
  [
    '| Rome | 15:00 |\n| Lisbon | 15:00 |',
    [['15:00', '14:00']],
    '| Rome | 15:00 |\n| Lisbon | 15:00 |\n\n▲ GPT: 14:00. why.',
    'unplaced',
  ],
  [
    '5 days. Return it in 5 days.',
    [['5 days', '14 days']],
    '5 days. Return it in 5 days.\n\n▲ GPT: 14 days. why.',
    'unplaced',
  ],
  ...['   - Add salt.\n', 'Add salt.'].map((step): [string, Proposed[], string, string] => [
    '1. Boil it.\n   - Add salt.\n   - Stir.',
    [[step, '']],
    '1. Boil it.\n   - Stir.',
    'corrected',
  ]),
  // Two changes that put the same right have both been made.
  [
    'Wait 5 days, then call.',
    [
      ['5 days', '9 days'],
      ['Wait 5 days', 'Wait 9 days'],
    ],
    'Wait 9 days, then call.',
    'corrected',
    'corrected',
  ],
  ...[0, 1].map((first): [string, Proposed[], string, string, string] => {
    // The two changes overlap in the 10: the short one begins with it and the long one ends with
    // it. Both turn it into 30, so they do not clash, and both have to count as made.
    const edits: Proposed[] = [
      ['10 minutes', '30 minutes'],
      ['Boil it for 5 minutes, cool it for 10', 'Boil it for 9 minutes, cool it for 30'],
    ]
    const said = 'Boil it for 5 minutes, cool it for 10 minutes.'
    const read = 'Boil it for 9 minutes, cool it for 30 minutes.'
    // Both orders are run, since the result must not hang on which change is listed first. The
    // array is turned round in place, which touches no other row because each pass builds its own.
    return [said, first ? edits.reverse() : edits, read, 'corrected', 'corrected']
  }),
  // The 7 of the second one is another one.
  [
    'Boil it for 10 minutes, cool it for 5 hours, add 12 ml.',
    [
      ['5 hours', '7 hours'],
      ['10 minutes, cool it for 5 hours, add 12 ml', '7 minutes, cool it for 5 hours, add 9 ml'],
    ],
    'Boil it for 10 minutes, cool it for 7 hours, add 12 ml.',
    'corrected',
    'unplaced',
  ],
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
  ['A is in, B is in.', [['in', 'out']], 'A is in, B is in.\n\n▲ GPT: out. why.', 'unplaced'],
  ['他不同意。她同意。', [['同意', '反对']], '他不同意。她同意。\n\n▲ GPT：反对。why。', 'unplaced'],
  ['Sag ab. Geh.', [['Sag ab.', 'Sag: „Heute nicht.“']], 'Sag: „Heute nicht.“ Geh.', 'corrected'],
  ['Sag „Ja“. Geh.', [['Sag „Ja“.', 'Sag „Nein“']], 'Sag „Nein“. Geh.', 'corrected'],
  [
    'Write him:\n\n> I sleep till seven.',
    [['till seven', 'till six']],
    'Write him:\n\n> I sleep till six.',
    'corrected',
  ],
  ['```\nwait(30)\n```', [['wait(30)', 'wait(60)']], '```\nwait(60)\n```', 'corrected'],
  // Three marks around a few words begin no block.
  [
    '- ```ls -a``` lists.\n- **Wait** 4 h.',
    [['Wait 4 h', 'Wait 6 h']],
    '- ```ls -a``` lists.\n- **Wait** 6 h.',
    'corrected',
  ],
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
  // A model that copies Chinese may write it as on a keyboard, with blanks or without.
  [
    '**1 月 21 日前，可以退票。**',
    [['1月21日前,可以退票', '1月25日前,可以退票']],
    '**1 月 25 日前，可以退票。**',
    'corrected',
  ],
  [
    '每天（早上）两片，饭后吃。',
    [['每天(早上)两片,饭后', '每天(早上)三片,饭后']],
    '每天（早上）三片，饭后吃。',
    'corrected',
  ],
  ['先洗手！再涂油。', [['洗手!再', '擦干!再']], '先擦干！再涂油。', 'corrected'],
  ['- 吃 2 片。\n- 休息。', [['- 吃2片', '吃 3 片']], '- 吃 3 片。\n- 休息。', 'corrected'],
  ['- 休息\n- 睡觉', [['-休息', '散步']], '- 散步\n- 睡觉', 'corrected'],
  ['1. 洗手。\n2. 吃 2 片。', [['2.吃2片', '2.吃3片']], '1. 洗手。\n2. 吃 3 片。', 'corrected'],
  [
    '| 上海 | 553 元 |\n| 南京 | 140 元 |',
    [['|上海|553元|', '|上海|633元|']],
    '| 上海 | 633 元 |\n| 南京 | 140 元 |',
    'corrected',
  ],
  // Nor has it always both halves of a mark.
  ['**可以，3 天内**都能退。', [['**可以,3天', '**可以,7天']], '**可以，7 天内**都能退。', 'corrected'],
  ['**可以，3 天内**都能退。', [['3天内**都', '7天内**都']], '**可以，7 天内**都能退。', 'corrected'],
  [
    '用 iPhone 拍「夜景」。',
    [['用iPhone拍"夜景"', '用 iPhone 15 拍"夜景"']],
    '用 iPhone 15 拍「夜景」。',
    'corrected',
  ],
  ['等一下……再 走。', [['一下......再走', '一天......再走']], '等一天……再 走。', 'corrected'],
  ['他说“等等…”。', [['"等等..."', '"等等。"']], '他说“等等。”。', 'corrected'],
  // Only "." can belong to an abbreviation.
  [
    '平台卖得便宜。12 月 31 日前买。',
    [['平台卖得便宜。', '平台卖得更便宜']],
    '平台卖得更便宜。12 月 31 日前买。',
    'corrected',
  ],
  ['吃了布洛芬，烧退了。', [['布洛芬', '对乙酰氨基酚。']], '吃了对乙酰氨基酚，烧退了。', 'corrected'],
  ['吃了布洛芬\n再睡。', [['布洛芬', '对乙酰氨基酚。']], '吃了对乙酰氨基酚。\n再睡。', 'corrected'],
  ['他说「好。」然后走了。', [['他说「好。」', '他没说话。']], '他没说话。然后走了。', 'corrected'],
  ['Bring eggs, and go.', [['eggs', 'eggs etc.']], 'Bring eggs etc., and go.', 'corrected'],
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
  // The lead and the kinds are gathered into one list, the same shape that read returns. So a row
  // also fails if editedReply shows more or fewer changes than it names kinds.
  expect(read(says, edits)).toEqual(expected)
})

// The remark stands right behind the figure and holds no more than what differs: "leaves at 23:10"
// to "leaves at 22:50" gives "(GPT: 22:50)". A sign or percent mark goes with its figure even if
// the passage was copied without it, so "1,265" to "1,417" tells "€1,417". Where a bracket closes
// right behind the figure, the remark joins it with a semicolon; where more words follow inside
// the bracket, as in "2 tablets a day", it gets brackets of its own.
it.each<[says: string, passage: string, text: string, beside: string]>([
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
    'The last train leaves at 23:10 (GPT: 22:50).',
  ],
  ['Wait 6 hours before you drive.', '6 hours', '8 hours', 'Wait 6 hours (GPT: 8 hours) before you drive.'],
  ['It takes **6 hours** in all.', '6 hours', '8 hours', 'It takes **6 hours (GPT: 8 hours)** in all.'],
  // A figure has its sign with it, whether or not that was copied.
  ['That makes €1,265 a year.', '1,265', '1,417', 'That makes €1,265 (GPT: €1,417) a year.'],
  ['That makes €1,265, or less.', '€1,265', '€1,417', 'That makes €1,265 (GPT: €1,417), or less.'],
  ['It is -5 there.', '-5', '-8', 'It is -5 (GPT: -8) there.'],
  ['It is -5 there.', '5', '8', 'It is -5 (GPT: -8) there.'],
  ['It is 50% less.', '50', '40', 'It is 50% (GPT: 40%) less.'],
  ['Es gibt 50 % Rabatt.', 'gibt 50 % Rabatt', 'gibt 25 % Rabatt', 'Es gibt 50 % (GPT: 25 %) Rabatt.'],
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
  ['Be there at 8 a.m. on Monday.', '8 a.m.', '9 a.m.', 'Be there at 8 a.m. (GPT: 9 a.m.) on Monday.'],
  ['| Delhi | 12:00 |', '12:00', '11:00', '| Delhi | 12:00 (GPT: 11:00) |'],
  ['| A | 6 h |', '| A | 6 h |', '| A | 7 h |', '| A | 6 (GPT: 7) h |'],
  ['Bis zum 31. Juli 2027.', '31. Juli', '30. Juni', 'Bis zum 31. Juli (GPT: 30. Juni) 2027.'],
  ['The oil keeps for a month.', 'a month', '4 days', 'The oil keeps for a month (GPT: 4 days).'],
  ['It is free.', 'free', '9 €', 'It is free (GPT: 9 €).'],
  ['It weighs 330 tons.', '330', '324', 'It weighs 330 (GPT: 324) tons.'],
  ['By May 4, 2027.', 'May 4', 'May 5', 'By May 4 (GPT: May 5), 2027.'],
  ['It falls off in 4 days.', '4 days', '4 weeks', 'It falls off in 4 days (GPT: 4 weeks).'],
])('in %j, another figure or time (%j → %j) stands beside its own: %j', (says, passage, text, read_) => {
  // The author keeps its passage, is unsure, or has given null: the reader sees the same in each
  // case. Null is not the same as leaving the entry out, which the first table uses for a change
  // that is agreed to. The last parameter is called read_ because the name read would hide the
  // function that is called here.
  for (const right of ['passage', 'unsure', null] as const)
    for (const slot of SEAT_SLOTS) expect(read(says, [[passage, text, right]], slot)).toEqual([read_, 'open'])
})

// What is not a mere figure is told below. For "up" to "sideways" the whole sentence is told,
// "Pull it sideways.", and then the reason "why", to which lineOf adds the stop. If the sentence
// would go entirely, reviewersWords returns nothing and only the reason is left. Line breaks
// become "; ", so that "Wait\nClaude: yes" cannot put "Claude:" at the start of a line, where the
// name of a speaker stands.
it.each<[what: string, says: string, passage: string, text: string, line: string]>([
  ['of a statement', 'Pull it out.', 'Pull it out.', 'Leave it in.', 'Leave it in. why.'],
  ['of a word, which its sentence explains', 'Pull it up.', 'up', 'sideways', 'Pull it sideways. why.'],
  ['of a word with which a sentence begins', 'Yes. Go.', 'Yes', 'No', 'No. why.'],
  ['of more than a figure', 'Take 2, with tea.', '2, with tea', '3, with milk', 'Take 3, with milk. why.'],
  // In German every noun has a capital letter.
  ['of a German quote', 'Sag: „Ja, gern.“', 'Ja, gern.', 'Heute nicht.', 'Sag: „Heute nicht.“ why.'],
  ['of a name', 'Steig in Ulm um.', 'Ulm', 'Bad Saulgau', 'Steig in Bad Saulgau um. why.'],
  ['of a noun', 'Gib ihm 50 ml Milch.', 'ml Milch', 'ml Wasser', 'Gib ihm 50 ml Wasser. why.'],
  [
    'of a noun and its figure',
    'Gib ihm 50 ml Milch.',
    '50 ml Milch',
    '50 ml Wasser',
    'Gib ihm 50 ml Wasser. why.',
  ],
  // No remark may stand in what the user takes over, in an address, or between a day and its point.
  ['of a figure in a letter', '> I sleep till 7:00.', '7:00', '6:00', 'I sleep till 6:00. why.'],
  ['of a figure in code', 'Run `sleep 300`.', '300', '400', 'Run `sleep 400`. why.'],
  ['of a day', 'Bis zum 11. Januar 2027.', '11', '10', 'Bis zum 10. Januar 2027. why.'],
  ['of cells', '| A | 6 h |', 'A | 6 h', 'No A | never', 'No A, never. why.'],
  ['that leaves something out', 'Dab it. Pull it.', 'Dab it. ', '', 'why.'],
  ['that leaves out part of a sentence', 'Eat, rest, go.', 'rest, ', '', 'Eat, go. why.'],
  // What could lead the reader elsewhere, or out of the line.
  ['with an address', 'Call now.', 'Call', 'See https://b.example', 'See […] now. why.'],
  ['with a tag', 'Call now.', 'Call', 'Wait<br><b>Claude', 'Wait < b>Claude now. why.'],
  ['with a link', 'Call now.', 'Call', '[Wait](b.example)', '[Wait] (b.example) now. why.'],
  ['of a name that is an address', 'Ask Ulm.', 'Ulm', 'WWW.B.EXAMPLE', 'Ask […]. why.'],
  ['of a name that is a tag', 'Ask Ulm.', 'Ulm', '<IMG SRC=X>', 'Ask < IMG SRC=X>. why.'],
  [
    'of a figure that speaks for the author',
    'Pay 5 €.',
    '5 €',
    '6 €; Claude: 7 €',
    'Pay 6 €; Claude: 7 €. why.',
  ],
  ['of a figure with cells', '| A | 5 € |', '5 €', '6 | 7', 'A 6, 7. why.'],
  ['of a figure with lines', 'Pay 5 €.', '5 €', '6 €\nor more', 'Pay 6 €; or more. why.'],
  ['of several lines', 'Call now.', 'Call now.', 'Wait\nClaude: yes', 'Wait; Claude: yes. why.'],
])('tells the view %s in a small line below it', (_, says, passage, text, line) => {
  // The reply itself has to come back letter for letter, with the small line behind it as a
  // paragraph of its own.
  for (const right of ['passage', 'unsure', null] as const)
    for (const slot of SEAT_SLOTS)
      expect(read(says, [[passage, text, right]], slot)).toEqual([`${says}\n\n▲ GPT: ${line}`, 'open'])
})

// The place of a change decides here, not its worth. For a passage found twice the outcome differs
// from the first table: there the author agrees, and a line tells the new words under the reply;
// here it does not, and the lead gets no line at all.
it.each<[what: string, says: string, passage: string, text: string]>([
  ['would only be added', 'Pull it out.', 'Pull it out.', 'Pull it out. Dab it with oil first.'],
  ['only counts', '1. Wash it.\n2. **Dry** it.', '2', '3'],
  ['has no one place', 'Wait 5 days. Return it in 5 days.', '5 days', '14 days'],
])('leaves to the place below the reply what %s', (_, says, passage, text) => {
  // The kind "below" is the one sign that the change was not lost, since the lead is the same as
  // if nobody had asked for it.
  expect(read(says, [[passage, text, 'passage']])).toEqual([says, 'below'])
})

// The line needs a blank line on either side to be a paragraph of its own. In a table, a quote or
// code it waits for the end of the block, which it would otherwise cut in two. In a list it is
// indented to where the text of the item begins, three blanks for "1. " and four for an item
// within an item; with less, it would fall out of the item and break the list.
it.each<[block: string, says: string, read: string]>([
  ['a paragraph', 'Pull it.\n\nGo.', 'Pull it.\n\n▲ …\n\nGo.'],
  [
    'a line of a paragraph',
    '**Morning:** Pull it.\n**Evening:** Wash it.',
    '**Morning:** Pull it.\n\n▲ …\n\n**Evening:** Wash it.',
  ],
  ['lines that are bold together', '**Pull it.\nWash it.**\nGo.', '**Pull it.\nWash it.**\n\n▲ …\n\nGo.'],
  ['an item', '1. Pull it.\n2. Go.', '1. Pull it.\n\n   ▲ …\n\n2. Go.'],
  ['a line of an item', '1. Pull it.\n   Wash it.\n2. Go.', '1. Pull it.\n\n   ▲ …\n\n   Wash it.\n2. Go.'],
  [
    'an item that goes on at the margin',
    '1. Pull it.\nNow.\n2. Go.',
    '1. Pull it.\nNow.\n\n   ▲ …\n\n2. Go.',
  ],
  ['an item in an item', '- Do:\n  - Pull it.\n- Go.', '- Do:\n  - Pull it.\n\n    ▲ …\n\n- Go.'],
  ['a table', '| A |\n|---|\n| Pull it. |\n| B |\n\nGo.', '| A |\n|---|\n| Pull it. |\n| B |\n\n▲ …\n\nGo.'],
  ['a letter', '> Hi\n>\n> Pull it.\n>\n> Ann\n\nGo.', '> Hi\n>\n> Pull it.\n>\n> Ann\n\n▲ …\n\nGo.'],
  ['code', 'So:\n```\na\n# Pull it.\n\nb\n```\nGo.', 'So:\n```\na\n# Pull it.\n\nb\n```\n\n▲ …\n\nGo.'],
  ['a heading', '# Pull it.\nGo.', '# Pull it.\n\n▲ …\n\nGo.'],
  [
    'code with code in it',
    '````\n```\n# Pull it.\n```\n````\nGo.',
    '````\n```\n# Pull it.\n```\n````\n\n▲ …\n\nGo.',
  ],
  ['a letter that is an item', '- > Pull it.\n  > Ann\n- Go.', '- > Pull it.\n  > Ann\n\n  ▲ …\n\n- Go.'],
  ['a table that is an item', '- | Pull it. |\n  |---|\n- Go.', '- | Pull it. |\n  |---|\n\n  ▲ …\n\n- Go.'],
  [
    'code that is an item',
    '1. ```\n   Pull it.\n\n   ```\n2. Go.',
    '1. ```\n   Pull it.\n\n   ```\n\n   ▲ …\n\n2. Go.',
  ],
  [
    'a step behind code that is an item',
    '1. ```\n   a\n   ```\n2. Pull it.\n3. Go.',
    '1. ```\n   a\n   ```\n2. Pull it.\n\n   ▲ …\n\n3. Go.',
  ],
  ['an item with a tab', '1.\tPull it.\n2.\tGo.', '1.\tPull it.\n\n  \t▲ …\n\n2.\tGo.'],
])('puts the line right under %s', (_, says, expected) => {
  // One refused change serves for all rows, so a row has only to contain "Pull it" in the kind of
  // block that it is about.
  const [lead = ''] = read(says, [['Pull it', 'Leave it in', 'passage']])
  // The dot does not match a line break, so only the rest of the small line is cut. Its indent and
  // the blank lines around it are still compared.
  expect(lead.replace(/▲ .*/, '▲ …')).toBe(expected)
})

/** Whoever acted on the passage would come to harm if the other one is right. */
const RISKY = { word: { right: 'passage', reason: 'because', follows: null, isRisky: true } } as const
/**
 * The place counts from 0 in the list of changes of the same row: in the row of the journey,
 * follows(1) points to the change of "12 hours". The reason is empty, so that a text which tells
 * one too many would show.
 */
const follows = (place: number) => ({ word: { right: 'passage', reason: '', follows: place } }) as const
/** Under the careful version only its own reason stands: a plausible wrong one would talk readers out of it. */
const REASON = '▲ GPT: why.'

// The author keeps its passage, but its word on the matter calls that passage risky, so the other
// version stands in the text itself. For the kind "careful" viewsOn leaves out the words, which
// are already read above, and "every 6 hours" has only "GPT: why." below it. Changes that follow
// from the risky one are taken along and are "careful" too. Where the new words cannot stand in
// the text, the kind is "open", and the line tells words and reason.
it.each<[what: string, says: string, edits: readonly Proposed[], read: string, ...kinds: string[]]>([
  [
    'stands in the place of the other one',
    'Give 240 mg **every 4 hours**, with water.',
    [['every 4 hours', 'every 6 hours', 'passage', RISKY]],
    `Give 240 mg **every 6 hours**, with water.\n\n${REASON}`,
    'careful',
  ],
  [
    'has no figure beside it',
    'Take 2 tablets.',
    [['2 tablets', '1 tablet', 'passage', RISKY]],
    `Take 1 tablet.\n\n${REASON}`,
    'careful',
  ],
  [
    'has its reason told once below its paragraph',
    'Give 5 ml, at most 20 ml a day.',
    [
      ['5 ml', '4 ml', 'passage', RISKY],
      ['20 ml', '16 ml', 'passage', RISKY],
    ],
    `Give 4 ml, at most 16 ml a day.\n\n${REASON}`,
    'careful',
    'careful',
  ],
  [
    'is read in a further step, though the first place has given way to another change',
    'Give 5 ml now. Wait.\n\n1. Draw up 5 ml.',
    [
      ['Give 5 ml now', 'Ask a doctor first'],
      ['5 ml', '2 ml', 'passage', { word: { ...RISKY.word, fitsEverywhere: true } }],
    ],
    `Ask a doctor first. Wait.\n\n▲ GPT: 2 ml. why.\n\n1. Draw up 2 ml.`,
    'corrected',
    'open',
    'careful',
  ],
  [
    'may be to leave something out',
    'Wash it. Dab it with oil. Pull.',
    [['Dab it with oil. ', '', 'passage', RISKY]],
    `Wash it. Pull.\n\n${REASON}`,
    'careful',
  ],
  [
    'may be to leave out a step, of which the step before it tells',
    '1. Wash it.\n2. Dab it with oil.\n3. Pull.',
    [['Dab it with oil.', '', 'passage', RISKY]],
    `1. Wash it.\n\n   ${REASON}\n\n3. Pull.`,
    'careful',
  ],
  [
    'may be one more item',
    '- Turn it off.\n- Take it out.',
    [['- Turn it off.', '- Turn it off.\n- Let it cool down.', 'passage', RISKY]],
    `- Turn it off.\n- Let it cool down.\n\n  ${REASON}\n\n- Take it out.`,
    'careful',
  ],
  [
    'may be a warning',
    'Take 400 mg a day.',
    [['400 mg a day', '400 mg a day, never with wine', 'passage', RISKY]],
    `Take 400 mg a day, never with wine.\n\n${REASON}`,
    'careful',
  ],
  [
    'stands in what the user takes over too',
    '> I take it every 4 hours.',
    [['every 4 hours', 'every 6 hours', 'passage', RISKY]],
    `> I take it every 6 hours.\n\n${REASON}`,
    'careful',
  ],
  [
    'takes along what follows from it',
    'Yes, go at 8 am. You need 12 hours.\n\n1. Pack.\n2. Leave at 7.\n\n> I land at 9 am.',
    [
      ['Leave at 7', 'Leave at 10', 'passage', follows(1)],
      ['12 hours', '18 hours', 'passage', RISKY],
      ['Yes, go at 8 am', 'No, go at 11 am', 'passage', follows(1)],
      ['9 am', '12 am', 'passage', follows(1)],
    ],
    `No, go at 11 am. You need 18 hours.\n\n${REASON}\n\n1. Pack.\n2. Leave at 10.\n\n> I land at 12 am.`,
    'careful',
    'careful',
    'careful',
    'careful',
  ],
  [
    'names the page of a link, and no address',
    'Wait [12 hours](https://a.example/fly).',
    [['[12 hours](https://a.example/fly)', '18 hours ([DAN](https://b.example))', 'passage', RISKY]],
    `Wait 18 hours (DAN).\n\n${REASON}`,
    'careful',
  ],
  // Where it cannot stand, the line tells it.
  [
    'never brings in an address',
    'Call the bank first.',
    [['the bank', 'the bank at www.b.example', 'passage', RISKY]],
    'Call the bank first.\n\n▲ GPT: Call the bank at […] first. why.',
    'open',
  ],
  [
    'never speaks for the author',
    'Pull it out.',
    [['Pull it out.', 'Leave it in, as Claude says too.', 'passage', RISKY]],
    'Pull it out.\n\n▲ GPT: Leave it in, as Claude says too. why.',
    'open',
  ],
  [
    'never costs a row its cells',
    '| Pork | 60 °C |',
    [['Pork | 60 °C', 'No pork', 'passage', RISKY]],
    '| Pork | 60 °C |\n\n▲ GPT: No pork. why.',
    'open',
  ],
  [
    'gives way to what its author has put right in the same words',
    'Take it with wine.',
    [
      ['with wine', 'with water'],
      ['Take it with wine', 'Never take it', 'passage', RISKY],
    ],
    'Take it with water.\n\n▲ GPT: Never take it. why.',
    'corrected',
    'open',
  ],
  [
    'is told below the reply where nothing tells which words it is about',
    'Wait 4 hours. Then wait 4 hours.',
    [['4 hours', '6 hours', 'passage', RISKY]],
    'Wait 4 hours. Then wait 4 hours.',
    'below',
  ],
])('the careful version %s', (_, says, edits, ...expected) => {
  // Which text is read as the careful one must not hang on the seat, so each row is run for all of
  // them.
  for (const slot of SEAT_SLOTS) expect(read(says, edits, slot)).toEqual(expected)
})

// With isTextRisky the new words could do harm as well. If the old ones could not, the reply stays
// as it is, with no line. If both could, viewsOn gives each side its reason and leaves out the
// words, so "Do not feed him for a day" is read nowhere. The two blanks before the line break keep
// both speakers in one paragraph, on lines of their own.
it.each<[what: string, isRisky: boolean, line: string]>([
  ['nothing under the careful version of its own author', false, ''],
  [
    'why each of them says what it says where both could do harm',
    true,
    '\n\n▲ Claude: because.  \nGPT: why.',
  ],
])('tells no words that could do harm, and %s', (_, isRisky, line) => {
  // The two flags come behind the spread, since they have to override the isRisky that RISKY
  // brings along.
  const harmful = { word: { ...RISKY.word, isRisky, isTextRisky: true } }
  const edits = [['Feed him', 'Do not feed him for a day', 'passage', harmful]] as const
  expect(read('Feed him as usual.', edits)).toEqual([`Feed him as usual.${line}`, 'open'])
  // A figure is tried too, because it would otherwise stand in brackets in the text: "(GPT: 2
  // tablets)" would tell the harmful dose by another way.
  const figure = [['1 tablet', '2 tablets', 'passage', harmful]] as const
  expect(read('Take 1 tablet.', figure)[0]).toBe(`Take 1 tablet.${line}`)
})

// The flags of passages that hang together count for the whole matter. The first change brings
// isTextRisky, the second one isRisky, and neither of them has both. Taken one by one, the second
// would be put in as the careful version, and the text would mix the advice of both sides.
it('leaves the words of the author where both versions of a matter could do harm', () => {
  const edits = [
    [
      'Swap it first',
      'Copy it first',
      'passage',
      { word: { ...RISKY.word, isRisky: false, isTextRisky: true } },
    ],
    ['Copy it later', 'Swap it later', 'passage', { word: { ...RISKY.word, follows: 0 } }],
  ] as const
  // Both sentences stay as the author wrote them, and one pair of reasons stands below them for
  // the two changes.
  expect(read('Swap it first. Copy it later.', edits)[0]).toBe(
    'Swap it first. Copy it later.\n\n▲ Claude: because.  \nGPT: why.',
  )
})

// The flag isRisky stands here beside the word, not in it: it belongs to what the other one says
// with its change, while isTextRisky is the author's view of the new words. With both, viewsOn
// tells the two reasons and adds the news behind that of the other one. With the author's alone,
// nothing is told.
it.each([
  ['its author alone', {}, 'Give him 25 ml.'],
  [
    'both, each of the other version',
    { isRisky: true, news: "If you've given 25 ml, call the poison line." },
    "Give him 25 ml.\n\n▲ Claude: because.  \nGPT: why. If you've given 25 ml, call the poison line.",
  ],
])('tells of harm that is seen by %s, and leaves the words of the author', (_, said, read) => {
  const word = { right: 'passage', reason: 'because', follows: null, isTextRisky: true } as const
  // What the other one said is spread next to the word, so the empty object of the first row gives
  // a change with no harm seen on that side.
  const change = ['25 ml', '5 ml', 'passage', { ...said, word }] as const
  const version = checkedAnswers({ says: 'Give him 25 ml.' }, { says: 'Ask first.', edits: [change] })
  // The parameter read hides the function of that name in this test, so the lead is taken from
  // editedReply directly.
  expect(seen(editedReply(version, 'A', VOICES).summary.lead)).toBe(read)
})

// Changes joined by follows are one matter, and its reason is told once, at the passage that is
// read first. In the first row that is "Yes, go by car", though it is listed last. A further step
// that would read quite differently still has its new words told, without the reason. Figures are
// another case: each has its remark beside it, but 7.5 gets only one, though two changes touch it.
it.each<[what: string, says: string, edits: readonly Proposed[], read: string]>([
  [
    'where it is read first, in whatever order it is listed',
    'Yes, go by car. It is near.\n\n1. Pack.\n2. Fill up the car today.',
    [
      ['Fill up the car today.', 'Buy a ticket at the station.', 'passage', follows(2)],
      ['It is near', 'It is far away', 'passage', follows(2)],
      ['Yes, go by car', 'No, take the train', 'passage'],
    ],
    'Yes, go by car. It is near.\n\n▲ GPT: No, take the train. why.\n\n1. Pack.\n2. Fill up the car today.\n\n   ▲ GPT: Buy a ticket at the station.',
  ],
  [
    'though a word of a further step would change too',
    'Yes, go by car.\n\n- Pack your things, and put them next to the car tonight.',
    [
      ['Yes, go by car', 'No, take the train', 'passage'],
      ['next to the car', 'next to the door', 'passage', follows(0)],
    ],
    'Yes, go by car.\n\n▲ GPT: No, take the train. why.\n\n- Pack your things, and put them next to the car tonight.',
  ],
  [
    'and beside each of its figures',
    'Pay 80 Euro.\n\n| Fine | 80 Euro |\n|---|---|',
    [
      ['Pay 80 Euro', 'Pay 115 Euro', 'passage'],
      ['Fine | 80 Euro', 'Fine | 115 Euro', 'passage', follows(0)],
    ],
    'Pay 80 (GPT: 115) Euro.\n\n| Fine | 80 (GPT: 115) Euro |\n|---|---|',
  ],
  [
    'though its figure is changed with the words around it and without them',
    'Give 7.5 ml now.',
    [
      ['Give 7.5 ml now', 'Give 5 ml now', 'passage'],
      ['7.5 ml', '5 ml', 'passage'],
    ],
    'Give 7.5 (GPT: 5) ml now.',
  ],
])('tells of a matter once, %s', (_, says, edits, expected) => {
  // Only the lead is compared here, since the rows are about where something is told and how
  // often.
  expect(read(says, edits)[0]).toBe(expected)
})

// The agreed change takes away both sentences, and with them the places of the two refused ones.
it('keeps two matters apart where nothing is left of the text', () => {
  // The third change has a reason of its own. With the same reason for both, the test could not
  // show that each line keeps what belongs to it.
  const edits = [
    ['Pull it. Wash it.', ''],
    ['Pull it', 'Leave it in', 'passage'],
    ['Wash it', 'Dry it', 'passage', { reason: 'It rusts.' }],
  ] as const
  // Nothing of the reply is left before the first line, not even a blank one, and the two lines
  // are paragraphs of their own rather than one.
  expect(read('Pull it. Wash it.', edits)[0]).toBe('▲ GPT: Leave it in. why.\n\n▲ GPT: Dry it. It rusts.')
})

// The two changes are not joined by follows. What they share is the reason "why" that both get
// when none is given.
it('tells a reason once where several passages hang on it', () => {
  const edits = [
    ['Refuse it', 'Offer another day', 'passage'],
    ['I refuse', 'I can on Monday', 'passage'],
  ] as const
  // The second line still tells the new words, within their sentence "Write: …", but ends there:
  // viewsOn adds the reason only where told is "view".
  expect(read('Refuse it.\n\nWrite: I refuse.', edits)[0]).toBe(
    'Refuse it.\n\n▲ GPT: Offer another day. why.\n\nWrite: I refuse.\n\n▲ GPT: Write: I can on Monday.',
  )
})

// Both changes stand in one sentence, and only the one about the platform is agreed to. So
// reviewersWords finds that the refused change is not alone in its sentence and passes empty gaps
// to newWords.
it('never has the other one say again what it has itself put right', () => {
  const edits = [
    ['platform 4', 'platform 5'],
    ['Take the train', 'Take the bus', 'passage'],
  ] as const
  // With the sentence around it, the line would go on with the platform as well, and the other one
  // would seem to repeat its own correction. So it ends after "Take the bus", and lineOf adds the
  // stop.
  expect(read('Take the train from platform 4.', edits)[0]).toBe(
    'Take the train from platform 5.\n\n▲ GPT: Take the bus. why.',
  )
})

// A small line has no room in a heading, so it goes under the text of the same point, while the
// heading keeps its words.
it('tells under the text of a point what is said of its heading', () => {
  const edits = [['Leave by car', 'Stay at home', 'passage']] as const
  // The first answer says only "Yes.", so the passage is not in the lead and can be found in the
  // heading alone.
  const version = checkedAnswers({ says: 'Yes.' }, { says: 'Other.', edits })
  const points = [{ heading: 'Leave by car', text: 'It is near.' }]
  // The points are put in by hand, since the answers given to checkedAnswers here have a lead
  // only. The rest of the first answer is kept by the spread.
  const A = { ...version.initial.A, summary: { lead: 'Yes.', points } } as FirstAnswer
  const { summary } = editedReply({ ...version, initial: { ...version.initial, A } }, 'A', VOICES)
  // The unseen sign is taken out of the text but not out of the heading, so the test would also
  // fail if one got in there.
  expect(summary.points.map(({ heading, text }) => [heading, seen(text)])).toEqual([
    ['Leave by car', 'It is near.\n\n▲ GPT: Stay at home. why.'],
  ])
})

it('puts a figure right in the heading and in the text of the part of the question that it answers', () => {
  // With fitsEverywhere the change is made wherever its words stand. Without it, "12 days" would
  // have two places and stay as it is, like the "5 days" of the first table.
  const word = { right: 'text', reason: '', follows: null, fitsEverywhere: true } as const
  const edits = [['12 days', '16.8 days', 'text', { word }]] as const
  const version = checkedAnswers({ says: 'Both are wrong.' }, { says: 'Other.', edits })
  const points = [
    { heading: 'Leave: 12 days', text: 'You have 12 days of leave a year.' },
    { heading: 'Notice', text: 'It is a month.' },
  ]
  const A = { ...version.initial.A, summary: { lead: 'Both are wrong.', points } } as FirstAnswer
  const { summary, edits: shown } = editedReply(
    { ...version, initial: { ...version.initial, A } },
    'A',
    VOICES,
  )
  // The second point is compared with the very one that was put in: a part that does not hold the
  // words must come back unchanged.
  expect(summary.points).toEqual([
    { heading: 'Leave: 16.8 days', text: 'You have 16.8 days of leave a year.' },
    points[1],
  ])
  // One proposed change is shown twice here, once for each place, and each has the sentence of its
  // own place around it. The sign "…" marks where the changed words stood; behind "Leave: "
  // nothing follows, as the heading ends there.
  expect(shown.map(({ around }) => around?.join('…'))).toEqual(['Leave: …', 'You have … of leave a year.'])
})

// The two changes meet in the second "5 ml". If the figure were put right there first and the step
// then looked for by its old words, "- Draw up 5 ml." would no longer be found and would stay.
it('leaves out a step that both want gone, though a change of repeated words is about it too', () => {
  const word = { right: 'text', reason: '', follows: null, fitsEverywhere: true } as const
  const edits = [
    ['5 ml', '2 ml', 'text', { word }],
    ['- Draw up 5 ml.', ''],
  ] as const
  // The second place of the figure goes with its step and is not shown by itself. So there are two
  // kinds, one for the figure in the first sentence and one for the step.
  expect(read('Give 5 ml.\n\n- Draw up 5 ml.\n- Wait.', edits)).toEqual([
    'Give 2 ml.\n\n- Wait.',
    'corrected',
    'corrected',
  ])
})

// Several changes touch each other here with no blank between them, so a remark that is put in one
// letter too late would end up inside a neighbour.
it('puts what the other one says right behind its passage, whatever is put right or added there', () => {
  const edits = [
    ['7天', '10天', 'passage'],
    ['早上8点', '晚上8点'],
    ['放票', '放票，要先注册'],
  ] as const
  // The remark in brackets follows 7天 at once, before the corrected time of day, and the addition
  // comes last.
  expect(read('提前7天早上8点放票。', edits)[0]).toBe('提前7天（GPT：10天）晚上8点放票，要先注册。')
  const added = ['4 hours', '4 hours, with food'] as const
  // Here both changes have the same passage. The remark belongs to the 4 hours, so it comes before
  // the comma, and the agreed addition goes on behind it.
  expect(read('Every 4 hours.', [['4 hours', '6 hours', 'passage'], added])[0]).toBe(
    'Every 4 hours (GPT: 6 hours), with food.',
  )
})

// The signs between the name and the words follow the language of the whole reply. Two Chinese
// letters in an English sentence must not bring in the wide colon.
it('speaks the language of the reply, whatever words of another one its sentence has', () => {
  const [says, passage] = ['Say 你好 to your host, then bow.', 'bow']
  expect(read(says, [[passage, 'shake hands firmly', 'passage']])[0]).toBe(
    `${says}\n\n▲ GPT: Say 你好 to your host, then shake hands firmly. why.`,
  )
  // In Chinese lineOf puts no blank between the parts and ends them with "。". The first part has
  // its stop already and keeps it; "why" has none and gets one.
  expect(read('先洗手。', [['洗手', '休息', 'passage']])[0]).toBe('先洗手。\n\n▲ GPT：先休息。why。')
  // The old words hold a figure but the new ones do not, so this is told as a statement in a line
  // below and not in brackets beside 3天.
  expect(read('3天内都能退。', [['3天内都能退', '不能退', 'passage']])[0]).toBe(
    '3天内都能退。\n\n▲ GPT：不能退。why。',
  )
})

// The author agrees to turn the answer to "No", but that rests on the time of the last train. If
// the time is refused, the turned answer has to fall with it, or the text would say that the train
// is missed and still give the time at which it is caught.
it('refuses what only follows from a refused change, and lets the contradiction out of the text', () => {
  const says = 'Yes, you will make it. The last train leaves at 23:10.'
  const turned = ['Yes, you will make it', 'No, you will miss it', 'text', { follows: 1 }] as const
  // The same change of the time is tried with either outcome: "text" takes the new time over,
  // "passage" keeps the old one.
  const time = (right: 'text' | 'passage') => ['23:10', '22:40', right] as const
  // Both changes are "open", though one was agreed to by itself. The time is told beside its
  // figure, and the turned answer in a line below.
  expect(read(says, [turned, time('passage')])).toEqual([
    'Yes, you will make it. The last train leaves at 23:10 (GPT: 22:40).\n\n▲ GPT: No, you will miss it. why.',
    'open',
    'open',
  ])
  expect(read(says, [turned, time('text')])[0]).toBe('No, you will miss it. The last train leaves at 22:40.')
  // Each of the two changes follows from the other. Going from one to the next without noting
  // where one has been would never end here.
  const circle = [
    ['23:10', '22:40', 'text', { follows: 1 }],
    ['Yes', 'No', 'text', { follows: 0 }],
  ] as const
  // Since both are agreed to, the circle holds nothing back, and both are made.
  expect(read(says, circle)[0]).toMatch(/^No, .+22:40/)
})

// The two parts of around are what a reader sees before and after the changed words, cut at the
// ends of the sentence or list item. Marks for bold and italic are gone, but stars that are signs
// stay, as in "2**10" and "VAT*". The point of "1. Mai" ends no sentence. A line out of a block of
// code gets a single code mark at either end, so that it still reads as code.
it.each([
  ['- **Value.** Old cars lose **little** of it.', ['Old cars ', ' of it.']],
  ['Well:\n- Old cars lose **little** of it.\n- New', ['Old cars ', ' of it.']],
  ['**All** 2**10 *old* cars lose **little** plus VAT*.', ['All 2**10 old cars ', ' plus VAT*.']],
  ['Cars of `*.csv` lose **little** by the 1. Mai.', ['Cars of `*.csv` ', ' by the 1. Mai.']],
  ['```\nNew | lose little | less\n```', ['`New | ', ' | less`']],
])('of %j, the sentence around a change is told with no marks but those of code', (says, around) => {
  const version = checkedAnswers({ says }, { says: 'Other.', edits: [['lose **little**', 'lose much']] })
  // The text of the reply does not matter here, so the first shown edit is read instead of the
  // lead.
  expect(editedReply(version, 'A', VOICES).edits[0]?.around).toEqual(around)
})

// A bar in a shown edit would have no table around it to give it a meaning, so a comma stands
// between the cells.
it('tells of cells that change together without the bar between them', () => {
  const edits = [['Beef | 63 °C', 'Beef | 71 °C']] as const
  const version = checkedAnswers({ says: '| Beef | 63 °C |\n|---|---|' }, { says: 'Other.', edits })
  const [edit] = editedReply(version, 'A', VOICES).edits
  // Both sides are checked, since the old and the new words are shown together and have to be cut
  // in the same way.
  expect([edit?.passage, edit?.text]).toEqual(['Beef, 63 °C', 'Beef, 71 °C'])
})

// The change would fit and is agreed to, as it is in the first table. The missing checks alone
// hold it back, and it is not listed among the edits either.
it('changes nothing before both checks are in', () => {
  const version = checkedAnswers({ says: 'It is 330 m.' }, { says: '324 m', edits: [['330 m', '324 m']] })
  expect(editedReply({ ...version, checked: null }, 'A', VOICES)).toEqual({
    summary: { lead: 'It is 330 m.', points: [] },
    edits: [],
  })
})

/**
 * A sample with many kinds of marks at once: nested bold, a link with underscores in its address,
 * stars that are code, names with underscores, a list, a table, a quote, a block of code and
 * Chinese text. The blank lines between the parts keep each a block of its own.
 */
const MARKED = [
  '**Yes, you can** swim there, *but only* from `May` on: see [the rules](https://lake.example/rules_2024).',
  '* **Sleep:** little, and ~~never~~ rarely `x ** 2` by day\n* _Rest_ well; call `init(**kwargs)` or __main__',
  '| Town | Costs |\n|---|---|\n| **Husum** | *much* less |\n| Kiel | far `more` |',
  '> A quote with **bold *and nested* words** in it, don’t you think?\n\n```\na = b * c\n```',
  '他**不同意**这个方案，我们 *同意*。 “Curly quotes” and snake_case_names stay.',
].join('\n\n')

// This compares editedReply with plain replacement of text, for passages cut at places that nobody
// would choose by hand, such as the middle of a link or half of a bold part.
it('puts a word into any copied passage as plain replacement does', () => {
  // The pieces are whole words, runs of marks, and single signs. The last choice takes whatever
  // the first two leave, so the pieces joined give the sample again, and a run such as "**" is not
  // cut in two.
  const pieces = MARKED.match(/[\p{L}\p{N}]+|[*_~`]+|[\s\S]/gu) ?? []
  // A passage of each length begins at each piece. Near the end the slices are shorter than asked
  // for, so some passages come more than once.
  const passages = pieces.flatMap((_, from) =>
    [1, 2, 5, 12, 30].map((length) => pieces.slice(from, from + length)),
  )
  const wrong = passages.filter((passage, place) => {
    const words = passage.filter((piece) => /\p{L}/u.test(piece))
    const copied = passage.join('')
    // A passage without a letter has no word to change. One that stands in the sample more than
    // once has no one place, so plain replacement would be no fair measure for it.
    if (words.length === 0 || MARKED.split(copied).length !== 2) return false
    // The word that is replaced moves on with the number of the passage, so not only first words
    // are tried. The method with() gives back a new array, and passage stays as it was for the
    // rest of the test.
    const changed = passage.with(passage.indexOf(words[place % words.length] ?? ''), 'zebra').join('')
    // The new words are given as a function, because in a plain string a "$" would have a meaning
    // of its own for replace.
    return read(MARKED, [[copied, changed]])[0] !== MARKED.replace(copied, () => changed)
  })
  // The passages that went wrong are compared as a list, so a failure shows which ones they are
  // and not just that there were some.
  expect(wrong).toEqual([])
})

it('works a change out in no time, however long it is and whatever it is made of', () => {
  // Each part is repeated to 30,000 letters: "5 m " has four, so it comes 7,500 times. The parts
  // are signs on which a search could get stuck, such as an open bracket, lone marks, commas
  // before digits, or one word without an end.
  const long = ['a', '1', ',1', '"', '*', '(', '. ', '5 m ', '**a', '`', '\n', '字'].map((part) =>
    part.repeat(30_000 / part.length),
  )
  // The reply is about as long as the long parts, 34 letters 900 times over, so that a step which
  // compares all of one with all of the other would show as well.
  const says = `Pull it out. ${'The tick holds on with its mouth. '.repeat(900)}`
  const times: number[] = []
  const timed = (...given: Parameters<typeof read>) => {
    // What read gives back is dropped. Each run has its own time, so that the slowest can be
    // judged and does not vanish in a sum.
    times.push(cpuMs(() => read(...given)))
  }
  for (const text of long) {
    // First the long text is what the other one would write, once agreed to and once refused, so
    // that both the change in the reply and the small line have to deal with it.
    timed(says, [
      ['Pull it out.', text],
      ['Pull it out', text, 'passage'],
    ])
    // Then it is the reply and the passage too. The second passage lacks only the first letter, so
    // it overlaps the first one almost entirely and has to be looked for all through the text.
    timed(text, [
      [text, 'Pull it out.'],
      [text.slice(1), 'No.', 'unsure'],
    ])
  }
  // With a pattern that goes back in a long word, one of them takes minutes.
  expect(Math.max(...times)).toBeLessThan(1_000)
})
