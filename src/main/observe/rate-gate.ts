/**
 * Keeps repeated notes from filling the log: the first note of a key is written at once, those that follow too
 * soon are held back and summed up.
 */
import type { PerfEvent, WritePerfRecord } from './perf/perf-records'

/** Most keys held; a note of a further key is dropped. */
const GATE_TABLE_CAP = 512
/** The age of a key's last record at which what it held back since is summed up. */
const SUMMARY_AGE_MS = 1_000

type GatedNote = {
  readonly event: PerfEvent
  /** Notes of one key are gated together. */
  readonly key: string
  readonly windowMs: number
  /** What is counted, and how much of it. */
  readonly unit: 'ms' | 'bytes'
  readonly value: number
  /** The other fields of the record. */
  readonly fields?: Readonly<Record<string, unknown>>
}

const PEAK_FIELDS = { ms: 'peakMs', bytes: 'peakBytes' } as const

type Entry = { writtenAt: number; held: number; peak: number; note: GatedNote }

export class RateGate {
  private readonly entries = new Map<string, Entry>()
  private readonly pending = new Set<Entry>()

  constructor(
    private readonly now: () => number,
    private readonly write: WritePerfRecord,
  ) {}

  note(note: GatedNote): void {
    const entry = this.entries.get(note.key)
    if (entry === undefined) {
      if (this.entries.size >= GATE_TABLE_CAP) return
      const first = { writtenAt: 0, held: 0, peak: 0, note }
      this.entries.set(note.key, first)
      this.writeAndRestart(first, note.value)
      return
    }
    entry.note = note
    if (this.now() - entry.writtenAt >= note.windowMs) {
      this.writeAndRestart(entry, note.value)
      return
    }
    entry.held += 1
    entry.peak = Math.max(entry.peak, note.value)
    this.pending.add(entry)
  }

  /** Writes what is held back long enough, whatever the window of its key. */
  sumUp(): void {
    const now = this.now()
    for (const entry of this.pending) {
      if (now - entry.writtenAt >= SUMMARY_AGE_MS) this.writeAndRestart(entry, entry.peak)
    }
  }

  /** Forgets every key and what it held back. */
  clear(): void {
    this.entries.clear()
    this.pending.clear()
  }

  private writeAndRestart(entry: Entry, value: number): void {
    const { event, fields, unit } = entry.note
    const heldBack = entry.held > 0 ? { suppressed: entry.held, [PEAK_FIELDS[unit]]: entry.peak } : {}
    this.pending.delete(entry)
    entry.writtenAt = this.now()
    entry.held = 0
    entry.peak = 0
    this.write(event, { ...fields, [unit]: value, ...heldBack })
  }
}
