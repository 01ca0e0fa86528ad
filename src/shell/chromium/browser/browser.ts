/**
 * One browser process with one window: its start, the line to its page, and its end. The browser ends by itself
 * when the pipe to this process breaks, however this process ended.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { dirname, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import type { Environment } from '../system/outside-program'
import {
  type BrowserLaunch,
  browserArguments,
  browserEnvironment,
  FIRST_PREFERENCES,
  firstPageFile,
  firstPageText,
} from './browser-command'
import { type Connection, connect, type Session } from './protocol'

export type BrowserPage = {
  readonly browser: Session
  readonly page: Session
  readonly targetId: string
}

type BrowserEnd =
  /** The user or this process closed it. */
  | { readonly kind: 'closed' }
  | { readonly kind: 'crashed'; readonly exitCode: number | null }
  /** Its window never came. */
  | { readonly kind: 'not-started'; readonly message: string }

export type Browser = {
  /** Rejects when the browser ended before its page could be reached. */
  readonly page: Promise<BrowserPage>
  readonly ended: Promise<BrowserEnd>
  /** Closes the browser; harmless when it has ended. */
  close(): void
}

/** A browser of an earlier run may still be closing, and takes every new start on its profile for itself. */
const START_TRIES = 40
const NEXT_TRY_MS = 250

/** A browser that does not follow its orderly end is ended by force. */
const CLOSE_WITHIN_MS = 5_000

const ERROR_TEXT_LENGTH = 2_000

/** Starts once `profileFree` has settled: two browsers cannot share a profile. */
export function startBrowser(
  launch: BrowserLaunch,
  env: Environment,
  profileFree: Promise<unknown> | null,
): Browser {
  prepareProfile(launch)
  let current: Child | null = null
  let closing = false

  const start = async (): Promise<{ child: Child; page: BrowserPage }> => {
    // Without a wait there is no pause either: every millisecond counts at the application's start.
    if (profileFree !== null) await profileFree
    for (let attempt = 1; ; attempt++) {
      if (closing) throw new Error('The browser was closed before it started')
      const child = spawnBrowser(launch, env)
      current = child
      const page = await Promise.race([firstPage(child.connection), child.exited.then(() => null)])
      if (page !== null) return { child, page }
      const takenByAnother = (await child.exited) === 0 && !closing
      if (!takenByAnother || attempt === START_TRIES) {
        throw new Error(`The browser did not start: ${child.errorText().trim() || 'it ended at once'}`)
      }
      await wait(NEXT_TRY_MS)
    }
  }

  const endOf = async (child: Child): Promise<BrowserEnd> => {
    const exitCode = await child.exited
    return exitCode === 0 || closing ? { kind: 'closed' } : { kind: 'crashed', exitCode }
  }

  const started = start()
  const page = started.then((reached) => reached.page)
  // `ended` tells the failure to everybody; only who needs the page hears of it here.
  page.catch(() => {})
  return {
    page,
    ended: started.then(
      ({ child }) => endOf(child),
      (error: Error) => (closing ? { kind: 'closed' } : { kind: 'not-started', message: error.message }),
    ),
    close() {
      if (closing) return
      closing = true
      current?.connection.browser.tell('Browser.close')
      const child = current?.process
      setTimeout(() => child?.kill('SIGKILL'), CLOSE_WITHIN_MS).unref()
    },
  }
}

/** Makes the profile ready for a start. */
export function prepareProfile({ profile, applicationName }: BrowserLaunch): void {
  // Some megabytes of usage figures for each start; the browser reads all of them at the next one.
  rmSync(join(profile, 'BrowserMetrics'), { recursive: true, force: true })
  // A run that was not private has left there what the user typed.
  rmSync(join(profile, 'Default', 'Sessions'), { recursive: true, force: true })
  removeForeignLock(join(profile, 'SingletonLock'))
  writeOnce(firstPageFile(profile), firstPageText(applicationName))
  writeOnce(join(profile, 'Default', 'Preferences'), JSON.stringify(FIRST_PREFERENCES))
}

/** Whole or not at all: the browser would take its usual preferences in place of a file that a full disk cut short. */
function writeOnce(path: string, text: string): void {
  if (existsSync(path)) return
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  writeFileSync(`${path}.new`, text, { mode: 0o600 })
  renameSync(`${path}.new`, path)
}

/**
 * The browser refuses a profile that a machine of another name has locked. A crash leaves such a lock, and this
 * machine may have another name since, or the data may have moved to another one.
 */
function removeForeignLock(lock: string): void {
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock)
  } catch {
    // There is no lock.
  }
}

type Child = {
  readonly process: ChildProcess
  readonly connection: Connection
  /** The exit code; null when a signal ended it, or when it could not be started. */
  readonly exited: Promise<number | null>
  errorText(): string
}

function spawnBrowser(launch: BrowserLaunch, env: Environment): Child {
  const child = spawn(launch.program, browserArguments(launch), {
    env: browserEnvironment(env, launch.crashDumps),
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // A Ctrl+C in the terminal goes to the whole process group: the window must outlive it until the orderly quit.
    detached: true,
  })

  let errorText = ''
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    errorText = (errorText + text).slice(-ERROR_TEXT_LENGTH)
  })

  // Without this the window would stay for the second that the browser takes to notice the broken pipe.
  const endWithUs = () => child.kill('SIGTERM')
  process.once('exit', endWithUs)
  const exited = new Promise<number | null>((resolve) => {
    child.once('exit', resolve)
    child.once('error', (error) => {
      errorText = error.message
      resolve(null)
    })
  })
  void exited.then(() => process.off('exit', endWithUs))

  return {
    process: child,
    connection: connect(child.stdio[3] as Writable, child.stdio[4] as Readable),
    exited,
    // Without the place in the browser's code that begins each line.
    errorText: () => errorText.replace(/^\[.*?\] /gm, ''),
  }
}

/** Never answers when the browser ends before. */
async function firstPage({ browser, page }: Connection): Promise<BrowserPage> {
  const found = new Promise<string>((resolve) => {
    browser.on('Target.targetCreated', ({ targetInfo }) => {
      if (targetInfo.type === 'page') resolve(targetInfo.targetId)
    })
  })
  browser.tell('Target.setDiscoverTargets', { discover: true })
  const targetId = await found
  const attached = await browser.send('Target.attachToTarget', { targetId, flatten: true }).catch(() => null)
  if (attached === null) return new Promise(() => {})
  return { browser, page: page(attached.sessionId), targetId }
}
