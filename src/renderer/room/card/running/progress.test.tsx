import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { correctedQuestion, type Part } from '../../../../../test/support/questions/corrected-question'
import { QuestionRun } from '../../../../../test/support/questions/question-run'
import { bridgeUnderTest } from '../../../../../test/support/window/page-bridge'
import type { VersionState } from '../../../../shared/question/version-state'
import { stageOf } from '../../../selectors/stages'
import { Progress } from './progress'

bridgeUnderTest()

function toldIn(run: QuestionRun) {
  const view = run.view()
  const version = view.versions[0] as VersionState
  return render(<Progress view={view} version={version} stage={stageOf(view, version)} />).container
    .textContent
}

const DISPUTED = 'The two do not agree yet; each is thinking again'
const ADDED = 'Both suggest additions; each has the last word on those to its own reply'

it.each([
  ['Yes, go now.', "No, that's too early.", ['A', 'B'], `${DISPUTED}GPT: “No, that's too early”`],
  ['now', 'on Monday', ['A', 'B'], `${DISPUTED}GPT: “Yes, go on Monday”`],
  ['Take a hat.', '', ['A', 'B'], `${DISPUTED}GPT would leave out “Take a hat”`],
  ['a hat.', 'a hat. Drink a lot.', ['A', 'B'], `${ADDED}GPT would add “Drink a lot”`],
  ['now', 'on Monday', ['A'], 'Claude is still thinking it overGPT: “Yes, go on Monday”'],
  ['now', 'on Monday', ['B'], 'GPT is still thinking it overGPT: “Yes, go on Monday”'],
] as const)(
  'while %j may become %j, says how the other seat would have the draft, and whose word is missing: %j',
  async (passage, text, silent, told) => {
    const part = { says: 'Yes, go now. Take a hat.', edits: [{ passage, text }] }
    const run = correctedQuestion(part, part)
    for (const slot of silent) run.script.hold({ slot, phase: 'source_confirm' })
    await run.start()
    expect(toldIn(run)).toBe(told)
  },
)

it('quotes a seat with none of the words that it would change too', async () => {
  const run = correctedQuestion(
    { says: 'Yes. Switch on the hood and open a window, the smell goes within minutes.' },
    {
      says: 'Never.',
      edits: [
        { passage: 'Yes. Switch on the hood and open a window', text: 'No. Open a window by hand' },
        { passage: 'the smell goes within minutes', text: 'then leave the house' },
      ],
    },
  )
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(toldIn(run)).toContain('GPT: “No. Open a window by hand”GPT: “then leave the house”')
})

it.each([{ ownEdits: [] }, { ownEdits: [{ passage: 'now', text: 'soon' }] }])(
  'tells while the other AI thinks it over what an AI would put right in its own reply, beside %j',
  async (byB) => {
    const says = 'Yes, go now. Take a hat.'
    const run = correctedQuestion(
      { says, ownEdits: [{ passage: 'now', text: 'on Monday' }] },
      { says, ...byB },
    )
    run.script.hold({ phase: 'source_confirm' })
    await run.start()
    expect(toldIn(run)).toBe('GPT is still thinking it overClaude: “Yes, go on Monday”')
  },
)

const DOSE = 'Give him 25 ml every 2 hours.'
const LESS = { passage: '25 ml', text: '5 ml' }
const LATER = { passage: '2 hours', text: '6 hours' }

