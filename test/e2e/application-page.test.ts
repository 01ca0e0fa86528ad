/** What the page of the running application can ask for, and what it cannot do. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { WindowBridge } from '../../src/shared/ipc/window-bridge'
import { applicationUnderTest, listenFor, type Run } from '../support/app/application'
import { filesHolding } from '../support/files-holding'

/**
 * Talks to one running application through the bridge that its page is given, and checks answers,
 * refusals and what stays on disk. The tests share `run`, which is started once before them and
 * replaced by the last one when it restarts. The menu test leaves the language on Chinese, and the
 * last test sets it back to English. Functions passed to `evaluate` run inside the page, so values
 * of the test reach them only as arguments.
 */
declare const kestrane: WindowBridge

const application = applicationUnderTest()
let run: Run
beforeAll(async () => {
  run = await application.start()
})

test.each([
  ['a channel that does not exist', 'settings.delete', {}, { code: 'IPC_CHANNEL_UNKNOWN' }],
  ['an input that is refused', 'settings.get', { key: 'syncEnabled' }, {}],
  [
    'a service that fails',
    'chat.ask',
    { text: 'Why?', tier: 'quick' },
    { code: 'CONSENT_REQUIRED', message: 'Your consent has not been given yet, so nothing was sent.' },
  ],
])('%s gives the page a frozen record with a text for the user', async (_, channel, input, expected) => {
  // The failure is examined inside the page, because `evaluate` hands back a copy and a copy does
  // not tell whether the original was frozen.
  const caught = await run.page.evaluate(
    (request) =>
      kestrane.invoke(request.channel as never, request.input as never).catch((failure: unknown) => ({
        failure,
        frozen: Object.isFrozen(failure),
      })),
    { channel, input },
  )
  const message = 'Something went wrong. Please try again.'
  // The fields of the case are spread last, so a message of its own replaces the general one, as
  // it does for the missing consent. The refused input adds nothing, so there a record that
  // carried a code would fail.
  expect(caught).toEqual({ failure: { kind: 'app.ipc-failure', message, ...expected }, frozen: true })
})

test('the page finds three functions, and can neither leave, open a window nor embed a page', async () => {
  const address = run.page.url()
  const found = await run.page.evaluate(async () => {
    // The target is the application's own page with a query added, so even an address this close
    // to the allowed one must be refused.
    const other = `${location.href}?other`
    const opened = open(other)
    location.href = other
    const frame = document.createElement('iframe')
    frame.src = other
    document.body.append(frame)
    await new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
    return { members: Object.keys(kestrane), opened }
  })
  expect(found).toEqual({ members: ['invoke', 'on', 'pathForFile'], opened: null })
  // A round through the browser, which would have brought the other page.
  await run.page.screenshot()
  // The embedded frame remains in the list under Chromium's error address, while the main frame
  // still has the address noted at the start.
  expect(run.page.frames().map((frame) => frame.url())).toEqual([address, 'chrome-error://chromewebdata/'])
  expect(run.page.context().pages()).toHaveLength(1)
})

test('the menu asks the page for the settings, and speaks the language that the user chose', async () => {
  const asked = await listenFor(run.page, 'appMenu.openSettings')
  await run.page.keyboard.press('ControlOrMeta+,')
  expect(await asked()).toEqual({})

  await run.page.evaluate(() =>
    kestrane.invoke('settings.patch', { key: 'appearance', patch: { language: 'zh' } }),
  )
  // An open menu keeps the words that it was opened with.
  const opensInChinese = async () => {
    for (const key of ['Escape', 'F10']) await run.page.keyboard.press(key)
    return await run.driver.shows('帮助')
  }
  await expect.poll(opensInChinese).toBe(true)
  await run.driver.click('帮助')
  await expect.poll(() => run.driver.shows('隐私政策')).toBe(true)
})

test('settings and keys outlive a restart, and no file holds a key in the clear', async () => {
  const key = 'sk-test-0123456789-abcdefghij'
  const first = await run.page.evaluate(
    async (value) => [
      await kestrane.invoke('settings.get', { key: 'apiSpendCapUsd' }),
      await kestrane.invoke('settings.patch', {
        key: 'appearance',
        patch: { language: 'en', theme: 'dark' },
      }),
      await kestrane.invoke('credentials.set', { provider: 'deepseek', value }),
    ],
    key,
  )
  // The page has written the size back at its start.
  const appearance = { language: 'en', theme: 'dark', fontSize: 12.5 }
  expect(first).toEqual([2, appearance, { saved: true }])
  // The spending cap was read as 2 but is absent here, so reading a setting does not write it. The
  // key that was just saved is not in this file either.
  const stored = JSON.parse(readFileSync(join(application.profile, 'settings.json'), 'utf8'))
  expect(stored).toEqual({ appearance })

  await run.quit()
  run = await application.start()
  const second = await run.page.evaluate(async () => [
    await kestrane.invoke('settings.get', { key: 'appearance' }),
    (await kestrane.invoke('credentials.status', {})).deepseek,
  ])
  expect(second).toEqual([appearance, true])

  // The search through the files begins only when the application and its browser are gone, so
  // that what they write on their way out is searched too.
  await run.quit()
  await application.browserGone()
  expect(filesHolding(application.folder, key)).toEqual([])
})
