/**
 * Runs one question through the real engine, with scripted seats, pages in memory and a clock driven by hand, and
 * gives the question as it would be saved.
 *
 *     const view = await sampleView({ tier: 'deep', staging: { pages: true, revision: true } })
 *
 *     const run = new QuestionRun({ tier: 'quick' })
 *     run.script.hold({ slot: 'B', phase: 'cross_check' })
 *     await run.start()                                     // as far as it gets by itself
 *     run.view()                                            // a running question
 */
import { setImmediate } from 'node:timers/promises'
import { ChatEngine } from '../../../src/core/chat/engine/chat-engine'
import type { ChatEngineOptions, RestoredQuestion } from '../../../src/core/chat/engine/engine-options'
import { waitingOffers } from '../../../src/core/chat/organise/fallback'
import { budgetFor } from '../../../src/core/chat/runner/budget'
import type { SeatDraft } from '../../../src/core/chat/runner/phase-call'
import { sleepOn } from '../../../src/core/chat/runner/waiting'
import { validateCommonSaved } from '../../../src/core/chat/store/validation/saved-question'
import { buildView } from '../../../src/core/chat/store/view/build-view'
import { createSnapshot } from '../../../src/core/chat/version/snapshot'
import { sourceTextForSeat } from '../../../src/core/materials/fence/source-fence'
import type { ChatEngineEvent } from '../../../src/shared/question/events'
import type { VersionState } from '../../../src/shared/question/version-state'
import type { QuestionSeat, SavedQuestion } from '../../../src/shared/question/view'
import type {
  Language,
  QuestionKind,
  QuestionTier,
  RunStatus,
  SeatSlot,
  WebAccess,
} from '../../../src/shared/question/vocabulary'
import { DEFAULT_CHAT_SEATS } from '../../../src/shared/seats/chat-seats'
import type { SeatProvider } from '../../../src/shared/seats/seat-providers'
import { Gate } from '../gate'
import { HandClock } from '../hand-clock'
import { Script, type Staging } from '../scripted/seats'
import { storyIn } from '../scripted/story'
import { StandInSources } from './stand-in-sources'

export type RunSetup = {
  /** Quick unless named. */
  readonly tier?: QuestionTier
  readonly language?: Language
  readonly kind?: QuestionKind
  readonly web?: WebAccess
  /** The story's own unless named. Seats can quote in their first answers only pages whose address stands in it. */
  readonly question?: string
  readonly questionId?: string
  readonly staging?: Staging
  /** Pages beside the story's, by address. */
  readonly pages?: ConstructorParameters<typeof StandInSources>[0]
  /** In the place of the harness's own. */
  readonly options?: Partial<ChatEngineOptions>
}

/** The story's pages; a test can keep their fetches waiting. */
class HeldSources extends StandInSources {
  #gate: Gate | null = null

  hold(): Gate {
    this.#gate = new Gate()
    return this.#gate
  }

  override async fetchSource(...asked: Parameters<StandInSources['fetchSource']>) {
    await this.#gate?.pass()
    return super.fetchSource(...asked)
  }
}

export class QuestionRun {
  readonly clock = new HandClock()
  readonly script: Script
  readonly sources: HeldSources
  readonly events: ChatEngineEvent[] = []
  readonly drafts: SeatDraft[] = []
  /** A new one after `restart`. */
  engine: ChatEngine
  readonly #setup: RunSetup
  readonly #questionId: string
  readonly #createdAt = this.clock.now()
  readonly #providers: Record<SeatSlot, SeatProvider>
  #status: RunStatus = 'running'
  /** Why the question could not have been read back, had it been saved at one of its events. */
  #refusal: unknown = null
  #generation = 0

