/** A real shell over a real browser without a window, with a page and a bridge as small as a test needs. */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createChromiumShell } from '../../../src/shell/chromium/chromium-shell'
import type { Shell, ShellWindow } from '../../../src/shell/shell'
import { type DrivenWindow, driveWindow } from '../app/shell-driver'
import { freePort } from '../servers/free-port'

type RunningShell = {
  readonly shell: Shell
  readonly window: ShellWindow
  /** The folder with "page.html", which the window shows. */
  readonly folder: string
  readonly port: number
  stop(): Promise<void>
}

type TestPage = {
  readonly body?: string
  readonly script?: string
  /** In place of the test runner's own variables. */
  readonly env?: Readonly<Record<string, string | undefined>>
}

/** Runs before the page loads. */
type Prepare = (shell: Shell, window: ShellWindow) => void

/** Hands `shellBridge` through, as the application's own bridge does with its checks. */
const BRIDGE = `shellBridge.expose('kestrane', {
  invoke: (channel, input) => shellBridge.invoke(channel, input).catch((error) => {
    throw Object.freeze({ kind: 'failure', message: error.message, code: 'CODE' })
  }),
  on: (channel, listener) => {
    if (channel === 'unknown') throw new Error('Unknown push channel')
    return shellBridge.on(channel, (payload) => listener(payload))
  },
  pathForFile: (file) => shellBridge.pathForFile(file),
})`

const POLICY = `default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; connect-src 'none'`

export async function startShell(page: TestPage = {}, prepare: Prepare = () => {}): Promise<RunningShell> {
  const folder = mkdtempSync(join(tmpdir(), 'driven-shell-'))
  writeFileSync(join(folder, 'bridge.js'), BRIDGE)
  writeFileSync(join(folder, 'page.js'), page.script ?? '')
  writeFileSync(
    join(folder, 'page.html'),
    `<!doctype html><html lang="en"><meta charset="utf-8"><title>Page</title>
    <meta http-equiv="Content-Security-Policy" content="${POLICY}">
    <body>${page.body ?? ''}<script src="page.js"></script></body></html>`,
  )

  const port = await freePort()
  const shell = createChromiumShell({
    name: 'Driven',
    version: '1.0.0',
    appPath: folder,
    isPackaged: false,
    isStoreBuild: false,
    argv: [],
    env: { ...process.env, KESTRANE_E2E_HEADLESS: '1', KESTRANE_E2E_DEBUG_PORT: String(port), ...page.env },
  })
  const userData = join(folder, 'data')
  mkdirSync(userData)
  shell.app.setFolder('userData', userData)
  const window = openTestWindow(shell, folder)
  prepare(shell, window)
  await window.loadFile(join(folder, 'page.html'), { theme: 'dark' })

  return {
    shell,
    window,
    folder,
    port,
    async stop() {
      await closeWindow(window)
      // The browser still writes there while it ends.
      await rm(folder, { recursive: true, force: true, maxRetries: 20 })
    },
  }
}

export function openTestWindow(shell: Shell, folder: string): ShellWindow {
  return shell.windows.open({
    width: 1200,
    height: 800,
    minWidth: 600,
    minHeight: 400,
    titleBar: 'default',
    backgroundThrottling: false,
    bridgeScript: join(folder, 'bridge.js'),
  })
}

export async function closeWindow(window: ShellWindow): Promise<void> {
  if (window.isDestroyed()) return
  const closed = new Promise<void>((resolve) => window.onClosed(resolve))
  // Closing a window is its user's business: the shell's interface has no function for it.
  if ('close' in window && typeof window.close === 'function') window.close()
  await closed
}

export type DrivenShell = RunningShell & DrivenWindow

export async function startDrivenShell(page?: TestPage, prepare?: Prepare): Promise<DrivenShell> {
  const running = await startShell(page, prepare)
  return { ...running, ...(await driveWindow(running.port)) }
}
