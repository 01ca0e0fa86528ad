/**
 * This device's side of sync: its records, the queue of changes, and one cycle at a time against the cloud.
 * The engine touches no file; the host writes merged pages and stores the snapshot.
 */
import { CloudError } from '../protocol/cloud-error'
import { isZonedPort } from '../protocol/cloud-port'
import { GenerationDriver } from '../purge'
import { type Conversation, emptyState, type QuestionBody, type SyncState } from '../records/state'
import { Wait } from '../wait'
import type { EngineBridge } from './engine-bridge'
import { type CloudSession, Exchange } from './exchange'
import { LocalRecords } from './local-records'
import type { Backoff, LocalChange, SyncEngineOptions } from './options'
import { type CycleDraft, outcome, type SyncCycleOutcome, ZoneHalt } from './outcome'
import { countTooLargeBodies } from './push-plan'
import { rowsOf, tableOf } from './quarantine'
import { assertSnapshot, type EngineSnapshot } from './snapshot'
import { missingKeys, type ZoneWatch } from './zone-watch'

const DEFAULT_BACKOFF: Backoff = { baseMs: 1000, capMs: 300_000 }
const NEVER_SYNCED: EngineSnapshot = { boundAccountId: null, changeToken: null, pendingKeys: [] }

export class SyncEngine {
  /** The generation driver. There is never both a driver and a watch. */
  readonly purge: GenerationDriver | null
  readonly #watch: ZoneWatch | null
  readonly #options: SyncEngineOptions
  readonly #local: LocalRecords
  #session: CloudSession
  #boundAccount: string | null
  #on: boolean
  #running = false
  #cycle = 0
  #failureCount = 0
  readonly #backoff = new Wait()

