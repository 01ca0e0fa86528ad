/** The channels that no road through the window takes, or takes without a look at what comes back. */
import { readFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { applicationUnderTest, listenFor, REPOSITORY } from '../support/app/application'
import { invokerOf } from '../support/app/launch'
import { eventually } from '../support/eventually'

/**
 * Starts the application once and calls its channels straight from the page, comparing each answer
 * in turn. The relaunch has to stay last, because it ends the run on which the earlier calls
 * depend. The log filter then counts lines across both processes, the first one and its successor.
 */
const application = applicationUnderTest()
const logged = (message: string) => application.logs().filter(({ msg }) => msg === message)

test('the page learns who runs which version, what models are new and whose consent is missing, and can restart', async () => {
  const run = await application.start()
  const invoke = invokerOf(run.page)

  expect(await invoke('system.identity', {})).toMatchObject({
    osFullName: process.platform === 'darwin' ? expect.stringMatching(/\S/) : userInfo().username,
    appVersion: JSON.parse(readFileSync(join(REPOSITORY, 'package.json'), 'utf8')).version,
  })

  expect(await invoke('perf.mark', { name: 'renderer.dom_ready', at: 1 })).toBeUndefined()
  // The same mark was accepted with a time of 1, so the negative time alone is what gets refused.
  await expect(invoke('perf.mark', { name: 'renderer.dom_ready', at: -1 })).rejects.toThrow()

  const catalog = await invoke('modelCatalog.state', {})
  expect(catalog).toMatchObject({ diffs: [], notice: false })
  expect(await invoke('modelCatalog.acknowledge', {})).toEqual(catalog)

  // Listening starts before the question is asked, because the event may arrive while the refused
  // call is still open.
  const required = await listenFor(run.page, 'consent.required')
  await expect(invoke('chat.ask', { text: 'Why?', tier: 'quick' })).rejects.toThrow()
  expect(await required()).toEqual({ providers: ['anthropic', 'openai'] })

  // The page is gone before an answer can reach it.
  void invoke('app.relaunch', {}).catch(() => {})
  // Two start lines, one from each process, are the sign that the successor is running.
  await application.quitSuccessor(run, () =>
    eventually(() => expect(logged('main process started')).toHaveLength(2)),
  )
  expect(await run.ended).toEqual({ code: 0, signal: null })
  // The successor's: a restart leaves without these steps.
  expect(logged('app shutdown steps')).toHaveLength(1)
})
