/*
 * Plays one quick question in which three changes are proposed, one for each fate, and compares
 * the report on it word for word. A new wording in the report therefore has to be made here too.
 */
import { expect, test } from 'vitest'
import { correctedQuestion } from './corrected-question'
import { explained } from './explained'

test('tells of each change who wants it, what both AIs say of it by now, and where the user reads of it', async () => {
  // Claude's change gets the word "passage" from GPT, while Claude accepts GPT's "3 months" by
  // default; so Claude no longer holds its own "6 months", and that change is taken back.
  const run = correctedQuestion(
    {
      says: 'Freeze the soup for **6 months**. Label it.',
      edits: [{ passage: '3 months', text: '6 months', word: 'passage' }],
    },
    {
      says: 'It keeps for 3 months.',
      edits: [
        { passage: '**6 months**', text: '**3 months**', news: 'Eat it within 3 months.' },
        { passage: 'Label it', text: 'Use a jar', word: 'passage' },
      ],
    },
  )
  await run.engine.run()
  // The first line quotes the question, which this test does not set, so it is left out.
  const [, ...lines] = explained(run.view()).split('\n')
  expect(lines.join('\n')).toBe(`   Claude: "Freeze the soup for **6 months**. Label it"
   GPT: "It keeps for 3 months"
   Read: Claude

   Claude in GPT's reply: "6 months" for "3 months"
     Claude for the old words, GPT for the old words: taken back
     its reply is not read

   GPT in Claude's reply: "**3 months**" for "**6 months**"
     GPT for the new words, Claude for the new words: agreed
     made in the text; above the reply, as wrong: "Eat it within 3 months"

   GPT in Claude's reply: "Use a jar" for "Label it"
     GPT for the new words, Claude for the old words: in dispute
     the old words are read, and the text tells of the new ones`)
})
