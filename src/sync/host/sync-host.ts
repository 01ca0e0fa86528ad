/**
 * The owner of sync in the main process: follows the user's switch, runs the engine's cycles on a timer, hears of
 * local changes, and stops for a clear of all data and at shutdown. While it is off it never calls the cloud.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { QuestionView } from '../../shared/question/view'
import { outcome, type SyncCycleOutcome } from '../engine/outcome'
import { neverThrowing } from '../log'
import type { InitiateOptions, InitiateResult } from '../purge'
import { logCycle, NO_CYCLE_YET, recordCycle } from './cycle-record'
import { attempt, failureOf } from './failure'
import type { SyncHostDeps, SyncHostStatus } from './host-types'
import { typedNameFor } from './inbound/typed-names'
import { Replica } from './replica'
import { CycleTimer, WorkSet } from './scheduling'
import { isForeign } from './sidecar/entries'

const DEFAULT_INTERVAL_MS = 60_000
const DEFAULT_DEBOUNCE_MS = 3_000

export class SyncHost {
  private readonly deps: SyncHostDeps
  private readonly replica: Replica
  private readonly timer: CycleTimer
  private readonly work = new WorkSet()
  private cycles = NO_CYCLE_YET
  /** For good, as is the seal that follows once the work has drained. */
  private stopped = false
  private sealed = false

  constructor(deps: SyncHostDeps) {
    this.deps = { ...deps, log: neverThrowing(deps.log) }
    this.replica = new Replica(this.deps, {
      active: () => this.active,
      stopped: () => this.stopped,
      sealed: () => this.sealed,
    })
    this.timer = new CycleTimer(() => this.inBackground(this.cycle()), deps.nowMs, deps.after)
    if (this.enabled) this.wake()
  }

  get enabled(): boolean {
    return this.deps.meta.data.enabled && this.deps.meta.degraded === null
  }

  get sidecarFile(): string {
    return this.deps.meta.file
  }

  get clearGeneration(): number {
    return this.replica.engine?.purge?.clearGeneration ?? 0
  }

  status(): SyncHostStatus {
    const { meta } = this.deps
    const { engine } = this.replica
    return {
      ...this.cycles,
      enabled: this.enabled,
      degraded: meta.degraded,
      pending: engine?.pending ?? meta.data.offlineDirty.length,
      accountId: engine?.accountId ?? null,
      tooLarge: engine?.countTooLarge() ?? 0,
    }
  }

  /** Whether the question belongs to another device. */
  isForeign(questionId: string): boolean {
    return isForeign(this.deps.meta.data, questionId)
  }

  /** The name that was typed on the phone for a question of this computer. */
  keptTitle(view: QuestionView): string | null {
    return typedNameFor(this.deps.meta.data, view)
  }

  /** Throws, and stays as it was, when the new position cannot be saved. */
  setEnabled(on: boolean): void {
    const { meta } = this.deps
    if (meta.degraded !== null) throw new Error('sync_meta_unavailable')
    if (this.sealed) throw new Error('sync_stopped')
    if (meta.data.enabled === on) return

    const { engine } = this.replica
    meta.data.enabled = on
    // Before the save, so that the engine's stored state says off as well.
    if (!on) engine?.setEnabled(false)
    try {
      this.replica.persist()
    } catch (error) {
      meta.data.enabled = !on
      if (!on) engine?.setEnabled(this.active)
      throw error
    }
    if (!on) this.timer.cancel()
    else if (this.active) {
      this.replica.noteSwitchedOn()
      this.wake()
    }
  }

  /** Runs one cycle. A failure of the cloud is an outcome; only one outside the engine rejects. */
  syncNow(): Promise<SyncCycleOutcome> {
    return this.work.begin(this.cycle())
  }

  /** Binds sync to the account that is signed in now. */
  resolveAccountChange({ uploadLocal }: { readonly uploadLocal: boolean }): Promise<void> {
    return this.work.begin(this.acceptAccount(uploadLocal))
  }

  /** A question was written on this computer, or removed (then it has no run status). Never throws. */
  onLocalPersist(questionId: string, runStatus: string | undefined): void {
    attempt(this.deps.log, 'sync change not recorded', () => {
      this.replica.countWrite()
      if (runStatus === 'running' || !this.isInUse()) return
      if (this.replica.recordWrite(questionId)) this.sendSoon()
    })
  }

  /** Records the deletion of a question before it is removed; when this throws, nothing may be removed. */
  onLocalDelete(questionId: string): void {
    if (this.replica.recordDelete(questionId)) this.sendSoon()
  }

  /** The folders changed on this computer. Never throws. */
  onLocalFolders(): void {
    if (this.replica.queueFolders()) this.sendSoon()
  }

  /** Only a host that was given generations can purge. */
  async startCloudPurge(options: InitiateOptions): Promise<InitiateResult> {
    if (!this.active) return { status: 'switchOff' }
    const purge = async () => (await this.replica.prepare())?.purge?.initiate(options)
    const result = await this.work.begin(purge())
    this.schedule(0)
    return result ?? { status: 'notActive' }
  }

  /** Stops for good, without waiting for the cloud's answers. */
  pauseForClear(): Promise<void> {
    const { cloud, log } = this.deps
    const sealed = this.stop()
    this.replica.engine?.setEnabled(false)
    // A request may take minutes and the clear waits for seconds; this makes it fail at once.
    cloud.dispose?.().catch((error: unknown) => log('sync helper not closed cleanly', failureOf(error)))
    return sealed
  }

  dispose(): Promise<void> {
    return this.stop()
  }

  private get active(): boolean {
    return this.enabled && !this.stopped
  }

  private get intervalMs(): number {
    return this.deps.intervalMs ?? DEFAULT_INTERVAL_MS
  }

  /** Once it has been, changes are recorded with the switch off too; before that there is not even a sidecar. */
  private isInUse(): boolean {
    const { degraded, data } = this.deps.meta
    return degraded === null && (data.enabled || Object.keys(data.conversations).length > 0)
  }

  private wake(): void {
    this.inBackground(this.settleIn())
    this.schedule(0)
  }

  /** What needs no cloud is done even when the first cycle cannot reach it. */
  private async settleIn(): Promise<void> {
    if ((await this.replica.prepare()) === null) return
    this.onLocalFolders()
    await this.replica.removeDeleted()
  }

  private async cycle(): Promise<SyncCycleOutcome> {
    const engine = this.active ? await this.replica.prepare() : null
    if (engine === null || !this.active) return outcome('disabled')
    this.onLocalFolders()
    await nextTurn()
    const ended = await engine.sync()

    logCycle(this.deps.log, this.cycles, ended)
    this.cycles = recordCycle(this.cycles, ended, this.deps.nowMs())
    if (ended.pulledAll) this.deps.meta.data.pulledAll = true
    await nextTurn()
    this.onLocalFolders()
    this.replica.persistOrLog()
    await this.replica.removeDeleted()
    const failing = ended.status === 'error' || ended.status === 'backoff'
    this.schedule((failing ? ended.retryAfterMs : undefined) ?? this.intervalMs)
    return ended
  }

  private async acceptAccount(uploadLocal: boolean): Promise<void> {
    const { accountId } = await this.deps.cloud.accountStatus()
    const engine = accountId === null ? null : await this.replica.prepare()
    if (accountId === null || engine === null) return
    engine.acceptAccountChange({ accountId, uploadLocal })
    this.onLocalFolders()
    this.replica.persist()
    this.schedule(0)
  }

  /** Nobody waits for such work, so its failure must not be the end of the cycles. */
  private inBackground(job: Promise<unknown>): void {
    this.work.begin(job).catch((error: unknown) => {
      this.deps.log('sync cycle failed', failureOf(error))
      this.schedule(this.intervalMs)
    })
  }

  private sendSoon(): void {
    this.schedule(this.deps.debounceMs ?? DEFAULT_DEBOUNCE_MS)
  }

  private schedule(ms: number): void {
    if (this.active) this.timer.within(ms)
  }

  private async stop(): Promise<void> {
    this.stopped = true
    this.timer.cancel()
    await this.work.drained()
    this.sealed = true
  }
}
