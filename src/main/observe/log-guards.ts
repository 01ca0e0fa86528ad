/** Two small guards around the log function that the chat service writes through. */

export type LogFunction = (message: string, fields?: Readonly<Record<string, unknown>>) => void

/** What the chat service logs when its stop gave up waiting for a running question. */
export const CHAT_STALL_MESSAGE = 'chat dispose stopped waiting for a run'

/** What the chat service logs when a slice of the list-index sweep failed. */
export const SWEEP_SLICE_FAILED = 'chat list index sweep slice failed'

/** Remembers for good that the chat service once stopped waiting for a run. */
export function createChatStallWatch(): {
  wrap(log: LogFunction): LogFunction
  stalled(): boolean
} {
  let stalled = false
  return {
    wrap: (log) => (message, fields) => {
      if (message === CHAT_STALL_MESSAGE) stalled = true
      log(message, fields)
    },
    stalled: () => stalled,
  }
}

/**
 * Ends a list-index sweep that keeps failing: from the third failed slice on the log call itself throws,
 * which the sweeper takes as its end. Later failures are not logged any more.
 */
export function withSweepBrake(log: LogFunction, limit = 3): LogFunction {
  let failures = 0
  return (message, fields) => {
    if (message !== SWEEP_SLICE_FAILED) {
      log(message, fields)
      return
    }
    failures += 1
    if (failures <= limit) log(message, fields)
    if (failures >= limit) throw new Error('chat_index_sweep_brake')
  }
}
