/**
 * Where this run keeps its data and logs, and which environment variables it honours. Settled while the main
 * script loads, before anything reads either.
 */
import { accessSync, constants, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join, resolve } from 'node:path'
import type { ShellApp } from '../shell/shell'

/** Holds the address that a development build loads the window's page from. */
export const PAGE_SERVER_VARIABLE = 'KESTRANE_PAGE_SERVER'

/** Moves all data of a test's run into one folder. */
const TEST_PROFILE_VARIABLE = 'KESTRANE_E2E_USER_DATA'

const PACKAGED_ENV_DENY_EXACT: readonly string[] = Object.freeze([
  'KESTRANE_SIGNIN',
  'KESTRANE_UPDATE_URL',
  'KESTRANE_UPDATE_CHANNEL',
  'KESTRANE_INSTALL_SOURCE',
  PAGE_SERVER_VARIABLE,
  'KESTRANE_MOCK_CAPABILITIES',
])
const PACKAGED_ENV_DENY_PREFIXES: readonly string[] = Object.freeze(['KESTRANE_E2E_'])
const PACKAGED_ENV_ALLOWLIST: readonly string[] = Object.freeze([
  'KESTRANE_TELEMETRY_DSN',
  'KESTRANE_TELEMETRY_CANARY',
])

/** What a packaged build does with a variable; one that is not listed is kept like an allowed one. */
export function packagedEnvDecision(name: string): 'denied' | 'allowed' | 'unlisted' {
  if (PACKAGED_ENV_DENY_EXACT.includes(name)) return 'denied'
  if (PACKAGED_ENV_DENY_PREFIXES.some((prefix) => name.startsWith(prefix))) return 'denied'
  return PACKAGED_ENV_ALLOWLIST.includes(name) ? 'allowed' : 'unlisted'
}

/** Removes what only tests and development builds may set; returns the removed names, sorted. */
export function applyPackagedEnvPolicy(packaged: boolean, env: NodeJS.ProcessEnv): string[] {
  if (!packaged) return []
  const denied = Object.keys(env)
    .filter((name) => packagedEnvDecision(name) === 'denied')
    .sort()
  for (const name of denied) delete env[name]
  return denied
}

/**
 * The one folder that everything of this run goes to, or null for the usual folders. The variable is for
 * builds that are not packaged; the `user-data-dir` switch holds in every build.
 */
export function isolatedLogProfile(
  packaged: boolean,
  env: NodeJS.ProcessEnv,
  userDataSwitch: string,
): string | null {
  const fromVariable = packaged ? undefined : env[TEST_PROFILE_VARIABLE]
  if (fromVariable) {
    if (!isAbsolute(fromVariable)) throw new Error('E2E userData path must be absolute')
    return resolve(fromVariable)
  }
  return isAbsolute(userDataSwitch) ? resolve(userDataSwitch) : null
}

/** Moves the shell's folders into the isolated profile, when there is one, and returns the profile. */
export function configureIsolatedLogPaths(
  app: Pick<ShellApp, 'isPackaged' | 'switchValue' | 'setFolder'>,
  env: NodeJS.ProcessEnv,
): string | null {
  const profile = isolatedLogProfile(app.isPackaged, env, app.switchValue('user-data-dir'))
  if (profile === null) return null
  const logs = join(profile, 'logs')
  const crashDumps = join(profile, 'Crashpad')
  app.setFolder('userData', profile)
  app.setFolder('logs', logs)
  app.setFolder('crashDumps', crashDumps)
  for (const folder of [logs, crashDumps]) makePrivateFolder(folder)
  return profile
}

/** Makes the folder when it is missing. Throws the system's error when this user cannot write into it. */
export function openUserData(folder: string): void {
  makePrivateFolder(folder)
  accessSync(folder, constants.W_OK | constants.X_OK)
}

/** The questions and the texts of attached files are for no other user of the computer. */
function makePrivateFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
}

/** The folder of the main log. */
export function variantLogDirectory(
  appName: string,
  logsFolder: string,
  platform: NodeJS.Platform,
  isolatedProfile: string | null,
): string {
  if (isolatedProfile) return join(isolatedProfile, 'logs')
  return platform === 'darwin' ? join(homedir(), 'Library', 'Logs', appName) : join(logsFolder, appName)
}

/** The folder of the last-breath files. */
export function variantLastBreathDirectory(
  env: NodeJS.ProcessEnv,
  appName: string,
  logsFolder: string,
  platform: NodeJS.Platform,
  isolatedProfile: string | null,
): string {
  const profile = isolatedProfile ?? env[TEST_PROFILE_VARIABLE] ?? null
  return variantLogDirectory(appName, logsFolder, platform, profile)
}
