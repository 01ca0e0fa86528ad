/** The window keeps to its page, and everything that the page asks for passes the application first. */
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { findBrowser } from '../../src/shell/chromium/browser/browser-path'
import { processesWith } from '../support/processes'
import {
  closeWindow,
  type DrivenShell,
  openTestWindow,
  startDrivenShell,
} from '../support/shell/driven-shell'

const BODY = `
  <a id="link" href="other.html">other</a>
  <a id="blank" href="other.html" target="_blank">other, in a new window</a>
  <textarea id="text"></textarea>`

let driven: DrivenShell
let navigations: { url: string; isMainFrame: boolean }[] = []
let requests: { url: string; resourceType: string }[] = []
let refused: RegExp | null = null
/**
 * This count is not reset between tests. The page's script reports at its load, so a test compares
 * the count with an earlier reading and not with a fixed number.
 */
let reports = 0

beforeAll(async () => {
  driven = await startDrivenShell({ body: BODY, script: `kestrane.invoke('here')` }, (shell, window) => {
    shell.ipc.handle('here', () => {
      reports++
    })
    window.page.denyNewWindows()
    window.page.on('will-navigate', (event) => {
      navigations.push({ url: event.url, isMainFrame: event.isMainFrame })
      event.preventDefault()
    })
    window.page.storage.filterRequests(({ url, resourceType, pageId }) => {
      requests.push({ url, resourceType })
      // With refused at null the optional call gives undefined, which is not true, so the request
      // is allowed. A cancel needs both a matching address and the page of this window; the
      // request is noted either way.
      return refused?.test(url) === true && pageId === window.page.id ? 'cancel' : 'allow'
    })
  })
  writeFileSync(join(driven.folder, 'other.html'), '<p>other')
  writeFileSync(join(driven.folder, 'pixel.svg'), '<svg xmlns="http://www.w3.org/2000/svg"/>')
})
afterAll(() => driven.stop())
beforeEach(() => {
  navigations = []
  requests = []
  refused = null
})

const shownPage = () => driven.page.evaluate(() => `${location.pathname.split('/').pop()}${location.search}`)
const openPages = () => driven.page.context().pages().length

test('the load that the application asked for is not held up by its own rules', async () => {
  expect(await shownPage()).toBe('page.html?theme=dark')
  await expect(driven.window.loadFile(join(driven.folder, 'missing.html'))).rejects.toThrow(
    'ERR_FILE_NOT_FOUND',
  )
  // The tests share this window, and a failed load may leave it on something else. The ones below
  // start from page.html with the dark theme, so it is loaded again.
  await driven.window.loadFile(join(driven.folder, 'page.html'), { theme: 'dark' })
  expect(navigations).toEqual([])
  expect(driven.window.page.mainFrame.url).toMatch(/page\.html\?theme=dark$/)
})

test.each([
  ['a click on a link', `document.getElementById('link').click()`, /other\.html$/],
  ['an address set by a script', `location.href = 'other.html'`, /other\.html$/],
  ['the page loading itself again', `location.reload()`, /page\.html/],
  // These load without a request; the page's side refuses them.
  ['an empty document', `location.href = 'about:blank'`, null],
  [
    'a document made by the page',
    `location.href = URL.createObjectURL(new Blob(['x'], { type: 'text/html' }))`,
    null,
  ],
])('%s leaves the page where it is', async (_, script, asked) => {
  // The mark lives on the global object of the current document, so a new document would not have
  // it. For the reload this is what decides, as the address would be the same before and after.
  // The closing 0 gives the evaluation a plain value to return.
  await driven.page.evaluate(`window.still = 'here'; ${script}; 0`)
  if (asked !== null) {
    await expect.poll(() => navigations).toEqual([{ url: expect.stringMatching(asked), isMainFrame: true }])
  }
  // A round through the browser, which would have brought the new document.
  await driven.page.screenshot()
  expect(await driven.page.evaluate('window.still')).toBe('here')
  expect(await shownPage()).toBe('page.html?theme=dark')
})

test('neither the page nor the user opens another window', async () => {
  expect(await driven.page.evaluate(() => window.open('other.html') === null)).toBe(true)
  await driven.page.click('#blank')
  await driven.page.click('#link', { modifiers: ['ControlOrMeta'] })
  await driven.page.click('#link', { button: 'middle' })
  for (const keys of ['Control+n', 'Control+t', 'Control+u', 'F1']) await driven.page.keyboard.press(keys)
  await driven.page.screenshot()
  expect(openPages()).toBe(1)
  // With no entry here, none of the clicks was turned into a navigation of the page itself, which
  // the count of pages alone would not show.
  expect(navigations).toEqual([])
})

