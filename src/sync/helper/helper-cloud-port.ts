/** The cloud port over the helper: each operation becomes requests, and each result is checked. */
import { runInSlices } from '../../core/tasks/steps'
import { metaIsThere } from '../protocol/cloud-error'
import type {
  AccountStatus,
  CloudCommit,
  FetchedRecords,
  PullPage,
  ZonedCloudPort,
} from '../protocol/cloud-port'
import { type CloudRecord, type CloudRecordRef, refOf } from '../protocol/cloud-record'
import { chunkRefs, splitPushRecords } from '../protocol/frames'
import type { HelperOp, JsonObject } from '../protocol/messages'
import { RESULTS, readResult } from '../protocol/results'
import { EPOCH_REASONS, type EpochReason, HOME_GENERATION, zoneName } from '../protocol/zones'
import { type Environment, resolveHelperPath } from './helper-child'
import { type HelperLink, HelperProcess, type HelperProcessOptions } from './helper-process'

export type HelperCloudPortOptions = Omit<HelperProcessOptions, 'helperPath'> & {
  /** Used as it is, null too; when absent, the helper is looked for by `env` and `resourcesPath`. */
  readonly helperPath?: string | null
  /**
   * This and `resourcesPath` serve only the search for the helper; `create` takes them out of what
   * it hands to HelperProcess.
   */
  readonly env?: Environment
  readonly resourcesPath?: string
  readonly zone?: number
}

export class HelperCloudPort implements ZonedCloudPort {
  private readonly zone: string

  static create(options: HelperCloudPortOptions): HelperCloudPort {
    const { env = process.env, resourcesPath, zone = HOME_GENERATION, ...rest } = options
    // A default replaces only undefined, so an explicit null stays null and no search is made.
    const { helperPath = resolveHelperPath(env, resourcesPath) } = options
    return new HelperCloudPort(new HelperProcess({ ...rest, helperPath }), zone, options.getClearGeneration)
  }

  constructor(
    private readonly helper: HelperLink,
    private readonly generation: number,
    private readonly getClearGeneration: () => number,
  ) {
    this.zone = zoneName(generation)
  }

  get counters(): HelperLink['counters'] {
    return this.helper.counters
  }

  /**
   * The new port shares this one's helper process, so disposing of either ends the helper for
   * both.
   */
  zonePort(generation: number): HelperCloudPort {
    return new HelperCloudPort(this.helper, generation, this.getClearGeneration)
  }

  async accountStatus(): Promise<AccountStatus> {
    return readResult(RESULTS.accountStatus, await this.call('accountStatus', {}))
  }

  async listZones(): Promise<readonly string[]> {
    return readResult(RESULTS.listZones, await this.call('listZones', {})).zones
  }

  async createZone(n: number, reason: EpochReason): Promise<void> {
    // Built before the request, so that a number with no valid zone name throws while nothing has
    // been sent.
    const expected = RESULTS.createZone(zoneName(n))
    if (!EPOCH_REASONS.includes(reason)) throw new RangeError('the reason of an epoch-meta is purge or fresh')
    readResult(expected, await this.call('createZone', { n, reason }))
  }

  async deleteZone(n: number): Promise<void> {
    const expected = RESULTS.deleteZone(zoneName(n))
    readResult(expected, await this.call('deleteZone', { n }))
  }

  /**
   * Creates without looking first, which leaves no gap in which another device could make the
   * zone. The error that metaIsThere recognises counts as success; others are passed on.
   */
  async ensureZone(): Promise<void> {
    try {
      await this.createZone(this.generation, 'fresh')
    } catch (error) {
      if (!metaIsThere(error)) throw error
    }
  }

  async pull(token: string | null): Promise<PullPage> {
    return readResult(RESULTS.pull, await this.call('pull', { zone: this.zone, token }))
  }

  /**
   * Sends the frames one after another and is not atomic: when one fails, the later ones are not
   * sent, but the earlier ones have already been accepted.
   */
  async push(records: readonly CloudRecord[]): Promise<void> {
    // Taken once, so that a clearing between two frames stops the rest.
    const clearGeneration = this.getClearGeneration()
    for (const frame of await runInSlices(splitPushRecords(records))) {
      await this.call('push', { zone: this.zone, records: frame }, clearGeneration)
    }
  }

  /**
   * Saves and removals travel in one request. Removals are cut down to references, so callers may
   * pass whole records.
   */
  async commit({ save, remove }: CloudCommit): Promise<void> {
    await this.call('commit', { zone: this.zone, save, remove: remove.map(refOf) })
  }

  /**
   * Asks chunk by chunk under the clear generation of its start and joins the parts in order. An
   * empty list still sends a request, whose result is checked. One failed chunk rejects the whole
   * call, and the parts already fetched are dropped.
   */
  async fetchRecords(wanted: readonly CloudRecordRef[]): Promise<FetchedRecords> {
    const clearGeneration = this.getClearGeneration()
    const parts: FetchedRecords[] = []
    for (const refs of chunkRefs(wanted.map(refOf))) {
      const result = await this.call('fetchRecords', { zone: this.zone, refs }, clearGeneration)
      parts.push(readResult(RESULTS.fetchRecords, result))
    }
    return { records: parts.flatMap((part) => part.records), missing: parts.flatMap((part) => part.missing) }
  }

  dispose(): Promise<void> {
    return this.helper.dispose()
  }

  /**
   * The default is evaluated at each call, so an operation of one request takes the generation of
   * that moment. Those of several requests must pass the one they read at their start, or a
   * clearing halfway would go unnoticed.
   */
  private call(
    op: HelperOp,
    args: JsonObject,
    clearGeneration = this.getClearGeneration(),
  ): Promise<JsonObject> {
    return this.helper.request(op, args, clearGeneration)
  }
}
