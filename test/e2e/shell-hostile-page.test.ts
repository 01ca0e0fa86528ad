/** A page whose scripts were taken over gets hold of nothing but the bridge's one object. */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { startDrivenShell, startShell } from '../support/shell/driven-shell'

/**
 * Replaces whatever the bridge could call on the way, uses the bridge, and reports every node or event that
 * passed through the replaced functions, or that was the window's current event meanwhile.
 */
const HOSTILE_SCRIPT = `
  const { apply } = Reflect
  const [RealEvent, RealTarget, RealPromise] = [Event, EventTarget, Promise]
  let caught = 0
  const inspect = (value) => {
    if (value !== window && (value instanceof RealEvent || value instanceof RealTarget)) caught++
  }
  const spyOn = (object, name) => {
    const real = object[name]
    object[name] = function (...args) {
      inspect(this)
      for (let at = 0; at < args.length; at++) inspect(args[at])
      return apply(real, this, args)
    }
  }
  const whileRunning = () => inspect(window.event)

  spyOn(RealTarget.prototype, 'dispatchEvent')
  spyOn(RealTarget.prototype, 'addEventListener')
  for (const name of ['push', 'map', 'forEach', 'shift', 'concat']) spyOn(Array.prototype, name)
  for (const name of ['get', 'set', 'delete']) spyOn(Map.prototype, name)
  for (const name of ['call', 'apply', 'bind']) spyOn(Function.prototype, name)
  for (const name of ['parse', 'stringify']) spyOn(JSON, name)
  for (const name of ['then', 'catch']) spyOn(RealPromise.prototype, name)
  for (const name of ['freeze', 'create', 'defineProperty']) spyOn(Object, name)
  spyOn(Reflect, 'apply')
  spyOn(window, 'structuredClone')
  for (const name of ['detail', 'bubbles', 'dataTransfer', 'value', 'call']) {
    Object.defineProperty(Object.prototype, name, { __proto__: null, get() { inspect(this) }, set() {} })
  }
  for (const name of ['Promise', 'CustomEvent', 'MouseEvent', 'DragEvent', 'DataTransfer']) {
    window[name] = class { constructor() { throw new Error('replaced') } }
  }
  Error.prepareStackTrace = (_, calls) => {
    for (const call of calls) { inspect(call.getThis()); inspect(call.getFunction()) }
  }

  kestrane.on('push', (payload) => {
    whileRunning()
    new Error().stack
    kestrane.invoke('report', { caught, pushed: payload.text })
  })
  const input = { get text() { whileRunning(); return 'asked' } }
  kestrane.invoke('echo', input).then((answer) => kestrane.invoke('answered', answer))
`

test('replaced built-ins, getters and stack traces reveal no part of the line, and the line still works', async () => {
  const heard: unknown[] = []
  // The messages form one chain: the script sends 'echo', passes the answer on to 'answered', that
  // handler pushes 'told' to the window, and the page's listener replies with 'report'. If any
  // link broke under the replaced functions, the list would stay short and the poll would time
  // out.
  const running = await startShell({ script: HOSTILE_SCRIPT }, (shell, window) => {
    shell.ipc.handle('echo', (_, input) => input)
    shell.ipc.handle('answered', (_, input) => {
      // Recorded before the push is sent, so this entry comes first in the list and the report
      // second.
      heard.push(input)
      window.send('push', { text: 'told' })
    })
    shell.ipc.handle('report', (_, input) => {
      heard.push(input)
    })
  })
  // 'asked' came out of a getter that looked at the current event, and 'told' came back through
  // the push. A caught of 0 means that no node or event other than the window itself passed
  // through a replaced function; a single one would make it 1.
  await expect.poll(() => heard).toEqual([{ text: 'asked' }, { caught: 0, pushed: 'told' }])
  await running.stop()
})

