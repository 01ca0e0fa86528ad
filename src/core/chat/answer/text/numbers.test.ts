/** The user's own figures, however the user and the answer write them. */
import { expect, it } from 'vitest'
import { QuestionRun } from '../../../../../test/support/questions/question-run'

// Known means that the two spellings share one possible value. "70k" gives 70 and 70000, and
// "€70,000" gives 70000 and 70.000, so they meet at 70000. In "70 kg" the k is followed by a
// letter and adds no zeros, so 70,000 g stays unknown. The rows that expect false matter as much:
// they hold apart a time from a decimal (三点五十 is not 3.5), an idiom from a figure (万一 is not
// 10,000) and a part from its whole (二十五 does not make 20 known).
it.each<readonly [asked: string, said: string, isKnown: boolean]>([
  ['We earn 70k.', 'You earn €70,000.', true],
  ['Die Wohnung kostet 1.1m €.', 'Sie kostet 1.100.000 €.', true],
  ['Das Haus kostet 1,5 Mio.', 'Es kostet 1,500,000 €.', true],
  ['我每月存3万元。', '你每月存30,000元。', true],
  ['首付要3千万。', '首付是30,000,000元。', true],
  ['我们有二十万。', '你们有200,000元。', true],
  ['我们有二十万。', '你们有20万元。', true],
  ['我们有二十万。', '你们有30万元。', false],
  ['首付1万8。', '首付18,000元。', true],
  ['首付1万8千。', '首付18,000元。', true],
  ['房租三千五。', '房租3500元。', true],
  ['房租三千五。', '房租3,000元。', false],
  ['房租三千五一个月。', '房租3,000元。', false],
  ['房租两千一个月。', '房租每月2000元。', true],
  ['等二十五天。', '等20天。', false],
  ['孩子十五六岁。', '孩子15–16岁。', true],
  ['利率三点五。', '利率3.5%。', true],
  ['利率三点八五。', '利率3.85%。', true],
  ['下午三点五十到。', '要3.5小时。', false],
  ...['一起吃饭', '两个人见', '三刻到'].map((rest) => [`下午六点${rest}。`, '6点出发。', true] as const),
  ['要一个半小时。', '要1.5小时。', true],
  ['合同两年半。', '合同2.5年。', true],
  ['合同两年半。', '合同2年。', false],
  ['三天半价。', '优惠3天。', true],
  ['预算一亿两千万零五百。', '预算120,000,500元。', true],
  ['首付要四成。', '首付要40%。', true],
  ['预算三四万。', '预算3–4万元。', true],
  ['预算三四万。', '预算34万元。', false],
  ['等一两个月。', '等1到2个月。', true],
  ['利率十分重要。', '利率超过10%。', false],
  ['万一涨价怎么办？', '涨到10,000元。', false],
  ['I stay six or seven years.', 'You stay 6–7 years.', true],
  ['I stay a week or two.', 'You stay 1–2 weeks.', true],
  ['It took a year and a half.', 'It took 1.5 years.', true],
  ['It took two and a half years.', 'It took 2 years.', false],
  ['We have two hundred and fifty thousand.', 'You have €250,000.', true],
  ['We have two hundred and fifty thousand.', 'You have €200,000.', false],
  ['It costs two to three hundred.', 'It costs 200–300 €.', true],
  ['It costs between one hundred and two hundred.', 'It costs 100–200 €.', true],
  ['We have twenty-five people.', 'You have 20 people.', false],
  ['Several million people live there.', 'There are 1,000,000.', false],
  ['Which one is better?', 'It is 1 % better.', false],
  ['Rooms: 3\n850 € rent', 'You pay 850 € for 3 rooms.', true],
  ['Rooms: 3\n850 € rent', 'You pay 3850 €.', false],
  ['Am 5. März 2026 ziehe ich um.', 'Der Umzug ist am 05.03.2026.', true],
  ['Am 05.03.2026 ziehe ich um.', 'Der Umzug ist am 5. März 2026.', true],
  ['I move on May 12, 2026.', 'You move on 2026-05-12.', true],
  ['I move on the 12th of Sept.', 'You move on 12/09.', true],
  ['Je pars le 1er août 2026.', 'Départ le 01/08/2026.', true],
  ['I may move on the 12th.', 'You move on 5 days.', false],
  ['We can pay 60–70k.', 'You can pay €60,000 to €70,000.', true],
  ['Il coûte 70 000 €.', 'It costs 70k €.', true],
  ['Is it 1.5 million?', 'It is 1,5 Millionen.', true],
  ['Choose from 1,2,3.', 'You chose 2.', true],
  ['It is 300 m away.', 'It is 300 metres away.', true],
  ['Der Vertrag endet am 31.12.2026.', 'Der Vertrag endet am 31. Dezember 2026.', true],
  ['Die Zinsen sind 1,5 %.', 'Die Zinsen sind 5 %.', false],
  ['We earn 70.', 'You earn €70,000.', false],
  ['We earn 70k.', 'You earn €7,000.', false],
  ['It weighs 1,5 kg.', 'It weighs 15 kg.', false],
  ['It weighs 70 kg.', 'It weighs 70,000 g.', false],
])('of a question that says "%s", "%s" is known: %s', async (question, text, isKnown) => {
  // Each row plays a whole question instead of calling the number functions, so it also covers how
  // their result reaches the answer. The question must be the only source of figures here.
  const run = new QuestionRun({ tier: 'deep', kind: 'choice', question })
  // What both seats say is known too.
  run.script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, claims: [] }))
  // The same text goes in twice, as a fact that claims the user as its source and as a condition
  // for changing the advice, because the two are treated differently when a number is unknown. The
  // recommendation carries no figure, so it cannot disturb the outcome.
  run.script.rewrite({ phase: 'organize' }, (reply) => ({
    ...reply,
    decisionConditions: {
      facts: [{ text, basis: 'user_stated' }],
      recommendation: { text: 'Wait.' },
      whenToChange: [{ condition: text, change: 'Go.' }],
    },
  }))
  await run.start()
  // Without an answer both fields are undefined, and the expectations below fail instead of
  // passing on nothing.
  const { facts, whenToChange } = run.version.answer?.decisionConditions ?? {}
  // A fact with an unknown number is kept and loses only its claimed basis: the list must still
  // hold one entry.
  expect(facts?.map(({ basis }) => basis)).toEqual([isKnown ? 'user_stated' : 'unsupported'])
  // A condition with an unknown number also stays in the list, but its wording must have changed.
  expect(whenToChange?.map(({ condition }) => condition === text)).toEqual([isKnown])
})