test('a link of another program goes on to the user’s browser once, and a tab of the page does not', async () => {
  const browser = join(driven.folder, 'browser')
  const opened = () => (existsSync(`${browser}.opened`) ? readFileSync(`${browser}.opened`, 'utf8') : '')
  // This script plays two parts. Called with the debugging pipe, it hands over to the real browser
  // with the same arguments, so the shell can run on it. Any other call adds its arguments as one
  // line to browser.opened, where the test reads what the user's browser was asked to open.
  writeFileSync(
    browser,
    `#!/bin/sh
case "$*" in *--remote-debugging-pipe*) exec "${findBrowser(process.env)}" "$@" ;; esac
printf '%s\\n' "$*" >> "$0.opened"`,
    { mode: 0o755 },
  )
  // The shadow root is closed, so host.shadowRoot is null to scripts. The click further down
  // therefore goes by a position within the host and not by a selector for the link.
  const { page, stop } = await startDrivenShell({
    body: '<div id="host" style="position: fixed; top: 300px"></div>',
    script: `const root = document.getElementById('host').attachShadow({ mode: 'closed' })
      root.innerHTML = '<a href="http://own.example/">a link that the window cannot see</a>'`,
    env: { PALIMORE_BROWSER: browser },
  })
  const tabs = new Set<string>()
  let closedTabs = 0
  const system = await page.context().browser()?.newBrowserCDPSession()
  // The listeners stand before discovery is switched on, because that also announces the targets
  // already there. The ids are kept because the event for a destroyed target carries an id but no
  // type; without them, other targets would be counted as tabs.
  system?.on('Target.targetCreated', ({ targetInfo }) => {
    if (targetInfo.type === 'page') tabs.add(targetInfo.targetId)
  })
  system?.on('Target.targetDestroyed', ({ targetId }) => {
    if (tabs.has(targetId)) closedTabs++
  })
  await system?.send('Target.setDiscoverTargets', { discover: true })

  const elsewhere = 'https://elsewhere.example/a?b=c'
  // No page opened this tab, as with a link from another program. It must lead to exactly one line
  // in the file, and the tab itself must close again.
  await system?.send('Target.createTarget', { url: elsewhere })
  await expect.poll(opened).toBe(`${elsewhere}\n`)
  await expect.poll(() => closedTabs).toBe(1)

  await page.click('#host', { modifiers: ['ControlOrMeta'], position: { x: 20, y: 5 } })
  // The second closing is awaited before the file is read. Read earlier, the file could be
  // unchanged merely because the tab had not been dealt with yet.
  await expect.poll(() => closedTabs).toBe(2)
  expect(opened()).toBe(`${elsewhere}\n`)
  await stop()
})

test('on a Mac the keys that hide the window are left to the system, and those of the browser are not', async () => {
  const { page, window, folder, stop } = await startDrivenShell()
  const mac = await page.context().newCDPSession(page)
  // The override comes before the load, so that the scripts of the new document see a Mac from the
  // start.
  await mac.send('Emulation.setUserAgentOverride', { userAgent: 'Mac', platform: 'MacIntel' })
  await window.loadFile(join(folder, 'page.html'))
  await page.evaluate(() => {
    const kept: string[] = []
    addEventListener('keydown', (event) => event.defaultPrevented || kept.push(event.key))
    Object.assign(globalThis, { kept })
  })
  for (const keys of ['Meta+h', 'Meta+Shift+H', 'Meta+l']) await page.keyboard.press(keys)
  // The presses also give events named Meta and Shift, which the check on length drops. Of h, H
  // and l, just h may reach the list with its default intact.
  expect(await page.evaluate('kept.filter((key) => key.length === 1)')).toEqual(['h'])
  await stop()
})

test('a refused request fails in the page, and a frame is told from the page itself', async () => {
  refused = /pixel\.svg|other\.html/
  const load = (file: string) =>
    driven.page.evaluate(
      (source) =>
        new Promise((resolve) => {
          const image = new Image()
          image.onload = () => resolve('loaded')
          image.onerror = () => resolve('failed')
          image.src = source
        }),
      file,
    )
  expect(await load('pixel.svg')).toBe('failed')
  refused = /other\.html/
  // The query makes this a new address, so the answer cannot come from what the browser remembers
  // of the refused one.
  expect(await load('pixel.svg?again')).toBe('loaded')

  await driven.page.evaluate(() => {
    const frame = document.createElement('iframe')
    frame.src = 'other.html'
    document.body.append(frame)
  })
  await expect
    .poll(() => navigations)
    .toEqual([{ url: expect.stringMatching(/other\.html$/), isMainFrame: false }])
  expect(driven.window.page.mainFrame.framesInSubtree).toHaveLength(2)
  await driven.page.evaluate(() =>
    document.querySelector('iframe')?.setAttribute('srcdoc', '<p>written in place'),
  )
  // Markup written into srcdoc is a navigation too, reported under about:srcdoc. It is prevented
  // like the others, which is why the frame is still at about:blank below.
  await expect.poll(() => navigations.at(-1)).toEqual({ url: 'about:srcdoc', isMainFrame: false })
  await expect.poll(() => driven.window.page.mainFrame.framesInSubtree[1]?.url).toBe('about:blank')
  await driven.page.evaluate(() => document.querySelector('iframe')?.remove())
  await expect.poll(() => driven.window.page.mainFrame.framesInSubtree).toHaveLength(1)
  expect(requests.filter(({ resourceType }) => resourceType === 'other')).toHaveLength(2)
})

