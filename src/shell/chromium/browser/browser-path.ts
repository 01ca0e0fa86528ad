/** Finds the Chromium-family browser that shows the window. */
import { isAbsolute, join } from 'node:path'
import { type Environment, isProgram, placesInPath } from '../system/outside-program'

/** Names or paths a user can choose a browser with, before anything else is looked for. */
const CHOICE = 'PALIMORE_BROWSER'

/**
 * A Mac hands web addresses to any running instance of the default browser, our window's too. So those come first
 * that are seldom anybody's everyday browser.
 */
const MAC_APPLICATIONS = [
  'Google Chrome for Testing',
  'Chromium',
  'Google Chrome',
  'Microsoft Edge',
  'Brave Browser',
  'Vivaldi',
] as const

const PROGRAMS = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
  'vivaldi-stable',
] as const

export const BROWSER_MISSING =
  'Palimore shows its window with a Chromium-family browser: please install Chromium or Google Chrome, ' +
  `or name one in the variable ${CHOICE}.`

/** The path of the browser, or null when there is none. A chosen browser that does not exist counts as none. */
export function findBrowser(
  env: Environment,
  platform = process.platform,
  isThere: (path: string) => boolean = isProgram,
): string | null {
  const chosen = env[CHOICE]
  const candidates =
    chosen !== undefined && chosen !== ''
      ? isAbsolute(chosen)
        ? [chosen]
        : placesInPath(chosen, env)
      : platform === 'darwin'
        ? MAC_APPLICATIONS.flatMap((name) => macPrograms(name, env['HOME']))
        : PROGRAMS.flatMap((name) => placesInPath(name, env))
  return candidates.find(isThere) ?? null
}

function macPrograms(name: string, home: string | undefined): readonly string[] {
  const program = join('Applications', `${name}.app`, 'Contents', 'MacOS', name)
  return [join('/', program), ...(home === undefined ? [] : [join(home, program)])]
}
