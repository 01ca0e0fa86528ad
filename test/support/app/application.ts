import { mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import type { IpcPushChannel } from '../../../src/shared/ipc/channels'
import type { WindowBridge } from '../../../src/shared/ipc/window-bridge'
import { eventually } from '../eventually'
import { livingProcesses, processesWith } from '../processes'
import { type Launch, launchProcess, ownEnvironment, REPOSITORY, type Run, withWindow } from './launch'

export { REPOSITORY, type Run }

declare const kestrane: WindowBridge

export type LaunchOptions = {
  readonly env?: Readonly<Record<string, string>>
  readonly args?: readonly string[]
  /** The folder of the application's package.json. */
  readonly appPath?: string
}

type LogRecord = Readonly<Record<string, unknown>>

type ApplicationUnderTest = {
  /** Holds the profile and the home folder, so everything that the application and its browser write. */
  readonly folder: string
  readonly profile: string
  launch(options?: LaunchOptions): Launch
  /** Launches the application and waits for a page that can send requests. */
  start(env?: LaunchOptions['env']): Promise<Run>
  /** Every record of the main log so far, of all runs. */
  logs(): readonly LogRecord[]
  /** The newest record with that message; waits for one. */
  logged(message: string): Promise<LogRecord>
  /** The command lines of all browser processes that belong to this application. */
  browserProcesses(): readonly string[]
  /** Waits until no browser process is left. */
  browserGone(): Promise<void>
  /** Waits for the process that a run has started in its own place and for `ready`, then quits it and sees it out. */
  quitSuccessor(predecessor: Launch, ready: () => Promise<unknown>): Promise<void>
}

/** To be called at the top of a test file. After its last test every run is ended and the folder removed. */
export function applicationUnderTest(): ApplicationUnderTest {
  const folder = mkdtempSync(join(tmpdir(), 'application-'))
  const profile = join(folder, 'profile')
  const home = join(folder, 'home')
  for (const each of [profile, home]) mkdirSync(each)

  const browserProcesses = () => processesWith(join(profile, 'browser')).map(({ command }) => command)
  const browserGone = () =>
    eventually(() => {
      const left = browserProcesses()
      if (left.length > 0) throw new Error(`Still running:\n${left.join('\n')}`)
    })

  const launches: Launch[] = []
  // Where every test of a file is skipped, so is this hook. The runner then ends the process by a signal, and only an
  // exit takes the launched applications with it.
  process.once('SIGTERM', () => process.exit())
  afterAll(async () => {
    await Promise.all(launches.map((each) => each.quit()))
    await browserGone()
    // The browser's crash reporter may take a moment longer.
    await rm(folder, { recursive: true, force: true, maxRetries: 20 })
  })

  const launch = ({ env = {}, args = [], appPath = REPOSITORY }: LaunchOptions = {}): Launch => {
    const started = launchProcess([join(appPath, 'dist/main/index.js'), ...args], {
      ...ownEnvironment(home),
      KESTRANE_E2E_USER_DATA: profile,
      KESTRANE_E2E_HEADLESS: '1',
      ...env,
    })
    launches.push(started)
    return started
  }

  const logs = () => {
    const logFolder = join(profile, 'logs')
    const files = readdirSync(logFolder).filter((name) => name.endsWith('.log'))
    return files.sort().flatMap((name) => recordsIn(readFileSync(join(logFolder, name), 'utf8')))
  }

  /** Every run names a file in the log folder after its process. */
  const successorOf = ({ pid }: Launch): number => {
    const successor = readdirSync(join(profile, 'logs'))
      .flatMap((name) => /^last-breath\.\d+\.(\d+)\./.exec(name)?.[1] ?? [])
      .map(Number)
      .find((other) => other !== pid && isAlive(other))
    if (successor === undefined) throw new Error('No other process has started')
    return successor
  }

  return {
    folder,
    profile,
    launch,
    logs,
    browserProcesses,
    browserGone,
    async quitSuccessor(predecessor, ready) {
      const pid = await eventually(() => successorOf(predecessor))
      await ready().finally(() => process.kill(pid, 'SIGTERM'))
      // Until its very end it holds the lock that would turn the next launch away.
      await eventually(() => expect(isAlive(pid), 'the successor lives').toBe(false))
      await browserGone()
    },
    start: (env = {}) =>
      withWindow(
        (driving) => launch({ env: { ...env, ...driving } }),
        () => JSON.stringify(logs(), null, 1),
      ),
    logged: (message) =>
      eventually(() => {
        const found = logs().findLast(({ msg }) => msg === message)
        if (found === undefined) throw new Error(`"${message}" is not in the log`)
        return found
      }),
  }
}

/** Listens on a push channel of the page; answers a function that waits for the first payload. */
export async function listenFor(page: Page, channel: IpcPushChannel): Promise<() => Promise<unknown>> {
  const heard = await page.evaluateHandle(
    (name) => ({ payload: new Promise((resolve) => kestrane.on(name, resolve)) }),
    channel,
  )
  return () => heard.evaluate(({ payload }) => payload)
}

function isAlive(pid: number): boolean {
  return livingProcesses().some((each) => each.pid === pid)
}

/** The last line may still be on its way. */
function recordsIn(text: string): readonly LogRecord[] {
  const lines = text.split('\n').slice(0, -1)
  return lines.map((line) => JSON.parse(line))
}
