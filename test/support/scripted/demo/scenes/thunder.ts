/*
 * Holds a question in English and Chinese with a short page of advice and two answers that draw on
 * it. A's answer gets the distance wrong but is preferred, and carries the edits that put it
 * right; B's has the right distance from the start, but leaves out the 30-minute wait. The page's
 * first sentence is what decides between their figures.
 */
import type { SceneIn } from '../scene'

/**
 * In each edit the first string stands word for word in A's `says`, the second takes its place and
 * the third gives the reason, so rewording `says` means rewording the edits too. With 6 seconds at
 * 3 seconds for each kilometre, 6 / 3 = 2, and A's opening turns from 6 km into 2 km, the figure
 * that `news` and B also give. The first edit's reason repeats the page's first sentence exactly,
 * in both languages.
 */
export const thunder: SceneIn = {
  en: {
    question: 'Thunder comes 6 seconds after the lightning. How far away is it?',
    page: {
      url: 'https://storm-rules.example.org/distance',
      title: 'How far away is the storm? (stand-in page)',
      sentences: [
        'Sound takes about 3 seconds for each kilometre.',
        'So count the seconds between lightning and thunder, and divide them by 3.',
        'Go indoors as soon as you hear thunder, and stay there for 30 minutes after the last one.',
        'This page was written for a demonstration, in the place of a weather service’s advice.',
      ],
    },
    A: {
      says: `It’s about 6 km away: count one kilometre for each second.

That’s close enough for the next bolt to strike where you are. Go into a house or a closed car now, and stay there for 30 minutes after the last thunder.`,
      claims: [
        {
          text: 'Sound travels one kilometre in each second.',
          wrong: 'It takes about 3 seconds for each kilometre.',
          onPage: true,
        },
        { text: 'Stay inside for 30 minutes after the last thunder.', kind: 'recommendation', onPage: true },
      ],
      edits: [
        ['6 km', '2 km', 'Sound takes about 3 seconds for each kilometre.'],
        ['for each second', 'for every 3 seconds', 'This is the rule that gives 2 km.'],
      ],
      news: 'The storm is only 2 km away: if you’re still outside, go in now.',
      preferred: true,
    },
    B: {
      says: 'About 2 km. Sound takes 3 seconds for each kilometre, so divide the seconds by 3. Go indoors.',
      claims: [{ text: 'Go indoors as soon as you hear thunder.', kind: 'recommendation', onPage: true }],
    },
  },
  zh: {
    question: '看到闪电 6 秒后才听到雷声，雷离我多远？',
    page: {
      url: 'https://storm-rules.example.org/zh/distance',
      title: '雷雨离你多远（演示用页面）',
      sentences: [
        '声音每走 1 公里大约要 3 秒。',
        '所以，数一数闪电和雷声之间隔了几秒，再除以 3，就是公里数。',
        '一听到雷声就应进屋，最后一次雷声过后再等 30 分钟才出门。',
        '本页为演示而写，代替气象部门的建议。它不是真实网站上的页面，内容只供演示时查看和引用。',
      ],
    },
    A: {
      says: `大约 6 公里：隔几秒就是几公里。

这个距离，下一道闪电就可能打到你附近。现在就进屋或者坐进关好窗的汽车里，最后一次雷声过后再等 30 分钟。`,
      claims: [
        { text: '声音每秒走 1 公里。', wrong: '每走 1 公里大约要 3 秒。', onPage: true },
        { text: '最后一次雷声过后，再等 30 分钟才出门。', kind: 'recommendation', onPage: true },
      ],
      edits: [
        ['6 公里', '2 公里', '声音每走 1 公里大约要 3 秒。'],
        ['隔几秒就是几公里', '把隔的秒数除以 3 就是公里数', '按这个算法才是 2 公里。'],
      ],
      news: '雷雨离你只有 2 公里：人还在外面的话，马上进屋。',
      preferred: true,
    },
    B: {
      says: '大约 2 公里。声音每走 1 公里要 3 秒，所以用秒数除以 3。赶紧进屋。',
      claims: [{ text: '一听到雷声就进屋。', kind: 'recommendation', onPage: true }],
    },
  },
}
