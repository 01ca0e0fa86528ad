/** All that sync can ask of the cloud. Every operation fails with a `CloudError`, bad arguments apart. */
import type { CloudRecord, CloudRecordRef } from './cloud-record'
import type { EpochReason } from './zones'

export const ACCOUNT_STATES = ['available', 'noAccount', 'restricted'] as const

export type AccountStatus = {
  readonly state: (typeof ACCOUNT_STATES)[number]
  readonly accountId: string | null
}

export type PullPage = {
  readonly records: readonly CloudRecord[]
  /** For the next pull. */
  readonly token: string
  readonly moreComing: boolean
  /** What was removed since the token that was given. */
  readonly deletedNames: readonly CloudRecordRef[]
}

export type CloudCommit = {
  readonly save: readonly CloudRecord[]
  readonly remove: readonly CloudRecordRef[]
}

export type FetchedRecords = {
  readonly records: readonly CloudRecord[]
  readonly missing: readonly CloudRecordRef[]
}

/** Bound to one zone. */
export interface CloudPort {
  accountStatus(): Promise<AccountStatus>
  /** Makes the zone and its epoch record where they are missing. */
  ensureZone(): Promise<void>
  /** One page of the changes since the token; null starts from the beginning. */
  pull(token: string | null): Promise<PullPage>
  /** A long list goes in several requests; when one fails, those before it stay stored. */
  push(records: readonly CloudRecord[]): Promise<void>
  /** One request, never split. */
  commit(change: CloudCommit): Promise<void>
  /** The records come in any order. */
  fetchRecords(refs: readonly CloudRecordRef[]): Promise<FetchedRecords>
  /** Fails what is under way and all that follows, on every port of the same helper. Callers share one run. */
  dispose?(): Promise<void>
}

/** A port that also sees, makes and removes the account's zones. */
export interface ZonedCloudPort extends CloudPort {
  listZones(): Promise<readonly string[]>
  /** Keeps a zone that is there, and never overwrites its epoch record. */
  createZone(generation: number, reason: EpochReason): Promise<void>
  deleteZone(generation: number): Promise<void>
  /** The port of another zone of the same account. */
  zonePort(generation: number): ZonedCloudPort
}

export function isZonedPort(port: CloudPort): port is ZonedCloudPort {
  return 'listZones' in port && 'createZone' in port && 'deleteZone' in port
}
