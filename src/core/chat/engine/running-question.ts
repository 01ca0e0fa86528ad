/**
 * Everything that an engine holds of its question, and the opening and closing of versions and their time windows.
 * The run loop and the user's controls both act on it; the steps see it as an `EngineView`.
 */
import type { ChatBudget } from '../../../shared/question/budget'
import type { ChatEngineEvent, EventBody } from '../../../shared/question/events'
import type { QuestionSnapshot } from '../../../shared/question/snapshot'
import type { VersionState } from '../../../shared/question/version-state'
import type { InterjectionMode, OutcomeStatus, SeatSlot } from '../../../shared/question/vocabulary'
import { draftReadAt, onlyCheckedReply } from '../../../shared/rules/dispute'
import { spendLimitHit } from '../../pricing/spend-limit'
import { SourceRegistry } from '../answer/sources/source-registry'
import { waitingOffers } from '../organise/fallback'
import { organizerFor } from '../organise/organizer-choice'
import { adaptRequest } from '../organise/time-rungs'
import { inConversation } from '../prompts/conversation'
import { budgetFor } from '../runner/budget'
import { PhaseRunner } from '../runner/phase-runner'
import { TimingRecorder } from '../runner/timing-recorder'
import { defaultSleep, type Sleep } from '../runner/waiting'
import { rungOf } from '../version/auto-state'
import { labelLinks } from '../version/label-links'
import { isCurrentVersion } from '../version/snapshot'
import { archive, clearStop, newVersionState, note } from '../version/version-state'
import { type Voices, voicesOf } from '../version/voices'
import { closeAs, noteLosses, noteUnreviewedSynthesis, type RestoreLosses } from './closing'
import type { ChatEngineOptions, EngineOutcome } from './engine-options'
import { lossesOf, normalizeRestored } from './restore'
import { Seating } from './seating'
import type { EngineView } from './steps/engine-view'

/** A draft that stood on the screen for this long while a message waited counts as read. */
const READING_MS = 5_000

export class RunningQuestion implements EngineView {
  /** The newest version's. It is ahead of `current` while a user message waits. */
  snapshot: QuestionSnapshot
  current: VersionState | null
  readonly history: VersionState[]
  /** How the user message that waits to open its version treats the calls in flight. */
  waitingMessage: InterjectionMode | null = null
  stopRequested = false
  /** The question was read back from disk and has not had a window since. */
  restoredWindowPending: boolean
  singleRestartVersion: number | null = null
  /** The version whose dollar line the user lifted. */
  waivedVersion: number | null = null

  readonly seating: Seating
  readonly budget: ChatBudget
  readonly registry: SourceRegistry
  readonly timing: TimingRecorder
  readonly runner: PhaseRunner
  readonly questionId: string | null
  readonly materialText: EngineView['materialText']
  readonly picturesSent: EngineView['picturesSent']
  readonly organizerOverride: SeatSlot | null
  readonly now: () => number
  readonly sleep: Sleep
  readonly registrations: EngineView['registrations'] = new Map()
  readonly plans: EngineView['plans'] = new WeakMap()
  readonly hearings: EngineView['hearings'] = new WeakMap()
  readonly formatFailures: EngineView['formatFailures'] = new WeakMap()
  readonly #losses: RestoreLosses

  constructor(
    snapshot: QuestionSnapshot,
    readonly options: ChatEngineOptions,
  ) {
    const { restored, sourceQuestion } = options
    const saved = restored && normalizeRestored(snapshot, restored)
    this.snapshot = saved?.snapshot ?? snapshot
    this.current = saved?.current ?? null
    this.history = saved?.history ?? []
    this.restoredWindowPending = saved !== undefined
    if (this.current !== null && !this.isCurrent(this.current)) this.waitingMessage = 'soft'
    this.#losses = lossesOf(snapshot, restored)

    this.seating = new Seating(options.seats, snapshot, sourceQuestion?.directory ?? null)
    this.budget = options.budget ?? budgetFor(snapshot.tier)
    this.questionId = sourceQuestion?.questionId ?? null
    this.materialText = options.materialText ?? (async () => null)
    this.picturesSent = options.picturesSent ?? (() => 0)
    this.organizerOverride = options.organizer ?? null
    this.now = options.now ?? Date.now
    this.sleep = options.sleep ?? defaultSleep
    this.registry = this.#newRegistry()
    this.timing = this.#newRecorder()
    this.runner = this.#newRunner()
  }