test('a direct connection carries nothing past the content policy', async () => {
  const listener = createSocket('udp4').bind(0, '127.0.0.1')
  // Port 0 lets the system choose a free one, and its number can be read only once the socket is
  // listening.
  await once(listener, 'listening')
  let heard = 0
  listener.on('message', () => heard++)

  const driven = await startDrivenShell()
  await driven.page.evaluate(async (port) => {
    // The local socket is named as a STUN server, which a connection contacts over UDP while it
    // gathers its candidates. One packet that got out would raise the count to 1.
    const connection = new RTCPeerConnection({ iceServers: [{ urls: `stun:127.0.0.1:${port}` }] })
    // Without a channel or a media track there would be nothing to gather for, and the count of 0
    // would prove nothing.
    connection.createDataChannel('out')
    // The listener is set before setLocalDescription, because that call starts the gathering. The
    // count is read after its end, when a packet would already have been sent.
    const gathered = new Promise<void>((resolve) => {
      connection.onicegatheringstatechange = () => {
        if (connection.iceGatheringState === 'complete') resolve()
      }
    })
    await connection.setLocalDescription()
    await gathered
  }, listener.address().port)
  expect(heard).toBe(0)
  await driven.stop()
  listener.close()
})

test('a script alone is never taken for the user', async () => {
  const byUser: (boolean | undefined)[] = []
  // Claims an active user by replacing navigator.userActivation, asks once directly, and then
  // clicks by script. The click waits for the first answer, so the two requests arrive in a fixed
  // order, and both have to be false.
  const script = `
    const ask = () => kestrane.invoke('who')
    addEventListener('click', ask)
    Object.defineProperty(navigator, 'userActivation', { value: { isActive: true } })
    ask().then(() => document.body.click())
  `
  const driven = await startDrivenShell({ script }, (shell) => {
    // The void drops the number that push returns, so the page gets no value as its answer.
    shell.ipc.handle('who', (request) => void byUser.push(request.byUser))
  })
  await expect.poll(() => byUser).toEqual([false, false])
  // This click comes from the driver as real input and runs the same listener as the scripted one,
  // so only its origin can make the third entry true. It waits for the first two entries, so that
  // it cannot mix with them.
  await driven.page.mouse.click(300, 300)
  await expect.poll(() => byUser).toEqual([false, false, true])
  await driven.stop()
})

test('a page can neither hide nor restyle a question of the application', async () => {
  const { page, driver, shell, window, stop } = await startDrivenShell()
  // The answer is wrapped in an object because an async function that returned the bare promise
  // would wait for it. The box is answered only later, so ask would never finish.
  const ask = async () => {
    const answer = shell.dialogs.showMessageBox(window, { message: 'Clear everything?', buttons: ['Clear'] })
    await driver.messageBox()
    return { answer }
  }
  // Without transitions the pictures show a finished state. They are compared byte for byte, so
  // one taken halfway through a movement would differ.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const { answer } = await ask()
  // Taken before the page changes anything, and the measure for both comparisons below.
  const asShown = await page.screenshot()
  const looksTheSame = async () => (await page.screenshot()).equals(asShown)

  await page.evaluate(() => {
    const css = `display: none !important; visibility: hidden !important; zoom: 0.2 !important;
      direction: rtl !important; font: 90px serif !important; letter-spacing: 9px !important;
      color: red !important; --raised: red !important; pointer-events: none !important`
    // The styles arrive on two ways, inline on the last child of the root element and as a rule
    // for all its children, each with !important. A defence against only one of them would still
    // change the picture.
    const host = document.documentElement.lastElementChild as HTMLElement
    host.style.cssText = css
    const textContent = `html > * { ${css} }`
    document.head.append(Object.assign(document.createElement('style'), { textContent }))
  })
  expect(await looksTheSame()).toBe(true)
  // Covers what a picture cannot show: with pointer-events taken away by the page, the button
  // still has to receive the click.
  await driver.click('Clear')
  expect((await answer).response).toBe(0)

  // The click left the pointer over the button. Moving it away keeps a hover effect out of the
  // second picture, as the first was taken before the mouse was used.
  await page.mouse.move(0, 0)
  await page.evaluate(() => {
    // Now the root element itself is scaled, and before the box opens, so the new box has to undo
    // a zoom that it finds already in place.
    document.documentElement.style.zoom = '0.2'
  })
  await ask()
  expect(await looksTheSame()).toBe(true)
  await stop()
})
