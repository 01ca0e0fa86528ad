/**
 * The main log: one JSON record a line, a new file every day, written by a worker thread so that no record
 * holds the event loop.
 */
import { readdir, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { basename, dirname, extname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { type Logger, pino, transport as startTransport } from 'pino'
import { LOG_RECORD_NAME } from '../product'
import { createLogDestination, type LogTransport } from './log-destination'

/** The part of the logger that observers write through. */
export interface MainLog {
  info(record: object, message: string): void
  warn(record: object, message: string): void
  error(record: object, message: string): void
  /** Returns once the file holds every record. It holds the event loop, so it is for the way out only. */
  flush(): void
}

const KEPT_FILES = 30

/** Where a record could carry an API key: at its top level, and in the records directly below it. */
const REDACTION = {
  paths: ['apiKey', 'anthropicKey', 'openaiKey', '*.apiKey', '*.key'],
  censor: '[REDACTED]',
}

/**
 * Starts the log. `logFile` is the base of the file names: "Palimore.log" gives "Palimore.2026-12-21.1.log".
 * `closeLogger` resolves once every record is in its file.
 */
export function createMainLogger(logFile: string): { logger: Logger; closeLogger: () => Promise<void> } {
  const transport = startTransport({
    target: fileWriter(),
    options: {
      file: logFile,
      frequency: 'daily',
      // Without a date in the name, a start on a later day would go on in the old file.
      dateFormat: 'yyyy-MM-dd',
      limit: { count: KEPT_FILES, removeOtherLogFiles: true },
      mkdir: true,
      mode: 0o600,
      // The worker writes synchronously: a line it has taken is in the file, whenever the process ends.
      sync: true,
    },
    worker: { autoEnd: false },
    // The library's types leave out the state that the stream has.
  }) as ReturnType<typeof startTransport> & LogTransport
  const destination = createLogDestination(transport)

  const flushAtExit = (): void => destination.flushSync()
  process.once('exit', flushAtExit)
  transport.once('close', () => process.off('exit', flushAtExit))
  transport.once('ready', () => void removeOldLogFiles(logFile))

  const logger = pino({ name: LOG_RECORD_NAME, base: {}, redact: REDACTION }, destination)
  // A caller without a callback is about to block or to end the process, so the log is written at once.
  logger.flush = (done) => (done === undefined ? destination.flushSync() : destination.flush(done))
  return { logger, closeLogger: destination.close }
}

/** What writes the files. The build makes one script of that library, which loads much sooner than its many files. */
function fileWriter(): string {
  const here = fileURLToPath(import.meta.url)
  if (here.endsWith('.ts')) return createRequire(here).resolve('pino-roll')
  return pathToFileURL(join(dirname(here), '../log/writer.js')).href
}

/**
 * Removes all but the newest files of a log. The transport does so only when the day changes under it, which a
 * process that is ended every evening never sees.
 */
export async function removeOldLogFiles(logFile: string): Promise<void> {
  const extension = extname(logFile)
  const prefix = `${basename(logFile, extension)}.`
  const folder = dirname(logFile)
  try {
    const names = await readdir(folder)
    const files = names.filter((name) => name.startsWith(prefix) && name.endsWith(extension)).sort()
    await Promise.all(files.slice(0, -KEPT_FILES).map((name) => rm(join(folder, name), { force: true })))
  } catch {
    // Old files that stay are found again at the next start.
  }
}
