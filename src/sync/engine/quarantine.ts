/** Pulled records are screened before the merge; the names of the refused wait in a table to be fetched again. */
import type { Steps } from '../../core/tasks/steps'
import { type CloudRecord, type CloudRecordRef, refKey, refOf } from '../protocol/cloud-record'
import { diagnostic, invalidNameDiagnostic, nameProblem } from '../records/diagnostics'
import { diagnosticIdOf, QUARANTINE_RULES, validateInboundRecord } from '../records/inbound-rules'
import type { RecordBatch } from '../records/state'
import { type ReadRecord, recordFromCloud } from '../records/wire'
import type { CycleDraft } from './outcome'
import type { QuarantineRow } from './snapshot'

export const DEFAULT_QUARANTINE_LIMIT = 1000

/** `seen` is the cycle that last looked at the record; 0 for an entry restored from a snapshot. */
type QuarantineEntry = QuarantineRow & { readonly seen: number }

/** By reference text. */
export type QuarantineTable = ReadonlyMap<string, QuarantineEntry>

export type Delivery = {
  readonly records: readonly CloudRecord[]
  /** Deleted or missing in the cloud. That only ends a quarantine: deletions travel as tombstones. */
  readonly gone: readonly CloudRecordRef[]
  /** Fetched again by name, not pulled. */
  readonly recheck: boolean
}

type ScreenRules = { readonly nowMs: number; readonly cycle: number; readonly limit: number }

type Screened = {
  readonly batch: RecordBatch
  readonly table: QuarantineTable
  /** Names for which the table had no room. */
  readonly dropped: number
}

/** Leaves the given table as it is, and writes its remarks into the outcome. */
export function* screen(
  { records, gone, recheck }: Delivery,
  before: QuarantineTable,
  out: CycleDraft,
  { nowMs, cycle, limit }: ScreenRules,
): Steps<Screened> {
  const table = new Map(before)
  for (const ref of gone) table.delete(refKey(ref))
  const passed: ReadRecord[] = []
  let dropped = 0

  for (const record of records) {
    yield
    const { recordType, recordName } = record
    if (nameProblem(recordName)) {
      out.diagnostics.push(invalidNameDiagnostic(recordName))
      continue
    }
    const key = refKey(record)
    const reading = recordFromCloud(record)
    if (!reading.ok && !recheck) out.skipped.push({ recordName, reason: reading.reason })
    const refusal = refusalOf(record, reading, nowMs)
    if (refusal === null) {
      table.delete(key)
      if (reading.ok) passed.push(reading)
      else if (!recheck) out.diagnostics.push(unknownTypeDiagnostic(recordName))
      continue
    }

    const { reason, detail } = refusal
    const known = table.get(key)
    if (!known && table.size >= limit) dropped += 1
    else table.set(key, { recordType, recordName, reason, seen: cycle })
    if (!recheck || known?.reason !== reason) {
      out.diagnostics.push(diagnostic(reason, diagnosticIdOf(record), detail))
    }
  }
  return { batch: batchOf(passed), table, dropped }
}

/** Why the record is quarantined. One of an unknown type never is: fetching it again would not help. */
function refusalOf(record: CloudRecord, reading: ReturnType<typeof recordFromCloud>, nowMs: number) {
  const verdict = validateInboundRecord(record, nowMs)
  if (!verdict.ok) return verdict
  if (reading.ok || reading.reason === 'unknownRecordType') return null
  return { reason: reading.reason, detail: QUARANTINE_RULES[reading.reason] }
}

function unknownTypeDiagnostic(recordName: string) {
  return diagnostic('unknownRecordType', recordName, 'record type is not known to this build')
}

function batchOf(passed: readonly ReadRecord[]): RecordBatch {
  return {
    folders: passed.flatMap((read) => (read.kind === 'Folder' ? [read.folder] : [])),
    conversations: passed.flatMap((read) => (read.kind === 'Conversation' ? [read.conversation] : [])),
    bodies: passed.flatMap((read) => (read.kind === 'QuestionBody' ? [read.body] : [])),
  }
}

export function tableOf(rows: readonly QuarantineRow[]): QuarantineTable {
  return new Map(rows.map((row) => [refKey(row), { ...row, seen: 0 }]))
}

/** Without those that this cycle has looked at. */
export function leastRecentlySeen(table: QuarantineTable, cycle: number): CloudRecordRef[] {
  return [...table.values()]
    .filter(({ seen }) => seen < cycle)
    .sort((a, b) => a.seen - b.seen)
    .map(refOf)
}

export function rowsOf(table: QuarantineTable): QuarantineRow[] {
  return [...table]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([, { recordType, recordName, reason }]) => ({ recordType, recordName, reason }))
}

/** Whether the two would be stored alike. */
export function sameTable(a: QuarantineTable, b: QuarantineTable): boolean {
  return a.size === b.size && [...a].every(([key, { reason }]) => b.get(key)?.reason === reason)
}

export function summarize(out: CycleDraft, dropped: number, table: QuarantineTable): void {
  if (dropped > 0) {
    const detail = `the quarantine table is full: ${dropped} names were not kept`
    out.diagnostics.push(diagnostic('quarantineOverflow', '', detail))
  }
  out.needsUpdate = [...table.values()].some(({ reason }) => reason === 'unsupportedSchemaVersion')
}
