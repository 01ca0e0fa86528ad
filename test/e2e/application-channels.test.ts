/** The channels that no road through the window takes, or takes without a look at what comes back. */
import { readdirSync, readFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { applicationUnderTest, listenFor, REPOSITORY } from '../support/app/application'
import { invokerOf } from '../support/app/launch'
import { eventually } from '../support/eventually'

const application = applicationUnderTest()
const starts = () => application.logs().filter(({ msg }) => msg === 'main process started')

/** Every run names a file in the log folder after its process. */
function successorOf(pid: number | undefined): number {
  const successor = readdirSync(join(application.profile, 'logs'))
    .flatMap((name) => /^last-breath\.\d+\.(\d+)\./.exec(name)?.[1] ?? [])
    .find((other) => other !== String(pid))
  if (successor === undefined) throw new Error('No other process has started')
  return Number(successor)
}

test('the page learns who runs which version, what models are new and whose consent is missing, and can restart', async () => {
  const run = await application.start()
  const invoke = invokerOf(run.page)

  expect(await invoke('system.identity', {})).toMatchObject({
    osFullName: process.platform === 'darwin' ? expect.stringMatching(/\S/) : userInfo().username,
    appVersion: JSON.parse(readFileSync(join(REPOSITORY, 'package.json'), 'utf8')).version,
  })

  expect(await invoke('perf.mark', { name: 'renderer.dom_ready', at: 1 })).toBeUndefined()
  await expect(invoke('perf.mark', { name: 'renderer.dom_ready', at: -1 })).rejects.toThrow()

  const catalog = await invoke('modelCatalog.state', {})
  expect(catalog).toMatchObject({ diffs: [], notice: false })
  expect(await invoke('modelCatalog.acknowledge', {})).toEqual(catalog)

  const required = await listenFor(run.page, 'consent.required')
  await expect(invoke('chat.ask', { text: 'Why?', tier: 'quick' })).rejects.toThrow()
  expect(await required()).toEqual({ providers: ['anthropic', 'openai'] })

  // The page is gone before an answer can reach it.
  void invoke('app.relaunch', {}).catch(() => {})
  const successor = await eventually(() => successorOf(run.pid))
  try {
    await eventually(() => expect(starts()).toHaveLength(2))
  } finally {
    process.kill(successor, 'SIGTERM')
  }
  expect(await run.ended).toEqual({ code: 0, signal: null })
  await application.logged('app shutdown steps')
})
