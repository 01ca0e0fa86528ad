/**
 * A purge asked for on this device: leave a mark, make the new zone, delete the old one, clear this device,
 * adopt. Every step can be repeated, so a later cycle finishes what a failure left.
 */
import type { EngineBridge } from '../engine/engine-bridge'
import { type PurgeMark, validMark } from '../engine/snapshot'
import { CloudError } from '../protocol/cloud-error'
import type { ZonedCloudPort } from '../protocol/cloud-port'
import { generationsOf } from '../protocol/zones'
import type { EpochMetaVerdict } from '../records/epoch-meta'
import type { GenerationOptions } from './options'
import { settledOn } from './state'
import type { StoredState } from './stored-state'

export type InitiateOptions = {
  /** With "caller" the purge stops after the cloud part, its mark still set. */
  readonly localClear: 'inProcess' | 'caller'
  readonly deleteKeys?: boolean
}

type Step =
  | 'probe'
  | 'marker'
  | 'createZone'
  | 'voidMarker'
  | 'deleteZone'
  | 'cancelInFlight'
  | 'clearDataset'
  | 'adopt'

export type InitiateResult =
  | { readonly status: 'done' | 'cloudDone' | 'contended' | 'busy' | 'switchOff' | 'notActive' }
  | { readonly status: 'offline'; readonly reason: Step | 'account' }
  | {
      readonly status: 'failed'
      readonly reason: Step | 'noWriteMark' | 'noAccountBinding' | 'badValue' | 'metaUnreadable'
    }
  | {
      readonly status: 'notReady'
      readonly reason:
        | 'purgePending'
        | 'creatingFresh'
        | 'noCycleYet'
        | 'accountChanged'
        | 'newerGeneration'
        | 'zoneMissing'
    }

type InitiatorDeps = {
  readonly port: ZonedCloudPort
  readonly options: GenerationOptions
  readonly bridge: EngineBridge
  readonly state: StoredState
  /** How often in a row the new zone's epoch-meta may fail to read back. */
  readonly attempts: number
  readMeta(generation: number): Promise<EpochMetaVerdict>
  /** Whether a cycle has listed the zones in this process. */
  hasCycled(): boolean
  countClear(): void
}

type Mark = Required<PurgeMark>

/** One for each call, since a second call may probe while the first is under way. */
type Progress = { step: Step }

export class PurgeInitiator {
  readonly #deps: InitiatorDeps
  #running = false
  #unreadable = 0

  constructor(deps: InitiatorDeps) {
    this.#deps = deps
  }

  get active(): boolean {
    return this.#running
  }

  /** Never rejects: a failure names the step it happened in. */
  async initiate(request: InitiateOptions): Promise<InitiateResult> {
    const progress: Progress = { step: 'probe' }
    try {
      return await this.#probeAndPurge(request, progress)
    } catch (error) {
      const isOffline =
        error instanceof CloudError && (error.kind === 'network' || error.kind === 'helperUnavailable')
      return { status: isOffline ? 'offline' : 'failed', reason: progress.step }
    }
  }

