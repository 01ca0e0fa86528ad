/** The second step of a pair: asks for the checks that the landing answers did not bring about. */
import type { VersionState } from '../../../../shared/question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { lastFailureCause } from '../../organise/deep/version-memory'
import type { PhaseCall, StepResult } from '../../runner/phase-call'
import { sourcesNamedIn } from '../../version/named-sources'
import { present } from '../../version/version-state'
import { runLanding } from './answers/first-answers'
import { OWN_SOURCES_WAIT_MS } from './answers/landing'
import { blindChecks, hasPages, noteWaiting } from './checks/blind-checks'
import { checkCall, checkMode } from './checks/check-call'
import { finishChecks } from './checks/finish-checks'
import { askLastWords } from './checks/last-word'
import type { Landed } from './landed'
import { replyShapeOf, takeFormatFailures } from './legacy-shape'
import { pendingPages } from './pages'
import type { Stage } from './stage'

export async function crossCheckStep(stage: Stage, state: VersionState): Promise<StepResult> {
  if (state.checked !== null) return 'done'
  if (present(state.initial).length < SEAT_SLOTS.length) return 'failed'

  if (withoutCheck(state, SEAT_SLOTS).length > 0) {
    // After a pause the pages of the answers may still be on their way.
    await stage.runner.settleOptional(state, pendingPages(stage, state), OWN_SOURCES_WAIT_MS)
    if ((await askMissingChecks(stage, state)) === 'interrupted') return 'interrupted'
    if (withoutCheck(state, SEAT_SLOTS).length > 0) return 'failed'
  } else noteWaiting(state)

  const blind = blindChecks(stage, state)
  if (blind.length > 0 && !(await stage.runner.settle(state, pendingPages(stage, state), 'cross_check'))) {
    if (stage.isCurrent(state)) return 'interrupted'
    // Whoever wrote on has read the draft, and no further page comes for it.
    await finishChecks(stage, state, 'hold')
    askLastWords(stage, state).catch(() => {})
    return 'done'
  }
  const isAskedAgain = blind.length > 0 && hasPages(stage, state)
  if (isAskedAgain) {
    // What the old ones say of a draft is read until the new ones are in.
    const calls = await checksBy(stage, state, blind)
    if ((await runLanding(stage, state, calls)).interrupted) return 'interrupted'
  }
  await finishChecks(stage, state, isAskedAgain ? 'hold' : 'keep')
  return 'done'
}

async function askMissingChecks(stage: Stage, state: VersionState): Promise<'done' | 'interrupted'> {
  const fallBack = () =>
    state.snapshot.tier === 'deep' ? takeFormatFailures(stage, state, 'check', 'cross_check') : []
  const ask = async (reviewers: readonly SeatSlot[]) =>
    runLanding(stage, state, await missingChecks(stage, state, reviewers))

  // For a reply that was unusable in the first step, the first round here is the retry already.
  fallBack()
  if ((await ask(SEAT_SLOTS)).interrupted) return 'interrupted'
  return (await ask(fallBack())).interrupted ? 'interrupted' : 'done'
}

/** The calls for those checks of the reviewers that the version lacks. */
export function missingChecks(
  stage: Stage,
  state: VersionState,
  reviewers: readonly SeatSlot[],
): Promise<PhaseCall<Landed>[]> {
  return checksBy(stage, state, withoutCheck(state, reviewers))
}

async function checksBy(
  stage: Stage,
  state: VersionState,
  reviewers: readonly SeatSlot[],
): Promise<PhaseCall<Landed>[]> {
  const asked = reviewers.filter((slot) => !hasDeclined(stage, state, slot))
  if (asked.length === 0) return []
  const named = sourcesNamedIn(state)
  const pages = await stage.registry.seatSources(state.snapshot.questionVersion, { named })
  const mode = checkMode(state)
  const calls = await Promise.all(
    asked.map((slot) => checkCall(stage, state, slot, pages, mode, replyShapeOf(state, slot, 'cross_check'))),
  )
  return calls.filter((call) => call !== null)
}

function withoutCheck(state: VersionState, reviewers: readonly SeatSlot[]): SeatSlot[] {
  return reviewers.filter((slot) => state.crossChecks[slot] === undefined)
}

/** Asked once more, it would decline again. Only where the user goes on with a stopped question is that tried. */
function hasDeclined(stage: Stage, state: VersionState, slot: SeatSlot): boolean {
  const { runner } = stage
  const since = stage.isCurrent(state) ? runner.windowStartedAt : 0
  const hasFailed = runner
    .callsOf(state)
    .some(
      (call) =>
        call.slot === slot &&
        call.phase === 'cross_check' &&
        call.outcome === 'failed' &&
        call.startedAt >= since,
    )
  return hasFailed && lastFailureCause(state, slot, 0) === 'refused'
}
