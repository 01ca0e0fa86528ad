/** The body of one cycle: the paged pull, a second look at quarantined records, and the push. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { runInSlices } from '../../core/tasks/steps'
import { CloudError } from '../protocol/cloud-error'
import type { CloudPort, FetchedRecords } from '../protocol/cloud-port'
import type { CloudRecord } from '../protocol/cloud-record'
import { mergeSteps } from '../records/merge'
import type { SyncState } from '../records/state'
import type { LocalRecords } from './local-records'
import type { SyncEngineOptions } from './options'
import type { CycleDraft } from './outcome'
import {
  buildPushEntries,
  differences,
  leftInCloud,
  neverSent,
  type PushEntry,
  raiseDivergent,
} from './push-plan'
import { chunkByOperations, DEFAULT_PUSH_BATCH, presentBodies, sendEach, sendInHalves } from './push-send'
import {
  DEFAULT_QUARANTINE_LIMIT,
  type Delivery,
  leastRecentlySeen,
  type QuarantineTable,
  sameTable,
  screen,
  summarize,
} from './quarantine'
import { bodyKey, folderKey, parseKey } from './queue'
import type { EngineSnapshot } from './snapshot'
import { breakTies } from './ties'
import { type UnreportedKeys, withoutReported, withoutUnreported } from './unreported'
import type { ZoneWatch } from './zone-watch'

/** What is left goes on from the stored token in the next cycle. */
const MAX_PULL_PAGES = 1000
const RECHECK_BATCH = 40

/** How far this device has read one zone of one account. */
export type CloudSession = {
  /** Null: the next pull starts from the beginning. */
  token: string | null
  table: QuarantineTable
  /** Names that the full table could not keep. */
  dropped: number
  unreported: UnreportedKeys
  zoneReady: boolean
}

type ExchangeContext = {
  readonly options: SyncEngineOptions
  readonly port: CloudPort
  readonly local: LocalRecords
  readonly session: CloudSession
  readonly watch: ZoneWatch | null
  /** Where there is a generation driver, the zones are its business alone. */
  readonly driver: { visible(records: readonly CloudRecord[]): readonly CloudRecord[] } | null
  readonly cycle: number
  readonly isOn: () => boolean
  /** False once the engine has begun another session, for which nothing of this exchange holds. */
  readonly isCurrent: () => boolean
  readonly makeSnapshot: (session: CloudSession, extraKeys?: readonly string[]) => EngineSnapshot
}

export class Exchange {
  readonly #context: ExchangeContext
  readonly #out: CycleDraft

  constructor(context: ExchangeContext, out: CycleDraft) {
    this.#context = context
    this.#out = out
  }

  async run(): Promise<void> {
    const { session, watch } = this.#context
    await this.#preflight()
    const whole = await this.#pullAll()
    this.#out.pulledAll = whole
    await this.#refetchQuarantined()
    if (whole && watch?.pending) await this.#reconcile(watch)
    summarize(this.#out, session.dropped, session.table)
    // The save after the last page has used up this turn.
    await nextTurn()
    this.#out.pushed = await this.#pushQueue()
    watch?.settle()
  }

  get #stopped(): boolean {
    return !this.#context.isOn() || !this.#context.isCurrent()
  }

  get #expected(): SyncState {
    return withoutUnreported(this.#context.local.state, this.#context.session.unreported)
  }

