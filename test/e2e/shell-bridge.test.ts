/** What passes between the page and this process, and what the page cannot do with it. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ShellRequest } from '../../src/shell/shell'
import { Gate } from '../support/gate'
import { type DrivenShell, startDrivenShell } from '../support/shell/driven-shell'

/**
 * The page's side of the bridge. `on` returns the function that ends that one subscription.
 */
type Bridge = {
  invoke(channel: string, input?: unknown): Promise<unknown>
  on(channel: string, listener: (payload: unknown) => void): () => void
  pathForFile(file: unknown): string
}
/**
 * Exists in the page only. It may be used inside functions given to `evaluate`, which run there;
 * in this process the name is not defined.
 */
declare const kestrane: Bridge

let driven: DrivenShell
/**
 * Filled by the `echo` handler in the order of arrival and shared by all tests, so a test has to
 * count from the end.
 */
const requests: { request: ShellRequest; input: unknown }[] = []

beforeAll(async () => {
  const body = '<p id="drop" style="height: 300px">Drop here</p>'
  // A locale that no machine has installed.
  const env = { LANG: 'xx_XX.UTF-8', LC_ALL: undefined, LC_CTYPE: undefined }
  driven = await startDrivenShell({ body, env }, (shell) => {
    shell.ipc.handle('echo', (request, input) => {
      requests.push({ request, input })
      return input
    })
    shell.ipc.handle('fail', () => {
      throw new Error('FAILED: no')
    })
    // Holds back the answer of `slow` until the page asks for `go-on`, so the order of answers
    // depends on no timer.
    const gate = new Gate()
    shell.ipc.handle('slow', () => gate.pass().then(() => 'slow'))
    shell.ipc.handle('go-on', () => gate.open())
  })
})
afterAll(() => driven.stop())

test('the page finds one frozen object of three functions, and no other trace', async () => {
  // `Reflect` reports a refusal as false instead of throwing. `replaced` is false only if both the
  // overwriting and the deleting were refused.
  const found = await driven.page.evaluate(() => ({
    members: Object.entries(kestrane).map(([name, value]) => [name, typeof value]),
    frozen: Object.isFrozen(kestrane),
    replaced: Reflect.set(window, 'kestrane', 1) || Reflect.deleteProperty(window, 'kestrane'),
    traces: Object.getOwnPropertyNames(window).filter((name) => /shell/i.test(name)),
  }))
  expect(found).toEqual({
    members: [
      ['invoke', 'function'],
      ['on', 'function'],
      ['pathForFile', 'function'],
    ],
    frozen: true,
    replaced: false,
    traces: [],
  })
})

test('a request is answered with the same data, and tells who sent it', async () => {
  const data = { text: 'Größe 文字 \u2028', list: [1, null, { deep: true }], __proto__x: 1, none: null }
  expect(await driven.page.evaluate((input) => kestrane.invoke('echo', input), data)).toEqual(data)
  // Compared inside the page, so the result does not depend on how `undefined` would travel back
  // to the test.
  expect(await driven.page.evaluate(() => kestrane.invoke('echo').then((value) => value === undefined))).toBe(
    true,
  )
  // The last request was the one without input, so the one before it carries `data`.
  const { request, input } = requests.at(-2) ?? {}
  expect(input).toEqual(data)
  expect(request?.window).toBe(driven.window)
  expect(request?.senderUrl).toMatch(/^file:.*page\.html\?theme=dark$/)
})

test('a field named "__proto__" is a field like any other', async () => {
  // `JSON.parse` makes "__proto__" an own field, where an object literal would set the prototype.
  // If a copy on the way assigned it plainly, the list of keys would be empty and `polluted` could
  // be read through the prototype.
  const kept = await driven.page.evaluate(async () => {
    const answer = await kestrane.invoke('echo', JSON.parse('{"__proto__": {"polluted": true}}'))
    return [Object.keys(answer as object), (answer as { polluted?: boolean }).polluted === undefined]
  })
  expect(kept).toEqual([['__proto__'], true])
})

test('a failure arrives as exactly the frozen record that the bridge threw', async () => {
  // Frozen or not, and an `Error` or not, is asked in the page, because the copy that `evaluate`
  // returns would not tell.
  const caught = await driven.page.evaluate(() =>
    kestrane.invoke('fail').catch((failure: unknown) => ({
      failure,
      frozen: Object.isFrozen(failure),
      isError: failure instanceof Error,
    })),
  )
  expect(caught).toEqual({
    failure: {
      kind: 'failure',
      message: `Error invoking remote method 'fail': Error: FAILED: no`,
      code: 'CODE',
    },
    frozen: true,
    isError: false,
  })
})

