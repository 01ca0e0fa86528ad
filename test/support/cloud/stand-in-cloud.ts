/**
 * What the stand-in cloud does with a request, and the controls that a test has over it. It keeps accounts with
 * zones, and each zone's records in the order of their last change. Where they are kept is the subclass's matter.
 */
import { randomUUID } from 'node:crypto'
import { CloudError } from '../../../src/sync/protocol/cloud-error'
import { type CloudRecord, type CloudRecordRef, refKey, refOf } from '../../../src/sync/protocol/cloud-record'
import type { HelperOp, HelperReplyError, JsonObject } from '../../../src/sync/protocol/messages'
import { type EpochReason, parseZoneName, zoneName } from '../../../src/sync/protocol/zones'

/**
 * The object form becomes an error reply with its `kind`. The strings are acted out by whoever
 * calls `serve`: no answer, a dead helper or unreadable output.
 */
export type Fault =
  (Omit<HelperReplyError, 'message'> & { readonly message?: string }) | 'hang' | 'crash' | 'badFrame'

/** With `applied` the work is done first, and only its answer is lost. With `device` no other is hit. */
export type FaultOptions = { readonly times?: number; readonly applied?: boolean; readonly device?: string }

/** `maxBatch`: a push or commit with more entries is refused as too large. */
export type CloudLimits = { readonly pageSize?: number; readonly maxBatch?: number }

export type WireRequest =
  | { op: 'accountStatus' | 'listZones'; args: object }
  | { op: 'createZone'; args: { n: number; reason: EpochReason } }
  | { op: 'deleteZone'; args: { n: number } }
  | { op: 'pull'; args: { zone: string; token: string | null } }
  | { op: 'push'; args: { zone: string; records: CloudRecord[] } }
  | { op: 'commit'; args: { zone: string; save: CloudRecord[]; remove: CloudRecordRef[] } }
  | { op: 'fetchRecords'; args: { zone: string; refs: CloudRecordRef[] } }

type Served = { readonly result: JsonObject } | { readonly fault: Fault }

/** A removed record stays as an entry without one, so that a pull can name it. */
type Entry = { readonly change: number; readonly ref: CloudRecordRef; readonly record: CloudRecord | null }

/** A token is the zone's `life` and a change number; a new life makes the old tokens expire. */
type Zone = { life: string; changes: number; readonly entries: Record<string, Entry> }

/**
 * `times` is writable because `takeFault` counts it down.
 */
type PlannedFault = FaultOptions & { readonly op: HelperOp | '*'; readonly fault: Fault; times: number }

export type Conditions = { readonly accountId: string | null; readonly faults: readonly PlannedFault[] }

/** The part of a `Map` that is needed. */
export type Shelf<Value> = {
  get(name: string): Value | undefined
  set(name: string, value: Value): unknown
  delete(name: string): boolean
  keys(): Iterable<string>
}

export type CloudStorage = {
  readonly zones: Shelf<Zone>
  readonly conditions: Shelf<Conditions>
  /** Nobody else touches the storage meanwhile. */
  exclusively<Result>(work: () => Result): Result
}

const HOME = zoneName(1)
const EPOCH_META = { recordType: 'EpochMeta', recordName: 'epoch-meta' }

/**
 * The methods that change something take `exclusively` once, and the private ones rely on their
 * caller for it. Nesting it would make the folder storage wait on its own lock.
 */
export class StandInCloud {
  constructor(
    private readonly storage: CloudStorage,
    protected readonly limits: CloudLimits,
  ) {}

  zones(): string[] {
    const prefix = this.shelfName('')
    return [...this.storage.zones.keys()].flatMap((name) =>
      name.startsWith(prefix) ? name.slice(prefix.length) : [],
    )
  }

  /**
   * Entries of removed records hold null and drop out here. A missing zone gives an empty list,
   * not an error.
   */
  records(zone = HOME): CloudRecord[] {
    const entries = Object.values(this.storage.zones.get(this.shelfName(zone))?.entries ?? {})
    return entries.flatMap(({ record }) => record ?? [])
  }

