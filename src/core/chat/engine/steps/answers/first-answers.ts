/** The first step of every version: each seat answers. The checks that the landing answers start run in it too. */
import type { VersionState } from '../../../../../shared/question/version-state'
import type { PhaseCall, StepResult } from '../../../runner/phase-call'
import { present } from '../../../version/version-state'
import type { Landed } from '../landed'
import { takeFormatFailures } from '../legacy-shape'
import { isWritten, registerPages, registerUserUrls } from '../pages'
import type { Stage } from '../stage'
import { answerCalls, answerPhaseOf } from './answer-calls'
import { onStageLanding, sumUpResponses } from './landing'

export async function firstAnswers(stage: Stage, state: VersionState): Promise<StepResult> {
  await registerKnownPages(stage, state)

  const calls = await answerCalls(stage, state)
  if (calls.length === 0) {
    sumUpResponses(stage, state)
    return 'done'
  }
  if ((await runLanding(stage, state, calls)).interrupted) return 'interrupted'

  if (state.snapshot.tier !== 'quick') {
    const retried = takeFormatFailures(stage, state, 'answer', answerPhaseOf(state))
    const retries = await answerCalls(stage, state, retried)
    if ((await runLanding(stage, state, retries)).interrupted) return 'interrupted'
  }
  return stage.seating.slots.every((slot) => state.initial[slot] !== undefined) ? 'done' : 'failed'
}

/** Runs calls whose values land in the version as they arrive. */
export function runLanding(stage: Stage, state: VersionState, calls: readonly PhaseCall<Landed>[]) {
  return stage.runner.run(state, calls, {
    after: (slot, value, group, producer) => onStageLanding(stage, state, slot, value, group, producer),
    detach: () => stage.detach(state),
  })
}

/**
 * The user's pages, and those of the answers that the version already holds: a stop or the end of the application
 * may have cut their loading. What is there is not fetched again.
 */
async function registerKnownPages(stage: Stage, state: VersionState): Promise<void> {
  await registerUserUrls(stage, state)
  if (isWritten(state)) return
  for (const { candidateUrls } of present(state.initial)) {
    if (candidateUrls.length > 0) void registerPages(stage, state, candidateUrls, { keepLate: false })
  }
}
