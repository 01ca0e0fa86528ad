/**
 * A diagnostic that is off unless asked for: it records in the last-breath file who calls a function that ends
 * the process, and when the event loop was held.
 */
import type { ShellApp } from '../../../shell/shell'
import { every } from '../every'
import { currentStack } from './exit-path'
import type { LastBreathWriter } from './last-breath'

const EXIT_TRAP_SAMPLE_MS = 50
const EXIT_TRAP_STALL_MS = 750
const EXIT_TRAP_STALL_LIMIT = 200

/** The process, whose functions are replaced by name: some are not part of its official interface. */
type TrappedProcess = Pick<NodeJS.Process, 'pid' | 'cpuUsage'>

type ExitTrapOptions = {
  readonly env: NodeJS.ProcessEnv
  /** This run's last-breath file; without one there is nothing to write to. */
  readonly writer: LastBreathWriter | null
  readonly app: Pick<ShellApp, 'exit' | 'quit'>
  readonly self?: TrappedProcess
  /** A clock in milliseconds that never goes back. */
  readonly now?: () => number
}

type Fields = Readonly<Record<string, unknown>>

/** Installs the trap when the environment asks for it; returns the function that takes it out again, or null. */
export function installExitTrap(options: ExitTrapOptions): (() => void) | null {
  const { env, writer, app, self = process, now = () => performance.now() } = options
  if (env['KESTRANE_EXIT_TRAP'] !== '1' || writer === null) return null

  const wrapped: string[] = []
  const restorers: (() => void)[] = []
  const wrap = (owner: object, name: string, event: string, fieldsOf: (args: unknown[]) => Fields | null) => {
    const original: unknown = Reflect.get(owner, name)
    if (typeof original !== 'function') return
    const replacement = (...args: unknown[]): unknown => {
      const fields = fieldsOf(args)
      if (fields !== null) writer.record(event, { ...fields, stack: currentStack() })
      return Reflect.apply(original, owner, args)
    }
    if (!Reflect.set(owner, name, replacement)) return
    wrapped.push(event)
    restorers.unshift(() => Reflect.set(owner, name, original))
  }

  wrap(self, 'exit', 'trap.process_exit', codeField)
  wrap(self, 'reallyExit', 'trap.process_really_exit', codeField)
  wrap(self, 'abort', 'trap.process_abort', () => ({}))
  wrap(self, 'kill', 'trap.process_kill', (args) => killFields(args, self.pid))
  wrap(app, 'exit', 'trap.app_exit', codeField)
  wrap(app, 'quit', 'trap.app_quit', () => ({}))

  const stopSampler = watchForStalls(writer, self, now)
  writer.record('trap.installed', {
    sampleMs: EXIT_TRAP_SAMPLE_MS,
    stallMs: EXIT_TRAP_STALL_MS,
    stallLimit: EXIT_TRAP_STALL_LIMIT,
    wrapped,
  })
  return () => {
    stopSampler()
    for (const restore of restorers) restore()
  }
}

function codeField([code]: unknown[]): Fields {
  return { code: typeof code === 'number' ? code : null }
}

/** Null for a signal to another process, which ends nothing here. */
function killFields([target, signal = 'SIGTERM']: unknown[], ownId: number): Fields | null {
  if (target === ownId) return { aim: 'self', target, signal: String(signal) }
  if (target === 0 || target === -ownId) return { aim: 'own_group', target, signal: String(signal) }
  return null
}

function watchForStalls(writer: LastBreathWriter, self: TrappedProcess, now: () => number): () => void {
  let lastTick = now()
  let lastCpu = self.cpuUsage()
  let worstLagMs = 0
  let stalls = 0

  return every(EXIT_TRAP_SAMPLE_MS, () => {
    const tick = now()
    const gapMs = tick - lastTick
    const lagMs = gapMs - EXIT_TRAP_SAMPLE_MS
    const cpu = self.cpuUsage()
    const cpuMsInGap = Math.round((cpu.user + cpu.system - lastCpu.user - lastCpu.system) / 1_000)
    lastTick = tick
    lastCpu = cpu

    if (lagMs <= EXIT_TRAP_STALL_MS) return
    worstLagMs = Math.max(worstLagMs, lagMs)
    if (stalls >= EXIT_TRAP_STALL_LIMIT) return
    stalls += 1
    writer.record('trap.loop_stall', {
      lagMs: Math.round(lagMs),
      worstLagMs: Math.round(worstLagMs),
      stalls,
      sampleMs: EXIT_TRAP_SAMPLE_MS,
      gapMs: Math.round(gapMs),
      cpuMsInGap,
      busyPct: gapMs === 0 ? null : Math.round((100 * cpuMsInGap) / gapMs),
    })
  })
}
