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
  state: VersionState,
  citable: ReadonlySet<string>,
  { authors }: Voices,
): FallbackLevel | null {
  if (state.snapshot.tier !== 'deep' || state.answer !== null) return null
  if (state.synthesis !== null) {
    layOutSynthesis(state, state.synthesis)
    clearStop(state)
    return 'L1'
  }
  if (present(state.initial).length === 0) return null
  layOutDeepDefault(state, citable, 'organizer_unfinished', authors)
  if (state.checked !== null) return 'L2'
  note(state, 'cross_check_incomplete')
  return 'L3'
}

/** Only a version that is held at the user's dollar line can be wrapped up. */
export function wrapUpPossible(state: VersionState): boolean {
  if (state.stoppedBy !== 'spend' || state.committed || state.answer !== null) return false
  switch (state.snapshot.tier) {
    case 'deep':
      return state.synthesis !== null || present(state.initial).length > 0
    case 'quick':
      return state.checked !== null
    case 'single':
      return false
  }
}

/** Leaves the version with an answer and without its hold, for the caller to commit. Null changes nothing. */
export function wrapUpVersion(
  state: VersionState,
  citable: ReadonlySet<string>,
  voices: Voices,
  now: number,
): FallbackLevel | null {
  if (!wrapUpPossible(state)) return null
  const level =
    state.snapshot.tier === 'quick' ? quickFallback(state) : assembleFallback(state, citable, voices)
  if (level === null) return null
  dropNotices(state, ['not_auto_upgraded'])
  delete state.spendHold
  autoOf(state, now).level = level
  return level
}

function quickFallback(state: VersionState): FallbackLevel {
  layOutQuickDefault(state, 'organizer_unfinished')
  return 'L2'
}

/** What the user can do with a stopped version. Spending that cannot be priced cannot be allowed further. */
export function waitingOffers(state?: VersionState | null): RunOffer[] {
  const offers: RunOffer[] = ['view_current']
  if (state?.spendHold?.metering !== 'unavailable') offers.push('continue_check')
  if (state && wrapUpPossible(state)) offers.push('wrap_up')
  return offers
}
