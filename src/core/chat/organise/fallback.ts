/** Ends a version that ran out of time or money with the best that it has, without asking a seat. */
import type { AutoState, VersionState } from '../../../shared/question/version-state'
import type { RunOffer } from '../../../shared/question/view'
import { autoOf } from '../version/auto-state'
import { clearStop, dropNotices, note, present } from '../version/version-state'
import type { Voices } from '../version/voices'
import { layOutDeepDefault, layOutSynthesis } from './deep/deep-layout'
import { layOutQuickDefault } from './quick/organize-quick'

/** "L1": the written synthesis. "L2": what the checks left. "L3": a seat's own reply, unchecked. */
export type FallbackLevel = NonNullable<AutoState['level']>

/** Gives a deep version without an answer one; null when it has nothing to make one of. */
export function assembleFallback(
  version: VersionState,
  citable: ReadonlySet<string>,
  { authors }: Voices,
): FallbackLevel | null {
  if (version.snapshot.tier !== 'deep' || version.answer !== null) return null
  if (version.synthesis !== null) {
    layOutSynthesis(version, version.synthesis)
    clearStop(version)
    return 'L1'
  }
  if (present(version.initial).length === 0) return null
  layOutDeepDefault(version, citable, 'organizer_unfinished', authors)
  if (version.checked !== null) return 'L2'
  note(version, 'cross_check_incomplete')
  return 'L3'
}

/** Only a version that is held at the user's dollar line can be wrapped up. */
export function wrapUpPossible(version: VersionState): boolean {
  if (version.stoppedBy !== 'spend' || version.committed || version.answer !== null) return false
  switch (version.snapshot.tier) {
    case 'deep':
      return version.synthesis !== null || present(version.initial).length > 0
    case 'quick':
      return version.checked !== null
    case 'single':
      return false
  }
}

/** Leaves the version with an answer and without its hold, for the caller to commit. Null changes nothing. */
export function wrapUpVersion(
  version: VersionState,
  citable: ReadonlySet<string>,
  voices: Voices,
  now: number,
): FallbackLevel | null {
  if (!wrapUpPossible(version)) return null
  const level =
    version.snapshot.tier === 'quick' ? quickFallback(version) : assembleFallback(version, citable, voices)
  if (level === null) return null
  dropNotices(version, ['not_auto_upgraded'])
  delete version.spendHold
  autoOf(version, now).level = level
  return level
}

function quickFallback(version: VersionState): FallbackLevel {
  layOutQuickDefault(version, 'organizer_unfinished')
  return 'L2'
}

/** What the user can do with a stopped version. Spending that cannot be priced cannot be allowed further. */
export function waitingOffers(version?: VersionState | null): RunOffer[] {
  const offers: RunOffer[] = ['view_current']
  if (version?.spendHold?.metering !== 'unavailable') offers.push('continue_check')
  if (version && wrapUpPossible(version)) offers.push('wrap_up')
  return offers
}
