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
import type { EngineView } from '../engine-view'
import { pendingPages } from '../pages'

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

/**
 * After a restart nobody knows which of the stored checks had seen pages. If both are there and the claims are still
 * unmarked, the version was waiting for pages, so both count as made without any.
 */
export function noteWaiting(version: VersionState): void {
  for (const check of present(version.crossChecks)) {
    if (checkSawPages(check) === null) pagesSeen.set(check, false)
  }
}

/** The reviewers who found something unsupported without a page, in a version that has or expects pages. */
export function blindChecks(engine: EngineView, version: VersionState): SeatSlot[] {
  if (version.snapshot.tier !== 'quick' || !engine.registry.fetchesPages || !engine.isCurrent(version))
    return []
  if (!hasPages(engine, version) && pendingPages(engine, version).length === 0) return []
  return judgedWithoutPages(version).map((check) => check.reviewer)
}

/** Whether there are pages that a check could be shown, beside those that only the checks have found. */
export function hasPages({ registry }: EngineView, version: VersionState): boolean {
  const named = present(version.initial).flatMap(({ candidateUrls }) => candidateUrls)
  const found = foundAddresses(version)
    .filter((address) => !named.includes(address))
    .map((address) => registry.idOf(address))
  return registry.fetched().some(({ sourceId }) => !found.includes(sourceId))
}

/** Turns what was called unsupported without a page into "not checked". */
export function holdBlindChecks(version: VersionState): void {
  for (const check of judgedWithoutPages(version)) {
    const held = holdBlindVerdicts(check)
    pagesSeen.set(held, false)
    version.crossChecks[check.reviewer] = held
  }
}

function judgedWithoutPages(version: VersionState): CrossCheckRecord[] {
  return present(version.crossChecks).filter(
    (check) => checkSawPages(check) === false && hasNoSupportVerdict(check),
  )
}
