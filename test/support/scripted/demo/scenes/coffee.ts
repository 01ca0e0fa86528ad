/*
 * Scripts a question about tea and a follow-up about coffee, each in English and Chinese, with the
 * answers of two seats. The opening question is an easy case: A is preferred, and nobody edits or
 * doubts anything. The follow-up is the opposite, a disagreement that lasts, because each seat's
 * edit undoes the other's. Both questions are looked up by their own words, so the follow-up is
 * found without going through the first. There is no page in either, so checks rest on the claims
 * alone.
 */
import type { SceneIn } from '../scene'

/**
 * In the follow-up, A's 6 hours and B's 8 mirror each other, and the swapped wordings must stay
 * identical in both edits. Otherwise the author would accept the change, and the advice on
 * settling it, which stands only in B's edit, would never be used. The figures hang together: with
 * half gone after 5 hours, about 44% is left after 6 and 33% after 8, hence "more than 40%" and
 * "two thirds". Changing one of them means changing the claims and reasons too, in both languages.
 */
export const coffee: SceneIn = {
  en: {
    question: 'Does black tea after dinner keep you awake like coffee?',
    A: {
      says: `Less, but it can: a cup of black tea has about half as much caffeine as a cup of coffee.

If you’re easily kept awake, drink a herbal tea such as peppermint, which has none.`,
      claims: [
        { text: 'A cup of black tea has about half as much caffeine as a cup of coffee.' },
        { text: 'Peppermint tea has no caffeine.' },
      ],
      preferred: true,
    },
    B: {
      says: 'It can, since black tea has caffeine too, though less than coffee.',
      claims: [{ text: 'Black tea has less caffeine than coffee.' }],
    },
    followUp: {
      question: 'And how late can I still have a coffee?',
      A: {
        says: `Have your last cup about 6 hours before you go to bed.

Your body takes around 5 hours to clear half of the caffeine, so part of an afternoon coffee is still at work at night. You may fall asleep as usual and yet sleep less deeply.

To find your own limit, drink none after lunch for a week, and see how you feel in the morning.`,
        claims: [
          {
            text: 'For most people, 6 hours between the last coffee and bedtime are enough.',
            kind: 'recommendation',
            limited: 'Enough after a small cup, but not after a strong one.',
          },
          { text: 'The body takes around 5 hours to clear half of the caffeine.' },
        ],
        edits: [['6 hours', '8 hours', 'After 6 hours, more than 40% of the caffeine is still there.']],
        preferred: true,
      },
      B: {
        says: `Stop about 8 hours before bedtime. By then, two thirds of the caffeine are gone.

If you sleep badly, try a whole week without coffee in the afternoon.`,
        claims: [{ text: 'After 8 hours, about two thirds of the caffeine are gone.', kind: 'calculation' }],
        edits: [
          [
            '8 hours',
            '6 hours',
            'After a normal cup, 6 hours are enough for most people.',
            '**Stop 8 hours before bed for a week, then try 6.** The two AIs disagree whether 6 are enough; your own sleep tells.',
          ],
        ],
      },
    },
  },
  zh: {
    question: '晚饭后喝红茶，会像咖啡一样影响睡觉吗？',
    A: {
      says: `影响小一些，但也会有：一杯红茶的咖啡因大约是一杯咖啡的一半。

容易睡不着的话，可以改喝菊花茶或大麦茶，它们不含咖啡因。`,
      claims: [{ text: '一杯红茶的咖啡因大约是一杯咖啡的一半。' }, { text: '菊花茶和大麦茶不含咖啡因。' }],
      preferred: true,
    },
    B: {
      says: '会有影响，红茶也含咖啡因，只是比咖啡少。',
      claims: [{ text: '红茶的咖啡因比咖啡少。' }],
    },
    followUp: {
      question: '那咖啡最晚什么时候喝？',
      A: {
        says: `最后一杯最好在睡前约 6 小时喝完。

身体大约要 5 个小时才能代谢掉一半咖啡因，所以下午喝的咖啡，到夜里还有一部分在起作用。你也许照样睡得着，但睡得不够深。

想知道自己的界限，可以试一个星期午饭后不喝咖啡，看看早上精神怎么样。`,
        claims: [
          {
            text: '对多数人来说，最后一杯咖啡和睡觉之间隔 6 小时就够了。',
            kind: 'recommendation',
            limited: '小杯够了，浓咖啡不够。',
          },
          { text: '身体大约要 5 个小时才能代谢掉一半咖啡因。' },
        ],
        edits: [['6 小时', '8 小时', '过了 6 小时，体内还剩四成多的咖啡因。']],
        preferred: true,
      },
      B: {
        says: `睡前约 8 小时就别再喝了，到那时咖啡因已经代谢掉三分之二。

如果一直睡不好，试试整整一个星期下午不喝咖啡。`,
        claims: [{ text: '过了 8 小时，咖啡因大约代谢掉三分之二。', kind: 'calculation' }],
        edits: [
          [
            '8 小时',
            '6 小时',
            '普通的一杯，隔 6 小时对多数人就够了。',
            '**先连续一周提前 8 小时停喝，再试试 6 小时。** 两家 AI 对 6 小时够不够说法不同，看自己睡得怎样就知道。',
          ],
        ],
      },
    },
  },
}