  emit(event: ChatEngineEvent): void {
    quietly(this.options.onEvent)?.(event)
  }

  tell(version: VersionState, event: EventBody): void {
    this.emit({ ...event, questionVersion: version.snapshot.questionVersion, at: this.now() })
  }

  voicesOf(version: VersionState): Voices {
    return voicesOf(version, this.timing.report().phases)
  }

  isCurrent(version: VersionState): boolean {
    return isCurrentVersion(version.snapshot, this.snapshot)
  }

  detach({ initial }: VersionState): boolean {
    const bothAnswered = initial.A !== undefined && initial.B !== undefined
    return bothAnswered && this.waitingMessage !== null && !this.stopRequested
  }

  /** The current version while it can still run: it is not committed, and no message came after it. */
  get unfinished(): VersionState | null {
    const { current } = this
    return current !== null && !current.committed && this.isCurrent(current) ? current : null
  }

  /** The version of the newest snapshot. When that is a new one, its first window opens. */
  openVersion(): VersionState {
    if (this.current !== null && this.isCurrent(this.current)) return this.current
    if (this.current !== null) this.#putAway(this.current)
    this.restoredWindowPending = false
    this.waitingMessage = null
    const version = this.newVersion(this.#chooseOrganizer())
    this.openWindow(version)
    return version
  }

  /** Makes a fresh record of the newest snapshot the current version. */
  newVersion(organizer: SeatSlot): VersionState {
    this.current = newVersionState(this.snapshot, organizer)
    noteLosses(this.current, this.#losses)
    return this.current
  }

  /** Gives the version a time window that no earlier stop or message cuts. */
  openWindow(version: VersionState): void {
    const { questionVersion } = version.snapshot
    this.stopRequested = false
    this.runner.openWindow()
    const window = this.timing.openWindow(questionVersion)
    if (this.restoredWindowPending) window.resumedAfterRestart = true
    this.restoredWindowPending = false
    clearStop(version)
    delete version.spendHold
    this.emit({ type: 'version_opened', questionVersion, at: window.startedAt })
  }

  /**
   * Notes whose draft the user had read when sending a message: the one in view. If the answer has come since, it is the one
   * that was in view when the user began to write (`begunOn`).
   */
  noteReading(begunOn: SeatSlot | undefined, isRunning: boolean): void {
    const { current: version } = this
    if (!version || !this.isCurrent(version)) return
    this.#noteDraft(version, this.now(), isRunning)
    if (begunOn && version.initial[begunOn] && version.answer !== null) version.readFrom = begunOn
  }

  #noteDraft(version: VersionState, at: number, isRunning: boolean): void {
    const read = draftReadAt(version, this.timing.report().phases, at, isRunning)
    if (read) version.readFrom = read
  }

  /** The draft stays on the screen until the next version opens, so the user may have read it while the message waited. */
  #putAway(version: VersionState): void {
    if (version.readFrom === undefined) this.#noteDraft(version, this.now() - READING_MS, false)
    archive(this.history, version)
  }

  /** Closes the current version for the user message that waits. */
  supersede(version: VersionState): void {
    closeAs(version.closedAs ?? 'superseded', version, this.registry)
    this.timing.closeWindow(version.snapshot.questionVersion)
    this.#putAway(version)
    this.current = null
  }

