/** The second step where two seats answer: asks for the checks that did not begin when the answers arrived. */
import type { VersionState } from '../../../../shared/question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { lastFailureCause } from '../../organise/deep/version-memory'
import { REPEATED_CALL_MIN_MS } from '../../runner/budget'
import type { PhaseCall, StepResult } from '../../runner/phase-call'
import { sourcesNamedIn } from '../../version/named-sources'
import { present } from '../../version/version-state'
import type { AnswerOrCheck } from './answer-or-check'
import { runCalls } from './answers/first-answers'
import { OWN_SOURCES_WAIT_MS } from './answers/landing'
import { blindChecks, hasPages, noteWaiting } from './checks/blind-checks'
import { checkCall, checkMode, hasFailedToCheck } from './checks/check-call'
import { finishChecks } from './checks/finish-checks'
import { askLastWords } from './checks/last-word'
import type { EngineView } from './engine-view'
import { replyShapeOf, takeFormatFailures } from './legacy-shape'
import { pendingPages } from './pages'

export async function crossCheckStep(engine: EngineView, version: VersionState): Promise<StepResult> {
  if (version.checked !== null) return 'done'
  if (present(version.initial).length < SEAT_SLOTS.length) return 'failed'

  if (withoutCheck(version, SEAT_SLOTS).length > 0) {
    // After a pause the pages of the answers may still be on their way.
    await engine.runner.settleOptional(pendingPages(engine, version), OWN_SOURCES_WAIT_MS)
    if ((await askMissingChecks(engine, version)) === 'interrupted') return 'interrupted'
    if (withoutCheck(version, SEAT_SLOTS).length > 0) return 'failed'
  } else noteWaiting(version)

  const blind = blindChecks(engine, version)
  if (
    blind.length > 0 &&
    !(await engine.runner.settle(version, pendingPages(engine, version), 'cross_check'))
  ) {
    if (engine.isCurrent(version)) return 'interrupted'
    // A message has overtaken the version. The user has read its draft, so the checks are finished, without the pages that
    // are still missing.
    await finishChecks(engine, version, 'hold')
    askLastWords(engine, version).catch(() => {})
    return 'done'
  }
  const isAskedAgain = blind.length > 0 && hasPages(engine, version)
  if (isAskedAgain) {
    // The old checks stay until the new ones are in, since the user can read what they say of the draft.
    const calls = await checksBy(engine, version, blind)
    if ((await runCalls(engine, version, calls)).interrupted) return 'interrupted'
  }
  await finishChecks(engine, version, isAskedAgain ? 'hold' : 'keep')
  return 'done'
}

async function askMissingChecks(engine: EngineView, version: VersionState): Promise<'done' | 'interrupted'> {
  const fallBack = () =>
    version.snapshot.tier === 'deep' ? takeFormatFailures(engine, version, 'check', 'cross_check') : []
  const ask = async (reviewers: readonly SeatSlot[]) =>
    runCalls(engine, version, await missingChecks(engine, version, reviewers))

  // For a reply that was unusable in the first step, the first round here is the retry already.
  fallBack()
  if ((await ask(SEAT_SLOTS)).interrupted) return 'interrupted'
  return (await ask(fallBack())).interrupted ? 'interrupted' : 'done'
}

/** The calls for those checks of the reviewers that the version lacks. */
export function missingChecks(
  engine: EngineView,
  version: VersionState,
  reviewers: readonly SeatSlot[],
): Promise<PhaseCall<AnswerOrCheck>[]> {
  return checksBy(engine, version, withoutCheck(version, reviewers))
}

async function checksBy(
  engine: EngineView,
  version: VersionState,
  reviewers: readonly SeatSlot[],
): Promise<PhaseCall<AnswerOrCheck>[]> {
  const asked = reviewers.filter((slot) => !isGivenUp(engine, version, slot))
  if (asked.length === 0) return []
  const named = sourcesNamedIn(version)
  const pages = await engine.registry.seatSources(version.snapshot.questionVersion, { named })
  const mode = checkMode(version)
  const calls = await Promise.all(
    asked.map((slot) =>
      checkCall(engine, version, slot, pages, mode, replyShapeOf(version, slot, 'cross_check')),
    ),
  )
  return calls.filter((call) => call !== null)
}

function withoutCheck(version: VersionState, reviewers: readonly SeatSlot[]): SeatSlot[] {
  return reviewers.filter((slot) => version.crossChecks[slot] === undefined)
}

/**
 * Whether the seat's check is given up for this window, for one of two reasons:
 * - The seat has declined, and would decline again. It is asked again only when the user continues a stopped question.
 * - Its call has failed, and another one would hardly end in time.
 */
function isGivenUp(engine: EngineView, version: VersionState, slot: SeatSlot): boolean {
  if (!hasFailedToCheck(engine, version, slot)) return false
  const isLate = engine.isCurrent(version) && engine.runner.remainingMs() < REPEATED_CALL_MIN_MS
  return isLate || lastFailureCause(version, slot, 0) === 'refused'
}