  constructor(setup: RunSetup = {}) {
    const { tier = 'quick', language = 'en', web = 'on', kind } = setup
    const story = storyIn(language)
    this.#setup = setup
    this.#questionId = setup.questionId ?? '0b6f3c1e-5d2a-4c7b-9e41-7a8d2f60c913'
    this.#providers = { ...DEFAULT_CHAT_SEATS[tier === 'deep' ? 'deep' : 'quick'] }
    this.script = new Script(setup.staging)
    this.sources = new HeldSources({
      ...Object.fromEntries(story.pages.map(({ url, text }) => [url, text])),
      ...setup.pages,
    })
    this.engine = this.#newEngine(
      createSnapshot({ question: setup.question ?? story.question, language, kind, tier, web }),
    )
  }

  /** The version that runs, or closed last. */
  get version(): VersionState {
    const { current } = this.engine.state
    if (current === null) throw new Error('No version is open')
    return current
  }

  /** Every seat call so far, as in "B cross_check". */
  get calls(): string[] {
    return this.script.calls.map(({ slot, phase }) => `${slot} ${phase}`)
  }

  /** Starts the run, and lets it go on until it ends or waits for the clock or a gate. */
  start(): Promise<void> {
    void this.engine.run()
    return this.pass(0)
  }

  /** Lets that much time go by, and before and after it whatever can happen without the clock. */
  async pass(ms: number): Promise<void> {
    await setImmediate()
    this.clock.advance(ms)
    await setImmediate()
  }

  switchSeat(slot: SeatSlot, provider: SeatProvider): void {
    this.engine.replaceSeat(slot, this.script.seat(slot, provider))
    this.#providers[slot] = provider
  }

  /** Ends the application without a word, and builds a new engine from what was saved. The script starts afresh. */
  restart(changes: Partial<RestoredQuestion> = {}): void {
    const { snapshot, versions, timing, updatedAt, run } = this.view()
    const records = this.engine.sourceRecords
    this.script.reset()
    this.engine = this.#newEngine(snapshot, {
      versions,
      timing,
      interruptedAt: updatedAt,
      records,
      webNow: 'on',
      missingSources: [],
      runStatus: run.status,
      ...changes,
    })
    if (this.#status === 'running') this.#status = 'interrupted'
  }

  /** The question as it would be read from disk. Throws when it, or what any event left, fails the validation. */
  view(): SavedQuestion {
    if (this.#refusal !== null) throw this.#refusal
    const { snapshot, current, history } = this.engine.state
    const status = this.#status
    const seatOf = (slot: SeatSlot): QuestionSeat => ({
      slot,
      provider: this.#providers[slot],
      identity: this.engine.identityOf(slot),
    })
    const capture = buildView({
      questionId: this.#questionId,
      createdAt: this.#createdAt,
      updatedAt: Math.max(this.#createdAt, this.clock.now()),
      seats: { A: seatOf('A'), B: seatOf(snapshot.tier === 'single' ? 'A' : 'B') },
      organizer: current?.organizer ?? 'A',
      budget: this.#setup.options?.budget ?? budgetFor(snapshot.tier),
      snapshot,
      versions: current === null ? history : [...history, current],
      timing: this.engine.timingReport,
      records: this.engine.sourceRecords,
      run: {
        status,
        offers: status === 'stopped_at_boundary' ? waitingOffers(current) : [],
        questionVersion: snapshot.questionVersion,
        resumable: true,
      },
    })
    const saved: SavedQuestion = {
      ...capture,
      persistFormat: 1,
      eventSeq: this.events.length,
      eventSeqEpoch: '0123456789ab',
      materials: [],
      seatSwitches: [],
    }
    const read: SavedQuestion = JSON.parse(JSON.stringify(saved))
    validateCommonSaved(read)
    return read
  }

  #newEngine(snapshot: SavedQuestion['snapshot'], restored?: RestoredQuestion): ChatEngine {
    this.#generation += 1
    const generation = this.#generation
    const seatOf = (slot: SeatSlot) => this.script.seat(slot, this.#providers[slot])
    const sourceQuestion = { questionId: this.#questionId, directory: `/chat/${this.#questionId}` }
    const { onEvent, ...options } = this.#setup.options ?? {}
    return new ChatEngine(snapshot, {
      seats: snapshot.tier === 'single' ? { A: seatOf('A') } : { A: seatOf('A'), B: seatOf('B') },
      organizer: 'A',
      ...(snapshot.web === 'on' && { sourcePort: this.sources, sourceQuestion, sourceTextForSeat }),
      now: this.clock.now,
      sleep: sleepOn(this.clock.after),
      onDraft: (draft) => this.drafts.push(draft),
      onEvent: (event) => {
        if (generation !== this.#generation) return
        this.#record(event)
        onEvent?.(event)
      },
      ...options,
      ...(restored && { restored }),
    })
  }

  #record(event: ChatEngineEvent): void {
    this.events.push(event)
    if (event.type === 'version_opened') this.#status = 'running'
    if (event.type === 'outcome') this.#status = event.status
    try {
      this.view()
    } catch (refusal) {
      // The engine ignores what a listener throws.
      this.#refusal = refusal
    }
  }
}

/** The saved question after its run, and after one more run for each of the user's `messages`. */
export async function sampleView(
  setup: RunSetup = {},
  messages: readonly string[] = [],
): Promise<SavedQuestion> {
  const run = new QuestionRun(setup)
  await run.engine.run()
  for (const message of messages) {
    run.engine.interject(message)
    await run.engine.run()
  }
  return run.view()
}
