import type { SceneIn } from '../scene'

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
        'Not for the money alone: take it if the work is a real step up, or if you can do it from home two days a week.',
      passages: [
        {
          title: 'What the $400 is worth',
          text: 'The commute would take 100 minutes more each working day. Over 240 days that’s 400 hours a year, or 50 working days. For these you’d get $4,800, which is **$12 an hour** before fares.',
          from: ['A1', 'A2'],
        },
        {
          title: 'Which advice fits you',
          text: `- **Take it** if you’d do work or meet people there that you can’t where you are. Your next salary will often be based on this one, so the gain can outlast the job.
- **Stay** if the work is much the same and your evenings matter to you. You get used to a higher income sooner than to a long commute.`,
          from: ['A3', 'A4', 'B1', 'B3'],
        },
        {
          title: 'Before you answer',
          text: `1. Ask for two days a week at home, and have them written into the contract. The 400 hours become 208, and the same money is **$23 an hour**.
2. Travel the route once in the rush hour.
3. Tell your present employer, who may offer part of the raise to keep you.`,
          from: ['A5', 'B2', 'B4', 'B5', 'B6'],
        },
        { title: '', text: 'What would you do there that you can’t do now?', from: [] },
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
      decision: '只为了钱不值得跳；如果新工作确实更有发展，或者每周能在家办公两天，就可以去。',
      passages: [
        {
          title: '这 2000 元换的是什么',
          text: '新工作每天要多花 100 分钟在路上。一年按 240 个工作日算，就是 400 小时，相当于 50 个工作日。多拿的 24000 元摊下来，**每小时 60 元**，还没扣车费。',
          from: ['A1', 'A2'],
        },
        {
          title: '哪种建议适合你',
          text: `- **去**：新工作能让你做现在做不到的事，或者跟更强的人共事。下一份工资往往参照上一份来定，多拿的钱不只在这份工作里有用。
- **留下**：工作内容差不多，而你很看重晚上的时间。收入提高很快就会习惯，通勤太长却很难习惯。`,
          from: ['A3', 'A4', 'B1', 'B3'],
        },
        {
          title: '答复之前',
          text: `1. 先提出每周两天在家办公，并写进合同。400 小时变成 208 小时，同样的钱就是**每小时 115 元**。
2. 在早高峰走一趟。
3. 跟现在的公司说一声，他们也许愿意加一部分工资留住你。`,
          from: ['A5', 'B2', 'B4', 'B5', 'B6'],
        },
        { title: '', text: '有什么事是你去了那边才能做、现在做不了的？', from: [] },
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
