/**
 * A quick check starts so early that it may have seen no page at all. What it then calls unsupported must not
 * stand once there are pages.
 */
import type { CrossCheckRecord } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { hasNoSupportVerdict, holdBlindVerdicts } from '../../../../../shared/rules/verdicts/check-verdicts'
import type { SeatSourceEntry } from '../../../../seats/seat-request'
import { present } from '../../../version/version-state'
import { foundAddresses } from '../changes/found-pages'
import { pendingPages } from '../pages'
import type { Stage } from '../stage'

const pagesSeen = new WeakMap<CrossCheckRecord, boolean>()

export function notePagesSeen(check: CrossCheckRecord, pages: readonly SeatSourceEntry[]): void {
  pagesSeen.set(
    check,
    pages.some((page) => page.status === 'fetched'),
  )
}

/** Null for a check that was read back from disk. */
export function checkSawPages(check: CrossCheckRecord): boolean | null {
  return pagesSeen.get(check) ?? null
}

/** Two checks that were read back from disk and are not marked yet had waited for pages, and nobody knows which. */
export function noteWaiting(state: VersionState): void {
  for (const check of present(state.crossChecks)) {
    if (checkSawPages(check) === null) pagesSeen.set(check, false)
  }
}

/** The reviewers who found something unsupported without a page, in a version that has or expects pages. */
export function blindChecks(stage: Stage, state: VersionState): SeatSlot[] {
  if (state.snapshot.tier !== 'quick' || !stage.registry.fetchesPages || !stage.isCurrent(state)) return []
  if (!hasPages(stage, state) && pendingPages(stage, state).length === 0) return []
  return judgedWithoutPages(state).map((check) => check.reviewer)
}

/** Whether there are pages that a check could be shown, beside those that only the checks have found. */
export function hasPages({ registry }: Stage, state: VersionState): boolean {
  const named = present(state.initial).flatMap(({ candidateUrls }) => candidateUrls)
  const found = foundAddresses(state)
    .filter((address) => !named.includes(address))
    .map((address) => registry.idOf(address))
  return registry.fetched().some(({ sourceId }) => !found.includes(sourceId))
}

/** Turns what was called unsupported without a page into "not checked". */
export function holdBlindChecks(state: VersionState): void {
  for (const check of judgedWithoutPages(state)) {
    const held = holdBlindVerdicts(check)
    pagesSeen.set(held, false)
    state.crossChecks[check.reviewer] = held
  }
}

function judgedWithoutPages(state: VersionState): CrossCheckRecord[] {
  return present(state.crossChecks).filter(
    (check) => checkSawPages(check) === false && hasNoSupportVerdict(check),
  )
}