test('web data is cleared while the window is open', async () => {
  await driven.page.evaluate(() => localStorage.setItem('kept', 'x'))
  const session = await driven.page.context().newCDPSession(driven.page)
  // The page comes from a file, so the cookie is set through the protocol, for another address.
  // The clear has to reach cookies as well as local storage.
  await session.send('Network.setCookie', { url: 'http://localhost/', name: 'kept', value: 'x' })
  await driven.window.page.storage.clear()
  expect(await driven.page.evaluate(() => localStorage.getItem('kept'))).toBeNull()
  expect(await session.send('Network.getCookies', { urls: ['http://localhost/'] })).toEqual({ cookies: [] })
})

test('a crash of the page is told, and the window shows its page again', async () => {
  const before = reports
  // The listener has to be there before the crash is asked for. A crashed page cannot answer the
  // command properly, so that promise is not awaited and its failure is swallowed.
  const gone = new Promise((resolve) => driven.shell.app.on('renderer-gone', resolve))
  const crashing = driven.page.context().newCDPSession(driven.page)
  void crashing.then((session) => session.send('Page.crash')).catch(() => {})
  expect(await gone).toMatchObject({ reason: 'crashed' })
  // The old page object is lost to the driver, so the page reports for itself.
  await expect.poll(() => reports).toBeGreaterThan(before)
  // What the browser remembers of the crash can hold a text of the page.
  const dumps = join(driven.shell.app.folder('crashDumps'), 'pending')
  await expect.poll(() => readdirSync(dumps).some((name) => name.endsWith('.dmp'))).toBe(true)
})

test('a crash of the browser is told and closes the window', async () => {
  // This test has a shell of its own, since the crash would take the shared one from the tests
  // below. Both listeners write to one list, so the order is checked too: first the reason, then
  // the closing.
  const crashing = await startDrivenShell()
  const events: unknown[] = []
  crashing.shell.app.on('child-process-gone', ({ reason }) => events.push(reason))
  crashing.window.onClosed(() => events.push('closed'))
  const browser = await crashing.page.context().browser()?.newBrowserCDPSession()
  browser?.send('Browser.crash').catch(() => {})
  await expect.poll(() => events).toEqual(['crashed', 'closed'])
  await crashing.stop()
})

test('a closed window says so once, and another one opens on the same data, also when that has moved', async () => {
  const events: string[] = []
  driven.window.onClosed(() => events.push('closed'))
  driven.shell.app.on('window-all-closed', () => events.push('all closed'))
  const box = { type: 'info', message: 'Still open', buttons: ['OK', 'Cancel'], cancelId: 1 } as const
  // The answer is not awaited yet, because nobody presses a button: the closing of the window
  // settles it. It then resolves to cancelId, which is 1 here.
  const answer = driven.shell.dialogs.showMessageBox(driven.window, box)
  await closeWindow(driven.window)
  expect(events).toEqual(['closed', 'all closed'])
  expect((await answer).response).toBe(1)
  expect(driven.window.isDestroyed()).toBe(true)
  expect(driven.shell.windows.all()).toEqual([])
  driven.window.send('nobody', 1)

  // What a crash leaves behind, seen from another machine.
  const profile = join(driven.shell.app.folder('userData'), 'browser')
  await expect.poll(() => processesWith(profile)).toEqual([])
  const lock = join(profile, 'SingletonLock')
  // A browser that was too slow to close has left its own.
  rmSync(lock, { force: true })
  // Chromium's lock is a link whose text names a host and a process, here another-machine and 1.
  // The old one must be gone first, because symlinkSync fails on an existing name. The next window
  // has to open in spite of this lock.
  symlinkSync('another-machine-1', lock)
  const next = openTestWindow(driven.shell, driven.folder)
  await next.loadFile(join(driven.folder, 'page.html'))
  expect(driven.shell.windows.all()).toEqual([next])
  await closeWindow(next)
})

test('a window whose first page comes from a server has the bridge ready for that page’s first script', async () => {
  await closeWindow(driven.window)
  // The script calls the bridge at once and does not wait for it. Were the bridge late, the call
  // would throw and the handler would hear nothing.
  const page = `<!doctype html><script>kestrane.invoke('served')</script>`
  const server = createServer((_, response) => response.setHeader('content-type', 'text/html').end(page))
  await once(server.listen(0, '127.0.0.1'), 'listening')

  const heard = vi.fn()
  driven.shell.ipc.handle('served', heard)
  const served = openTestWindow(driven.shell, driven.folder)
  await served.loadAddress(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  await expect.poll(() => heard.mock.calls.length).toBe(1)
  await closeWindow(served)
  server.close()
})