  /** Throws `SnapshotRejectedError` for a stored snapshot that is refused. */
  constructor(options: SyncEngineOptions) {
    const stored = options.restore ?? NEVER_SYNCED
    assertSnapshot(stored)
    this.#options = options
    this.#on = options.enabled ?? true
    this.#boundAccount = stored.boundAccountId
    this.#session = sessionOf(stored)
    this.#local = new LocalRecords(options.initial ?? emptyState())
    for (const key of stored.pendingKeys) this.#local.queue.mark(key)

    const { port, generations } = options
    this.purge =
      generations && isZonedPort(port)
        ? new GenerationDriver(port, generations, this.bridge(), stored.purge, this.#on)
        : null
    this.#watch = this.purge ? null : (options.watch ?? null)
    this.#watch?.restore(stored.reconcile === true, stored.zoneLost)
  }

  /** Stays as it is, so the next change copies it. A loop of reads and changes uses the lookups below. */
  get state(): SyncState {
    return this.#local.state
  }

  get enabled(): boolean {
    return this.#on
  }

  get pending(): number {
    return this.#local.queue.size
  }

  /** Failed cycles in a row. */
  get failures(): number {
    return this.#failureCount
  }

  get accountId(): string | null {
    return this.#boundAccount
  }

  get changeToken(): string | null {
    return this.#session.token
  }

  get diagnostics(): { readonly quarantineCount: number; readonly quarantineDropped: number } {
    return { quarantineCount: this.#session.table.size, quarantineDropped: this.#session.dropped }
  }

  conversationOf(questionId: string): Conversation | undefined {
    return this.#local.conversationOf(questionId)
  }

  bodyOf(questionId: string): QuestionBody | undefined {
    return this.#local.bodyOf(questionId)
  }

  /** The highest revision known of a question, 0 for none. The next local one must lie above it. */
  revisionOf(questionId: string): number {
    return this.#local.revisionOf(questionId)
  }

  countTooLarge(): number {
    return countTooLargeBodies(this.state, this.#options.isOwnedLocally, this.#options.mapping)
  }

  snapshot(): EngineSnapshot {
    return this.#makeSnapshot(this.#session)
  }

  /** A running cycle notices the switch between pages and chunks, and ends with what it has. */
  setEnabled(on: boolean): void {
    this.#on = on
    this.purge?.setSwitch(on)
  }

  /** Whether there was a pause for a lost zone to let go. */
  acknowledgeLoss(): boolean {
    return this.#watch?.acknowledge() ?? false
  }

  applyLocal(change: LocalChange): void {
    this.#local.apply(change)
  }

  /** Takes changes of the folder file. A question of an earlier account stays here when only its folder is deleted. */
  applyFolders(change: LocalChange): void {
    this.#local.apply(change, this.#session.unreported)
  }

  /** Without what an earlier account held, as long as the user has not changed it. */
  markAll(): void {
    this.#local.markAll(this.#session.unreported)
  }

  acceptAccountChange({ accountId, uploadLocal }: { accountId: string; uploadLocal: boolean }): void {
    this.#boundAccount = accountId
    this.#resetSession()
    this.#local.queue.clear()
    this.purge?.reset()
    this.#watch?.reset()
    if (uploadLocal) this.markAll()
    else this.#session.unreported = new Set(missingKeys(this.state, new Set()))
  }

  bridge(): EngineBridge {
    return {
      busy: () => this.#running,
      discardUnsynced: () => this.#local.queue.clear(),
      resetCloudSession: () => this.#resetSession(),
      markAllDirty: () => this.markAll(),
      turnOff: () => {
        this.#on = false
      },
      emptyLocal: () => {
        this.#local.clear()
        this.#resetSession()
      },
      checkpoint: async () => await this.#options.onCheckpoint?.(this.snapshot()),
    }
  }

  /** Runs one cycle. Never rejects: a failure is an outcome. */
  async sync(): Promise<SyncCycleOutcome> {
    if (!this.#on) return outcome('disabled')
    if (this.#running) return outcome('busy')
    if (this.#watch?.lost === 'paused') return outcome('zoneLost')
    const waitMs = this.#backoff.leftMs(this.#options.nowMs())
    if (waitMs > 0) return outcome('backoff', { retryAfterMs: waitMs })

    this.#running = true
    const out = outcome('ok')
    try {
      const refusal = await this.#checkAccount()
      if (refusal) return outcome(refusal)
      this.#cycle += 1
      const body = () => this.#exchange(out)
      const stop = await (this.purge ? this.purge.run(out, true, body) : body())
      this.#clearFailures()
      return { ...out, status: stop ?? 'ok' }
    } catch (error) {
      return { ...out, ...(error instanceof ZoneHalt ? this.#halted(error) : this.#failed(error)) }
    } finally {
      this.#running = false
    }
  }

  async #checkAccount(): Promise<'noAccount' | 'accountChanged' | null> {
    const { state, accountId } = await this.#options.port.accountStatus()
    if (state !== 'available' || !accountId) return 'noAccount'
    this.#boundAccount ??= accountId
    return accountId === this.#boundAccount ? null : 'accountChanged'
  }

  async #exchange(out: CycleDraft): Promise<undefined> {
    const session = this.#session
    const context = {
      options: this.#options,
      port: this.purge?.bound() ?? this.#options.port,
      local: this.#local,
      session,
      watch: this.#watch,
      driver: this.purge,
      cycle: this.#cycle,
      isOn: () => this.#on,
      isCurrent: () => this.#session === session,
      makeSnapshot: this.#makeSnapshot.bind(this),
    }
    await new Exchange(context, out).run()
  }

  #halted({ status, epoch, why }: ZoneHalt): Partial<CycleDraft> {
    this.#clearFailures()
    return status === 'zoneLost' ? { status } : { status, purge: { action: status, epoch, why } }
  }

  #failed(error: unknown): Partial<CycleDraft> {
    this.#failureCount += 1
    const cloudError = error instanceof CloudError ? error : null
    const { baseMs, capMs } = this.#options.backoff ?? DEFAULT_BACKOFF
    const backoffMs = Math.min(capMs, baseMs * 2 ** Math.min(this.#failureCount - 1, 40))
    const retryAfterMs = cloudError?.retryAfterMs ?? backoffMs
    this.#backoff.begin(retryAfterMs, this.#options.nowMs())
    return { status: 'error', errorKind: cloudError?.kind ?? 'applyFailed', retryAfterMs }
  }

  #clearFailures(): void {
    this.#failureCount = 0
    this.#backoff.end()
  }

  /** A new object, so that an exchange under way cannot bring the old session's token back. */
  #resetSession(): void {
    this.#session = sessionOf(NEVER_SYNCED)
  }

  #makeSnapshot(
    { token, table, dropped, unreported }: CloudSession,
    extraKeys: readonly string[] = [],
  ): EngineSnapshot {
    const untouched = [...unreported].filter((key) => !this.#local.queue.has(key))
    return {
      boundAccountId: this.#boundAccount,
      changeToken: token,
      pendingKeys: [...new Set([...this.#local.queue.keys(), ...extraKeys])].sort(),
      ...(table.size > 0 && { quarantined: rowsOf(table) }),
      ...(dropped > 0 && { quarantineDropped: dropped }),
      ...(this.purge && { purge: this.purge.snapshot }),
      ...(this.#watch?.pending && { reconcile: true }),
      ...(this.#watch?.lost && { zoneLost: this.#watch.lost }),
      ...(untouched.length > 0 && { unreported: untouched }),
    }
  }
}

function sessionOf(stored: EngineSnapshot): CloudSession {
  return {
    token: stored.changeToken,
    table: tableOf(stored.quarantined ?? []),
    dropped: stored.quarantineDropped ?? 0,
    unreported: new Set(stored.unreported),
    zoneReady: false,
  }
}
