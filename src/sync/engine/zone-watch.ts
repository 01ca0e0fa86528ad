/**
 * Guards the one zone that is synced. It stops a cycle when another device has started a newer copy, and when the
 * zone is gone it waits for the user before this device fills it again: they may have deleted it on purpose.
 */
import { CloudError } from '../protocol/cloud-error'
import type { CloudPort, ZonedCloudPort } from '../protocol/cloud-port'
import { type CloudRecordRef, refKey } from '../protocol/cloud-record'
import { generationsOf, HOME_GENERATION } from '../protocol/zones'
import { readEpochMeta } from '../records/epoch-meta'
import type { SyncState } from '../records/state'
import { bodyRef } from '../records/wire'
import { ZoneHalt } from './outcome'
import { bodyKey, conversationKey, folderKey, parseKey } from './queue'
import type { ZoneLoss } from './snapshot'

export type ZoneWatchOptions = {
  readonly portFor: (generation: number) => CloudPort
  readonly pauseOnLoss: boolean
}

/** Whether a key waits in the queue anyway, or can never be sent: then the cloud's lack of it is no loss. */
type Queued = (key: string) => boolean

const NOTHING: ReadonlySet<string> = new Set()

/** The keys of what this device holds and the cloud did not report; `seen` holds reference texts. */
export function missingKeys(local: SyncState, seen: ReadonlySet<string>): string[] {
  const lacks = (ref: CloudRecordRef) => !seen.has(refKey(ref))
  const folders = [...local.folders.keys()].filter((id) => lacks({ recordType: 'Folder', recordName: id }))
  const conversations = [...local.conversations.keys()].filter((id) =>
    lacks({ recordType: 'Conversation', recordName: id }),
  )
  const bodies = [...local.bodies.keys()].filter(
    (id) => local.conversations.get(id)?.deleted === false && lacks(bodyRef(id)),
  )
  return [...folders.map(folderKey), ...conversations.map(conversationKey), ...bodies.map(bodyKey)]
}

export class ZoneWatch {
  readonly #port: ZonedCloudPort
  readonly #options: ZoneWatchOptions
  #pending = false
  /** What the cloud has reported, while the full pull of a refill runs. */
  #seen: Set<string> | null = null
  #lost: ZoneLoss | null = null
  #homeAbsent = false

  constructor(port: ZonedCloudPort, options: ZoneWatchOptions) {
    this.#port = port
    this.#options = options
  }

  /** A refill is owed: after a full pull, everything that the cloud lacks is queued. */
  get pending(): boolean {
    return this.#pending
  }

  get lost(): ZoneLoss | null {
    return this.#lost
  }

  get guarding(): boolean {
    return this.#options.pauseOnLoss && this.#lost !== 'released'
  }

  restore(pending: boolean, lost: ZoneLoss | null | undefined): void {
    this.#pending = pending
    this.#seen = null
    this.#lost = this.#options.pauseOnLoss ? (lost ?? null) : null
  }

  /** Null when the cycle may go on. */
  async preflight(): Promise<ZoneHalt | null> {
    const generations = generationsOf(await this.#port.listZones())
    this.#homeAbsent = !generations.includes(HOME_GENERATION)
    const newer = generations.filter((generation) => generation > HOME_GENERATION).reverse()
    for (const generation of newer) {
      if (await this.#hasValidMeta(generation)) return new ZoneHalt('paused', 'newerGeneration', generation)
    }
    const [newest] = newer
    return this.#homeAbsent && newest !== undefined ? new ZoneHalt('held', 'metaMissing', newest) : null
  }

  /** Before the zone is ensured, so that one deleted while this device was off is not silently made again. */
  checkAbsent(wasSynced: boolean, local: SyncState, queued: Queued): void {
    if (!this.#homeAbsent || !this.#isLoss(wasSynced || this.#pending, local, queued)) return
    this.#pending = true
    this.#halt()
  }

  /** When a pull finds no zone. */
  checkLoss(wasSynced: boolean, local: SyncState, queued: Queued): void {
    if (this.#isLoss(wasSynced, local, queued)) this.#halt()
  }

  /** The engine has dropped its token and starts a full pull. */
  noteReset(wasSynced: boolean): void {
    if (!wasSynced && !this.#pending) return
    this.#pending = true
    this.#seen = new Set()
  }

  /** True when a refill is owed and no pull gathers for it, as after a restart: the pull must then start over. */
  resume(): boolean {
    if (!this.#pending || this.#seen !== null) return false
    this.#seen = new Set()
    return true
  }

  observe(records: readonly CloudRecordRef[]): void {
    for (const record of records) this.#seen?.add(refKey(record))
  }

  missing(local: SyncState): string[] {
    return this.#seen ? missingKeys(local, this.#seen) : []
  }

  /** After the full pull of a refill. A failed checkpoint leaves the refill owed. */
  async reconcile(
    local: SyncState,
    queued: Queued,
    mark: (key: string) => void,
    checkpoint: () => Promise<void>,
  ): Promise<void> {
    const keys = this.missing(local)
    if (this.guarding && !keys.every((key) => queued(key) || this.#lacksOnlyBody(key))) this.#halt()
    for (const key of keys) mark(key)
    await checkpoint()
    this.done()
  }

  done(): void {
    this.restore(false, null)
  }

  /** For a new account, to which nothing of the old one's zone is owed. */
  reset(): void {
    this.done()
  }

  /** The user's consent to a refill. While nothing is paused, it agrees to nothing. */
  acknowledge(): boolean {
    if (this.#lost !== 'paused') return false
    this.#lost = 'released'
    return true
  }

  /** After a good cycle: a consent that met no loss is spent. */
  settle(): void {
    if (this.#lost === 'released' && !this.#pending) this.#lost = null
  }

  /**
   * Whether the cloud has the question and only its body is gone. That is no loss: another device has deleted the
   * question while this one or a third changed it, and will send its tombstone again.
   */
  #lacksOnlyBody(key: string): boolean {
    const { kind, id } = parseKey(key)
    return kind === 'body' && this.#seen?.has(refKey({ recordType: 'Conversation', recordName: id })) === true
  }

  #isLoss(hadSynced: boolean, local: SyncState, queued: Queued): boolean {
    return hadSynced && this.guarding && !missingKeys(local, NOTHING).every((key) => queued(key))
  }

  #halt(): never {
    this.#lost = 'paused'
    this.#seen = null
    throw new ZoneHalt('zoneLost', 'zoneLost', HOME_GENERATION)
  }

  async #hasValidMeta(generation: number): Promise<boolean> {
    try {
      return (await readEpochMeta(this.#options.portFor(generation), generation)).status === 'valid'
    } catch (error) {
      if (error instanceof CloudError && error.kind === 'zoneNotFound') return false
      throw error
    }
  }
}
