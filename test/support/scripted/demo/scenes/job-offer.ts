/*
 * Scripts the deep question of the finished ones: a better-paid job with a longer commute, for
 * which one seat would stay and the other would go. Both answers reckon with the same 400 hours a
 * year, and the joint text builds on that sum to offer a way out, with steps, words to say and a
 * case for each side. Neither seat is preferred, refuted or edited, so at the other tiers a check
 * brings only verdicts and two possible conditions. The Chinese scene has the same structure with
 * its own amounts.
 */
import type { SceneIn } from '../scene'

/**
 * The sums depend on each other. 50 minutes more each way make 100 a day, and over 240 days 400
 * hours; $400 a month is $4,800 a year, or $12 an hour. Two days at home leave 144 trips of two
 * hours, 288 hours, less the 80 that the present commute takes: 208, not three fifths of 400. That
 * gives $23 an hour. At $25, 400 hours cost $10,000, about $830 a month. In Chinese, 24000 over
 * 400 and 208 hours gives 60 and 115. The passages cite each of the twelve claims once, and one
 * passage cites none.
 */
export const jobOffer: SceneIn = {
  en: {
    question:
      'I’ve been offered a job that pays $400 more a month after tax, but it’s an hour away each way. Now it takes me 10 minutes. Should I take it?',
    A: {
      says: `I’d stay, unless the work itself is better.

The commute would take 100 minutes more each working day. Over 240 days that’s 400 hours a year, or 50 working days of 8 hours. For these you’d get $4,800, which is $12 an hour before fares.

You’d feel that every evening, while you soon get used to a higher income. Travel the route once in the rush hour before you decide.`,
      claims: [
        {
          text: '100 minutes a day make 400 hours over 240 working days.',
          kind: 'calculation',
          serves: 'why',
        },
        { text: '$4,800 for 400 hours is $12 an hour.', kind: 'calculation', serves: 'evidence' },
        {
          text: 'Don’t change jobs for the money alone.',
          kind: 'recommendation',
          serves: 'options',
          limited: 'Right as long as the new job is no step up.',
        },
        {
          text: 'You get used to a higher income sooner than to a long commute.',
          kind: 'insight',
          serves: 'risks',
        },
        {
          text: 'Travel the route once in the rush hour before you decide.',
          kind: 'recommendation',
          serves: 'next_steps',
        },
        { text: 'You go to the office on 240 days a year.', kind: 'assumption', serves: 'conditions' },
      ],
    },
    B: {
      says: `I’d take it if it moves you forward.

Your next salary will often be based on this one, so the gain can outlast the job. And the commute is negotiable: with two of five days at home, 400 hours a year become 208.

Ask for these two days before you accept. Tell your present employer too, who may offer part of the raise to keep you.`,
      claims: [
        {
          text: 'The next salary is often based on the last one.',
          kind: 'insight',
          serves: 'why',
        },
        {
          text: 'With two of five days at home, 400 hours a year become 208.',
          kind: 'calculation',
          serves: 'evidence',
        },
        {
          text: 'Take the job if it moves you forward.',
          kind: 'recommendation',
          serves: 'options',
          limited: 'Right as long as the evenings can spare the time.',
        },
        {
          text: 'Ask for two days a week at home before you accept.',
          kind: 'recommendation',
          serves: 'next_steps',
        },
        {
          text: 'Your present employer may offer part of the raise to keep you.',
          kind: 'insight',
          serves: 'conditions',
        },
        {
          text: 'Days at home that are not in the contract can be taken back.',
          kind: 'insight',
          serves: 'risks',
        },
      ],
    },
    joint: {
      decision:
        'Not for the money alone. Ask for two days a week at home, and go if they agree or if the work is a real step up.',
      passages: [
        {
          title: '',
          text: `The commute would take 100 minutes more each working day. That’s 400 hours a year for $4,800, or **$12 an hour** before fares. You’d feel it every evening, while you soon get used to a higher income.

With two days a week at home, the 400 hours become 208, and the same money is **$23 an hour**.

1. **Today,** ask for these days. It will never be easier than now, while they want you:
   > I’d like to join you. Since I’d travel an hour each way, could I work from home two days a week? I’d need that in the contract.
2. **This week,** travel the route once in the rush hour, there and back.
3. **Before you sign,** ask your present employer for part of the raise.`,
          from: ['A1', 'A2', 'A3', 'A4', 'A5', 'A6', 'B2', 'B4', 'B6'],
        },
        {
          title: 'If they want you in the office every day',
          text: 'Then it’s about the price of your evenings. If an hour of them is worth $25 to you, the raise would have to be $830 a month, not $400. You can say that figure. Or ask to begin at ten: outside the rush hour, the way may be shorter, and you may get a seat and read.',
          from: [],
        },
        {
          title: 'What to say to your present employer',
          text: `> I’ve been offered a job that pays $400 more a month. I’d rather stay here. Is there anything you can do about my pay?

Half of it, with ten minutes to work, would be the better offer. But say this only if you’d really go, since they’ll remember that you looked elsewhere.`,
          from: ['B5'],
        },
        {
          title: 'What speaks for going all the same',
          text: `Your next salary will often be based on this one. If it stays $400 higher for ten years, that’s $48,000, and you won’t have that commute for ten years. So go if you’d do work or meet people there that you can’t where you are.

What would you do there that you can’t do now?`,
          from: ['B1', 'B3'],
        },
      ],
      disagreement: {
        question: 'Is the job worth the longer commute?',
        topic: 'the commute',
        A: ['Rather stay', 'I’d stay, unless the work itself is better.'],
        B: ['Rather go', 'I’d take it if it moves you forward.'],
        settledBy: 'Stay if the work is much the same; go if it’s a step that you can’t take where you are.',
      },
    },
  },
  zh: {
    question:
      '有份新工作，到手每月多 2000 元，但单程要坐一个小时地铁。现在的公司离家只要 10 分钟。该不该跳槽？',
    A: {
      says: `如果工作内容差不多，我会留下。

新工作每天要多花 100 分钟在路上。一年按 240 个工作日算，就是 400 小时，相当于 50 个工作日。多拿的 24000 元摊到这些时间上，每小时 60 元，还没扣车费。

路上的疲惫天天都有，收入提高却很快就习惯了。决定之前，先在早高峰走一趟。`,
      claims: [
        { text: '每天 100 分钟，240 个工作日就是 400 小时。', kind: 'calculation', serves: 'why' },
        { text: '24000 元摊到 400 小时，每小时 60 元。', kind: 'calculation', serves: 'evidence' },
        {
          text: '不要只为了钱跳槽。',
          kind: 'recommendation',
          serves: 'options',
          limited: '前提是新工作并不比现在的更有发展。',
        },
        { text: '收入提高很快就会习惯，通勤太长却很难习惯。', kind: 'insight', serves: 'risks' },
        { text: '决定之前，先在早高峰走一趟。', kind: 'recommendation', serves: 'next_steps' },
        { text: '一年按 240 个工作日算。', kind: 'assumption', serves: 'conditions' },
      ],
    },
    B: {
      says: `如果新工作能让你往前走一步，我会去。

下一份工资往往参照上一份来定，所以多拿的钱不只在这份工作里有用。通勤也可以谈：五天里有两天在家办公，一年 400 小时就变成 208 小时。

答应之前，先提出这两天。也跟现在的公司说一声，他们也许愿意加一部分工资留住你。`,
      claims: [
        { text: '下一份工资往往参照上一份来定。', kind: 'insight', serves: 'why' },
        {
          text: '五天里有两天在家办公，一年 400 小时就变成 208 小时。',
          kind: 'calculation',
          serves: 'evidence',
        },
        {
          text: '新工作能让你往前走一步，就去。',
          kind: 'recommendation',
          serves: 'options',
          limited: '前提是晚上腾得出这些时间。',
        },
        { text: '答应之前，先提出每周两天在家办公。', kind: 'recommendation', serves: 'next_steps' },
        { text: '现在的公司也许愿意加一部分工资留住你。', kind: 'insight', serves: 'conditions' },
        { text: '没写进合同的在家办公，以后可能被取消。', kind: 'insight', serves: 'risks' },
      ],
    },
    joint: {
      decision: '只为了钱不值得跳。先谈每周两天在家办公；谈成了，或者新工作确实更有发展，就去。',
      passages: [
        {
          title: '',
          text: `新工作每天要多花 100 分钟在路上，一年就是 400 小时，换来 24000 元，**每小时 60 元**，还没扣车费。路上的疲惫天天都有，收入提高却很快就习惯了。

如果每周能在家办公两天，400 小时变成 208 小时，同样的钱就是**每小时 115 元**。

1. **今天**就提出来。他们正想要你，现在最好开口：
   > 我很想加入。不过单程要一个小时，能不能每周两天在家办公？希望可以写进合同。
2. **这个星期**在早晚高峰各走一趟。
3. **签字之前**问问现在的公司，愿不愿意加一部分工资。`,
          from: ['A1', 'A2', 'A3', 'A4', 'A5', 'A6', 'B2', 'B4', 'B6'],
        },
        {
          title: '如果他们要求每天到岗',
          text: '那就看你的晚上值多少钱。如果一小时值 120 元，每月就该多拿 4000 元，而不是 2000 元，这个数可以直接跟他们谈。也可以问能不能十点上班：错开高峰，路上可能快一些，说不定还有座位，能看看书。',
          from: [],
        },
        {
          title: '怎么跟现在的公司说',
          text: `> 有家公司给我每月多 2000 元。其实我更想留下，工资方面能不能再考虑一下？

哪怕只加一半，离家又只要 10 分钟，也比那边划算。但要真的打算走才说，因为公司会记得你看过别的机会。`,
          from: ['B5'],
        },
        {
          title: '什么情况下还是该去',
          text: `下一份工资往往参照上一份来定。如果今后十年每月都多 2000 元，就是 24 万元，而这段路不用走十年。所以，只要新工作能让你做现在做不到的事，或者跟更强的人共事，就值得去。

有什么事是你去了那边才能做、现在做不了的？`,
          from: ['B1', 'B3'],
        },
      ],
      disagreement: {
        question: '为了这份工作多花时间通勤，值不值？',
        topic: '通勤',
        A: ['倾向留下', '如果工作内容差不多，我会留下。'],
        B: ['倾向去', '如果新工作能让你往前走一步，我会去。'],
        settledBy: '工作内容差不多就留下；能让你走出现在走不出的一步，就去。',
      },
    },
  },
}
