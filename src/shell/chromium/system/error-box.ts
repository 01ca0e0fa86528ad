/**
 * A box that blocks the caller until the user has closed it. It stands apart from the application's window, for
 * it has to work before there is one, and when something has gone wrong with it.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { escapeHtml } from '../../../shared/basics/escape-html'
import { browserEnvironment, windowArguments } from '../browser/browser-command'
import { type Environment, type ProgramEnd, runProgramSync } from './outside-program'

export type ErrorBoxPorts = {
  readonly headless: boolean
  readonly env: Environment
  readonly applicationName: string
  readonly browser: string
  readonly asRoot: boolean
  writeError(text: string): void
}

const MAC_BOX = `on run argv
  activate
  display dialog (item 3 of argv) with title (item 2 of argv) buttons {"OK"} default button 1 with icon stop
end run`

const UNLIMITED = 0

/** The texts also go to the standard error stream: no program tells whether its box could really be seen. */
export function showErrorBox(
  title: string,
  body: string,
  ports: ErrorBoxPorts,
  platform = process.platform,
  run: (command: string, args: readonly string[]) => ProgramEnd = (command, args) =>
    runProgramSync(command, args, { env: ports.env, deadlineMs: UNLIMITED }),
): void {
  ports.writeError(`${title}\n${body}\n`)
  if (ports.headless) return
  const boxes: readonly (readonly [command: string, args: readonly string[]])[] =
    platform === 'darwin'
      ? [['osascript', ['-e', MAC_BOX, 'show', title, body]]]
      : [
          ['zenity', ['--error', '--no-markup', `--title=${title}`, `--text=${body}`]],
          ['kdialog', ['--title', title, '--error', body]],
        ]
  const shown = boxes.some(([command, args]) => run(command, args).kind !== 'not-started')
  if (!shown) showInBrowser(title, body, ports)
}

function showInBrowser(title: string, body: string, ports: ErrorBoxPorts): void {
  try {
    const profile = mkdtempSync(join(tmpdir(), 'error-box-'))
    const window = { ...ports, profile, width: 520, height: 300 }
    const page = `data:text/html;charset=utf-8,${encodeURIComponent(errorPage(title, body))}`
    spawnSync(ports.browser, windowArguments(window, page), {
      env: browserEnvironment(ports.env, join(profile, 'crashes')),
      stdio: 'ignore',
    })
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  } catch {
    // No room for a folder, or some process of the browser still writes there; the system clears its temporary ones.
  }
}

function errorPage(title: string, body: string): string {
  return `<!doctype html><meta name="color-scheme" content="light dark"><title>${escapeHtml(title)}</title>
<style>
  body { margin: 0; padding: 24px; height: 100vh; box-sizing: border-box; display: flex; flex-direction: column;
    font: 14px/1.5 system-ui, sans-serif; }
  h1 { margin: 0 0 8px; font-size: 17px }
  p { margin: 0; flex: 1; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere }
  button { align-self: end; margin-top: 16px; min-width: 90px; padding: 6px 16px; font: inherit }
</style>
<h1>${escapeHtml(title)}</h1><p>${escapeHtml(body)}</p>
<button autofocus onclick="window.close()">OK</button>
<script>addEventListener('keydown', (event) => { if (event.key === 'Escape') window.close() })</script>`
}
