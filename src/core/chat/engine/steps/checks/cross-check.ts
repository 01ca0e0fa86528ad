/** The second step of a pair: asks for the checks that the landing answers did not bring about. */
import type { CrossCheckRecord } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { lastFailureCause } from '../../../organise/deep/version-memory'
import type { PhaseCall, StepResult } from '../../../runner/phase-call'
import { sourcesNamedIn } from '../../../version/named-sources'
import { present } from '../../../version/version-state'
import { runLanding } from '../answers/first-answers'
import { OWN_SOURCES_WAIT_MS } from '../answers/landing'
import type { Landed } from '../landed'
import { replyShapeOf, takeFormatFailures } from '../legacy-shape'
import { pendingPages } from '../pages'
import type { Stage } from '../stage'
import { blindChecks, hasPages } from './blind-checks'
import { checkCall, checkMode } from './check-call'
import { finishChecks } from './finish-checks'
import { hearSeats } from './last-word'

export async function crossCheckStep(stage: Stage, state: VersionState): Promise<StepResult> {
  if (state.checked !== null) return 'done'
  if (present(state.initial).length < SEAT_SLOTS.length) return 'failed'

  if (withoutCheck(state, SEAT_SLOTS).length > 0) {
    // After a pause the pages of the answers may still be on their way.
    await stage.runner.settleOptional(state, pendingPages(stage, state), OWN_SOURCES_WAIT_MS)
    if ((await askMissingChecks(stage, state)) === 'interrupted') return 'interrupted'
    if (withoutCheck(state, SEAT_SLOTS).length > 0) return 'failed'
  }

  const blind = blindChecks(stage, state)
  if (blind.length > 0 && !(await stage.runner.settle(state, pendingPages(stage, state), 'cross_check'))) {
    if (stage.isCurrent(state)) return 'interrupted'
    // Whoever wrote on has read the draft, and no further page comes for it.
    await finishChecks(stage, state, 'hold')
    hearSeats(stage, state).catch(() => {})
    return 'done'
  }
  const setAside = hasPages(stage, state) ? takeChecks(state, blind) : []
  try {
    if (setAside.length > 0 && (await askMissingChecks(stage, state)) === 'interrupted') return 'interrupted'
  } finally {
    for (const check of setAside) state.crossChecks[check.reviewer] ??= check
  }
  await finishChecks(stage, state, setAside.length > 0 ? 'hold' : 'keep')
  return 'done'
}

function takeChecks(state: VersionState, reviewers: readonly SeatSlot[]): CrossCheckRecord[] {
  const taken = present(state.crossChecks).filter((check) => reviewers.includes(check.reviewer))
  for (const { reviewer } of taken) delete state.crossChecks[reviewer]
  return taken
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
export async function missingChecks(
  stage: Stage,
  state: VersionState,
  reviewers: readonly SeatSlot[],
): Promise<PhaseCall<Landed>[]> {
  const missing = withoutCheck(state, reviewers).filter((slot) => !hasDeclined(stage, state, slot))
  if (missing.length === 0) return []
  const named = sourcesNamedIn(state)
  const pages = await stage.registry.seatSources(state.snapshot.questionVersion, { named })
  const mode = checkMode(state)
  const calls = await Promise.all(
    missing.map((slot) =>
      checkCall(stage, state, slot, pages, mode, replyShapeOf(state, slot, 'cross_check')),
    ),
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
