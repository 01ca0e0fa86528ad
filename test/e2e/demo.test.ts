/** The demonstration's profile and stand-ins around the real application. */
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { applicationUnderTest, REPOSITORY } from '../support/app/application'
import { prepareProfile, startDemo } from '../support/app/demo'
import { invokerOf, launchProcess, withWindow } from '../support/app/launch'
import { PATIENCE_MS } from '../support/patience'
import { storyIn } from '../support/scripted/story'

const MAIN = join(REPOSITORY, 'dist/main/index.js')
const { folder } = applicationUnderTest()

test('the first question needs no key and no consent, and its answer says that it is scripted', async () => {
  const demo = await startDemo(folder)
  // The keychain of whoever runs the tests stays out of it.
  const env = { ...demo.env, DBUS_SESSION_BUS_ADDRESS: undefined, KESTRANE_E2E_HEADLESS: '1' }
  await prepareProfile(MAIN, env)
  const run = await withWindow((driving) => launchProcess([MAIN], { ...env, ...driving }))
  onTestFinished(async () => void (await Promise.all([run.quit(), demo.close()])))

  const invoke = invokerOf(run.page)
  const asked = await invoke('chat.ask', { text: '该不该换？', tier: 'quick', language: 'zh' })
  if ('status' in asked) throw new Error('The question was refused')
  const view = () => invoke('chat.get', { questionId: asked.questionId })
  await expect.poll(async () => (await view())?.run.status, { timeout: 2 * PATIENCE_MS }).toBe('committed')
  const { sources = [], versions } = (await view()) ?? {}
  expect(sources.map(({ record }) => record.status)).toEqual(['fetched', 'fetched'])
  expect(versions?.[0]?.initial.A?.conclusion).toContain(storyIn('zh').points.scripted.text)
})
