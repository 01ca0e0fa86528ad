/**
 * Watches how responsive the main process is: how long the event loop was held, how the start went, and which
 * requests were slow or large. It never throws to its callers and costs them next to nothing.
 */
import { attempt } from '../attempt'
import { every } from '../every'
import type { MainLog } from '../log'
import { RateGate } from '../rate-gate'
import { estimateIpcBytes } from './ipc-size'
import { type LoopWatch, systemLoopMonitor, watchLoop } from './loop-delay'
import { type PerfEvent, perfRecord } from './perf-records'
import { type StartupMark, StartupTimeline } from './startup-timeline'

/** The synchronous part of a request handler is slow above this. */
export const IPC_SLOW_MS = 50
/** A result is large above this. */
const IPC_LARGE_BYTES = 1_048_576

const LOOP_TICK_MS = 1_000
/** The uptime after which a start that never got to its last mark is written as it is. */
const TIMELINE_PARTIAL_AFTER_MS = 120_000
const SLOW_WINDOW_MS = 5_000
const SLICE_WINDOW_MS = 1_000
const RENDERER_LONG_TASK_MS = 100
const INTERACTION_SAMPLE_WINDOW_MS = 10_000
/** Most interactions written one by one in gate mode. */
const GATE_INTERACTION_LINE_CAP = 20_000

/** Which slices of background work are written; one without a window is never held back. */
type SlicePolicy = {
  readonly aboveMs: number
  readonly gateModeAboveMs?: number
  readonly windowMs?: number
}

const SLICE_POLICY: Readonly<Record<SliceKind, SlicePolicy>> = Object.freeze({
  'maintenance.slice': { aboveMs: 0, windowMs: SLICE_WINDOW_MS },
  'maintenance.drained': { aboveMs: 0 },
  'remote.tick': { aboveMs: 10, gateModeAboveMs: 0, windowMs: SLICE_WINDOW_MS },
  'history.maintenance.phase': { aboveMs: 0 },
})

type SliceKind = 'maintenance.slice' | 'maintenance.drained' | 'remote.tick' | 'history.maintenance.phase'

/** What the window can tell of itself. */
type RendererPerfMark =
  | { readonly kind: 'startup'; readonly name: 'renderer_dom_ready' | 'first_list_painted' }
  | { readonly kind: 'long_task'; readonly ms: number }
  | { readonly kind: 'interaction'; readonly name: string; readonly type: string; readonly ms: number }

type PerfProbeOptions = {
  readonly logger: Pick<MainLog, 'info'>
  readonly isShuttingDown: () => boolean
  /** Gate mode: a performance test reads the log and wants every interaction of the window. */
  readonly gate?: boolean
}

const SYSTEM = {
  /** A clock in milliseconds with fractions that never goes back. */
  clock: (): number => performance.now(),
  uptimeMs: (): number => process.uptime() * 1_000,
  createMonitor: systemLoopMonitor,
  every,
}

export type PerfProbe = ReturnType<typeof createPerfProbe>

