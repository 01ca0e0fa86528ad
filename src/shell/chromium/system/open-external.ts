/** Hands an address to the user's default browser. */
import { spawn } from 'node:child_process'
import { desktopEnvironment, type Environment, runProgram } from './outside-program'

/**
 * An opener that still runs by then has become the browser itself, or waits for it: the address is open. It is
 * never ended, for that would close the user's browser.
 */
const ANSWER_WITHIN_MS = 10_000

const DEFAULT_BROWSER_SCRIPT = `ObjC.import('AppKit')
$.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL($.NSURL.URLWithString('https://localhost/')).path.js`
const SCRIPT_DEADLINE_MS = 3_000

type OpenerPorts = {
  readonly env: Environment
  /** The program that shows our window. */
  readonly browser: string
  readonly platform?: NodeJS.Platform
  /** Prints the folder of the Mac application that opens web addresses. */
  readonly readMacDefault?: (env: Environment) => Promise<string>
}

/** Rejects an address that is not one of the web, and one that the system could not open. */
export function createOpenExternal({
  env,
  browser,
  platform = process.platform,
  readMacDefault = readDefaultBrowser,
}: OpenerPorts): (address: string) => Promise<void> {
  if (platform !== 'darwin') return (address) => openWith('xdg-open', address, env)
  return async (address) => {
    const application = (await readMacDefault(env).catch(() => '')).trim()
    // The system would hand the address to any running instance of that browser, and the one that shows our window
    // is such an instance.
    const showsOurWindow = application !== '' && browser.startsWith(`${application}/`)
    await openWith(showsOurWindow ? browser : 'open', address, env)
  }
}

/**
 * Starts the program with nothing but the address. A browser that is started so, without a profile of ours, passes the
 * address on to the user's own instance, or becomes it.
 */
export async function openWith(program: string, address: string, env: Environment): Promise<void> {
  const { protocol, href } = new URL(address)
  // Anything else can start a program instead of showing a page.
  if (protocol !== 'https:' && protocol !== 'http:') throw new Error('Only web addresses can be opened')

  await new Promise<void>((resolve, reject) => {
    const opener = spawn(program, [href], {
      env: desktopEnvironment(env),
      stdio: 'ignore',
      // The browser outlives this application.
      detached: true,
    })
    opener.unref()
    const patience = setTimeout(resolve, ANSWER_WITHIN_MS)
    patience.unref()
    opener.on('error', (error) => {
      clearTimeout(patience)
      reject(error)
    })
    opener.on('exit', (code) => {
      clearTimeout(patience)
      if (code === 0) resolve()
      else reject(new Error(`The address could not be opened (${program} ended with code ${code})`))
    })
  })
}

function readDefaultBrowser(env: Environment): Promise<string> {
  return runProgram('/usr/bin/osascript', ['-l', 'JavaScript', '-e', DEFAULT_BROWSER_SCRIPT], {
    env,
    deadlineMs: SCRIPT_DEADLINE_MS,
  })
}
