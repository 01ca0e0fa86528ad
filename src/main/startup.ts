/**
 * The first steps of the main process: its folders, its observers, the single-instance lock; then, when the
 * application is ready, its opening. What a failure at each step does is decided here too.
 *
 * Everything this module imports is loaded before the browser can start, so it imports no library.
 */
import { join } from 'node:path'
import { writeLogFallback } from '../core/processes/log-fallback'
import { errorCode } from '../shared/basics/error-code'
import { messageOf } from '../shared/basics/message-of'
import { desktop } from './desktop'
import { type FailureNoticeDeps, reportFatalExit, reportStartupFailure } from './life/failure-notices'
import { handleQuitRequest } from './life/shutdown'
import { installExitObservability } from './observe/exit/exit'
import { logExitInitiator } from './observe/exit/exit-path'
import { installExitTrap } from './observe/exit/exit-trap'
import { openLastBreath } from './observe/exit/last-breath'
import { nameQuitGuardTraceFile } from './observe/exit/quit-guard'
import { markStartup } from './observe/perf/perf-probe'
import type { LoadedRun } from './opening'
import {
  applyPackagedEnvPolicy,
  configureIsolatedLogPaths,
  openUserData,
  variantLastBreathDirectory,
} from './profile'
import { currentServices, mainState } from './state'
import { focusExistingWindow } from './window/window-focus'

type StartOptions = {
  /** Whether this process tells its own end: a last-breath file, signals and fatal errors. */
  readonly observed: boolean
}

/** Runs the load steps; the rest follows when the application is ready. */
export function startMain(options: StartOptions): void {
  try {
    load(options)
  } catch (error) {
    // All that these steps ask of the system is a folder that they can write into.
    const code = errorCode(error)
    if (code === undefined) throw error
    // The box is a program of its own, and needs neither the folder nor the application's window.
    reportStartupFailure(new Error(`UserDataUnwritable: ${code}`), {
      ...failureNotice(''),
      interactive: () => true,
    })
  }
}

function load({ observed }: StartOptions): void {
  const shell = desktop()
  const { app } = shell
  const deniedEnv = applyPackagedEnvPolicy(app.isPackaged, process.env)
  const isolatedProfile = configureIsolatedLogPaths(app, process.env)
  openUserData(app.folder('userData'))
  const breathDirectory = variantLastBreathDirectory(
    process.env,
    app.name,
    app.folder('logs'),
    app.platform,
    isolatedProfile,
  )

  mainState.lastBreath = observed ? openLastBreath(breathDirectory) : null
  const { lastBreath } = mainState
  nameQuitGuardTraceFile(shell, lastBreath?.file ?? null)
  if (observed) {
    installExitObservability(app, {
      isShuttingDown: () => mainState.shutdownStarted,
      lastBreath,
      currentLogger: () => currentServices()?.logger ?? null,
      beforeFatalExit: () => reportFatalExit(failureNotice(breathDirectory)),
    })
  }
  installExitTrap({ env: process.env, writer: lastBreath, app })

  if (!app.requestSingleInstanceLock()) {
    logExitInitiator('another instance holds the single-instance lock')
    app.quit()
    return
  }

  app.on('second-instance', () => {
    focusExistingWindow(mainState.mainWindow ?? shell.windows.all()[0])
  })
  app.on('activate', () => {
    if (!mainState.shutdownStarted && shell.windows.all().length === 0) mainState.openWindow?.()
  })
  app.on('window-all-closed', () => {
    const isMac = app.platform === 'darwin'
    // Without a Dock icon nothing would show that the application still runs, and a question would go on being paid for.
    if (isMac && app.showDock !== undefined) return
    logExitInitiator(
      isMac ? 'window-all-closed without a dock icon' : 'window-all-closed on a non-darwin platform',
    )
    app.quit()
  })
  app.on('before-quit', handleQuitRequest)

  const opening = import('./opening')
  // A failure is told when the opening is due.
  opening.catch(() => {})
  void app.whenReady().then(() => whenReady({ deniedCount: deniedEnv.length, breathDirectory }, opening))
}

async function whenReady(run: LoadedRun, opening: Promise<typeof import('./opening')>): Promise<void> {
  const { app } = desktop()
  markStartup('app_ready')
  if (mainState.shutdownStarted) return
  try {
    await app.showDock?.()
  } catch (error) {
    if (mainState.shutdownStarted) return
    writeLogFallback(messageOf(error))
    logExitInitiator('dock show failed', { error: messageOf(error) })
    app.exit(1)
    return
  }
  if (mainState.shutdownStarted) return
  try {
    const { resumePendingClear, openApplication } = await opening
    if (mainState.shutdownStarted) return
    await resumePendingClear(run)
    if (!mainState.shutdownStarted) openApplication(run)
  } catch (error) {
    if (!mainState.shutdownStarted) reportStartupFailure(error, failureNotice(run.breathDirectory))
  }
}

function failureNotice(breathDirectory: string): FailureNoticeDeps {
  const { app } = desktop()
  return {
    exit: (code) => app.exit(code),
    locale: () => app.locale(),
    logDirectory: breathDirectory,
    userData: app.folder('userData'),
    settingsPath: join(app.folder('userData'), 'settings.json'),
    // No process that this edition starts outlives it.
    terminateOwnedProcesses: () => 0,
    record: logExitInitiator,
    interactive: () => app.isReady(),
  }
}