  /** As another device would; the zone is made where it is missing. */
  put(records: readonly CloudRecord[], zone = HOME): void {
    // It calls `createZone` and not `makeZone`, which would ask for the lock again. The clone
    // keeps later changes to the caller's records out of a cloud held in memory, since `commit`
    // stores the objects it is given.
    this.storage.exclusively(() => {
      if (!this.zones().includes(zone)) this.createZone(parseZoneName(zone) ?? 1, 'fresh')
      this.commit(zone, structuredClone(records), [])
    })
  }

  remove(refs: readonly CloudRecordRef[], zone = HOME): void {
    this.storage.exclusively(() => this.commit(zone, [], refs))
  }

  makeZone(generation: number, reason: EpochReason): void {
    this.storage.exclusively(() => this.createZone(generation, reason))
  }

  loseZone(zone = HOME): void {
    this.storage.exclusively(() => this.storage.zones.delete(this.shelfName(zone)))
  }

  expireTokens(zone = HOME): void {
    this.storage.exclusively(() => {
      // Entries and the change count stay as they are. Only tokens with the old life are refused,
      // and a pull without a token reads the zone from its start.
      this.storage.zones.set(this.shelfName(zone), { ...this.zone(zone), life: randomUUID() })
    })
  }

  /** For every device. Each account has zones of its own. */
  signIn(accountId: string | null): void {
    // Planned faults stay. The zones of the account before stay on the shelf too, and are seen
    // again once it signs in again.
    this.storage.exclusively(() => this.changeConditions({ accountId }))
  }

  failNext(op: HelperOp | '*', fault: Fault, options: FaultOptions = {}): void {
    // JSON writes Infinity as null, so without the cap a lasting fault kept in a folder would be
    // dropped after its first hit.
    const planned = { ...options, op, fault, times: Math.min(options.times ?? 1, Number.MAX_SAFE_INTEGER) }
    this.storage.exclusively(() => this.changeConditions({ faults: [...this.conditions.faults, planned] }))
  }

  clearFaults(): void {
    this.storage.exclusively(() => this.changeConditions({ faults: [] }))
  }

  /**
   * A fault without `applied` returns before any work. With it, a push that "hangs" has still
   * stored its records. If the work itself fails with a `CloudError`, that error is answered in
   * place of the planned fault, which is used up all the same.
   */
  serve(request: WireRequest, device?: string): Served {
    return this.storage.exclusively(() => {
      const planned = this.takeFault(request.op, device)
      if (planned !== undefined && !planned.applied) return { fault: planned.fault }
      try {
        const result = this.perform(request)
        return planned === undefined ? { result } : { fault: planned.fault }
      } catch (error) {
        if (!(error instanceof CloudError)) throw error
        return { fault: { kind: error.kind, message: error.message } }
      }
    })
  }

  private get conditions(): Conditions {
    // Holds until the first change is written: signed in, with no faults.
    return this.storage.conditions.get('now') ?? { accountId: 'account-1', faults: [] }
  }

  private changeConditions(change: Partial<Conditions>): void {
    this.storage.conditions.set('now', { ...this.conditions, ...change })
  }

  private takeFault(op: HelperOp, device: string | undefined): PlannedFault | undefined {
    const { faults } = this.conditions
    // The earliest planned match wins. A fault without a device fits any caller, while a caller
    // without a device meets only such faults.
    const planned = faults.find(
      (each) => [op, '*'].includes(each.op) && [device, undefined].includes(each.device),
    )
    if (planned === undefined) return undefined
    // The filter below sees this count, as it is the same object: with `times` 2 the fault stays
    // after its first hit and is gone after its second.
    planned.times -= 1
    this.changeConditions({ faults: faults.filter(({ times }) => times > 0) })
    return planned
  }

  private perform({ op, args }: WireRequest): JsonObject {
    const { accountId } = this.conditions
    // Answered ahead of the account check, so that being signed out is a result here and an error
    // for the other operations.
    if (op === 'accountStatus') return { state: accountId === null ? 'noAccount' : 'available', accountId }
    if (accountId === null) throw new CloudError('serverError', 'notAuthenticated')
    switch (op) {
      case 'listZones':
        return { zones: this.zones() }
      case 'createZone':
        return this.createZone(args.n, args.reason)
      case 'deleteZone':
        return {
          zone: zoneName(args.n),
          deleted: this.storage.zones.delete(this.shelfName(zoneName(args.n))),
        }
      case 'pull':
        return this.pull(args.zone, args.token)
      case 'push':
        this.checkBatch(args.records.length)
        return this.commit(args.zone, args.records, [])
      case 'commit':
        // Saves and removals count together: with a `maxBatch` of 3, two of each are refused
        // before anything is stored.
        this.checkBatch(args.save.length + args.remove.length)
        return this.commit(args.zone, args.save, args.remove)
      case 'fetchRecords':
        return this.fetch(args.zone, args.refs)
    }
  }

