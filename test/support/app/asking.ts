/**
 * The running application, ready to be asked: keys stored, consent given, scripted seats behind every vendor, and
 * the pages of their story on the stand-in sites.
 *
 *     const { script, start } = await askingApplication()
 *     const run = await start()
 *     const view = await run.askAndWait({ tier: 'quick' })
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect } from 'vitest'
import type { IpcInputs } from '../../../src/shared/ipc/inputs'
import type { IpcPushes } from '../../../src/shared/ipc/pushes'
import type { WindowBridge } from '../../../src/shared/ipc/window-bridge'
import type { QuestionView, SavedQuestion } from '../../../src/shared/question/view'
import { eventually } from '../eventually'
import type { Staging } from '../scripted/seats'
import { giveKeysAndConsent, startStage } from '../scripted/stage'
import { storyIn } from '../scripted/story'
import { applicationUnderTest, type LaunchOptions } from './application'
import { invokerOf, type Run } from './launch'

declare const kestrane: WindowBridge

const VENDORS = ['anthropic', 'openai', 'deepseek'] as const
const CHANNELS = ['chat.event', 'chat.updated', 'chat.stream'] as const
type Channel = (typeof CHANNELS)[number]

type HeardPush = {
  [Name in Channel]: { readonly channel: Name; readonly payload: IpcPushes[Name] }
}[Channel]

/** The story's question in the quick tier, unless told otherwise. */
type Question = Partial<IpcInputs['chat.ask']>

export type AskingRun = Run & {
  /** A request through the page's own bridge. Rejects with an error whose message is the failure's code. */
  readonly invoke: WindowBridge['invoke']
  /** Answers the question's id. */
  ask(question?: Question): Promise<string>
  /** Waits until the question no longer runs. */
  finished(questionId: string): Promise<QuestionView>
  askAndWait(question?: Question): Promise<QuestionView>
  /** What the page has heard of the question so far, in order. */
  heard(questionId: string): Promise<readonly HeardPush[]>
}

/** To be awaited at the top of a test file. */
export async function askingApplication(staging: Staging = {}) {
  const application = applicationUnderTest()
  const stage = await startStage(staging)
  afterAll(() => stage.close())
  const { vendors, sites, script } = stage
  const questionFile = (questionId: string) => join(application.profile, 'chat', questionId, 'question.json')

  let hasKeys = false
  const start = async (env: LaunchOptions['env'] = {}): Promise<AskingRun> => {
    const run = await asking(await application.start({ ...stage.env, ...env }))
    if (!hasKeys) await giveKeysAndConsent(run.invoke, VENDORS)
    hasKeys = true
    return run
  }
  const onDisk = (questionId: string): SavedQuestion =>
    JSON.parse(readFileSync(questionFile(questionId), 'utf8'))

  /** Leaves a deep question with seat B's check on disk and seat A's half read. */
  const askUntilMidCheck = async (run: AskingRun): Promise<string> => {
    const checkOfA = script.hold({ slot: 'A', phase: 'cross_check', times: 1 })
    const checkOfB = script.hold({ slot: 'B', phase: 'cross_check', times: 1 })
    const questionId = await run.ask({ tier: 'deep' })
    await checkOfA.reached
    checkOfB.open()
    await eventually(() => expect(onDisk(questionId).versions[0]?.crossChecks.B).toBeDefined())
    return questionId
  }
  return { application, vendors, sites, script, start, questionFile, onDisk, askUntilMidCheck }
}

async function asking(run: Run): Promise<AskingRun> {
  const invoke = invokerOf(run.page)
  const pushes = await run.page.evaluateHandle((channels) => {
    const heard: HeardPush[] = []
    for (const channel of channels)
      kestrane.on(channel, (payload) => heard.push({ channel, payload } as HeardPush))
    return heard
  }, CHANNELS)

  const ask = async (question: Question = {}) => {
    const answer = await invoke('chat.ask', { text: storyIn('en').question, tier: 'quick', ...question })
    if ('status' in answer) throw new Error(`The files were refused: ${JSON.stringify(answer.materials)}`)
    return answer.questionId
  }
  const finished = (questionId: string) =>
    eventually(async () => {
      const view = await invoke('chat.get', { questionId })
      if (view === null || view.run.status === 'running')
        throw new Error(`Not over: ${JSON.stringify(view?.run)}`)
      return view
    })
  return {
    ...run,
    invoke,
    ask,
    finished,
    askAndWait: async (question) => await finished(await ask(question)),
    heard: (questionId) =>
      pushes.evaluate((heard, id) => heard.filter(({ payload }) => payload.questionId === id), questionId),
  }
}
