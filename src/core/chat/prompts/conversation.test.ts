import { expect, test } from 'vitest'
import { QuestionRun, sampleView } from '../../../../test/support/questions/question-run'
import { versionWith } from '../../../../test/support/questions/view-parts'
import type { VersionState } from '../../../shared/question/version-state'
import { QUICK_BUDGET } from '../engine/budget'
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

test.each([
  ['was still being written', 'initial', false],
  ['had ended and was being checked', 'cross_check', true],
] as const)('a reply that %s when the user wrote on', async (_, phase, isRead) => {
  const run = new QuestionRun()
  const gate = run.script.hold({ phase })
  await run.start()
  run.engine.interject('I have a bad knee.')
  await run.pass(1)
  gate.open()
  await run.pass(1)
  const { prompt, shownToUser } = run.script.calls.find((call) => call.phase === 'respond') ?? {}
  expect(shownToUser?.join().includes('Yes, but see to the radiators') ?? false).toBe(isRead)
  expect(prompt?.includes('No answer to question was finished')).toBe(!isRead)
})
