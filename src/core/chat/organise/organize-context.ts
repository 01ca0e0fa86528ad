/** What the engine hands the organiser of a deep answer. */
import type { ChatBudget } from '../../../shared/question/budget'
import type { CheckedClaim, CrossCheckRecord } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import { quotesThatAre } from '../../../shared/rules/quote-checks'
import type { CitationContext } from '../answer/first/first-answer'
import type { SourceRegistry } from '../answer/sources/source-registry'
import type { PhaseRunner } from '../runner/phase-runner'
import { present } from '../version/version-state'
import type { Voices } from '../version/voices'

/** What the cross-checks left for an organiser to work from. */
export type CheckContext = {
  readonly checked: readonly CheckedClaim[]
  /** A's first. */
  readonly crossChecks: readonly CrossCheckRecord[]
}

export type OrganizeContext = {
  readonly runner: Pick<PhaseRunner, 'run' | 'deadlineAfter' | 'remainingMs'>
  readonly registry: Pick<SourceRegistry, 'seatSources' | 'fenceNonce'>
  readonly budget: ChatBudget
  readonly citations: (version: VersionState) => CitationContext
  readonly voices: (version: VersionState) => Voices
}

const NOT_FOUND =
  'The host did not find these words in the source. Where that says otherwise, go by it, and name this claim in no claimIds.'

export function checkContext(version: VersionState): CheckContext {
  const checked = (version.checked ?? []).map((row) => withMisquotes(version, row))
  return { checked, crossChecks: present(version.crossChecks) }
}

/** Marks the claim's quotes that are not in their source, for the seats that write or review from them. */
function withMisquotes(version: VersionState, row: CheckedClaim): CheckedClaim {
  const misquotes = quotesThatAre('not_found', version, row.claim)
  if (misquotes.length === 0) return row
  const quotes = row.claim.quotes.map((quote) =>
    misquotes.includes(quote) ? { ...quote, note: NOT_FOUND } : quote,
  )
  return { ...row, claim: { ...row.claim, quotes } }
}
