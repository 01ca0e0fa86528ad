/**
 * The steps that the commands of this project share: install what is missing, build what is stale. Plain
 * Node, since nothing may be installed yet. Each step says what it does only when it does something.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const root = join(import.meta.dirname, '..')

const BUILT = 'dist/.built'
const INSTALLED = 'node_modules/.installed'
const BUILD_INPUTS = [
  'src',
  'test/support/app/windowless-program.ts',
  'package.json',
  'package-lock.json',
  'vite.config.ts',
]

/** What a browser of the Chromium family is called on the PATH of a Linux system, as the application knows it. */
const BROWSER_COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
  'vivaldi-stable',
]

export function say(line) {
  process.stdout.write(`${line}\n`)
}

/** Runs a command with this terminal; ends this process with its exit code when it fails. */
export function run(command, args, options = {}) {
  const { status, signal, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  if (status === 0) return
  say(`${command} ${args[0] ?? ''} failed${error ? `: ${error.message}` : signal ? ` (${signal})` : ''}`)
  process.exit(status ?? 1)
}

export function ensurePackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    say(`Palimore needs Node.js 20.19 or newer; this is ${process.versions.node}.`)
    process.exit(1)
  }
  const lock = readFileSync(join(root, 'package-lock.json'), 'utf8')
  const stamp = join(root, INSTALLED)
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
  say('Installing packages (once; where SQLite has to be compiled this takes a minute or two) …')
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
  writeFileSync(stamp, lock)
}

/** On Debian as root the browser is installed too; elsewhere the application itself says what is missing. */
export function ensureBrowser() {
  if (process.platform !== 'linux' || process.env.PALIMORE_BROWSER || BROWSER_COMMANDS.some(onPath)) return
  if (process.getuid() !== 0 || !onPath('apt-get')) return
  say('Installing Chromium (a few minutes, once) …')
  // Only errors are worth a line; the list of what is unpacked is not.
  const quiet = {
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'inherit'],
  }
  run('apt-get', ['update', '-qq'], quiet)
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'], quiet)
}

export function ensureBuild() {
  const built = statSync(join(root, BUILT), { throwIfNoEntry: false })?.mtimeMs
  if (built !== undefined && BUILD_INPUTS.every((path) => newest(path) < built)) return
  say('Building …')
  run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--app', '--logLevel', 'warn'])
  writeFileSync(join(root, BUILT), '')
}

function onPath(command) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, command)))
}

/** The latest change of a file, or of a folder and everything in it. */
function newest(path) {
  const found = statSync(join(root, path))
  if (!found.isDirectory()) return found.mtimeMs
  const names = readdirSync(join(root, path))
  return Math.max(found.mtimeMs, ...names.map((name) => newest(join(path, name))))
}
