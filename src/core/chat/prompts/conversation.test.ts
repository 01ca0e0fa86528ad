import { expect, test } from 'vitest'
import { QuestionRun, sampleView } from '../../../../test/support/questions/question-run'
import { versionWith } from '../../../../test/support/questions/view-parts'
import type { VersionState } from '../../../shared/question/version-state'
import { QUICK_BUDGET } from '../runner/budget'
import { latestUserMessage } from '../version/snapshot'
import { inConversation } from './conversation'
import { respondRequest } from './requests/answer'

test('a seat is told which earlier messages never got a finished answer', async () => {
  const { answer = null } = (await sampleView({})).versions[0] ?? {}
  const toldAfter = (...history: readonly VersionState[]) => {
    const { snapshot } = versionWith({}, (history.at(-1)?.snapshot.questionVersion ?? 0) + 1)
    return toldIn(snapshot, history)
  }
  const toldIn = (snapshot: VersionState['snapshot'], history: readonly VersionState[]) => {
    const message = latestUserMessage(snapshot)
    if (message === null) throw new Error('There is no message to answer')
    const request = respondRequest(snapshot, 'A', QUICK_BUDGET, null, message)
    const { instructions } = inConversation(request, history, [], 0)
    return instructions.flatMap((line) => /^No answer to (.+?) was finished/.exec(line)?.[1] ?? [])
  }
  const [answered, cut] = [{ answer }, { answer: null }]
  expect(toldAfter(versionWith(cut))).toEqual(['question'])
  expect(toldAfter(versionWith(answered), versionWith(cut, 2), versionWith(cut, 3))).toEqual(['u1, u2'])
  expect(toldAfter(versionWith(cut), versionWith(answered, 2))).toEqual([])

  // Of two messages sent in a row, only the last opens a version.
  const { snapshot } = versionWith({}, 3)
  expect(toldIn(snapshot, [versionWith(answered)])).toEqual(['u1'])
  expect(toldIn(snapshot, [versionWith(cut)])).toEqual(['question, u1'])
})

const MESSAGE = 'I have a bad knee.'
const ANSWER_OF_A = { questionVersion: 1, slot: 'A', phase: 'initial' } as const

/** The message comes when A has written that much of its answer, and B's ends so long after A's. */
const writtenSoFar = (written: number, laterMs: number) => async (run: QuestionRun) => {
  const [a, b] = [run.script.hold(ANSWER_OF_A, written), run.script.hold({ ...ANSWER_OF_A, slot: 'B' })]
  await run.start()
  run.engine.interject(MESSAGE)
  await run.pass(1)
  a.open()
  await run.pass(laterMs)
  b.open()
  await run.pass(0)
}

test.each([
  ['was still being written', writtenSoFar(0.5, 4_999), false],
  ['became whole while the message waited, and stood there for a while', writtenSoFar(0.5, 5_000), true],
  ['was whole but for the claims behind it', writtenSoFar(1, 0), true],
  [
    'was whole but for the claims behind it, and gave way at once',
    async (run: QuestionRun) => {
      run.script.hold(ANSWER_OF_A, 1)
      await run.start()
      run.engine.interject(MESSAGE, 'hard')
      await run.pass(200)
    },
    true,
  ],
  [
    'was being checked',
    async (run: QuestionRun) => {
      run.script.hold({ phase: 'cross_check' })
      await run.start()
      run.engine.interject(MESSAGE)
      await run.pass(0)
    },
    true,
  ],
] as const)('a reply that %s when the user wrote on', async (_, play, isRead) => {
  const run = new QuestionRun()
  await play(run)
  const { prompt, shownToUser } = run.script.calls.find((call) => call.phase === 'respond') ?? {}
  expect(shownToUser?.join().includes('Yes, but see to the radiators') ?? false).toBe(isRead)
  expect(prompt?.includes('No answer to question was finished')).toBe(!isRead)
})

test.each(['A', undefined] as const)(
  'who began to write below the draft of %s has that in mind, however late they send it',
  async (begunOn) => {
    const run = new QuestionRun()
    await run.start()
    await run.pass(60_000)
    run.engine.interject('Thanks!', 'soft', [], begunOn)
    expect(run.version.readFrom).toBe(begunOn)
  },
)