test('requests overlap, and pushes arrive in order until the subscription ends', async () => {
  const order = await driven.page.evaluate(async () => {
    const finished: unknown[] = []
    // Asked first and finished last. If requests waited for one another, `echo` and `go-on` would
    // stand behind `slow`, and the test would hang.
    const slow = kestrane.invoke('slow').then((value) => finished.push(value))
    await kestrane.invoke('echo', 'quick').then((value) => finished.push(value))
    await kestrane.invoke('go-on')
    await slow
    return finished
  })
  expect(order).toEqual(['quick', 'slow'])

  await driven.page.evaluate(() => {
    const got: unknown[] = []
    // Ends itself in the middle of a delivery. The second listener must still get that same 2, and
    // the 3 after it.
    const end = kestrane.on('numbers', (payload) => {
      got.push(payload)
      if (payload === 2) end()
    })
    kestrane.on('numbers', (payload) => got.push(`again ${payload}`))
    Object.assign(window, { got })
  })
  for (const number of [1, 2, 3]) driven.window.send('numbers', number)
  // Two payloads for the first listener and three for the second make five.
  await driven.page.waitForFunction(() => (window as unknown as { got: unknown[] }).got.length >= 5)
  expect(await driven.page.evaluate(() => (window as unknown as { got: unknown[] }).got)).toEqual([
    1,
    'again 1',
    2,
    'again 2',
    'again 3',
  ])
  expect(
    await driven.page.evaluate(() => {
      try {
        return kestrane.on('unknown', () => {})
      } catch (error) {
        return (error as Error).message
      }
    }),
  ).toBe('Unknown push channel')
})

test('a long message arrives whole, wherever it is cut, and the short ones behind it wait their turn', async () => {
  // The array stays in the page behind a handle, so later calls see what has been added to it
  // since.
  const received = await driven.page.evaluateHandle(() => {
    const payloads: unknown[] = []
    kestrane.on('long', (payload) => payloads.push(payload))
    return payloads
  })
  // Between them, the two have a surrogate pair across every place.
  const pairs = '😀'.repeat(70_000)
  // Six units each time: a quote, a backslash, a line break, a null character, a letter beyond
  // Latin and half a surrogate pair. As JSON five of them become escapes, so 6 units turn into 19,
  // and 180,000 into 570,000.
  const marks = '"\\\n\0文\ud800'.repeat(30_000)
  const records = { list: [{ text: pairs, size: 1 }, { text: `a${pairs}` }, { text: marks }], end: null }
  // Short payloads stand before, between and behind the long ones, so one that overtakes would
  // change the order.
  const sent = ['first', pairs, `a${pairs}`, 'between', marks, records, [marks, records], 'last']
  for (const payload of sent) driven.window.send('long', payload)
  await expect.poll(() => received.evaluate((payloads) => payloads.includes('last'))).toBe(true)
  // As JSON the lone surrogate is written as an escape in plain letters, so it comes back from the
  // page unchanged.
  const arrived = await received.evaluate((payloads) => JSON.stringify(payloads))
  // A failure would otherwise print megabytes.
  expect(arrived === JSON.stringify(sent)).toBe(true)
})

test('dropped files and folders have their paths; an object that the page made has none', async () => {
  // A space, quotes and a letter beyond ASCII, which a path would lose if it were escaped or
  // decoded wrongly on the way.
  const file = join(driven.folder, 'dropped "1" 中.txt')
  writeFileSync(file, 'text')
  await driven.page.evaluate(() => {
    const drops: unknown[] = []
    // A page that does not cancel `dragover` refuses the drop, and no `drop` event would follow.
    document.addEventListener('dragover', (event) => event.preventDefault())
    document.addEventListener('drop', (event) => {
      event.preventDefault()
      const transfer = event.dataTransfer as DataTransfer
      // Read during the event, since the browser empties the transfer once its handlers have
      // returned.
      drops.push({
        paths: [...transfer.files].map((each) => kestrane.pathForFile(each)),
        folders: [...transfer.items].map((item) => item.webkitGetAsEntry()?.isDirectory),
      })
    })
    Object.assign(window, { drops })
  })
  // The drag is sent through the browser's own protocol, because files that a script puts into an
  // event have no place on disk.
  const session = await driven.page.context().newCDPSession(driven.page)
  const data = { items: [], files: [file, driven.folder], dragOperationsMask: 1 }
  // The order of a real drag. The point 50, 50 lies in the paragraph, which is 300 pixels high.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 50, y: 50, data })
  }
  await driven.page.waitForFunction(() => (window as unknown as { drops: unknown[] }).drops.length > 0)
  expect(await driven.page.evaluate(() => (window as unknown as { drops: unknown[] }).drops)).toEqual([
    { paths: [file, driven.folder], folders: [false, true] },
  ])
  // This file exists in memory alone, so the bridge has to throw; returning even an empty path
  // would fail the test.
  const refused = await driven.page.evaluate(() => {
    try {
      return kestrane.pathForFile(new File(['x'], 'made.txt'))
    } catch {
      return 'refused'
    }
  })
  expect(refused).toBe('refused')
})
