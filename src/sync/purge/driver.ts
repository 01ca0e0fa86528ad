/**
 * Takes the generation decision at the start of every engine cycle, carries it out, and applies the user's
 * answer to a pause.
 */
import type { EngineBridge } from '../engine/engine-bridge'
import type { CycleDraft } from '../engine/outcome'
import type { PurgeMark, PurgeSnapshot } from '../engine/snapshot'
import { CloudError } from '../protocol/cloud-error'
import type { CloudPort, ZonedCloudPort } from '../protocol/cloud-port'
import type { CloudRecord } from '../protocol/cloud-record'
import { generationsOf, isGeneration } from '../protocol/zones'
import { EPOCH_META_TYPE, type EpochMetaVerdict, readEpochMeta } from '../records/epoch-meta'
import {
  type CreateDecision,
  type CycleDecision,
  type CycleInput,
  DEFAULT_PURGE_CHOICE,
  decideCycle,
  metaWanted,
  type PauseDecision,
  PURGE_CHOICES,
  planChoice,
  type RemotePurgeDecision,
  type RemotePurgeStep,
} from './decisions'
import { type InitiateOptions, type InitiateResult, PurgeInitiator } from './initiator'
import type { ClearRequest, GenerationOptions } from './options'
import { initialPurge, type PurgeState, switchChanged, toSnapshot, wipe } from './state'
import { StoredState } from './stored-state'

/** How often in a row the epoch-meta of a zone that this device made may fail to read back. */
const REPAIR_ATTEMPTS = 5

/** How a decision ends the cycle; undefined lets its body run. */
type Stop = 'held' | 'paused' | undefined
/** The members of a cycle's outcome that the driver fills in. */
type Draft = Partial<Pick<CycleDraft, 'purge' | 'zoneReset'>>

export class GenerationDriver {
  readonly #port: ZonedCloudPort
  readonly #options: GenerationOptions
  readonly #bridge: EngineBridge
  readonly #stored: StoredState
  readonly #initiator: PurgeInitiator
  /** The switch was turned on during a pause, so the user is told of it once more. */
  #reask = false
  #unreadable = 0
  #clears = 0
  #cycled = false
  /** This device's mark was voided in the run under way. */
  #voided = false