  readonly #queued = (key: string): boolean => {
    const { local, options } = this.#context
    return local.queue.has(key) || neverSent(local.state, options.mapping ?? {}, key)
  }

  async #preflight(): Promise<void> {
    const halt = await this.#context.watch?.preflight()
    if (halt) throw halt
  }

  /** Whether the pull reached its end. It starts over at most once in a cycle. */
  async #pullAll(): Promise<boolean> {
    const { session, watch, driver } = this.#context
    if (watch?.resume()) session.token = null
    else if (session.dropped > 0 && session.table.size < this.#quarantineLimit) this.#startOver()
    try {
      return await this.#pullPages()
    } catch (error) {
      const kind = error instanceof CloudError ? error.kind : null
      const zoneGone = kind === 'zoneNotFound' && driver === null
      if (kind !== 'tokenExpired' && !zoneGone) throw error

      await this.#preflight()
      if (!this.#context.isCurrent()) return false
      if (zoneGone) watch?.checkLoss(session.token !== null, this.#expected, this.#queued)
      this.#startOver()
      session.zoneReady = false
      this.#out.zoneReset = true
      return await this.#pullPages()
    }
  }

  /** Only a full pull brings the records again whose names the quarantine had no room for. */
  #startOver(): void {
    const { session, watch } = this.#context
    watch?.noteReset(session.token !== null)
    session.token = null
    session.dropped = 0
  }

  get #quarantineLimit(): number {
    return this.#context.options.quarantineLimit ?? DEFAULT_QUARANTINE_LIMIT
  }

  async #pullPages(): Promise<boolean> {
    const { port, session, watch } = this.#context
    for (let pages = 0; pages < MAX_PULL_PAGES && !this.#stopped; pages++) {
      await this.#ensureZone()
      if (this.#stopped) break
      const page = await port.pull(session.token)
      // Reading a full page has used up this turn.
      await nextTurn()
      if (this.#stopped) break
      const records = this.#visible(page.records)
      watch?.observe(records)
      this.#out.pulled += records.length
      if (!(await this.#take({ records, gone: page.deletedNames, recheck: false }, page.token))) break
      if (!page.moreComing) return true
    }
    return false
  }

  async #ensureZone(): Promise<void> {
    const { port, session, watch, driver } = this.#context
    if (session.zoneReady || driver !== null) return
    watch?.checkAbsent(session.token !== null, this.#expected, this.#queued)
    await port.ensureZone()
    session.zoneReady = true
  }

  /** A few at a time, in turn; all the others at once as soon as some of them pass. */
  async #refetchQuarantined(): Promise<void> {
    const { port, session, cycle } = this.#context
    for (let sizeBefore = Number.POSITIVE_INFINITY; session.table.size < sizeBefore && !this.#stopped; ) {
      sizeBefore = session.table.size
      const refs = leastRecentlySeen(session.table, cycle).slice(0, RECHECK_BATCH)
      if (refs.length === 0) return
      let answer: FetchedRecords
      try {
        answer = await port.fetchRecords(refs)
      } catch (error) {
        // The names stay in the table for the next cycle; this device's own changes need not wait for them.
        if (error instanceof CloudError) return
        throw error
      }
      if (this.#stopped) return
      const records = this.#visible(answer.records)
      await this.#take({ records, gone: answer.missing, recheck: true }, session.token)
    }
  }

  #visible(records: readonly CloudRecord[]): readonly CloudRecord[] {
    return this.#context.driver?.visible(records) ?? records
  }

  /**
   * Screens and merges a delivery, hands it to the host, and only then adopts it: when the host fails, the same
   * records come again. False when the exchange was stopped before that.
   */
  async #take(delivery: Delivery, token: string | null): Promise<boolean> {
    const { options, local, session, cycle, isCurrent, makeSnapshot } = this.#context
    const { clock, isOwnedLocally } = options
    const nowMs = options.nowMs()
    const { batch, table, dropped } = await runInSlices(
      screen(delivery, session.table, this.#out, { nowMs, cycle, limit: this.#quarantineLimit }),
    )
    const next = {
      ...session,
      token,
      table,
      dropped: session.dropped + dropped,
      unreported: withoutReported(session.unreported, batch),
    }

    try {
      const page = await runInSlices(mergeSteps(local.beginPage(), batch, { isOwnedLocally, clock, nowMs }))
      const merged = breakTies(batch, raiseDivergent(page), () => clock.tick(nowMs))
      // The hand-over saves the whole sidecar, which gets a turn of its own.
      await nextTurn()
      if (this.#stopped) return false
      const { report } = merged
      for (const remark of report.diagnostics) this.#out.diagnostics.push(remark)
      const resend = differences(batch, merged.state, report, next.unreported)
      for (const id of leftInCloud(report)) {
        const isUnchanged = local.bodyOf(id) === merged.state.bodies.get(id)
        if (isUnchanged) local.queue.remove(bodyKey(id))
      }

      // No wait between this join and the hand-over: the host takes this state to hold every change so far.
      const state = local.join(merged.state)
      if (report.accepted.length > 0) {
        await options.onApply({ state, report, snapshot: makeSnapshot(next, resend) })
      } else if (token !== session.token || !sameTable(table, session.table)) {
        await options.onCheckpoint?.(makeSnapshot(next, resend))
      }
      if (!isCurrent()) return false

      local.adopt(state)
      Object.assign(session, next)
      for (const key of resend) local.queue.mark(key)
      local.dropQueuedBodiesOfTombstones()
      return true
    } finally {
      local.endPage()
    }
  }

  #reconcile(watch: ZoneWatch): Promise<void> {
    const { options, local, session, makeSnapshot } = this.#context
    return watch.reconcile(
      this.#expected,
      this.#queued,
      (key) => local.queue.mark(key),
      async () => await options.onCheckpoint?.(makeSnapshot(session)),
    )
  }

  /** What stayed behind at a change of account goes with the first question that needs it: its text and its folder. */
  #queueUnreportedParts(): void {
    const { local, session } = this.#context
    if (session.unreported.size === 0) return
    const { folders, conversations } = local.state
    for (const key of [...local.queue.keys()]) {
      const { kind, id } = parseKey(key)
      const conversation = kind === 'conversation' ? conversations.get(id) : undefined
      if (conversation?.deleted !== false) continue
      const folder = folders.get(conversation.folderId ?? '')
      const parts = [bodyKey(id), ...(folder?.deleted === false ? [folderKey(folder.id)] : [])]
      for (const part of parts) if (session.unreported.has(part)) local.queue.mark(part)
    }
  }

  /** Gives the number of records sent. */
  async #pushQueue(): Promise<number> {
    const { options, port, local } = this.#context
    const { mapping = {}, pushBatchSize = DEFAULT_PUSH_BATCH } = options
    const { diagnostics } = this.#out
    local.dropQueuedBodiesOfTombstones()
    for (const note of local.takeNotes()) diagnostics.push(note)
    this.#queueUnreportedParts()

    const due = local.queue.inOrder().filter(([key]) => !options.isHeld?.(key))
    if (due.length === 0 || this.#stopped) return 0
    const settle = (key: string, version: number) => local.queue.settle(key, version)
    const entries = await runInSlices(buildPushEntries(due, local.state, mapping, diagnostics, settle))
    if (this.#stopped) return 0

    const present = await presentBodies(port, entries)
    const taken = (chunk: readonly PushEntry[]) => {
      for (const { key, version } of chunk) settle(key, version)
    }
    return await sendEach(chunkByOperations(entries, present, pushBatchSize), async (chunk) =>
      this.#stopped ? 0 : await sendInHalves(port, chunk, present, taken),
    )
  }
}