  /** A failure goes up, and the mark stays. */
  resume(mark: Mark): Promise<'done' | 'contended' | 'unreadable'> {
    return this.#whileRunning(async () => {
      const progress: Progress = { step: 'createZone' }
      const end = await this.#purgeCloud(mark, progress)
      return end === 'cloudDone' ? this.#clearAndAdopt(mark, false, progress) : end
    })
  }

  async #probeAndPurge(request: InitiateOptions, progress: Progress): Promise<InitiateResult> {
    const { port, options, state } = this.#deps
    if (!options.writeMark) return { status: 'failed', reason: 'noWriteMark' }
    if (!options.boundAccount) return { status: 'failed', reason: 'noAccountBinding' }
    const early = this.#refusal()
    if (early) return early

    const { state: account, accountId } = await port.accountStatus()
    if (account !== 'available' || !accountId) return { status: 'offline', reason: 'account' }
    if (accountId !== options.boundAccount()) return { status: 'notReady', reason: 'accountChanged' }
    const listed = generationsOf(await port.listZones())

    // Nothing waits from here until the initiator is running, so no cycle or second purge can slip in.
    const late = this.#refusal()
    if (late) return late
    const { syncEpoch, knownEpoch } = state.current
    if (listed.some((epoch) => epoch > syncEpoch)) return { status: 'notReady', reason: 'newerGeneration' }
    if (!listed.includes(syncEpoch)) return { status: 'notReady', reason: 'zoneMissing' }
    const mark = { fromEpoch: syncEpoch, toEpoch: knownEpoch + 1, writeMark: options.writeMark() }
    if (!validMark(mark)) return { status: 'failed', reason: 'badValue' }
    return this.#whileRunning(() => this.#purge(mark, request, progress))
  }

  #refusal(): InitiateResult | null {
    const { syncSwitch, syncState, purgePending, creatingFresh } = this.#deps.state.current
    if (this.#running || this.#deps.bridge.busy()) return { status: 'busy' }
    if (!syncSwitch) return { status: 'switchOff' }
    if (syncState !== 'active') return { status: 'notActive' }
    if (purgePending !== null) return { status: 'notReady', reason: 'purgePending' }
    if (creatingFresh !== undefined) return { status: 'notReady', reason: 'creatingFresh' }
    return this.#deps.hasCycled() ? null : { status: 'notReady', reason: 'noCycleYet' }
  }

  async #purge(mark: Mark, request: InitiateOptions, progress: Progress): Promise<InitiateResult> {
    const { state } = this.#deps
    this.#unreadable = 0
    this.#deps.countClear()
    progress.step = 'marker'
    await state.commitOrRevert({ ...state.current, purgePending: mark })
    const end = await this.#purgeCloud(mark, progress)
    if (end === 'unreadable') return { status: 'failed', reason: 'metaUnreadable' }
    if (end === 'contended' || request.localClear === 'caller') return { status: end }
    return { status: await this.#clearAndAdopt(mark, request.deleteKeys ?? false, progress) }
  }

  /** The old zone goes only once the new one says "purge", or other devices would take it for lost. */
  async #purgeCloud(mark: Mark, progress: Progress): Promise<'cloudDone' | 'contended' | 'unreadable'> {
    const { port, state } = this.#deps
    progress.step = 'createZone'
    const target = await this.#makeTarget(mark.toEpoch)
    if (target === 'contended') {
      progress.step = 'voidMarker'
      await state.commitOrRevert({ ...state.current, purgePending: null })
    }
    if (target !== 'ours') return target
    progress.step = 'deleteZone'
    await port.deleteZone(mark.fromEpoch)
    return 'cloudDone'
  }

  /** Once the attempts are used up, each later call reads the meta once and asks for no zone. */
  async #makeTarget(generation: number): Promise<'ours' | 'contended' | 'unreadable'> {
    const { port, attempts } = this.#deps
    do {
      if (this.#unreadable < attempts) await port.createZone(generation, 'purge')
      const verdict = await this.#deps.readMeta(generation)
      if (verdict.status === 'valid') {
        this.#unreadable = 0
        return verdict.reason === 'purge' ? 'ours' : 'contended'
      }
      this.#unreadable += 1
    } while (this.#unreadable < attempts)
    return 'unreadable'
  }

  async #clearAndAdopt({ toEpoch }: Mark, deleteKeys: boolean, progress: Progress): Promise<'done'> {
    const { options, bridge, state } = this.#deps
    progress.step = 'cancelInFlight'
    await options.cancelInFlight?.()
    progress.step = 'clearDataset'
    await options.clearSyncDataset({ origin: 'settings', deleteKeys })
    bridge.emptyLocal()
    progress.step = 'adopt'
    const adopted = settledOn(state.current, toEpoch)
    await state.commitOrRevert({ ...adopted, purgePending: null, remoteNoticeOwed: undefined })
    return 'done'
  }

  async #whileRunning<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#running = true
    try {
      return await work()
    } finally {
      this.#running = false
    }
  }
}