export function createPerfProbe(replacements: Partial<typeof SYSTEM> = {}) {
  const { clock, uptimeMs, createMonitor, every } = { ...SYSTEM, ...replacements }

  /** Null while the probe does not run; nothing is written then. */
  let running: PerfProbeOptions | null = null
  let gateMode = false
  let loop: LoopWatch | null = null
  let stopTicking = (): void => {}
  let timelineWritten = false
  let interactionLines = 0

  const write = (event: PerfEvent, fields: Readonly<Record<string, unknown>>): void => {
    attempt(() => {
      const { record, message } = perfRecord(event, fields)
      running?.logger.info(record, message)
    })
  }
  const gate = new RateGate(clock, write)

  const timeline = new StartupTimeline(uptimeMs)
  timeline.mark('main_start')
  const writeTimeline = (): void => {
    if (running === null || timelineWritten) return
    timelineWritten = true
    write('main.startup_timeline', timeline.fields())
  }

  const tick = (): void => {
    if (running?.isShuttingDown()) {
      stop()
      return
    }
    gate.sumUp()
    loop?.check()
    if (uptimeMs() > TIMELINE_PARTIAL_AFTER_MS) writeTimeline()
  }

  const start = (options: PerfProbeOptions): (() => void) => {
    stop()
    running = options
    gateMode = options.gate ?? process.env['KESTRANE_PERF_GATE'] === '1'
    attempt(() => {
      loop = watchLoop(createMonitor, clock, write)
      stopTicking = every(LOOP_TICK_MS, () => attempt(tick))
    })
    if (timeline.complete) writeTimeline()
    return stop
  }

  const stop = (): void => {
    stopTicking()
    attempt(() => loop?.stop())
    loop = null
    running = null
    gate.clear()
  }

  const markStartup = (name: StartupMark): void => {
    timeline.mark(name)
    if (timeline.complete) writeTimeline()
  }

  const noteLongTask = (ms: number): void => {
    if (running === null || ms <= RENDERER_LONG_TASK_MS) return
    const event = 'renderer.long_task'
    gate.note({ event, key: event, windowMs: SLICE_WINDOW_MS, unit: 'ms', value: Math.round(ms) })
  }

  const noteInteraction = (name: string, type: string, ms: number): void => {
    if (running === null) return
    const event = 'renderer.interaction'
    const value = Math.round(ms)
    if (gateMode && interactionLines < GATE_INTERACTION_LINE_CAP) {
      interactionLines += 1
      write(event, { name, type, ms: value })
    } else if (ms >= RENDERER_LONG_TASK_MS) {
      const fields = { name, type }
      gate.note({
        event,
        key: `${event}:${name}`,
        windowMs: INTERACTION_SAMPLE_WINDOW_MS,
        unit: 'ms',
        value,
        fields,
      })
    }
  }

  return {
    /** Starts writing to the log; returns `stop`. A running probe starts anew. */
    start,
    stop,
    markStartup,
    /** The clock that request handlers are timed with. */
    clock,

    /** Notes a handler whose synchronous part took longer than `IPC_SLOW_MS`. */
    noteIpcSync(ipcChannel: string, ms: number): void {
      if (running === null) return
      const key = `ipc.slow:${ipcChannel}`
      const value = Math.round(ms)
      gate.note({
        event: 'ipc.slow',
        key,
        windowMs: SLOW_WINDOW_MS,
        unit: 'ms',
        value,
        fields: { ipcChannel },
      })
    },

    /** Notes the result of a request when it is large. */
    noteIpcResult(ipcChannel: string, result: unknown): void {
      if (running === null) return
      const value = estimateIpcBytes(result)
      if (value <= IPC_LARGE_BYTES) return
      const key = `ipc.large:${ipcChannel}`
      gate.note({
        event: 'ipc.large',
        key,
        windowMs: SLOW_WINDOW_MS,
        unit: 'bytes',
        value,
        fields: { ipcChannel },
      })
    },

    /** Notes how long a slice of background work held the loop. */
    recordSlice(kind: SliceKind, ms: number, fields: Readonly<Record<string, unknown>> = {}): void {
      if (running === null || !Number.isFinite(ms) || ms < 0) return
      const value = Math.round(ms)
      const { aboveMs, gateModeAboveMs = aboveMs, windowMs } = SLICE_POLICY[kind]
      const threshold = gateMode ? gateModeAboveMs : aboveMs
      if (threshold > 0 && value <= threshold) return
      if (windowMs === undefined) write(kind, { ...fields, ms: value })
      else gate.note({ event: kind, key: kind, windowMs, unit: 'ms', value, fields })
    },

    /** Takes what the window tells of itself; answers whether it should tell every interaction. */
    handlePerfMark(mark: RendererPerfMark): { readonly gate: boolean } {
      if (mark.kind === 'startup') markStartup(mark.name)
      else if (mark.kind === 'long_task') noteLongTask(mark.ms)
      else noteInteraction(mark.name, mark.type, mark.ms)
      return { gate: gateMode }
    },
  }
}

/** The probe of this process; it takes the first mark of the start when this module loads. */
const probe = createPerfProbe()

export const startPerfProbe = probe.start
export const markStartup = probe.markStartup
export const noteIpcSync = probe.noteIpcSync
export const noteIpcResult = probe.noteIpcResult
export const perfClock = probe.clock
