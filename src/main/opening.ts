/**
 * Opens the application once it is ready and its libraries are loaded: services, request handlers, menu, window.
 * The main script loads this module while the browser starts.
 */
import { randomUUID } from 'node:crypto'
import { removeAbandonedFolders } from '../core/materials/tools/private-folder'
import { writeLogFallback } from '../core/processes/log-fallback'
import { EDITION } from '../shared/product'
import { makeAnswerImages } from './chat/web-access'
import { dataLayout } from './data/layout'
import { createDataWiring, recoverPendingClear } from './data/wiring'
import { desktop } from './desktop'
import { registerIpc } from './ipc/register'
import { relaunchApp } from './life/relaunch'
import { mergePreviousLastBreaths } from './observe/exit/previous-runs'
import { announceStartupComplete, reportPreviousGuardExits } from './observe/exit/quit-guard'
import { routeProcessSignalLogging } from './observe/exit/signal-log'
import { markStartup, startPerfProbe } from './observe/perf/perf-probe'
import { RELEASE_VARIANT } from './product'
import { chatStopStalled, getServices } from './services'
import type { MainServices } from './services-types'
import { mainState } from './state'
import { languageOf } from './stores/settings'
import { pickSavePath, showSenderMessageBox } from './window/dialogs'
import { installVelmarAppMenu } from './window/menu'
import { createWindow, RENDERER_FILE } from './window/window'

/** What the load steps found out. */
export type LoadedRun = {
  /** How many environment variables a packaged build removed. */
  readonly deniedCount: number
  readonly breathDirectory: string
}

/** Carries out a clearing of all data that a crash interrupted; whatever becomes of it, the start goes on. */
export async function resumePendingClear({ breathDirectory }: LoadedRun): Promise<void> {
  try {
    const { status } = await recoverPendingClear({
      layout: dataLayout(breathDirectory),
      whenWindowsPrepared: () => desktop().windows.whenPrepared(),
      clearWebStorage,
      randomId: randomUUID,
      say: writeLogFallback,
    })
    if (status !== 'none' && status !== 'done') writeLogFallback(`clear recovery did not finish: ${status}`)
  } catch {
    writeLogFallback('clear recovery failed')
  }
}

/** Nothing here waits, so no quit request can come between the steps. */
export function openApplication({ deniedCount, breathDirectory }: LoadedRun): void {
  const shell = desktop()
  const services = getServices()
  const { logger } = services
  markStartup('services_ready')
  startPerfProbe({ logger, isShuttingDown: () => mainState.shutdownStarted })
  logger.info({ edition: EDITION, releaseVariant: RELEASE_VARIANT }, 'main process started')
  routeProcessSignalLogging(logger)
  shell.app.on('warning', (line) => logger.warn(line))
  reportPreviousRuns(services, breathDirectory)
  if (deniedCount > 0) logger.info({ deniedCount }, 'packaged env denylist applied')

  const data = createDataWiring({
    layout: dataLayout(services.logDirectory),
    services,
    chatStopStalled,
    lastBreath: mainState.lastBreath,
    confirm: showSenderMessageBox,
    pickSavePath,
    clearWebStorage,
    relaunch: relaunchApp,
    quit: () => shell.app.quit(),
    now: Date.now,
    randomId: randomUUID,
    stopSync: () => services.sync.pauseForClear(),
  })
  mainState.removeIpc = registerIpc(services, RENDERER_FILE, {
    showOpenDialog: (parent, options) => shell.dialogs.showOpenPanel(parent, options),
    relaunchApp,
    makeAnswerImages,
    data: data.host,
  })
  markStartup('ipc_registered')

  try {
    installVelmarAppMenu({
      settings: services.settings,
      logger,
      packaged: shell.app.isPackaged,
      mainWindow: () => mainState.mainWindow,
    })
  } catch {
    logger.error('application menu update failed')
  }
  mainState.openWindow = createWindow
  createWindow()
  markStartup('window_created')
  announceStartupComplete(shell)
  // What a killed run was reading still lies there as a whole copy.
  void removeAbandonedFolders()
}

/** Tells the log how earlier runs ended, and the user when the quit guard had to end one. */
function reportPreviousRuns({ logger, settings }: MainServices, breathDirectory: string): void {
  if (mainState.lastBreath === null) return
  const runs = mergePreviousLastBreaths(
    breathDirectory,
    (previousRun) =>
      logger.warn({ event: 'main.previous_run_last_breath', previousRun }, 'previous run last breath'),
    mainState.lastBreath.file,
  )
  const { app, notifications } = desktop()
  reportPreviousGuardExits(runs, {
    log: (exit) =>
      logger.warn(
        { event: 'main.previous_run_native_quit_guard', ...exit },
        'previous run was ended by the native quit guard',
      ),
    language: () => languageOf(settings),
    notify: (body) => {
      if (notifications.isSupported()) notifications.show({ title: app.name, body })
    },
  })
}

/** Removes every kind of web data that the window's page stored. */
async function clearWebStorage(): Promise<void> {
  await desktop().windows.storage.clear()
}
