/*
 * Scripts a question of taste, where neither answer is wrong and neither is preferred. Each seat
 * recommends its own instrument, and the check finds that recommendation right only on a
 * condition. A deep reply uses the joint text, which turns the two conditions into the decision
 * and keeps the disagreement visible with a quote from each side. At the other tiers the joint
 * text is unused, and the single edit to A brings the guitar in instead. There is no page, so no
 * source is quoted or judged.
 */
import type { SceneIn } from '../scene'

/**
 * Passages cite claims by seat and position from 1, so reordering or inserting a claim silently
 * moves the references: A6 is the one on forgetting, B4 the one on sore fingertips. A4 and B6 are
 * cited nowhere. Each seat's six claims serve six different dimensions. The quotes in the
 * disagreement repeat the first sentence of each answer, and A's is also the passage of its edit,
 * so they change together. The practice figures agree: 20 minutes a day make 140 a week against
 * 120 on Sunday, and five minutes four times a day are the same 20.
 */
export const guitarOrPiano: SceneIn = {
  en: {
    question: 'Should I learn the guitar or the piano at 45?',
    A: {
      says: `I’d choose the piano.

Every key gives a clean note from the first day, and you see the notes in their order. That makes it the easier way to understand music. A digital piano with headphones disturbs nobody, but it needs a place in the room.

At 45 you learn well if you keep at it: 20 minutes a day get you further than two hours on Sunday.`,
      claims: [
        { text: 'Every piano key gives a clean note from the first day.', kind: 'insight', serves: 'why' },
        { text: 'On the piano you see the notes in their order.', kind: 'insight', serves: 'evidence' },
        {
          text: 'Choose the piano.',
          kind: 'recommendation',
          serves: 'options',
          limited: 'Right for whoever wants to play whole pieces.',
        },
        { text: 'A piano needs a place in the room.', kind: 'insight', serves: 'conditions' },
        {
          text: '20 minutes a day get you further than two hours on Sunday.',
          kind: 'recommendation',
          serves: 'next_steps',
        },
        { text: 'Whoever stops practising soon forgets what was new.', kind: 'insight', serves: 'risks' },
      ],
      edits: [
        [
          'I’d choose the piano.',
          'I’d choose the piano. If you’d rather sing along soon, take the guitar: four chords are enough for hundreds of songs.',
          'Which one is right depends on what you want to play.',
        ],
      ],
    },
    B: {
      says: `I’d choose the guitar.

With four chords you can accompany hundreds of songs, and you can take it anywhere. The first weeks are the hard part, since the fingertips hurt until the skin has hardened.

Borrow one before you buy, and begin with a song that you love.`,
      claims: [
        { text: 'Four chords are enough to accompany hundreds of songs.', kind: 'insight', serves: 'why' },
        { text: 'You can take a guitar anywhere.', kind: 'insight', serves: 'evidence' },
        {
          text: 'Choose the guitar.',
          kind: 'recommendation',
          serves: 'options',
          limited: 'Right for whoever wants to sing along.',
        },
        { text: 'The fingertips hurt in the first weeks.', kind: 'insight', serves: 'risks' },
        { text: 'Borrow an instrument before you buy one.', kind: 'recommendation', serves: 'next_steps' },
        { text: 'You like to sing.', kind: 'assumption', serves: 'conditions' },
      ],
    },
    joint: {
      decision: 'The guitar if you want to sing songs soon, the piano if you want to play whole pieces.',
      passages: [
        {
          title: '',
          text: `On the guitar, four chords are enough to accompany hundreds of songs, and you can take it anywhere. On the piano, every key gives a clean note from the first day, and you see the notes in their order. You’ll learn either at 45 if you keep at it.

1. **This week,** borrow the one that you lean towards. A digital piano with headphones disturbs nobody.
2. **For a month,** play 20 minutes a day. That gets you further than two hours on Sunday.
3. **Then** buy it, or borrow the other one.`,
          from: ['A1', 'A2', 'A3', 'A5', 'B1', 'B2', 'B3', 'B5'],
        },
        {
          title: 'When most people give up',
          text: `- **On the guitar** in the first weeks, since the fingertips hurt until the skin has hardened. Play for five minutes, four times a day, and begin with a song of two chords.
- **On the piano** when both hands have to play together. Learn each hand alone, and then put them together so slowly that nothing goes wrong.

Which piece would you like to play a year from now?`,
          from: ['A6', 'B4'],
        },
      ],
      disagreement: {
        question: 'Which instrument is the better one to begin with?',
        topic: 'the first instrument',
        A: ['The piano', 'I’d choose the piano.'],
        B: ['The guitar', 'I’d choose the guitar.'],
        settledBy:
          'The guitar for whoever wants to sing along, the piano for whoever wants to play whole pieces.',
      },
    },
  },
  zh: {
    question: '45 岁开始学，吉他好还是钢琴好？',
    A: {
      says: `我会选钢琴。

每个键从第一天起就能弹出干净的音，音的高低顺序也一目了然，更容易弄懂音乐。电钢琴戴上耳机不会吵到别人，但家里要有地方放。

45 岁一样学得会，关键是坚持：每天练 20 分钟，比星期天练两个小时有用。`,
      claims: [
        { text: '钢琴的每个键从第一天起就能弹出干净的音。', kind: 'insight', serves: 'why' },
        { text: '在钢琴上，音的高低顺序一目了然。', kind: 'insight', serves: 'evidence' },
        { text: '选钢琴。', kind: 'recommendation', serves: 'options', limited: '适合想弹完整曲子的人。' },
        { text: '放钢琴要有地方。', kind: 'insight', serves: 'conditions' },
        { text: '每天练 20 分钟，比星期天练两个小时有用。', kind: 'recommendation', serves: 'next_steps' },
        { text: '一停下来，新学的很快就忘。', kind: 'insight', serves: 'risks' },
      ],
      edits: [
        [
          '我会选钢琴。',
          '我会选钢琴。如果想早点边弹边唱，就选吉他：学会四个和弦，就能给几百首歌伴奏。',
          '选哪一种，要看你想弹什么。',
        ],
      ],
    },
    B: {
      says: `我会选吉他。

学会四个和弦，就能给几百首歌伴奏，而且走到哪儿带到哪儿。最难的是头几个星期，指尖会疼，要等磨出茧来。

先借一把再决定买不买，从一首你喜欢的歌开始。`,
      claims: [
        { text: '四个和弦就能给几百首歌伴奏。', kind: 'insight', serves: 'why' },
        { text: '吉他走到哪儿带到哪儿。', kind: 'insight', serves: 'evidence' },
        { text: '选吉他。', kind: 'recommendation', serves: 'options', limited: '适合想边弹边唱的人。' },
        { text: '头几个星期指尖会疼。', kind: 'insight', serves: 'risks' },
        { text: '先借一件乐器，再决定买不买。', kind: 'recommendation', serves: 'next_steps' },
        { text: '你喜欢唱歌。', kind: 'assumption', serves: 'conditions' },
      ],
    },
    joint: {
      decision: '想早点边弹边唱，选吉他；想弹完整的曲子，选钢琴。',
      passages: [
        {
          title: '',
          text: `吉他学会四个和弦，就能给几百首歌伴奏，走到哪儿带到哪儿。钢琴的每个键从第一天起就能弹出干净的音，音的高低顺序也一目了然。只要坚持，45 岁学哪一种都学得会。

1. **这个星期**先借一件你更想学的。电钢琴戴上耳机，不会吵到别人。
2. **头一个月**每天练 20 分钟，比星期天练两个小时有用。
3. **然后**再决定买下来，还是换另一种试试。`,
          from: ['A1', 'A2', 'A3', 'A5', 'B1', 'B2', 'B3', 'B5'],
        },
        {
          title: '什么时候最容易放弃',
          text: `- **吉他**是头几个星期：指尖会疼，要等磨出茧来。每次只弹五分钟，一天四次，先挑一首只有两个和弦的歌。
- **钢琴**是开始双手合奏的时候。先把左右手分别练熟，再合起来，慢到不出错为止。

一年以后，你最想弹哪首曲子？`,
          from: ['A6', 'B4'],
        },
      ],
      disagreement: {
        question: '先学哪一种更好？',
        topic: '第一件乐器',
        A: ['钢琴', '我会选钢琴。'],
        B: ['吉他', '我会选吉他。'],
        settledBy: '想边弹边唱选吉他，想弹完整的曲子选钢琴。',
      },
    },
  },
}
