/**
 * This computer's copy of the synced data, kept the same in three places: the sidecar, the engine, and the files
 * of questions and folders. It decides what is read and written; the host decides when.
 */
import { runInSlices, type Steps } from '../../core/tasks/steps'
import { isRecord } from '../../shared/basics/is-record'
import { HybridClock, Stamp } from '../../shared/stamps'
import type { AppliedPage } from '../engine/options'
import type { EngineSnapshot } from '../engine/snapshot'
import type { SyncEngine } from '../engine/sync-engine'
import type { Conversation } from '../records/state'
import { buildState, makeEngine } from './engine-start'
import { attempt, failureOf } from './failure'
import { createFolderOutbound, type FolderOutbound } from './folders/outbound'
import type { SyncHostDeps } from './host-types'
import { applyCloudChange } from './inbound/apply-page'
import type { InboundPorts } from './inbound/ports'
import { healInbound } from './inbound/projection'
import { removeTombstoned } from './inbound/removals'
import { LocalChanges } from './outbound/local-changes'
import { until } from './scheduling'
import { storedConversations } from './sidecar/entries'

/** How the host stands: `active` is on and not stopping; once `sealed`, nothing may be written. */
type HostState = Readonly<Record<'active' | 'stopped' | 'sealed', () => boolean>>

export class Replica {
  private started: SyncEngine | null = null
  private readonly clock: HybridClock
  private readonly changes: LocalChanges
  private readonly outbound: FolderOutbound
  private readonly inbound: InboundPorts
  private preparing: Promise<SyncEngine | null> | null = null
  private adoptionOwed = true
  /** The switch was turned on before there was an engine to tell. */
  private releaseOwed = false
  /** Whether the folder file and the titles may lag behind the sidecar. */
  private inboundStale = true
  private applyingPage = false

  constructor(
    private readonly deps: SyncHostDeps,
    private readonly host: HostState,
  ) {
    const { meta, library, folders, nowMs, log } = deps
    const { data } = meta
    const clock = new HybridClock(data.deviceId, Stamp.decode(data.clock) ?? Stamp.zero)
    this.clock = clock
    this.changes = new LocalChanges({
      data,
      library,
      log,
      engine: () => this.started,
      stamp: () => clock.tick(nowMs()),
      // A deletion wins with any stamp. One from far ahead, as after a clock that was wrong once, would be refused.
      deletionStamp: () => {
        const { ms, counter, device } = clock.tick(nowMs())
        return new Stamp(Math.min(ms, nowMs()), counter, device)
      },
      // An earlier run may have sent questions without saving that, as with a full disk. Before sync is used at all
      // there is no cloud copy, and no sidecar may come into being.
      lacksEntries: () => (this.adoptionOwed || data.pulledAll !== true) && (data.enabled || meta.wasInUse),
    })
    this.outbound = createFolderOutbound({
      source: folders,
      meta: data,
      // While a page is applied the sidecar is ahead of the engine, whose records would undo the page there.
      engine: () => (host.active() && !this.applyingPage ? this.started : null),
      observe: (stamp) => clock.observe(stamp),
      persist: () => this.persist(),
      countWrite: () => this.countWrite(),
      nowMs,
      log,
    })
    this.inbound = {
      meta,
      library,
      folders,
      log,
      notify: (notice) => attempt(log, 'question notice not sent', () => deps.notify?.(notice)),
      notifyFolders: () => attempt(log, 'folder notice not sent', () => deps.notifyFolders?.()),
      removeQuestion: deps.removeQuestion,
      stopped: host.stopped,
      clockStamp: () => clock.last.encode(),
      queuedKeys: () => this.started?.snapshot().pendingKeys ?? [],
      markLanding: (questionIds) => {
        this.noteEngine()
        meta.markLanding(questionIds)
      },
      pendingRemovals: new Set(),
      remoteRemoving: new Set(),
    }
  }

  /** Null until sync has been on in this run. */
  get engine(): SyncEngine | null {
    return this.started
  }

  /**
   * Gets everything ready for a cycle, in slices, and answers the engine; null when the host stopped first.
   * Callers share one run, so no page lands while one is half done.
   */
  prepare(): Promise<SyncEngine | null> {
    this.preparing ??= this.catchUp().finally(() => {
      this.preparing = null
    })
    return this.preparing
  }

  /** Has the next `prepare` look again for what happened while sync was off. */
  noteSwitchedOn(): void {
    this.adoptionOwed = true
    this.inboundStale = true
    this.started?.setEnabled(true)
    // Switching sync off and on is how the user lets it refill a cloud copy that was lost.
    if (this.started === null) this.releaseOwed = true
    else this.started.acknowledgeLoss()
  }

  /** Answers whether anything was queued. Never throws. */
  queueFolders(): boolean {
    return this.outbound.reconcile() > 0
  }

