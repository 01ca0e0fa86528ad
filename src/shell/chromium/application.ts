/**
 * The application itself: its folders, its life from "ready" to "quit", the single instance, and what it is
 * told about the machine.
 */
import { dirname, join } from 'node:path'
import type { ShellApp, ShellAppEvents, ShellFolder } from '../shell'
import { createEvents, preventable } from './events'
import { isOnline } from './network/connectivity'
import type { ChromiumShellOptions } from './options'
import { systemFolders } from './system/folders'
import { systemLocale } from './system/locale'
import { startAfterExit } from './system/relaunch'
import { holdSingleInstance } from './system/single-instance'
import { watchSleep } from './system/sleep-watch'

export type ApplicationPorts = {
  /** Closes every window; resolves once they are gone. */
  closeWindows(): Promise<void>
  hasWindows(): boolean
}

type Application = {
  readonly app: ShellApp
  /** Raises an event of the application for the parts of the shell that notice it. */
  raise<Name extends keyof ShellAppEvents>(name: Name, ...details: ShellAppEvents[Name]): void
  /** Quits in order like `app.quit`, but with code 1: the user was not served. */
  fail(): void
}

/**
 * "unlock" is never raised: neither system tells it to a process without keeping a helper program running all
 * the time. There is no dock icon of our own, so `showDock` is absent.
 */
export function createApplication(options: ChromiumShellOptions, ports: ApplicationPorts): Application {
  const { name, version, appPath, isPackaged, isStoreBuild, argv, env } = options
  const events = createEvents<ShellAppEvents>()
  const system = systemFolders(name, env)
  const moved = new Map<ShellFolder, string>()
  let locale: string | undefined
  let holdsLock = false
  let ready = false
  let ending = false
  let exitCode = 0

  const folder = (which: ShellFolder): string => {
    const path = moved.get(which)
    if (path !== undefined) return path
    return which === 'crashDumps' ? join(folder('userData'), 'Crashpad') : system[which]
  }

  const whenReady = new Promise<void>((resolve) => {
    // On a later turn, so that the caller can subscribe first.
    setImmediate(() => {
      if (ending) return
      ready = true
      watchSleep(() => events.raise('resume'))
      resolve()
      events.raise('ready')
    })
  })

  const askToQuit = () => {
    if (ending) return
    const request = preventable({})
    events.raise('before-quit', request)
    // A listener may have asked again, and that request may have gone through.
    if (request.prevented || ending) return
    ending = true
    void end()
  }

  const end = async () => {
    try {
      // A window that cannot be closed goes with the process.
      await ports.closeWindows().catch(() => {})
      events.raise('will-quit')
      events.raise('quit', exitCode)
    } finally {
      process.exit(exitCode)
    }
  }

  const app: ShellApp = {
    name,
    version,
    isPackaged,
    isStoreBuild,
    appPath,
    platform: process.platform,
    resourcesPath: isPackaged ? dirname(appPath) : join(appPath, 'resources'),
    locale() {
      locale ??= systemLocale(env)
      return locale
    },
    switchValue: (wanted) => switchValue(argv, wanted),
    folder,
    setFolder(which, path) {
      if (ready) throw new Error(`The folder "${which}" cannot move once the application is ready`)
      moved.set(which, path)
    },
    isReady: () => ready,
    whenReady: () => whenReady,
    requestSingleInstanceLock() {
      holdsLock ||= holdSingleInstance(folder('userData'), env, () => {
        events.raise('second-instance')
        if (!ports.hasWindows()) events.raise('activate')
      })
      return holdsLock
    },
    quit: askToQuit,
    exit: (code = 0) => process.exit(code),
    relaunch: () => startAfterExit([process.execPath, ...process.execArgv, ...argv.slice(1)], env),
    isOnline,
    on: events.on,
  }

  return {
    app,
    raise(event, ...details) {
      // The windows that close because of a quit are no reason to ask for another one.
      if (event === 'window-all-closed' && ending) return
      // The quit that follows the loss of the window must not pass for a good end.
      if (event === 'child-process-gone') exitCode = 1
      events.raise(event, ...details)
    },
    fail() {
      exitCode = 1
      app.quit()
    },
  }
}

/** The value of the last such switch, given as "--name=value" or "--name value". */
function switchValue(argv: readonly string[], name: string): string {
  const position = argv.findLastIndex((part) => part === `--${name}` || part.startsWith(`--${name}=`))
  const given = argv[position]
  if (given === undefined) return ''
  if (given !== `--${name}`) return given.slice(`--${name}=`.length)
  const next = argv[position + 1]
  return next === undefined || next.startsWith('--') ? '' : next
}
