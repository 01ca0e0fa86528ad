/** Reads how long the event loop was held: any second that stands out, and a report every minute. */
import { monitorEventLoopDelay } from 'node:perf_hooks'
import type { WritePerfRecord } from './perf-records'

const LOOP_RESOLUTION_MS = 20
const LOOP_STALL_MS = 100
const LOOP_REPORT_MS = 60_000

/** Samples the delay of the event loop. Its values are nanoseconds and include the sampling period. */
interface LoopMonitor {
  readonly count: number
  readonly max: number
  percentile(percentile: number): number
  reset(): void
  enable(): unknown
  disable(): unknown
}

export function systemLoopMonitor(): LoopMonitor {
  return monitorEventLoopDelay({ resolution: LOOP_RESOLUTION_MS })
}

/** `check` is called once a second. */
export type LoopWatch = { readonly check: () => void; readonly stop: () => void }

export function watchLoop(
  createMonitor: () => LoopMonitor,
  now: () => number,
  write: WritePerfRecord,
): LoopWatch {
  const second = createMonitor()
  const minute = createMonitor()
  second.enable()
  minute.enable()
  let reportedAt = now()
  let minuteMax = 0

  return {
    check() {
      const secondMax = maxOf(second)
      second.reset()
      // The two do not sample at the same moments: what one missed, the other may have seen.
      const minuteNow = maxOf(minute)
      const newMinuteMax = minuteNow > minuteMax ? minuteNow : 0
      minuteMax = Math.max(minuteMax, minuteNow)
      const lagMs = delayMs(Math.max(secondMax, newMinuteMax))
      if (lagMs > LOOP_STALL_MS) write('main.loop_stall', { lagMs })

      const windowMs = now() - reportedAt
      if (windowMs < LOOP_REPORT_MS) return
      if (minute.count > 0) {
        write('main.loop_delay', {
          p50: delayMs(minute.percentile(50)),
          p99: delayMs(minute.percentile(99)),
          max: delayMs(minute.max),
          windowMs: Math.round(windowMs),
        })
      }
      minute.reset()
      minuteMax = 0
      reportedAt += windowMs
    },
    stop() {
      second.disable()
      minute.disable()
    },
  }
}

function maxOf(monitor: LoopMonitor): number {
  return monitor.count > 0 ? monitor.max : 0
}

function delayMs(nanoseconds: number): number {
  return Math.max(0, Math.round(nanoseconds / 1_000_000 - LOOP_RESOLUTION_MS))
}
