/**
 * A small file for each run of the main process that outlives it and tells the next start how the run ended.
 *
 * The file begins with a heartbeat slot of fixed size, rewritten in place; the records of the exit path follow
 * it, one JSON line each. The native quit guard appends its own record when it ends a process that hangs.
 */
import { fstatSync, mkdirSync, openSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { attempt } from '../attempt'
import { every } from '../every'

export const LAST_BREATH_PREFIX = 'last-breath.'
export const LIVE_SUFFIX = '.jsonl'

const HEARTBEAT_SLOT_BYTES = 256
export const LAST_BREATH_HEARTBEAT_MS = 5_000
const RECORD_CHAR_LIMIT = 8_000
const KEPT_RECORDS = 20
const TORN_CHAR_LIMIT = 300

/** The events by which a run tells its own end. */
const EXIT_PATH_EVENTS: ReadonlySet<unknown> = new Set([
  'app.exit_initiated',
  'app.before_quit',
  'app.will_quit',
  'app.quit',
  'main.process_exit',
  'main.signal_received',
  'main.uncaught_exception',
  'main.unhandled_rejection',
  'native.quit_guard_exit',
])

/** Callers keep the whole writer, not its functions: the clearing of all data puts a gate before `record`. */
export interface LastBreathWriter {
  readonly file: string
  /** Appends a record; the detail's own `event`, `pid` and `ts` win. Never throws. */
  record(event: string, detail?: Readonly<Record<string, unknown>>): void
  /** Ends the heartbeat; records can still be appended. */
  stop(): void
}

type LastBreathClock = {
  readonly now: () => number
  readonly every: typeof every
}

/** Opens this run's file and starts its heartbeat; null when the file cannot be made. */
export function openLastBreath(
  directory: string,
  clock: LastBreathClock = { now: Date.now, every },
): LastBreathWriter | null {
  const startedAt = clock.now()
  const file = join(directory, `${LAST_BREATH_PREFIX}${startedAt}.${process.pid}${LIVE_SUFFIX}`)
  let descriptor: number
  try {
    mkdirSync(directory, { recursive: true })
    descriptor = openSync(file, 'w', 0o600)
  } catch {
    return null
  }

  let expectedAt = startedAt
  let maxLagMs = 0
  const beat = (): void => {
    const ts = clock.now()
    const lagMs = Math.max(0, ts - expectedAt)
    maxLagMs = Math.max(maxLagMs, lagMs)
    expectedAt = ts + LAST_BREATH_HEARTBEAT_MS
    attempt(() => {
      const rssMb = Math.round(process.memoryUsage.rss() / 1_048_576)
      const record = { event: 'heartbeat', pid: process.pid, startedAt, ts, lagMs, maxLagMs, rssMb }
      writeSync(descriptor, `${JSON.stringify(record).padEnd(HEARTBEAT_SLOT_BYTES - 1)}\n`, 0)
    })
  }
  beat()
  const stop = clock.every(LAST_BREATH_HEARTBEAT_MS, beat)

  let end = HEARTBEAT_SLOT_BYTES
  return {
    file,
    record(event, detail) {
      attempt(() => {
        const text = JSON.stringify({ event, pid: process.pid, ts: clock.now(), ...detail })
        // The quit guard may have appended its record since.
        const position = Math.max(end, fstatSync(descriptor).size)
        end = position + writeSync(descriptor, `${text.slice(0, RECORD_CHAR_LIMIT)}\n`, position)
      })
    },
    stop,
  }
}

/** What one file tells of its run. */
export type LastBreathSummary = {
  readonly file: string
  readonly pid: number
  readonly startedAt: number
  /** Whether the run told its own end. */
  readonly verdict: 'narrated' | 'unnarrated'
  /** The newest records, oldest first. */
  readonly records: readonly Readonly<Record<string, unknown>>[]
  /** The beginnings of the lines that hold no record. */
  readonly torn: readonly string[]
  readonly lastHeartbeatAt?: number
  readonly lastHeartbeatLagMs?: number
  readonly maxHeartbeatLagMs?: number
  readonly lastRssMb?: number
}

/** Reads one file; null when it does not have the name of a run's file. */
export function parseLastBreath(file: string, name: string, content: string): LastBreathSummary | null {
  const [, startedAt, pid] = /^last-breath\.(\d+)\.(\d+)\.jsonl$/.exec(name) ?? []
  if (startedAt === undefined || pid === undefined) return null

  const records: Readonly<Record<string, unknown>>[] = []
  const torn: string[] = []
  let heartbeat = {}
  for (const untrimmed of content.split('\n')) {
    const line = untrimmed.trim()
    if (line === '') continue
    const record = parseRecord(line)
    if (record === null) torn.push(line.slice(0, TORN_CHAR_LIMIT))
    else if (record['event'] === 'heartbeat') heartbeat = heartbeatFields(record)
    else records.push(record)
  }
  return {
    file,
    pid: Number(pid),
    startedAt: Number(startedAt),
    verdict: records.some(({ event }) => EXIT_PATH_EVENTS.has(event)) ? 'narrated' : 'unnarrated',
    records: records.slice(-KEPT_RECORDS),
    torn,
    ...heartbeat,
  }
}

function parseRecord(line: string): Readonly<Record<string, unknown>> | null {
  const value = parseJson(line)
  return isRecord(value) ? value : null
}

function heartbeatFields({ ts, lagMs, maxLagMs, rssMb }: Readonly<Record<string, unknown>>) {
  return {
    ...(typeof ts === 'number' && { lastHeartbeatAt: ts }),
    ...(typeof lagMs === 'number' && { lastHeartbeatLagMs: lagMs }),
    ...(typeof maxLagMs === 'number' && { maxHeartbeatLagMs: maxLagMs }),
    ...(typeof rssMb === 'number' && { lastRssMb: rssMb }),
  }
}
