/*
 * Checks how the beginning of a reply and a quoted passage are turned into plain words, without
 * marks, list numbers or fences.
 */
import { expect, it } from 'vitest'
import { beginningOf, quotable } from './changes-in-words'

// A semicolon does not complete the second sentence: "等两天；" is passed over, so "然后打电话。" is told
// too. A colon does, and is dropped at the very end.
it.each([
  ['**No.** Wait two days. Then call.', 'No. Wait two days.'],
  [
    '**Yes, you can.** Use it for mash:\n\n- Cut the sprouts out.\n- Peel it.',
    'Yes, you can. Use it for mash',
  ],
  ['Skip it:\n\n1. Take none tonight.\n2. Go on tomorrow.', 'Skip it: Take none tonight.'],
  [
    '**Yes, that is fine.**\n\nTwelve hours are enough. Drink a lot.',
    'Yes, that is fine. Twelve hours are enough.',
  ],
  ['1. Turn it off.\n2. Pull the plug.\n3. Wait.', 'Turn it off. Pull the plug.'],
  ['Run this:\n\n```bash\ndocker system prune\n```\n\nThen wait.', 'Run this: docker system prune'],
  ['**不行。**等两天；然后打电话。再说。', '不行。等两天；然后打电话。'],
  ['**不行。**\n\n先等两天。再说。', '不行。先等两天。'],
])('says what the author of %j holds', (lead, beginning) => {
  expect(beginningOf({ lead, points: [] })).toBe(beginning)
})

it('quotes a time of day with its last point, and a sentence without it', () => {
  // The arrow keeps the index of `map` from being taken as `longest`.
  expect(['at 8 a.m.', 'Leave at eight.'].map((words) => quotable(words))).toEqual([
    'at 8 a.m.',
    'Leave at eight',
  ])
})
