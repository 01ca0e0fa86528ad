/** Remembers how the cycles of this run ended, and logs what is new about each. */
import type { SyncCycleOutcome } from '../engine/outcome'
import type { SyncLog } from '../log'
import type { SyncHostStatus } from './host-types'

type CycleRecord = Pick<SyncHostStatus, 'last' | 'needsUpdate' | 'errorKind' | 'lastOkAtMs'>

export const NO_CYCLE_YET: CycleRecord = { last: null, needsUpdate: false, errorKind: null, lastOkAtMs: null }

export function recordCycle(before: CycleRecord, ended: SyncCycleOutcome, nowMs: number): CycleRecord {
  const record = { ...before, last: ended.status, needsUpdate: ended.needsUpdate }
  if (ended.status === 'ok') return { ...record, errorKind: null, lastOkAtMs: nowMs }
  return ended.status === 'error' ? { ...record, errorKind: ended.errorKind ?? null } : record
}

/** A halt repeats at every cycle and is logged when it begins. */
export function logCycle(
  log: SyncLog,
  before: CycleRecord,
  { status, purge, diagnostics }: SyncCycleOutcome,
): void {
  if (status !== before.last) {
    if (status === 'zoneLost') log('sync zone lost')
    if (status === 'paused' || status === 'held') {
      log('sync zone check', { status, why: purge?.why, epoch: purge?.epoch })
    }
  }
  if (diagnostics.length > 0) log('sync diagnostics', { codes: diagnostics.map(({ code }) => code) })
}
