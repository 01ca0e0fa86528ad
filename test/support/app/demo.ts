/** What `npm run demo` puts around the real application: scripted vendors and sites, and a profile with answers in it. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { WindowBridge } from '../../../src/shared/ipc/window-bridge'
import type { Language } from '../../../src/shared/question/vocabulary'
import { selectableSeatVendors } from '../../../src/shared/seats/seat-providers'
import { APPEARANCE_SETTING_KEY, notificationLanguage } from '../../../src/shared/settings'
import { playedReply } from '../scripted/demo/play'
import { type Asking, finishedQuestions, liveQuestions, pages } from '../scripted/demo/programme'
import { giveKeysAndConsent, startStage } from '../scripted/stage'
import { articlePage } from '../servers/sites'
import { startWindowless } from './windowless'

export { processesWith } from '../processes'

type Invoke = WindowBridge['invoke']

/** No model is asked, so none uses anything. */
const AT_ONCE = { usage: { input: 0, output: 0 } }

/** A pace at which an answer can be watched while it comes about. The one that is put right is read first. */
const LIVE = { ...AT_ONCE, callMs: 3_500, thinkMs: { B: 1_000 } }

const LOOK_AGAIN_MS = 40

/** Starts the stand-ins. An application that runs with the `env` given back talks to them and keeps its data in `folder`. */
export async function startDemo(folder: string, given: NodeJS.ProcessEnv = process.env) {
  const profile = join(folder, 'profile')
  mkdirSync(profile, { recursive: true })
  const stage = await startStage(AT_ONCE)
  for (const { url, title, sentences } of pages()) {
    stage.sites.serve(url, articlePage({ title, paragraphs: sentences }))
  }
  stage.script.rewrite({}, playedReply)
  const env = {
    ...given,
    ...stage.env,
    KESTRANE_E2E_USER_DATA: profile,
    // Where Linux has no keychain, the file that protects the API keys goes here.
    XDG_DATA_HOME: join(folder, 'data'),
  }

  /**
   * Stores keys, consent and finished questions. No browser runs meanwhile: through its debugging port, every user of the
   * machine could read this one's files. Answers the questions that can be asked in the window, in its language.
   */
  async function prepareProfile(interrupted?: AbortSignal): Promise<string[]> {
    interrupted?.throwIfAborted()
    const { invoke, end } = startWindowless(env, interrupted)
    try {
      const language = notificationLanguage(await invoke('settings.get', { key: APPEARANCE_SETTING_KEY }))
      await giveKeysAndConsent(invoke, selectableSeatVendors(false))
      // What one model changed in the other's answer is what there is to see here.
      await invoke('settings.patch', { key: APPEARANCE_SETTING_KEY, patch: { answerDetail: true } })
      // The newest question is the one that a window opens with. The others run side by side, to save time.
      const [first, ...others] = finishedQuestions(language)
      const asked = await Promise.all(others.map((each) => ask(invoke, each, language)))
      for (const { questionId, followUp } of asked) {
        if (followUp === undefined) continue
        await invoke('chat.interject', { questionId, text: followUp.question })
        await answered(invoke, questionId)
      }
      if (first) await ask(invoke, first, language)
      return liveQuestions(language)
    } finally {
      await end()
      stage.script.staging = LIVE
    }
  }

  /** Resolves once the question is answered. */
  async function ask(invoke: Invoke, { scene, tier }: Asking, language: Language) {
    const { question: text, file, followUp } = scene
    const path = file && join(folder, file.name)
    if (path) writeFileSync(path, file.text)
    const asked = await invoke('chat.ask', { text, tier, language, ...(path && { materials: [{ path }] }) })
    if ('status' in asked) throw new Error(`The file of "${text}" was refused`)
    await answered(invoke, asked.questionId)
    return { questionId: asked.questionId, followUp }
  }

  return { env, prepareProfile, close: stage.close }
}

async function answered(invoke: Invoke, questionId: string): Promise<void> {
  while ((await invoke('chat.get', { questionId }))?.run.status === 'running') await sleep(LOOK_AGAIN_MS)
}
