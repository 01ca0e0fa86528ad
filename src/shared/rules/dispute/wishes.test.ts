import { expect, it } from 'vitest'
import { beginningOf } from './wishes'

it.each([
  ['**No.** Wait two days. Then call.', 'No. Wait two days.'],
  [
    '**Yes, you can.** Use it for mash:\n\n- Cut the sprouts out.\n- Peel it.',
    'Yes, you can. Use it for mash',
  ],
  ['Skip it:\n\n1. Take none tonight.\n2. Go on tomorrow.', 'Skip it: Take none tonight.'],
  ['**不行。**等两天；然后打电话。再说。', '不行。等两天；然后打电话。'],
])('says what the author of %j holds', (lead, beginning) => {
  expect(beginningOf({ lead, points: [] })).toBe(beginning)
})