  /** Records a question as its file is now; answers whether that was news. */
  recordWrite(questionId: string): boolean {
    const view = this.deps.library.read(questionId)
    if (view === null || !this.changes.track(view)) return false
    this.persist()
    return true
  }

  /** Answers whether a tombstone was saved; throws when one is needed and cannot be. */
  recordDelete(questionId: string): boolean {
    if (this.inbound.remoteRemoving.has(questionId)) return false
    this.countWrite()
    const buried = this.changes.bury(questionId, (tombstone) => this.persistDeletion(tombstone))
    // The caller removes the file. When it cannot, as on a full disk, the end of a cycle tries again.
    if (buried) this.inbound.pendingRemovals.add(questionId)
    return buried
  }

  removeDeleted(): Promise<void> {
    return removeTombstoned(this.inbound)
  }

  /** A pending purge judges by this count whether anything was written since it began, also after a crash. */
  countWrite(): void {
    const { meta, log } = this.deps
    meta.data.localWriteSeq = (meta.data.localWriteSeq ?? 0) + 1
    if (meta.exists && this.isPurgePending()) attempt(log, 'write count not saved', () => this.persist())
  }

  persist(snapshot?: EngineSnapshot): void {
    if (this.host.sealed()) throw new Error('sync_stopped')
    this.noteEngine(snapshot)
    this.deps.meta.save()
  }

  /** Without a sidecar the deletion must still succeed, and at worst the question comes back. */
  private persistDeletion(tombstone: Conversation): void {
    const { meta, log } = this.deps
    if (meta.degraded === null || this.host.sealed()) this.persist()
    attempt(log, 'deletion not remembered for sync', () => meta.rememberDeletion(tombstone))
  }

  /** For a save that a later one makes up for. */
  persistOrLog(): void {
    attempt(this.deps.log, 'sync state not saved', () => this.persist())
  }

  /** Comes before every save: a change whose record is saved without its place in the queue is never sent. */
  private noteEngine(snapshot = this.started?.snapshot()): void {
    const { data } = this.deps.meta
    data.clock = this.clock.last.encode()
    data.snapshot = snapshot ?? data.snapshot
  }

  private async catchUp(): Promise<SyncEngine | null> {
    const engine = await runInSlices(until(this.host.stopped, this.gather()))
    if (engine !== null && this.inboundStale && this.host.active()) {
      this.inboundStale = !(await healInbound(this.inbound))
    }
    return engine
  }

  private *gather(): Steps<SyncEngine> {
    const engine = this.started ?? (yield* this.start())
    if (this.adoptionOwed) {
      yield* this.changes.adopt()
      this.adoptionOwed = false
      yield
      this.persistOrLog()
    }
    if (yield* this.changes.retryHeld()) this.persistOrLog()
    yield
    return engine
  }

  private *start(): Steps<SyncEngine> {
    try {
      if (yield* this.changes.reproject()) this.persist()
    } catch (error) {
      this.deps.log('sync texts not re-projected', failureOf(error))
    }
    const { state, unrecorded } = yield* buildState(this.deps)
    const engine = makeEngine(this.deps, state, {
      clock: this.clock,
      isHeld: (key) => this.changes.isHeld(key.slice('C/'.length)),
      onApply: (page) => this.applyPage(page),
      onCheckpoint: async (snapshot) => this.persist(snapshot),
    })
    this.started = engine
    if (this.releaseOwed) engine.acknowledgeLoss()
    this.changes.queueOffline()
    for (const { id, deleted } of yield* storedConversations(this.deps.meta.data)) {
      if (deleted) this.inbound.pendingRemovals.add(id)
    }
    for (const questionId of unrecorded) {
      yield
      const view = this.deps.library.read(questionId)
      if (view !== null) this.changes.track(view)
    }
    return engine
  }

  private async applyPage(page: AppliedPage): Promise<void> {
    this.applyingPage = true
    try {
      this.inboundStale = !(await applyCloudChange(this.inbound, page))
      // The save at the end of the cycle makes it last.
      await runInSlices(this.outrankOlderCopies(page))
    } finally {
      this.applyingPage = false
    }
  }

  private *outrankOlderCopies({ state, report }: AppliedPage): Steps<void> {
    for (const { kind, id } of report.accepted) {
      yield
      const body = kind === 'body' ? state.bodies.get(id) : undefined
      if (body !== undefined) this.changes.outrank(body)
    }
  }

  private isPurgePending(): boolean {
    const { snapshot } = this.deps.meta.data
    const purge: unknown =
      this.started === null ? isRecord(snapshot) && snapshot.purge : this.started.purge?.snapshot
    return isRecord(purge) && isRecord(purge.purgePending)
  }
}
