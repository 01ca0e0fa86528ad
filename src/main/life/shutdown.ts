/**
 * The ordinary way out. The first quit request is held back while running questions are stopped and written,
 * sync and the list index close, requests still running finish and the log closes; then the quit goes
 * through. A wall timer ends the process when a step hangs.
 */
import { writeLogFallback } from '../../core/processes/log-fallback'
import type { Preventable } from '../../shell/shell'
import { stopReading } from '../chat/reader-access'
import { desktop } from '../desktop'
import { drainIpcHandlers } from '../ipc/frame'
import { attempt } from '../observe/attempt'
import { logExitInitiator } from '../observe/exit/exit-path'
import type { MainServices } from '../services-types'
import { currentServices, mainState } from '../state'
import { cancelPendingMessageBoxes } from '../window/dialogs'
import { ShutdownTrace } from './shutdown-trace'

const SHUTDOWN_WALL_TIMEOUT_MS = 16_000
const SHUTDOWN_FORCE_EXIT_GRACE_MS = 250

/** Answers a quit request of whatever origin. */
export function handleQuitRequest(request: Preventable): void {
  if (mainState.shutdownComplete) return
  request.preventDefault()
  if (mainState.shutdownStarted) return
  mainState.shutdownStarted = true
  installShutdownErrorHandler()
  stopReading()
  const cancelledSheets = cancelPendingMessageBoxes()
  const progress: Progress = { trace: new ShutdownTrace(), settled: false, services: null }

  // Never disarmed: when the steps end in time, the process is gone before it fires.
  setTimeout(() => forceExit(progress), SHUTDOWN_WALL_TIMEOUT_MS)

  try {
    mainState.removeIpc?.()
  } catch {
    writeLogFallback('failed to remove IPC during shutdown')
  }
  progress.services = currentServices()
  if (cancelledSheets > 0) {
    attempt(() =>
      progress.services?.logger.info({ cancelledSheets }, 'shutdown cancelled open message boxes'),
    )
  }
  void runSteps(progress)
}

type Progress = {
  readonly trace: ShutdownTrace
  /** Whether the steps have ended. */
  settled: boolean
  /** Null when the application quits before its services were built; every step then does nothing. */
  services: MainServices | null
}

async function runSteps(progress: Progress): Promise<void> {
  const { trace, services } = progress
  const logFailure = (message: string) => () => attempt(() => services?.logger.error(message))

  await trace.run('chat', () => services?.chat.dispose()).catch(logFailure('chat shutdown failed'))
  await trace.run('chatIndex', () => services?.closeChatDb()).catch(logFailure('chat index close failed'))
  await trace.run('ipcDrain', drainIpcHandlers).catch(() => writeLogFallback('IPC shutdown drain failed'))
  attempt(() => services?.logger.info(trace.summary(), 'app shutdown steps'))
  await trace
    .run('loggerClose', () => services?.closeLogger())
    .catch(() => writeLogFallback('logger shutdown failed'))

  progress.settled = true
  if (mainState.shutdownComplete) return
  mainState.shutdownComplete = true
  logExitInitiator('shutdown drain settled; final quit')
  desktop().app.quit()
}

/** A step hangs: tells which, asks to quit, and ends the process shortly after in any case. */
function forceExit({ trace, settled, services }: Progress): void {
  mainState.shutdownComplete = true
  logExitInitiator('shutdown wall timeout elapsed; forcing process exit', {
    timeoutMs: SHUTDOWN_WALL_TIMEOUT_MS,
  })
  setTimeout(() => {
    logExitInitiator('shutdown force-exit grace elapsed', { graceMs: SHUTDOWN_FORCE_EXIT_GRACE_MS })
    desktop().app.exit(0)
  }, SHUTDOWN_FORCE_EXIT_GRACE_MS)

  const message = 'app shutdown timed out; forcing process exit'
  if (services === null) {
    writeLogFallback(message)
  } else {
    try {
      services.logger.error(
        { timeoutMs: SHUTDOWN_WALL_TIMEOUT_MS, shutdownSettled: settled, ...trace.summary() },
        message,
      )
    } catch {
      writeLogFallback('failed to log app shutdown timeout')
    }
    try {
      services.logger.flush()
    } catch {
      writeLogFallback('failed to flush app shutdown log')
    }
  }
  desktop().app.quit()
}

/** From now on an uncaught exception also tells on the standard error stream that the shutdown goes on. */
export function installShutdownErrorHandler(): () => void {
  const report = () =>
    writeLogFallback('uncaught main-process exception during shutdown; continuing shutdown')
  process.on('uncaughtException', report)
  return () => process.off('uncaughtException', report)
}