  private checkBatch(size: number): void {
    // Without a limit the size is compared with itself and passes.
    if (size > (this.limits.maxBatch ?? size)) throw new CloudError('serverError', 'limitExceeded')
  }

  private createZone(epoch: number, reason: EpochReason): JsonObject {
    const zone = zoneName(epoch)
    const created = !this.zones().includes(zone)
    if (created) this.storage.zones.set(this.shelfName(zone), { life: randomUUID(), changes: 0, entries: {} })
    // Asking again with the same epoch and reason succeeds with `created` false, while another
    // reason is a conflict. In a new zone this record takes change 1, so a pull from the start
    // meets it first.
    const meta = this.zone(zone).entries[refKey(EPOCH_META)]?.record
    if (!meta) this.commit(zone, [{ ...EPOCH_META, fields: { schemaVersion: 1, epoch, reason } }], [])
    else if (meta.fields.epoch !== epoch || meta.fields.reason !== reason) {
      throw new CloudError('serverError', 'epochMetaConflict')
    }
    return { zone, created }
  }

  private pull(name: string, token: string | null): JsonObject {
    const zone = this.zone(name)
    // A life is a UUID and has no colon, so the split gives exactly two parts. No token means the
    // current life from change 0.
    const [life, since] = token?.split(':') ?? [zone.life, '0']
    if (life !== zone.life) throw new CloudError('tokenExpired')
    const changed = Object.values(zone.entries).filter(({ change }) => change > Number(since))
    const page = changed.slice(0, this.limits.pageSize ?? 200)
    // With a `pageSize` of 2 and changes 1 to 5, the pages end at 2, 4 and 5, and only the last
    // says that no more is coming. An empty page hands back the same position. Without a token no
    // deletions are named, as the caller has no records yet.
    return {
      records: page.flatMap(({ record }) => record ?? []),
      token: `${zone.life}:${page.at(-1)?.change ?? since}`,
      moreComing: page.length < changed.length,
      deletedNames: token === null ? [] : page.flatMap(({ ref, record }) => (record === null ? ref : [])),
    }
  }

  private commit(name: string, save: readonly CloudRecord[], remove: readonly CloudRecordRef[]): JsonObject {
    const zone = this.zone(name)
    const enter = (ref: CloudRecordRef, record: CloudRecord | null) => {
      // Taken out first, so that the entries stay in the order of their changes.
      delete zone.entries[refKey(ref)]
      // Assigning to a key that exists would keep its old place. If A had change 1, B 2 and then A
      // 3, a page of one would hold A with token 3, and B would never be pulled.
      zone.entries[refKey(ref)] = { change: ++zone.changes, ref: refOf(ref), record }
    }
    for (const record of save) enter(record, record)
    // A record that is unknown or already removed takes no change number.
    for (const ref of remove) if (zone.entries[refKey(ref)]?.record) enter(ref, null)
    // Storage in files hands out a fresh copy at each read, so the changed zone has to be written
    // back.
    this.storage.zones.set(this.shelfName(name), zone)
    return {}
  }

  /**
   * Each ref ends up in one of the two lists, and a removed record counts as missing.
   */
  private fetch(name: string, refs: readonly CloudRecordRef[]): JsonObject {
    const { entries } = this.zone(name)
    return {
      records: refs.flatMap((ref) => entries[refKey(ref)]?.record ?? []),
      missing: refs.filter((ref) => !entries[refKey(ref)]?.record),
    }
  }

  private zone(name: string): Zone {
    const zone = this.storage.zones.get(this.shelfName(name))
    if (zone === undefined) throw new CloudError('zoneNotFound')
    return zone
  }

  private shelfName(zone: string): string {
    // The account is read at each call, so signing in switches the zones that the other methods
    // see. An empty zone name gives the prefix that `zones` filters by.
    return `${this.conditions.accountId}.${zone}`
  }
}
