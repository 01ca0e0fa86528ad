/**
 * Everything from the moment the main script is loaded until the one window stands on the screen: the order
 * in which observers, the single-instance lock, services, request handlers, menu and window come up, and what
 * a failure at each step does.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { writeLogFallback } from '../core/processes/log-fallback'
import { EDITION } from '../shared/product'
import { APPEARANCE_SETTING_KEY, notificationLanguage } from '../shared/settings'
import { desktop } from './desktop'
import { pickSavePath, showSenderMessageBox } from './dialogs'
import { type FailureNoticeDeps, reportFatalExit, reportStartupFailure } from './failure-notices'
import { registerIpc } from './ipc/register'
import { type DataLayout, type ServiceMakers, serviceMakers } from './makers'
import { installVelmarAppMenu } from './menu'
import { messageOf } from './message-of'
import { installExitObservability } from './observe/exit'
import { logExitInitiator } from './observe/exit-path'
import { installExitTrap } from './observe/exit-trap'
import { LAST_BREATH_PREFIX, openLastBreath } from './observe/last-breath'
import { markStartup, startPerfProbe } from './observe/perf-probe'
import { mergePreviousLastBreaths } from './observe/previous-runs'
import {
  announceStartupComplete,
  nameQuitGuardTraceFile,
  reportPreviousGuardExits,
} from './observe/quit-guard'
import { routeProcessSignalLogging } from './observe/signal-log'
import { RELEASE_VARIANT } from './product'
import { applyPackagedEnvPolicy, configureIsolatedLogPaths, variantLastBreathDirectory } from './profile'
import { relaunchApp } from './relaunch'
import { chatStopStalled, currentServices, getServices } from './services'
import type { MainServices } from './services-types'
import { handleQuitRequest } from './shutdown'
import { mainState } from './state'
import { createWindow, RENDERER_FILE } from './window'
import { focusExistingWindow } from './window-focus'

export type StartOptions = {
  /** Whether this process tells its own end: a last-breath file, signals and fatal errors. */
  readonly observed: boolean
  readonly makers?: ServiceMakers
}

/** What the load steps found out for the ready sequence. */
type LoadedRun = {
  /** How many environment variables a packaged build removed. */
  readonly deniedCount: number
  readonly breathDirectory: string
  readonly makers: ServiceMakers
}

/** Runs the load steps; the rest follows when the application is ready. */
export function startMain({ observed, makers = serviceMakers }: StartOptions): void {
  const shell = desktop()
  const { app } = shell
  const deniedEnv = applyPackagedEnvPolicy(app.isPackaged, process.env)
  const isolatedProfile = configureIsolatedLogPaths(app, process.env)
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
    const windowWanted = !mainState.shutdownStarted && mainState.mainUiReady && app.isReady()
    if (windowWanted && shell.windows.all().length === 0) createWindow()
  })
  app.on('window-all-closed', () => {
    if (app.platform === 'darwin') return
    logExitInitiator('window-all-closed on a non-darwin platform')
    app.quit()
  })
  app.on('before-quit', handleQuitRequest)

  void app.whenReady().then(() => whenReady({ deniedCount: deniedEnv.length, breathDirectory, makers }))
}

async function whenReady(run: LoadedRun): Promise<void> {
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
  await resumePendingClear(run)
  if (mainState.shutdownStarted) return

  // From here on nothing waits, so no quit request can come between the steps.
  try {
    openApplication(run)
  } catch (error) {
    if (!mainState.shutdownStarted) reportStartupFailure(error, failureNotice(run.breathDirectory))
  }
}

/** Carries out a clearing of all data that a crash interrupted; whatever becomes of it, the start goes on. */
async function resumePendingClear({ makers, breathDirectory }: LoadedRun): Promise<void> {
  try {
    const { status } = await makers.recoverPendingClear({
      ...dataLayout(breathDirectory),
      clearWebStorage,
      now: Date.now,
      randomId: randomUUID,
      say: writeLogFallback,
    })
    if (status !== 'none' && status !== 'done') writeLogFallback(`clear recovery did not finish: ${status}`)
  } catch {
    writeLogFallback('clear recovery failed')
  }
}

function openApplication({ deniedCount, breathDirectory, makers }: LoadedRun): void {
  const shell = desktop()
  const services = getServices(makers)
  const { logger } = services
  markStartup('services_ready')
  startPerfProbe({ logger, isShuttingDown: () => mainState.shutdownStarted })
  logger.info({ edition: EDITION, releaseVariant: RELEASE_VARIANT }, 'main process started')
  routeProcessSignalLogging(logger)
  reportPreviousRuns(services, breathDirectory)
  if (deniedCount > 0) logger.info({ deniedCount }, 'packaged env denylist applied')

  const data = makers.dataWiring({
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
    ...(data === null ? {} : { data: data.host }),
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
  mainState.mainUiReady = true
  createWindow()
  markStartup('window_created')
  announceStartupComplete(shell)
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
    language: () => notificationLanguage(settings.get(APPEARANCE_SETTING_KEY)),
    notify: (body) => {
      if (notifications.isSupported()) notifications.show({ title: app.name, body })
    },
  })
}

/** Removes every kind of web data that the window's page stored. */
async function clearWebStorage(): Promise<void> {
  await desktop().windows.storage.clear()
}

function dataLayout(logDir: string): DataLayout {
  const { app } = desktop()
  return {
    userData: app.folder('userData'),
    logDir,
    crashDumpsDir: app.folder('crashDumps'),
    homeDir: app.folder('home'),
    logFilePrefix: `${app.name}.`,
    lastBreathPrefix: LAST_BREATH_PREFIX,
    chatDbFileName: 'chat-index.sqlite3',
  }
}

function failureNotice(breathDirectory: string): FailureNoticeDeps {
  const { app } = desktop()
  return {
    exit: (code) => app.exit(code),
    locale: () => app.locale(),
    logDirectory: breathDirectory,
    settingsPath: join(app.folder('userData'), 'settings.json'),
    // No process that this edition starts outlives it.
    terminateOwnedProcesses: () => 0,
    record: logExitInitiator,
    interactive: () => app.isReady(),
  }
}
