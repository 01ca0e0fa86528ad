/**
 * The closed vocabulary of the performance records. Whatever an observer hands over, only these fields in
 * these forms reach the log, so that no content and no path of the user can.
 */
import { shortHash } from '../../../core/files/sha256'
import { isInvokeChannel } from '../../../shared/ipc/channels'

const PERF_INTERACTION_TYPES = ['click', 'keydown', 'keyup', 'pointerdown', 'pointerup', 'input'] as const

const PERF_CONTROL_NAME = /^(?:[a-z][a-z\d]*|\*)(?:-(?:[a-z][a-z\d]*|\*))*$/i
const UUID = /^[\da-f]{8}-[\da-f]{4}-[1-8][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i

type Fields = Readonly<Record<string, unknown>>
/** Reads the field of a name; undefined when it does not have its form. */
type Field = (given: Fields, name: string) => unknown

const count = field((value) => typeof value === 'number' && Number.isSafeInteger(value) && value >= 0)
const flag = field((value) => typeof value === 'boolean')
const channel = field((value) => typeof value === 'string' && isInvokeChannel(value))
const phase = field((value) => typeof value === 'string' && /^[a-z][a-z\d_]{0,31}$/.test(value))
const interaction = field((value) => PERF_INTERACTION_TYPES.some((type) => type === value))
const control = field(
  (value) => typeof value === 'string' && value.length <= 64 && PERF_CONTROL_NAME.test(value),
)
const reference = field((value) => typeof value === 'string' && /^[\da-f]{16}$/.test(value))
const mission: Field = (given, name) => reference(given, name) ?? diagnosticRef(given['missionId'])

const gated = { ms: count, suppressed: count, peakMs: count }

/** Per event: the message it is logged with, and its fields in the order they are written. */
const PERF_EVENTS = Object.freeze({
  'main.startup_timeline': {
    message: 'startup timeline',
    fields: {
      complete: flag,
      totalMs: count,
      mainStartMs: count,
      appReadyMs: count,
      servicesReadyMs: count,
      ipcRegisteredMs: count,
      windowCreatedMs: count,
      rendererDomReadyMs: count,
      firstListPaintedMs: count,
    },
  },
  'main.loop_delay': {
    message: 'event loop delay',
    fields: { p50: count, p99: count, max: count, windowMs: count },
  },
  'main.loop_stall': { message: 'event loop stall', fields: { lagMs: count } },
  'ipc.slow': { message: 'ipc slow', fields: { ipcChannel: channel, ...gated } },
  'ipc.large': {
    message: 'ipc large',
    fields: { ipcChannel: channel, bytes: count, suppressed: count, peakBytes: count },
  },
  'maintenance.slice': {
    message: 'maintenance slice',
    fields: { missionRef: mission, ms: count, queueLeft: count, suppressed: count, peakMs: count },
  },
  'maintenance.drained': { message: 'maintenance drained', fields: { total: count, ms: count } },
  'remote.tick': {
    message: 'remote tick',
    fields: { ms: count, hubMs: count, pushMs: count, suppressed: count, peakMs: count },
  },
  'history.maintenance.phase': {
    message: 'history maintenance phase',
    fields: { phase, ms: count, done: count, total: count },
  },
  'renderer.long_task': { message: 'renderer long task', fields: gated },
  'renderer.interaction': {
    message: 'renderer interaction',
    fields: { name: control, type: interaction, ...gated },
  },
} as const satisfies Record<string, { message: string; fields: Readonly<Record<string, Field>> }>)

export type PerfEvent = keyof typeof PERF_EVENTS

export type WritePerfRecord = (event: PerfEvent, fields: Fields) => void

/** The log record of an event and its message; fields of another name or form are left out. */
export function perfRecord(event: PerfEvent, given: Fields): { record: Fields; message: string } {
  const { message, fields } = PERF_EVENTS[event]
  const kept = Object.entries<Field>(fields)
    .map(([name, read]) => [name, read(given, name)] as const)
    .filter(([, value]) => value !== undefined)
  return { record: { event, ...Object.fromEntries(kept) }, message }
}

/** Stands for the id of a mission in the log, without telling it. */
function diagnosticRef(id: unknown): string | undefined {
  if (typeof id !== 'string' || !UUID.test(id)) return undefined
  return shortHash(id)
}

function field(hasForm: (value: unknown) => boolean): Field {
  return (given, name) => (hasForm(given[name]) ? given[name] : undefined)
}
