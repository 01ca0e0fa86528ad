/** The command line and environment of the browser: one quiet window that talks to nobody but this process. */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { desktopEnvironment, type Environment } from '../system/outside-program'
import { utf8Locale } from './browser-locale'
import { WINDOW_ICON } from './window-icon'

export type BrowserLaunch = {
  readonly program: string
  /** The browser's own folder for its settings. */
  readonly profile: string
  /** Where the browser writes what it remembers of a crash, which can be any text of the page. */
  readonly crashDumps: string
  readonly applicationName: string
  readonly width: number
  readonly height: number
  readonly backgroundThrottling: boolean
  readonly headless: boolean
  /** A loopback port on which a test driver may connect. */
  readonly debugPort: number | null
  readonly asRoot: boolean
}

const UNUSED_FEATURES = [
  'AutofillServerCommunication',
  'GlobalMediaControls',
  'MediaRouter',
  'OptimizationHints',
  // A process for the page that comes next; here none does, and its start slows down that of the only one.
  'SpareRendererForSitePerProcess',
  'Translate',
] as const

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--disable-background-networking',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-quic',
  '--disable-search-engine-choice-screen',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  `--disable-features=${UNUSED_FEATURES}`,
  // Nothing in this profile is worth a question about the user's keychain.
  '--password-store=basic',
  '--use-mock-keychain',
  // The page loads from this machine. Whatever else the browser would like to reach stays unreached.
  '--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE localhost , EXCLUDE 127.0.0.1 , EXCLUDE [::1]',
  '--no-proxy-server',
  // Direct connections between browsers keep to none of this, nor to the page's content policy.
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  // Otherwise every window begins with a bar that calls the rules for the resolver a danger.
  '--test-type',
] as const

/** For the application's own window, into which the user types. */
const PRIVATE = [
  // Otherwise the browser saves the text of every field, to restore the session with. Web data stays in memory.
  '--incognito',
  // Takes away the bubble that shows a link's address, the task manager and most other commands of a browser.
  '--force-app-mode',
  '--deny-permission-prompts',
] as const

/** Timers keep their pace. A covered window still counts as hidden: by that the page knows whether a draft was seen. */
const UNTHROTTLED = ['--disable-background-timer-throttling', '--disable-renderer-backgrounding'] as const

type QuietWindow = Pick<BrowserLaunch, 'profile' | 'applicationName' | 'width' | 'height' | 'asRoot'>

/**
 * One window that shows the given page and no part of a browser. An address that application mode refuses,
 * "about:blank" for one, would open an ordinary browser window.
 */
export function windowArguments(window: QuietWindow, address: string): readonly string[] {
  return [
    `--user-data-dir=${window.profile}`,
    // Left to itself, the browser keeps its caches in the folder that all applications share.
    `--disk-cache-dir=${window.profile}`,
    `--window-size=${window.width},${window.height}`,
    `--class=${window.applicationName}`,
    ...QUIET,
    // The sandbox refuses to run for root.
    ...(window.asRoot ? ['--no-sandbox'] : []),
    `--app=${address}`,
  ]
}

/**
 * The empty page that the window begins with. It is a file since the application's page is one: the browser then
 * shows both with the same process, and does not start a second one before the application's page can load.
 */
export const firstPageFile = (profile: string): string => join(profile, 'window.html')

export const firstPageText = (applicationName: string): string =>
  `<!doctype html><meta charset="utf-8"><meta name="color-scheme" content="light dark"><title>${applicationName}</title>
<link rel="icon" href="${WINDOW_ICON}">`

export function browserArguments(launch: BrowserLaunch): readonly string[] {
  return [
    '--remote-debugging-pipe',
    ...PRIVATE,
    ...(launch.backgroundThrottling ? [] : UNTHROTTLED),
    ...(launch.headless ? ['--headless'] : []),
    ...(launch.debugPort === null
      ? []
      : [`--remote-debugging-port=${launch.debugPort}`, '--remote-debugging-address=127.0.0.1']),
    ...windowArguments(launch, pathToFileURL(firstPageFile(launch.profile)).href),
  ]
}

const INPUT_AND_SCALE = new Set([
  'XMODIFIERS',
  'GTK_IM_MODULE',
  'QT_IM_MODULE',
  'GDK_SCALE',
  'GDK_DPI_SCALE',
  'GTK_THEME',
  'FONTCONFIG_FILE',
  'FONTCONFIG_PATH',
])

/** What programs of the desktop get, and what typing, drawing and crashing need besides. */
export function browserEnvironment(env: Environment, crashDumps: string): Record<string, string> {
  // The crash reporter cannot be turned off, and by itself it writes to the folder of the user's own browser.
  const passed: Record<string, string> = { ...desktopEnvironment(env), BREAKPAD_DUMP_LOCATION: crashDumps }
  for (const name of INPUT_AND_SCALE) {
    const value = env[name]
    if (value !== undefined) passed[name] = value
  }
  return process.platform === 'linux' ? { ...passed, ...utf8Locale(env) } : passed
}

/** Written before the browser's first start. Typed keys must not be offered for keeping. */
export const FIRST_PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  search: { suggest_enabled: false },
  translate: { enabled: false },
} as const
