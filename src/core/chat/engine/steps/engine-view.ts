/** The engine as its steps see it. Every member reads the engine live, so a message or a new seat shows at once. */
import type { ChatBudget } from '../../../../shared/question/budget'
import type { EventBody } from '../../../../shared/question/events'
import type { VersionState } from '../../../../shared/question/version-state'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { CitationContext } from '../../answer/first/first-answer'
import type { SourceRegistry } from '../../answer/sources/source-registry'
import { userTextOf } from '../../answer/text/user-text'
import type { AskedPlan } from '../../organise/quick/organize-quick'
import type { PhaseRunner } from '../../runner/phase-runner'
import type { Sleep } from '../../runner/waiting'
import type { Voices } from '../../version/voices'
import type { Seating } from '../seating'

export interface EngineView {
  readonly runner: PhaseRunner
  readonly registry: SourceRegistry
  readonly budget: ChatBudget
  readonly seating: Seating
  readonly history: readonly VersionState[]
  /** Null for a question that can have no pages. */
  readonly questionId: string | null
  /** The text of a file that the user attached; null when it cannot be read. */
  readonly materialText: (id: string) => Promise<string | null>
  /** How many pictures each call of the seat carries. */
  readonly picturesSent: (slot: SeatSlot) => number
  readonly organizerOverride: SeatSlot | null
  /** The single-tier version that started over: its new answer is shown every page. */
  readonly singleRestartVersion: number | null
  /** By question version, every fetch of pages that this engine started for it. */
  readonly registrations: Map<number, Promise<unknown>[]>
  /** The quick organiser's plans, asked for or there. Never saved. */
  readonly plans: WeakMap<VersionState, Promise<AskedPlan | null>>
  /** The latest asking of a version's judges for their last word, and the window in which it began. */
  readonly hearings: WeakMap<VersionState, { readonly window: AbortSignal; readonly end: Promise<void> }>
  /** The seats whose reply did not fit its form, and for what. Never saved. */
  readonly formatFailures: WeakMap<VersionState, Set<`${SeatSlot}:${'answer' | 'check'}`>>
  readonly now: () => number
  readonly sleep: Sleep
  /** Tells that this happened to the version just now. */
  tell(version: VersionState, event: EventBody): void
  /** The names of the models that have spoken in the version. */
  voicesOf(version: VersionState): Voices
  /** Whether no user message came after the version's. */
  isCurrent(version: VersionState): boolean
  /** Whether the version's running calls may be left to finish while the next version opens. */
  detach(version: VersionState): boolean
}

export function citationsFor(registry: SourceRegistry, version: VersionState): CitationContext {
  return {
    citable: registry.citable(version.snapshot.materials),
    registeredIds: registry.registeredIds(),
    isFetchedUrl: (address) => registry.isFetchedUrl(address),
    userText: userTextOf(version.snapshot),
  }
}
