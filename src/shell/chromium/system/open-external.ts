/** Hands an address to the user's default browser. */
import { spawn } from 'node:child_process'
import type { ChromiumShellOptions } from '../options'
import { desktopEnvironment } from './outside-program'

const OPENER = process.platform === 'darwin' ? 'open' : 'xdg-open'

/**
 * An opener that still runs by then has become the browser itself, or waits for it: the address is open. It is
 * never ended, for that would close the user's browser.
 */
const ANSWER_WITHIN_MS = 10_000

/** Rejects an address that is not one of the web, and one that the system could not open. */
export function createOpenExternal({
  env,
}: Pick<ChromiumShellOptions, 'env'>): (address: string) => Promise<void> {
  return async (address) => {
    const { protocol, href } = new URL(address)
    // Anything else can start a program instead of showing a page.
    if (protocol !== 'https:' && protocol !== 'http:') throw new Error('Only web addresses can be opened')

    await new Promise<void>((resolve, reject) => {
      const opener = spawn(OPENER, [href], {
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
        else reject(new Error(`The address could not be opened (${OPENER} ended with code ${code})`))
      })
    })
  }
}
