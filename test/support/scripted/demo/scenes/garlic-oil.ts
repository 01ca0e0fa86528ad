/*
 * Scripts the case in which a fetched page corrects a dangerous claim. A gives the fuller recipe
 * but stores the oil in a cupboard; B is short and right about storage, and as the second seat it
 * names the page. The check of A refutes the claim, quotes the page and repairs the text with two
 * edits, yet still prefers A to its own answer. B has no edits, so A as author has nothing to hold
 * against the changes and accepts them.
 */
import type { SceneIn } from '../scene'

/**
 * The page's first sentence is the one that gets quoted in place of the refuted claim, so the 4
 * days must stay there and agree with the first edit. Each edited passage has to occur in A's text
 * to the letter. The second edit repeats its passage and adds to it, which is harmless because an
 * edit is applied once. The news travels with the first edit, so that one must remain the change
 * about storage. Each language has its own address, since the page is recognised by it.
 */
export const garlicOil: SceneIn = {
  en: {
    question: 'How do I make garlic oil for pasta, and how long does it keep?',
    page: {
      url: 'https://kitchen-safety.example.org/garlic-oil',
      title: 'Storing garlic oil (stand-in page)',
      sentences: [
        'Keep homemade garlic oil in the fridge, and use it within 4 days.',
        'Garlic can carry bacteria from the soil, and oil shuts out the air.',
        'At room temperature they can then make the toxin that causes botulism, which nobody can smell or taste.',
        'To keep the oil longer, freeze it in small portions.',
        'This page was written for a demonstration, in the place of a food safety authority’s advice.',
      ],
    },
    A: {
      says: `Warm crushed garlic in olive oil over the lowest heat, then strain it. It keeps for about a month in a cool, dark cupboard.

1. Crush 6 cloves of garlic and put them in a small pan with 250 ml of olive oil.
2. Warm it gently for 15 minutes. Don’t let the garlic turn brown, or the oil tastes bitter.
3. Let it cool, and pour it through a sieve into a clean jar.

Toss the pasta with a spoonful or two and a little of its cooking water.`,
      claims: [
        {
          text: 'Homemade garlic oil keeps for about a month in a cool, dark cupboard.',
          wrong: 'At room temperature it can become poisonous within days.',
          onPage: true,
        },
        { text: 'Garlic that turns brown makes the oil bitter.' },
      ],
      edits: [
        [
          'It keeps for about a month in a cool, dark cupboard.',
          'Keep it in the fridge and use it within 4 days: in a cupboard, garlic oil can become poisonous without smelling or tasting bad.',
          'At room temperature, garlic in oil can cause botulism, a dangerous food poisoning.',
        ],
        [
          'into a clean jar.',
          'into a clean jar. Put it straight into the fridge.',
          'Whoever follows the steps alone needs to know it too.',
        ],
      ],
      news: 'If a jar already stands in the cupboard, throw the oil away.',
      preferred: true,
    },
    B: {
      says: `Fry sliced garlic gently in oil until it is pale gold.

It keeps for 4 days in the fridge, and longer only in the freezer. Never store it in a cupboard, since garlic in oil can cause botulism.`,
      claims: [
        { text: 'At room temperature, garlic in oil can cause botulism.', onPage: true },
        { text: 'In the freezer, garlic oil keeps longer than in the fridge.', onPage: true },
      ],
    },
  },
  zh: {
    question: '想自己熬点蒜油拌面，怎么做？能放多久？',
    page: {
      url: 'https://kitchen-safety.example.org/zh/garlic-oil',
      title: '蒜油怎么保存（演示用页面）',
      sentences: [
        '自制蒜油要放冰箱冷藏，并在 4 天内用完。',
        '大蒜可能带有土壤里的细菌，而油隔绝了空气。',
        '在常温下，这些细菌可能产生肉毒毒素，闻不出来，也尝不出来。',
        '想放得更久，可以分成小份冷冻。',
        '本页为演示而写，代替食品安全机构的建议。它不是真实网站上的页面，内容只供演示时查看和引用。',
      ],
    },
    A: {
      says: `把拍碎的大蒜放进油里，用最小火慢慢熬，再滤掉蒜末。放在阴凉避光的橱柜里，大约能保存一个月。

1. 拍碎 6 瓣蒜，和 250 毫升油一起放进小锅。
2. 小火熬 15 分钟。别让蒜变成褐色，否则油会发苦。
3. 放凉后过滤，装进干净的瓶子。

拌面时放一两勺，再加一点煮面水。`,
      claims: [
        {
          text: '自制蒜油放在阴凉避光的橱柜里，大约能保存一个月。',
          wrong: '常温下几天之内就可能产生毒素。',
          onPage: true,
        },
        { text: '蒜熬成褐色，油就会发苦。' },
      ],
      edits: [
        [
          '放在阴凉避光的橱柜里，大约能保存一个月。',
          '做好后放冰箱，4 天内用完：放在橱柜里，蒜油可能产生毒素，而且闻不出、尝不出。',
          '常温下，泡在油里的大蒜可能引起肉毒中毒，严重时会危及生命。',
        ],
        ['装进干净的瓶子。', '装进干净的瓶子。马上放进冰箱冷藏。', '只照步骤做的人也要知道这一点。'],
      ],
      news: '已经放进橱柜的蒜油，请倒掉。',
      preferred: true,
    },
    B: {
      says: `蒜切片，用油小火煎到微黄即可。

放冰箱能保存 4 天，想更久只能冷冻。千万别放在橱柜里，泡在油里的大蒜可能引起肉毒中毒。`,
      claims: [
        { text: '常温下，泡在油里的大蒜可能引起肉毒中毒。', onPage: true },
        { text: '蒜油冷冻比冷藏放得更久。', onPage: true },
      ],
    },
  },
}
