/**
 * How long the application needs from its start to its first painted list, next to the bare browser with an
 * empty page; how fast a request goes there and back; what the idle main process holds; and how long large
 * messages hold it up.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { WebSocket } from 'undici'
import { prepareProfile } from '../../src/shell/chromium/browser/browser'
import {
  type BrowserLaunch,
  browserArguments,
  browserEnvironment,
} from '../../src/shell/chromium/browser/browser-command'
import { BROWSER_MISSING, findBrowser } from '../../src/shell/chromium/browser/browser-path'
import { freePort } from '../support/servers/free-port'
import { largeMessageRows } from './large-messages'
import { median, type Row } from './rows'

const ROUNDS = 5
const SETTLE_MS = 3_000

/** Answers the time at which the page painted its first list; the script is tried until the page's own has run. */
const FIRST_LIST = `document.querySelector('.app') && new Promise((resolve) => {
  new PerformanceObserver((marks) => {
    const [mark] = marks.getEntriesByName('renderer.first_list_painted')
    if (mark) resolve(performance.timeOrigin + mark.startTime)
  }).observe({ type: 'mark', buffered: true })
})`

const MEDIAN_REQUEST = `(async () => {
  const times = []
  for (let count = 0; count < 1000; count += 1) {
    const start = performance.now()
    await kestrane.invoke('settings.get', { key: 'apiSpendCapUsd' })
    times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[500]
})()`

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  try {
    const application: number[] = []
    const bare: number[] = []
    let request = 0
    let memory = 0
    // The first round makes both profiles and is not counted.
    for (let round = 0; round <= ROUNDS; round += 1) {
      const ofBrowser = await timeToAnswer(await bareBrowser(join(folder, 'bare')), 'Date.now()')
      const last = round === ROUNDS
      const ofApplication = await timeToAnswer(
        await palimore(join(folder, 'profile')),
        FIRST_LIST,
        async (page, pid) => {
          if (!last) return
          request = await page(MEDIAN_REQUEST)
          await pause(SETTLE_MS)
          memory = residentMegabytes(pid)
        },
      )
      if (round === 0) continue
      bare.push(ofBrowser)
      application.push(ofApplication)
    }
    return [
      { name: 'bare browser to an empty page', value: median(bare), unit: 'ms' },
      { name: 'application to its first painted list', value: median(application), unit: 'ms' },
      {
        name: 'application against browser',
        value: median(application) / median(bare),
        unit: 'times',
        limit: 1.5,
      },
      { name: 'a request there and back', value: request, unit: 'ms', limit: 2 },
      { name: 'idle main process', value: memory, unit: 'MB', limit: 120 },
      ...(await largeMessageRows()),
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  }
}

/** One start of the application over that profile, in milliseconds. */
export async function timeToFirstList(profile: string): Promise<number> {
  return await timeToAnswer(await palimore(profile), FIRST_LIST)
}

type Started = { readonly at: number; readonly child: ChildProcess; readonly port: number }

/** Runs a script in the page and answers its number; throws while the page cannot run it yet. */
type PageScript = (script: string) => Promise<number>

async function palimore(profile: string): Promise<Started> {
  const port = await freePort()
  const env = {
    ...process.env,
    KESTRANE_E2E_USER_DATA: profile,
    KESTRANE_E2E_HEADLESS: '1',
    KESTRANE_E2E_DEBUG_PORT: String(port),
  }
  const at = Date.now()
  return { at, port, child: spawn(process.execPath, ['dist/main/index.js'], { env, stdio: 'ignore' }) }
}

async function bareBrowser(profile: string): Promise<Started> {
  const program = findBrowser(process.env)
  if (program === null) throw new Error(BROWSER_MISSING)
  const port = await freePort()
  const launch: BrowserLaunch = {
    program,
    profile,
    crashDumps: join(profile, 'Crashpad'),
    applicationName: 'bare',
    width: 1440,
    height: 900,
    backgroundThrottling: false,
    headless: true,
    debugPort: port,
    asRoot: process.getuid?.() === 0,
  }
  prepareProfile(launch)
  const env = browserEnvironment(process.env, launch.crashDumps)
  const at = Date.now()
  // The browser takes its commands from two pipes, and ends when they close.
  const stdio = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] as const
  return {
    at,
    port,
    child: spawn(program, browserArguments(launch), { env, stdio: [...stdio] }),
  }
}

/** The time from the start until the page answered the script; then `use` may ask more of it. */
async function timeToAnswer(
  { at, child, port }: Started,
  script: string,
  use: (page: PageScript, pid: number) => Promise<void> = async () => {},
): Promise<number> {
  const ended = new Promise((resolve) => child.once('exit', resolve))
  try {
    const page = await pageAt(port)
    const answeredAt = await untilAnswered(() => page(script))
    await use(page, child.pid ?? 0)
    return answeredAt - at
  } finally {
    child.kill('SIGTERM')
    await ended
  }
}

async function pageAt(port: number): Promise<PageScript> {
  const address = await untilAnswered(async () => {
    const targets = await (await fetch(`http://127.0.0.1:${port}/json`)).json()
    const page = (targets as { type: string; webSocketDebuggerUrl: string }[]).find(
      ({ type }) => type === 'page',
    )
    if (page === undefined) throw new Error('no page yet')
    return page.webSocketDebuggerUrl
  })
  const socket = new WebSocket(address)
  await new Promise((resolve) => socket.addEventListener('open', resolve, { once: true }))
  let lastId = 0
  return (script) =>
    new Promise((resolve, reject) => {
      lastId += 1
      const id = lastId
      const answer = ({ data }: { data: unknown }) => {
        const message = JSON.parse(String(data))
        if (message.id !== id) return
        socket.removeEventListener('message', answer)
        const value: unknown = message.result?.result?.value
        if (typeof value === 'number') resolve(value)
        else reject(new Error('the page cannot run it yet'))
      }
      socket.addEventListener('message', answer)
      const params = { expression: script, awaitPromise: true, returnByValue: true }
      socket.send(JSON.stringify({ id, method: 'Runtime.evaluate', params }))
    })
}

async function untilAnswered<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  for (;;) {
    try {
      return await ask()
    } catch {
      await pause(2)
    }
  }
}

/** A bare Linux has no `ps`. */
function residentMegabytes(pid: number): number {
  const kilobytes =
    process.platform === 'linux'
      ? /VmRSS:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]
      : execFileSync('ps', ['-o', 'rss=', '-p', String(pid)], { encoding: 'utf8' })
  return Number(kilobytes) / 1024
}
