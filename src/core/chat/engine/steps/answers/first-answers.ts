/** The first step of every version: each seat answers. The checks that start when an answer arrives run in it too. */
import type { VersionState } from '../../../../../shared/question/version-state'
import type { PhaseCall, StepResult } from '../../../runner/phase-call'
import { present } from '../../../version/version-state'
import type { AnswerOrCheck } from '../answer-or-check'
import type { EngineView } from '../engine-view'
import { takeFormatFailures } from '../legacy-shape'
import { isWritten, registerPages, registerUserUrls } from '../pages'
import { answerCalls, answerPhaseOf } from './answer-calls'
import { onStageLanding, sumUpResponses } from './landing'

export async function firstAnswers(engine: EngineView, version: VersionState): Promise<StepResult> {
  await registerKnownPages(engine, version)

  const calls = await answerCalls(engine, version)
  if (calls.length === 0) {
    sumUpResponses(engine, version)
    return 'done'
  }
  if ((await runCalls(engine, version, calls)).interrupted) return 'interrupted'

  if (version.snapshot.tier !== 'quick') {
    const retried = takeFormatFailures(engine, version, 'answer', answerPhaseOf(version))
    const retries = await answerCalls(engine, version, retried)
    if ((await runCalls(engine, version, retries)).interrupted) return 'interrupted'
  }
  return engine.seating.slots.every((slot) => version.initial[slot] !== undefined) ? 'done' : 'failed'
}

/** Runs the calls, and enters each answer or check into the version as it arrives. */
export function runCalls(
  engine: EngineView,
  version: VersionState,
  calls: readonly PhaseCall<AnswerOrCheck>[],
) {
  return engine.runner.run(version, calls, {
    after: (slot, value, group, producer) => onStageLanding(engine, version, slot, value, group, producer),
    detach: () => engine.detach(version),
  })
}

/**
 * The user's pages, and those of the answers that the version already holds: a stop or the end of the application
 * may have cut their loading. What is there is not fetched again.
 */
async function registerKnownPages(engine: EngineView, version: VersionState): Promise<void> {
  await registerUserUrls(engine, version)
  if (isWritten(version)) return
  for (const { candidateUrls } of present(version.initial)) {
    if (candidateUrls.length > 0) void registerPages(engine, version, candidateUrls, { keepLate: false })
  }
}
