/** What the user types and what the page can reach stay inside the application. */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { filesHolding } from '../support/files-holding'
import { processesWith } from '../support/processes'
import {
  closeWindow,
  type DrivenShell,
  openTestWindow,
  startDrivenShell,
} from '../support/shell/driven-shell'
import { fakeProgram } from '../support/shell/fake-program'

/**
 * The field asks for autocompletion outright, which gives the browser a reason to remember what is
 * typed into it.
 */
const BODY = `<textarea id="text" autocomplete="on"></textarea><a id="mail" href="mailto:a@example.com">mail</a>`

const programs = mkdtempSync(join(tmpdir(), 'shell-privacy-'))
/**
 * Put in front of the PATH below, so that a search for 'xdg-email' finds this program first and
 * its calls can be counted.
 */
const mailer = fakeProgram(programs, 'xdg-email')
let driven: DrivenShell

beforeAll(async () => {
  driven = await startDrivenShell({ body: BODY, env: { PATH: programs + delimiter + process.env['PATH'] } })
})
afterAll(async () => {
  await driven.stop()
  rmSync(programs, { recursive: true })
})

test('what is typed never reaches the browser’s folder, and what an earlier run left there is removed', async () => {
  // A shell of its own, because this test closes the window and waits until no browser process is
  // left, which would end the shared page for the tests that follow.
  const own = await startDrivenShell({ body: BODY })
  onTestFinished(() => own.stop())
  const userData = own.shell.app.folder('userData')
  await own.page.fill('#text', 'a private question')
  // This makes the browser take note of the fields now, and not some seconds later.
  await own.page.evaluate(() => history.pushState(null, '', '#on'))
  await closeWindow(own.window)
  // The browser writes until its last process has ended.
  await expect.poll(() => processesWith(userData)).toEqual([])
  expect(filesHolding(userData, 'a private question')).toEqual([])

  const sessions = join(userData, 'browser', 'Default', 'Sessions')
  mkdirSync(sessions, { recursive: true })
  writeFileSync(join(sessions, 'Apps_1'), 'an earlier question', 'utf16le')
  // The file is looked for on the very next line, without a wait, so the leftovers have to be gone
  // by the time this call returns.
  const next = openTestWindow(own.shell, own.folder)
  expect(existsSync(join(sessions, 'Apps_1'))).toBe(false)
  await closeWindow(next)
})

test.each([
  ['an address set by a script', `location.href = 'mailto:a@example.com'`],
  ['a click on a link', `document.getElementById('mail').click()`],
  ['a scheme that the browser would ask about', `location.href = 'unknown:a'`],
  [
    'a frame',
    `document.body.append(Object.assign(document.createElement('iframe'), { srcdoc: '' }));
    frames[0].top.location = 'mailto:a@example.com'; document.querySelector('iframe').remove()`,
  ],
])('%s starts no other program', async (_, script) => {
  // A real click gives the page a user gesture. Without it a browser may refuse to start a program
  // on its own account, and the test would pass for the wrong reason.
  await driven.page.click('#text')
  // The listener is added in the same evaluation, just before the script navigates, and after any
  // that were there already. It therefore sees whether an earlier one has prevented the
  // navigation, and the promise carries that out.
  const prevented = await driven.page.evaluate(`new Promise((resolve) => {
    navigation.addEventListener('navigate', (event) => resolve(event.defaultPrevented), { once: true })
    ${script}
  })`)
  expect(prevented).toBe(true)
  // The calls add up over all rows, so one start in an earlier row would show in the later ones
  // too.
  expect(mailer.calls()).toEqual([])
})

test('the page loads scripts, styles and pictures from its own folder only', async () => {
  // Its name begins like that of the page's folder.
  const beside = `${driven.folder}-beside`
  // The space and the character outside ASCII are percent-encoded in the file URL, so the allowed
  // folder is recognised only if the encoding is taken into account.
  const inside = join(driven.folder, 'inside 中')
  onTestFinished(() => rmSync(beside, { recursive: true }))
  for (const folder of [beside, inside]) {
    mkdirSync(folder)
    writeFileSync(join(folder, 'a.js'), '')
    writeFileSync(join(folder, 'a.css'), '')
    writeFileSync(join(folder, 'a.svg'), '<svg xmlns="http://www.w3.org/2000/svg"/>')
  }
  const loadedFrom = (folder: string) =>
    driven.page.evaluate((base) => {
      const loads = (tag: string, properties: object) =>
        new Promise((resolve) => {
          // Resolves in both cases and does not reject, so Promise.all gives three answers in the
          // order script, style, picture. The listeners are assigned before the properties,
          // because an image begins to load as soon as its src is set.
          const listeners = { onload: () => resolve(true), onerror: () => resolve(false) }
          document.head.append(Object.assign(document.createElement(tag), listeners, properties))
        })
      return Promise.all([
        loads('script', { src: `${base}/a.js` }),
        loads('link', { rel: 'stylesheet', href: `${base}/a.css` }),
        loads('img', { src: `${base}/a.svg` }),
      ])
    }, folder)

  expect(await loadedFrom(pathToFileURL(inside).href)).toEqual([true, true, true])
  const besideName = beside.split('/').at(-1)
  // The same folder is tried by its full URL, by a relative path, and with an encoded slash. In
  // '..%2F' the URL parser sees no parent step, so that way is refused only if the path is checked
  // after decoding.
  for (const way of [pathToFileURL(beside).href, `../${besideName}`, `..%2F${besideName}`]) {
    expect(await loadedFrom(way), way).toEqual([false, false, false])
  }
})

test.each([
  ['ControlOrMeta+Shift+C', 'kept from'],
  ['ControlOrMeta+Shift+A', 'kept from'],
  ['ControlOrMeta+Shift+Delete', 'kept from'],
  ['Shift+Escape', 'kept from'],
  ['ControlOrMeta+c', 'left to'],
  ['ControlOrMeta+Shift+Z', 'left to'],
  ['ControlOrMeta+Shift+ArrowLeft', 'left to'],
  ['Escape', 'left to'],
])('%s is %s the browser', async (keys, fate) => {
  // Assigned as a property, so each row replaces the handler of the one before. It runs on the
  // window in the bubbling phase, late enough to see what earlier listeners have decided. The
  // trailing 0 makes the evaluation return a number and not the function.
  await driven.page.evaluate(`onkeydown = (event) => { window.prevented = event.defaultPrevented }; 0`)
  await driven.page.press('#text', keys)
  // The words of the table are compared literally: 'kept from' expects true, 'left to' expects
  // false.
  expect(await driven.page.evaluate('window.prevented')).toBe(fate === 'kept from')
})
