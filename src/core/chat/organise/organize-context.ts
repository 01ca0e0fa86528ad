/** What the engine hands the organisers of both tiers. */
import type { ChatBudget } from '../../../shared/question/budget'
import type { CheckedClaim, CrossCheckRecord } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { CitationContext } from '../answer/first/first-answer'
import type { SourceRegistry } from '../answer/sources/source-registry'
import type { PhaseRunner } from '../engine/runner/phase-runner'
import { present } from '../version/version-state'
import type { Voices } from '../version/voices'

/** What the cross-checks left for an organiser to work from. */
export type CheckContext = {
  readonly checked: readonly CheckedClaim[]
  /** A's first. */
  readonly crossChecks: readonly CrossCheckRecord[]
}

export type OrganizeContext = {
  readonly runner: Pick<PhaseRunner, 'run' | 'runOptional' | 'deadlineAfter' | 'remainingMs'>
  readonly registry: Pick<SourceRegistry, 'seatSources' | 'fenceNonce'>
  readonly budget: ChatBudget
  readonly citations: (state: VersionState) => CitationContext
  readonly context: (state: VersionState) => CheckContext
  readonly voices: (state: VersionState) => Voices
}

export function checkContext(state: VersionState): CheckContext {
  return { checked: state.checked ?? [], crossChecks: present(state.crossChecks) }
}
