/** The built application as a process of its own, and its window in a driver's hand. Needs no test runner. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { WindowBridge } from '../../../src/shared/ipc/window-bridge'
import { freePort } from '../servers/free-port'
import { type DrivenWindow, driveWindow } from './shell-driver'

declare const kestrane: WindowBridge

export type Ending = { readonly code: number | null; readonly signal: NodeJS.Signals | null }

/** One launch of the application, with or without a window. */
export type Launch = {
  readonly pid: number | undefined
  /** Resolves when the process has ended and everything it wrote is here. */
  readonly ended: Promise<Ending>
  stderr(): string
  /** Asks the application to end, as the system does when the user logs out. */
  quit(): Promise<Ending>
  /** Ends the process without asking. */
  kill(): Promise<Ending>
}

export type Run = Launch & DrivenWindow

export const REPOSITORY = join(import.meta.dirname, '../../..')

export function launchProcess(args: readonly string[], env: NodeJS.ProcessEnv): Launch {
  const child = spawn(process.execPath, args, { env, stdio: ['ignore', 'ignore', 'pipe'] })
  const killWithUs = () => child.kill('SIGKILL')
  process.once('exit', killWithUs)
  let stderr = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    stderr += text
  })
  const ended = new Promise<Ending>((resolve, reject) => {
    child.once('error', reject)
    child.once('close', (code, signal) => {
      process.off('exit', killWithUs)
      resolve({ code, signal })
    })
  })
  const end = (signal: NodeJS.Signals) => {
    child.kill(signal)
    return ended
  }
  return {
    pid: child.pid,
    ended,
    stderr: () => stderr,
    quit: () => end('SIGTERM'),
    kill: () => end('SIGKILL'),
  }
}

/**
 * Waits for a page that can send requests. `launch` must add the variables that it is given to the application's
 * environment; `evidence` goes into the error when the page does not load.
 */
export async function withWindow(
  launch: (driving: Readonly<Record<string, string>>) => Launch,
  evidence: () => string = () => '',
): Promise<Run> {
  const port = await freePort()
  const started = launch({ KESTRANE_E2E_DEBUG_PORT: String(port) })
  const endedEarly = started.ended.then(({ code, signal }): never => {
    throw new Error(`The application ended at its start (${code ?? signal}):\n${started.stderr()}`)
  })
  const { page, driver } = await Promise.race([driveWindow(port), endedEarly])
  // The window begins with an empty page of the shell's own.
  const isLoaded = () => location.pathname.endsWith('/index.html') && document.readyState === 'complete'
  await page.waitForFunction(isLoaded).catch(() => {
    throw new Error(`The page did not load:\n${started.stderr()}\n${evidence()}`)
  })
  return { ...started, page, driver }
}

/** Sends requests through the page's own bridge. Rejects with an error whose message is the failure's code. */
export function invokerOf(page: Page): WindowBridge['invoke'] {
  // The driver's types cannot carry the tie between a channel and its input into the page.
  return (channel, input) =>
    page.evaluate(
      (request) =>
        kestrane.invoke(request.channel as never, request.input as never).catch(({ code, message }) => {
          throw new Error(code ?? message)
        }),
      { channel: channel as string, input: input as unknown },
    )
}

/** Nothing of the test runner's, and nothing that leads to the user's own files. */
export function ownEnvironment(home: string): Record<string, string> {
  const { PATH = '', PALIMORE_BROWSER, HOME = home } = process.env
  return {
    PATH,
    LANG: 'en_GB.UTF-8',
    // macOS finds the user's keychain by it.
    HOME: process.platform === 'darwin' ? HOME : home,
    ...(PALIMORE_BROWSER !== undefined && { PALIMORE_BROWSER }),
  }
}