  constructor(
    port: ZonedCloudPort,
    options: GenerationOptions,
    bridge: EngineBridge,
    stored: PurgeSnapshot | undefined,
    on: boolean,
  ) {
    this.#port = port
    this.#options = options
    this.#bridge = bridge
    this.#stored = new StoredState(stored ? switchChanged(stored, on) : initialPurge(on), () =>
      bridge.checkpoint(),
    )
    this.#initiator = new PurgeInitiator({
      port,
      options,
      bridge,
      state: this.#stored,
      attempts: REPAIR_ATTEMPTS,
      readMeta: (generation) => this.readMeta(generation),
      hasCycled: () => this.#cycled,
      countClear: () => {
        this.#clears += 1
      },
    })
  }

  get snapshot(): PurgeSnapshot {
    return toSnapshot(this.#state)
  }

  /** How many clears this process has begun. */
  get clearGeneration(): number {
    return this.#clears
  }

  initiate(options: InitiateOptions): Promise<InitiateResult> {
    return this.#initiator.initiate(options)
  }

  bound(generation = this.#state.syncEpoch): CloudPort {
    if (!isGeneration(generation)) throw new RangeError('this device has no generation to talk to')
    return this.#options.portFor(generation)
  }

  /** The engine never sees an epoch-meta. */
  visible(records: readonly CloudRecord[]): CloudRecord[] {
    return records.filter(({ recordType }) => recordType !== EPOCH_META_TYPE)
  }

  setSwitch(on: boolean): void {
    if (on && this.#state.syncState === 'paused') this.#reask = true
    this.#stored.current = switchChanged(this.#state, on)
  }

  /** For a changed account, in whose cloud the old generation numbers mean nothing. */
  reset(): void {
    this.#stored.current = initialPurge(this.#state.syncSwitch)
    this.#reask = false
    this.#unreadable = 0
  }

  /** One cycle. A zone that vanishes under the body is never made again; the decision is taken anew, once. */
  async run(outcome: Draft, accountOk: boolean, body: () => Promise<unknown>): Promise<Stop> {
    this.#voided = false
    for (let isRetry = false; ; isRetry = true) {
      const stop = await this.#decide(await this.#survey(accountOk), outcome)
      this.#carryNotice(outcome)
      if (stop) return stop
      try {
        await body()
      } catch (error) {
        if (isRetry || !isZoneNotFound(error)) throw error
        continue
      }
      await this.#settleNotice(outcome)
      return undefined
    }
  }

  /** The user's answer to a pause. */
  async resolve(
    choice: string = DEFAULT_PURGE_CHOICE,
  ): Promise<'busy' | 'notWaiting' | 'applied' | 'contended'> {
    if (this.#bridge.busy()) return 'busy'
    const plan = planChoice(this.#state, choice)
    switch (plan.kind) {
      case 'refused':
        return 'notWaiting'
      case 'clearLocal':
        await this.clearSyncData({ origin: 'choice', deleteKeys: false }, false)
        return 'applied'
      case 'turnOff':
        this.#bridge.turnOff()
        this.#options.onSwitchOff?.()
        this.setSwitch(false)
        await this.#bridge.checkpoint()
        return 'applied'
      case 'create':
        return (await this.#create(plan, {})) ? 'contended' : 'applied'
    }
  }

  /** Leaves the cloud alone. `cancelled`: work in flight has been stopped already. */
  async clearSyncData(request: ClearRequest, cancelled: boolean): Promise<void> {
    if (!cancelled) await this.#options.cancelInFlight?.()
    await this.#options.clearSyncDataset(request)
    this.#bridge.emptyLocal()
    await this.#stored.commit(wipe(this.#state))
  }

  async setPurgePending(mark: PurgeMark | null): Promise<void> {
    if (mark && !isGeneration(mark.fromEpoch)) throw new RangeError('fromEpoch must be a generation number')
    await this.#stored.commit({ ...this.#state, purgePending: mark })
  }

  async readMeta(generation: number): Promise<EpochMetaVerdict> {
    try {
      return await readEpochMeta(this.bound(generation), generation)
    } catch (error) {
      if (isZoneNotFound(error)) return { status: 'missing' }
      throw error
    }
  }

  get #state(): PurgeState {
    return this.#stored.current
  }

  /** Lists the zones, and reads no more epoch-metas than can change the decision. */
  async #survey(accountOk: boolean): Promise<CycleInput> {
    const verdicts = new Map<number, EpochMetaVerdict>()
    if (!accountOk) return { accountOk, generations: [], verdicts }
    const { syncEpoch } = this.#state
    const generations = generationsOf(await this.#port.listZones())
    for (const generation of metaWanted(this.#state, generations)) {
      const verdict = await this.readMeta(generation)
      verdicts.set(generation, verdict)
      if (verdict.status === 'valid' && (verdict.reason === 'purge' || this.#state.syncState === 'never'))
        break
    }
    // A purge that ended meanwhile has moved to a zone that this list may lack, which would look like a loss.
    if (this.#state.syncEpoch !== syncEpoch) return this.#survey(accountOk)
    this.#cycled = true
    // Without a write mark a pending purge only holds, so that no cycle resumes it under the initiator.
    const writeMark = this.#initiator.active ? undefined : this.#options.writeMark?.()
    return { accountOk, generations, verdicts, writeMark }
  }

  async #decide(input: CycleInput, outcome: Draft): Promise<Stop> {
    const decision = decideCycle(this.#state, input)
    if (decision.kind !== 'voidPurge') return this.#carryOut(decision, outcome)
    await this.#stored.commit(decision.next)
    this.#voided = true
    return this.#decide(input, outcome)
  }

  async #carryOut(decision: Exclude<CycleDecision, { kind: 'voidPurge' }>, outcome: Draft): Promise<Stop> {
    switch (decision.kind) {
      case 'idle':
        return this.#held(decision.why, outcome)
      case 'hold':
        await this.#stored.commit(decision.next)
        return this.#held(decision.why, outcome)
      case 'sync':
        await this.#stored.commit(decision.next)
        outcome.purge ??= { action: 'sync', epoch: decision.epoch }
        return undefined
      case 'join':
        await this.#moveTo(decision.next, decision.uploadLocal, outcome)
        outcome.purge = { action: 'joined', epoch: decision.epoch }
        return undefined
      case 'create':
        return this.#create(decision, outcome)
      case 'remotePurge':
        await this.#remotePurge(decision, outcome)
        return undefined
      case 'pause':
        return this.#pause(decision, outcome)
      case 'resumePurge':
        return this.#resume(decision.pending, outcome)
    }
  }

  /** The intent is stored before the cloud is asked, so a later cycle knows a half-made zone as its own. */
  async #create({ epoch, uploadLocal, next }: CreateDecision, outcome: Draft): Promise<Stop> {
    if (this.#state.creatingFresh !== epoch) {
      this.#unreadable = 0
      await this.#stored.commitOrRevert({ ...this.#state, creatingFresh: epoch })
    }
    if (this.#unreadable >= REPAIR_ATTEMPTS) return this.#held('metaMissing', outcome)
    await this.#port.createZone(epoch, 'fresh')
    const verdict = await this.readMeta(epoch)
    if (verdict.status !== 'valid') {
      this.#unreadable += 1
      return this.#held('metaMissing', outcome)
    }
    if (verdict.reason === 'purge') return this.#held('contended', outcome)
    this.#unreadable = 0
    await this.#moveTo(next, uploadLocal, outcome)
    outcome.purge = { action: 'created', epoch }
    return undefined
  }

  async #remotePurge({ epoch, steps, next }: RemotePurgeDecision, outcome: Draft): Promise<void> {
    const actions: Record<RemotePurgeStep, () => unknown> = {
      cancelInFlight: () => this.#options.cancelInFlight?.(),
      discardUnsynced: () => this.#bridge.discardUnsynced(),
      clearDataset: () => this.clearSyncData({ origin: 'remotePurge', deleteKeys: false }, true),
      adoptEpoch: () => this.#moveTo({ ...next, remoteNoticeOwed: true }, false, outcome),
      announce: () => {
        outcome.purge = { action: 'remotePurged', epoch, notice: 'remotePurged' }
      },
    }
    this.#clears += 1
    for (const step of steps) await actions[step]()
  }

  async #pause({ why, notice, next }: PauseDecision, outcome: Draft): Promise<Stop> {
    const tellsUser = notice || this.#reask
    this.#reask = false
    await this.#stored.commit(next)
    outcome.purge = {
      action: 'paused',
      epoch: next.syncEpoch,
      why,
      ...(tellsUser && { notice: why }),
      choices: { options: PURGE_CHOICES, default: DEFAULT_PURGE_CHOICE },
    }
    return 'paused'
  }

  async #resume(mark: Required<PurgeMark>, outcome: Draft): Promise<Stop> {
    const end = await this.#initiator.resume(mark)
    if (end !== 'done') return this.#held(end === 'contended' ? end : 'metaMissing', outcome)
    outcome.zoneReset = true
    outcome.purge = { action: 'purged', epoch: mark.toEpoch }
    return 'held'
  }

  /** The engine changes first, so that one save holds its queue together with the new generation. */
  async #moveTo(next: PurgeState, uploadLocal: boolean, outcome: Draft): Promise<void> {
    this.#bridge.resetCloudSession()
    if (uploadLocal) this.#bridge.markAllDirty()
    await this.#stored.commit(next)
    outcome.zoneReset = true
  }

  #held(why: string, outcome: Draft): Stop {
    outcome.purge = { action: 'held', epoch: this.#state.syncEpoch, why }
    return 'held'
  }

  #carryNotice(outcome: Draft): void {
    if (!outcome.purge || outcome.purge.notice) return
    if (this.#state.remoteNoticeOwed) outcome.purge = { ...outcome.purge, notice: 'remotePurged' }
    else if (this.#voided) outcome.purge = { ...outcome.purge, notice: 'purgeVoided' }
  }

  /** The notice of a remote purge stays owed until a cycle that carries it ends well. */
  async #settleNotice(outcome: Draft): Promise<void> {
    if (outcome.purge?.notice !== 'remotePurged') return
    await this.#stored.commit({ ...this.#state, remoteNoticeOwed: undefined })
  }
}

function isZoneNotFound(error: unknown): boolean {
  return error instanceof CloudError && error.kind === 'zoneNotFound'
}