  outcome(status: OutcomeStatus, version: VersionState): EngineOutcome {
    const { questionVersion } = version.snapshot
    if (status === 'committed') {
      version.committed = true
      this.timing.finalStable(questionVersion)
    }
    this.timing.closeWindow(questionVersion)
    version.closedAs = status
    const chosen = onlyCheckedReply(version)
    if (chosen) version.chosen = chosen
    // Another model may have checked it since, and prefer its own reply.
    else if (version.checked === null) delete version.chosen
    labelLinks(version, this.registry)
    if (!version.committed && this.seating.isPair && version.checked === null)
      note(version, 'cross_check_incomplete')
    if (status === 'stopped_at_boundary') note(version, 'not_auto_upgraded')
    if (this.registry.trimmed(questionVersion)) note(version, 'source_text_trimmed')
    if (!version.committed) noteUnreviewedSynthesis(version)
    const offers = status === 'stopped_at_boundary' ? waitingOffers(version) : []
    const outcome = {
      status,
      version,
      history: [...this.history],
      timing: this.timing.report(),
      offers,
    }
    this.tell(version, { type: 'outcome', status })
    return outcome
  }

  #chooseOrganizer(): SeatSlot {
    const { seating } = this
    if (!seating.isPair) return 'A'
    return organizerFor({ A: seating.vendorOf('A'), B: seating.vendorOf('B') }, this.organizerOverride)
  }

  #newRegistry(): SourceRegistry {
    const { sourcePort, sourceQuestion, sourceTextForSeat, fenceNonce, restored } = this.options
    const registry = new SourceRegistry(
      sourcePort ?? null,
      sourceQuestion ?? null,
      this.#losses.web ? 'off' : this.snapshot.web,
      sourceTextForSeat ?? null,
      fenceNonce,
      this.budget.sourcesPerQuestion,
    )
    if (restored !== undefined) registry.restore(restored.records, restored.missingSources)
    return registry
  }

  #newRecorder(): TimingRecorder {
    const { restored } = this.options
    const timing = restored
      ? TimingRecorder.fromReport(restored.timing, this.now, restored.interruptedAt)
      : new TimingRecorder(this.now)
    for (const slot of this.seating.slots) {
      const fresh = this.seating.identityOf(slot)
      const stored = restored?.timing.identities.find((identity) => identity.slot === slot)
      // A stored identity also knows which model really answered; a seat that was just made does not.
      const isSameSeat = stored?.vendor === fresh.vendor && stored.requestedModelId === fresh.requestedModelId
      const { access, billing } = fresh
      timing.recordIdentity(
        isSameSeat ? { ...stored, access, ...(billing === undefined ? {} : { billing }) } : fresh,
      )
    }
    return timing
  }

  #newRunner(): PhaseRunner {
    const { timing, budget, now, sleep, seating, options } = this
    return new PhaseRunner({
      seats: seating.seats,
      timing,
      budget,
      now,
      sleep,
      adapt: (request, version) =>
        adaptRequest(
          inConversation(request, this.history, timing.report().phases, now()),
          rungOf(version, request.phase),
        ),
      interjected: () => this.waitingMessage !== null,
      stopped: () => this.stopRequested,
      captureIdentity: (slot, seat) => seating.captureIdentity(slot, seat),
      emit: (event) => this.emit(event),
      saved: options.saved,
      limitHit: ({ snapshot: { questionVersion }, spendRaises }) =>
        spendLimitHit(timing.report(), budget, questionVersion, spendRaises, {
          usdLineFor: options.spendCapUsdFor,
          windowStartedAt: this.runner.windowStartedAt,
          waiveUsd: this.waivedVersion === questionVersion,
        }),
      draft: quietly(options.onDraft),
      waiting: quietly(options.onWaiting),
    })
  }
}

function quietly<News>(listener: ((news: News) => void) | undefined): ((news: News) => void) | undefined {
  if (listener === undefined) return undefined
  return (news) => {
    try {
      listener(news)
    } catch {
      // A listener's fault is its own to report; it must not break a run that the user pays for.
    }
  }
}
