/** The hooks that let the main process tell its own end: signals, fatal errors, quit events, the exit itself. */
import { writeLogFallback } from '../../../core/processes/log-fallback'
import { messageOf } from '../../../shared/basics/message-of'
import type { ProcessGone, ShellApp } from '../../../shell/shell'
import { attempt } from '../attempt'
import { currentStack, cutStack, type ExitPathTargets, setExitPathTargets, write } from './exit-path'

const NARRATED_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const

const INSTALLED = Symbol.for('kestrane.exitObservabilityInstalled')

type FatalKind = 'uncaught_exception' | 'unhandled_rejection'

type ExitObservabilityOptions = ExitPathTargets & {
  readonly isShuttingDown: () => boolean
  /** Tells the user before a fatal error ends the process; may block. */
  readonly beforeFatalExit: (kind: FatalKind, error: unknown) => void
  /** Whether signals are turned into quit requests; they are unless this is false. */
  readonly signals?: boolean
}

/** What the hooks need of the process. */
interface ObservedProcess {
  on(event: 'uncaughtException' | 'unhandledRejection', listener: (error: unknown) => void): unknown
  on(event: 'exit', listener: (code: number) => void): unknown
  on(event: (typeof NARRATED_SIGNALS)[number], listener: () => void): unknown
  exit(code: number): void
}

/** Installs the hooks, once per process; a second call does nothing. */
export function installExitObservability(
  app: Pick<ShellApp, 'on' | 'quit' | 'whenReady'>,
  options: ExitObservabilityOptions,
  self: ObservedProcess = process,
): void {
  if (Reflect.has(self, INSTALLED)) return
  Reflect.set(self, INSTALLED, true)
  setExitPathTargets(options)

  if (options.signals !== false) {
    // Before the application is ready there is nothing to quit in order, and a signal may end the process.
    app.whenReady().then(
      () => observeSignals(app, options, self),
      () => {},
    )
  }
  observeFatalErrors(options, self)
  observeApplication(app)
  self.on('exit', (code) => tellExit(code, options))
}

function observeSignals(
  app: Pick<ShellApp, 'quit'>,
  { isShuttingDown }: ExitObservabilityOptions,
  self: ObservedProcess,
): void {
  for (const signal of NARRATED_SIGNALS) {
    self.on(signal, () => {
      const record = { event: 'main.signal_received', signal, shuttingDown: isShuttingDown() }
      write('info', record, 'main process received a signal')
      app.quit()
    })
  }
}

function observeFatalErrors(options: ExitObservabilityOptions, self: ObservedProcess): void {
  const endUnlessShuttingDown = (kind: FatalKind, error: unknown): void => {
    attempt(() => options.currentLogger()?.flush())
    if (options.isShuttingDown()) return
    attempt(() => options.beforeFatalExit(kind, error))
    self.exit(1)
  }

  self.on('uncaughtException', (error) => {
    const record = { event: 'main.uncaught_exception', stack: '', ...withoutQuotes(error) }
    write('error', record, 'uncaught main-process exception')
    endUnlessShuttingDown('uncaught_exception', error)
  })
  self.on('unhandledRejection', (reason) => {
    const record = { event: 'main.unhandled_rejection', ...withoutQuotes(reason) }
    write('error', record, 'unhandled rejection in main process')
    endUnlessShuttingDown('unhandled_rejection', reason)
  })
}

/** A parser quotes the text that it could not read, and the file system a file's name: both can be the user's. */
function withoutQuotes(error: unknown): { readonly error: string; readonly stack?: string } {
  const message = messageOf(error)
  const told = message.replace(/["'`].*["'`]/s, '"…"')
  if (!(error instanceof Error) || !error.stack) return { error: told }
  return { error: told, stack: cutStack(error.stack.replace(message, () => told)) }
}

function observeApplication(app: Pick<ShellApp, 'on'>): void {
  app.on('before-quit', () => {
    write('info', { event: 'app.before_quit', stack: currentStack() }, 'app before-quit')
  })
  app.on('will-quit', () => {
    write('info', { event: 'app.will_quit', stack: currentStack() }, 'app will-quit')
  })
  app.on('quit', (exitCode) => {
    write('info', { event: 'app.quit', exitCode, stack: currentStack() }, 'app quit')
  })
  app.on('renderer-gone', (details) => {
    write('error', { event: 'app.render_process_gone', ...goneFields(details) }, 'renderer process gone')
  })
  app.on('child-process-gone', (details) => {
    const childType = details.type ?? 'unknown'
    write(
      'error',
      { event: 'app.child_process_gone', childType, ...goneFields(details) },
      'child process gone',
    )
  })
}

function goneFields({ reason, exitCode }: ProcessGone) {
  return { reason: reason ?? 'unknown', exitCode: exitCode ?? null, stack: currentStack() }
}

/** The last thing the process says; the line on the standard error stream comes whatever else is gone. */
function tellExit(exitCode: number, { lastBreath, currentLogger }: ExitPathTargets): void {
  const record = { event: 'main.process_exit', exitCode, stack: currentStack() }
  lastBreath?.record(record.event, record)
  attempt(() => {
    const logger = currentLogger()
    logger?.info(record, 'main process exiting')
    logger?.flush()
  })
  writeLogFallback(`main process exiting (code=${exitCode}) ${JSON.stringify(record)}`)
}
