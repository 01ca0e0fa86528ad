/** The user's own figures, however the user and the answer write them. */
import { expect, it } from 'vitest'
import { QuestionRun } from '../../../../../test/support/questions/question-run'

it.each<[asked: string, said: string, isKnown: boolean]>([
  ['We earn 70k.', 'You earn €70,000.', true],
  ['Die Wohnung kostet 1.1m €.', 'Sie kostet 1.100.000 €.', true],
  ['Das Haus kostet 1,5 Mio.', 'Es kostet 1,500,000 €.', true],
  ['我每月存3万元。', '你每月存30,000元。', true],
  ['首付要3千万。', '首付是30,000,000元。', true],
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
  const run = new QuestionRun({ tier: 'deep', kind: 'choice', question })
  run.script.rewrite({ phase: 'organize' }, (reply) => ({
    ...reply,
    decisionConditions: {
      facts: [{ text, basis: 'user_stated' }],
      recommendation: { text: 'Wait.' },
      whenToChange: [{ condition: text, change: 'Go.' }],
    },
  }))
  await run.start()
  const { facts, whenToChange } = run.version.answer?.decisionConditions ?? {}
  expect(facts?.map(({ basis }) => basis)).toEqual([isKnown ? 'user_stated' : 'unsupported'])
  expect(whenToChange?.map(({ condition }) => condition === text)).toEqual([isKnown])
})
