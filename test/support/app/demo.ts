/** What `npm run demo` puts around the real application: scripted vendors and sites, and a profile ready to ask. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { selectableSeatVendors } from '../../../src/shared/seats/seat-providers'
import type { Staging } from '../scripted/seats'
import { giveKeysAndConsent, startStage } from '../scripted/stage'
import { storyIn } from '../scripted/story'
import { invokerOf, launchProcess, withWindow } from './launch'

export { processesWith } from '../processes'

/** Everything that an answer can show, at a pace at which it can be watched. */
const STAGING: Staging = {
  pages: true,
  disagreement: true,
  statement: true,
  revision: true,
  searching: true,
  callMs: 3_500,
}

export const QUESTIONS = [storyIn('en').question, storyIn('zh').question]

/** Starts the stand-ins. An application that runs with `env` talks to them and keeps its data in `folder`. */
export async function startDemo(folder: string) {
  const profile = join(folder, 'profile')
  mkdirSync(profile, { recursive: true })
  const stage = await startStage(STAGING)
  const env = {
    ...process.env,
    ...stage.env,
    KESTRANE_E2E_USER_DATA: profile,
    // Where Linux has no keychain, the file that protects the API keys goes here.
    XDG_DATA_HOME: join(folder, 'data'),
  }
  return { env, close: stage.close }
}

/** Stores keys and consent in a hidden run of its own, so that the window which is shown has no debugging port. */
export async function prepareProfile(main: string, env: NodeJS.ProcessEnv): Promise<void> {
  const run = await withWindow((driving) =>
    launchProcess([main], { ...env, ...driving, KESTRANE_E2E_HEADLESS: '1' }),
  )
  try {
    await giveKeysAndConsent(invokerOf(run.page), selectableSeatVendors(false))
  } finally {
    await run.quit()
  }
}