it.each<[what: string, byA: Part, byB: Part, told: string]>([
  [
    'what both would put right, each with other words around it',
    { says: DOSE, ownEdits: [{ passage: 'him 25 ml', text: 'him 5 ml' }] },
    { says: 'Give 5 ml.', edits: [{ passage: '25 ml every', text: '5 ml every' }] },
    'Claude is still thinking it overGPT: “Give him 5 ml every 2 hours”',
  ],
  [
    'what both would put right in several places',
    { says: 'Give him 25 ml now and 25 ml at night.', ownEdits: [LESS] },
    { says: 'Give 5 ml.', edits: [LESS] },
    'Claude is still thinking it overGPT: “5 ml”',
  ],
  [
    'beside it what its author alone would, which does not keep the old words',
    { says: DOSE, ownEdits: [LESS, LATER] },
    { says: 'Give 5 ml.', edits: [LESS] },
    'GPT is still thinking it overGPT: “Give him 5 ml every 2 hours”Claude: “Give him 5 ml every 6 hours”',
  ],
  [
    'what the other AI would change in the draft, not what its author would in the other reply',
    { says: DOSE, edits: [{ passage: 'soon', text: 'now' }] },
    { says: 'Call soon.', edits: [{ passage: 'hours.', text: 'hours. Call now.' }] },
    'Claude is still thinking it overGPT would add “Call now”',
  ],
])('tells once, and without calling it a disagreement, %s', async (_, byA, byB, told) => {
  const run = correctedQuestion(byA, byB)
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(toldIn(run)).toBe(told)
})

it.each([
  ['nothing', {}, ''],
  ['its own warning', { news: 'Open a window.' }, 'GPT: “Yes, it heats well”'],
])('quotes of a seat whose own reply somebody is warned of %s', async (_, warning, told) => {
  const run = correctedQuestion(
    {
      says: 'No, not indoors.',
      edits: [{ passage: 'Yes, it heats well', text: 'No, not indoors', isRisky: true }],
    },
    {
      says: 'Yes, it heats well.',
      edits: [{ passage: 'No, not indoors', text: 'Yes, it heats well', ...warning }],
    },
  )
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(toldIn(run)).toBe(DISPUTED + told)
})

it('does not say that a draft stands which both have given up', async () => {
  const edits = [{ passage: 'Give her 5 ml', text: 'Give her 1 ml' }]
  const run = correctedQuestion({ says: 'Give her 5 ml.' }, { says: 'Give her 1 ml.', edits })
  run.script.hold({ phase: 'organize' })
  await run.start()
  expect(toldIn(run)).toBe('All is decided; the answer is being put together')
})

const CLAMPS =
  'Switch off both engines, then red to plus on your battery, then red to plus on the other one, then black to minus on the other one, and last the clamp onto your minus pole.'

it.each([
  [
    'a sentence in which much would change once, with all of it',
    'Give it every 4 hours, up to six times a day.',
    [
      { passage: 'every 4 hours', text: 'every 6 hours' },
      { passage: 'six', text: 'four' },
    ],
    'Give it every 6 hours, up to four times a day',
  ],
  [
    'of a long sentence the part that would change',
    CLAMPS,
    [{ passage: 'your minus pole', text: 'bare metal' }],
    '…then red to plus on the other one, then black to minus on the other one, and last the clamp onto bare metal',
  ],
])('says %s', async (_, says, edits, told) => {
  const run = correctedQuestion({ says }, { says: 'Yes.', edits })
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(toldIn(run)).toBe(`GPT suggests changes; Claude has the last word on themGPT: “${told}”`)
})

it('says how the other seat would have the draft in view, though both would rather give the other reply', async () => {
  const run = correctedQuestion(
    { says: 'Go now.', edits: [{ passage: 'Tuesday', text: 'Friday' }], better: 'other' },
    { says: 'Go on Tuesday.', edits: [{ passage: 'now', text: 'on Monday' }], better: 'own' },
  )
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(toldIn(run)).toBe(`${DISPUTED}GPT: “Go on Monday”`)
})

it('calls a deep answer written while its last check and what follows from it go on', async () => {
  const run = new QuestionRun({ tier: 'deep', staging: { revision: true } })
  run.script.hold({ phase: 'revise' })
  await run.start()
  expect(toldIn(run)).toBe('Preliminary answer; the full one is written and being checked')
  run.engine.stop()
  await run.pass(1_000)
  void run.engine.continueCheck()
  await run.pass(0)
  expect(toldIn(run)).toBe('The full answer is written; its final re-check goes on')
})
