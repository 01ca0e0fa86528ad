/**
 * Stands between the logger and the transport that writes the log file from its worker thread. Once that
 * transport has failed or is closed, records go to the standard error stream instead.
 */
import { writeLogFallback } from '../../core/processes/log-fallback'

/** What the destination needs of a transport, in the manner of a writable stream. */
export interface LogTransport {
  readonly destroyed: boolean
  readonly closed: boolean
  readonly writableEnded: boolean
  write(line: string): void
  /** Calls back once the file holds every line written so far. */
  flush(done: (error?: Error) => void): void
  /** Returns once the file holds every line written so far. */
  flushSync(): void
  end(): void
  /** Whether the transport's worker keeps the process alive. */
  ref(): void
  unref(): void
  on(event: 'error', listener: (error: unknown) => void): unknown
  on(event: 'close' | 'ready', listener: () => void): unknown
  off(event: 'close' | 'ready', listener: () => void): unknown
}

interface LogDestination {
  write(line: string): void
  flush(done?: () => void): void
  /** For the end of the process, when nothing asynchronous is waited for any more. Never throws. */
  flushSync(): void
  /** Resolves once the file holds every record and is closed. */
  close(): Promise<void>
}

const TRANSPORT_NOTICE = 'kestrane log transport unavailable; subsequent records use stderr'

export function createLogDestination(
  transport: LogTransport,
  writeFallback: (line: string) => void = writeLogFallback,
): LogDestination {
  let unavailable = false
  let closing: Promise<void> | null = null
  let lastFailure: unknown

  const usable = (): boolean =>
    !unavailable && !transport.destroyed && !transport.closed && !transport.writableEnded

  const failed = (error: unknown): void => {
    unavailable = true
    // A dying transport hands the same error to the flushes that wait and to its error event.
    if (error === lastFailure) return
    lastFailure = error
    writeFallback(TRANSPORT_NOTICE)
  }

  transport.on('error', failed)
  transport.on('close', () => {
    unavailable = true
  })

  const flush = (done: () => void = () => {}): void => {
    if (!usable()) {
      done()
      return
    }
    transport.flush((error) => {
      if (error) failed(error)
      done()
    })
  }

  const closeTransport = (): Promise<void> =>
    new Promise((resolve) => {
      if (transport.closed) return resolve()
      // The transport lets go of its worker when that is ready; it has to be held again, or the process could
      // end before the last records are written.
      const hold = (): void => transport.ref()
      const closed = (): void => {
        transport.off('ready', hold)
        transport.off('close', closed)
        transport.unref()
        resolve()
      }
      hold()
      transport.on('ready', hold)
      transport.on('close', closed)
      flush(() => {
        try {
          transport.end()
        } catch (error) {
          failed(error)
          resolve()
        }
      })
    })

  return {
    write(line) {
      if (closing !== null || !usable()) {
        writeFallback(line)
        return
      }
      try {
        transport.write(line)
      } catch (error) {
        failed(error)
        writeFallback(line)
      }
    },
    flush,
    flushSync() {
      if (closing !== null || !usable()) return
      try {
        transport.flushSync()
      } catch (error) {
        failed(error)
      }
    },
    close() {
      closing ??= closeTransport()
      return closing
    },
  }
}
