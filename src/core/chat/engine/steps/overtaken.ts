/**
 * What the checks lack of a draft that the user has written on after. They may not have begun when the message came, and the
 * network, a stop or the end of the application may have cut them.
 */
import type { VersionState } from '../../../../shared/question/version-state'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { isToBeChecked } from '../../../../shared/rules/what-was-read'
import { onStageLanding } from './answers/landing'
import { missingChecks } from './check-step'
import { finishChecks } from './checks/finish-checks'
import { askLastWords } from './checks/last-word'
import { historyLayOut } from './layout'
import type { Stage } from './stage'

/** The latest attempt for each draft. The next one waits for it, so that nothing is asked for twice. */
const attempts = new WeakMap<VersionState, Promise<void>>()

/**
 * Beside the next answer. No step waits for it, so the last finished answer may have come before its end: the drafts before
 * that one get another attempt.
 */
export function finishOvertaken(stage: Stage): void {
  const { history } = stage
  const lastFinished = history.findLastIndex(({ committed }) => committed)
  const oneBefore = history.slice(0, lastFinished).findLastIndex(({ committed }) => committed)
  for (const state of history.slice(oneBefore + 1)) {
    if (!isToBeChecked(state)) continue
    const earlier = attempts.get(state) ?? Promise.resolve()
    // After a failure the draft stays as it is until the next attempt.
    const attempt = earlier.then(() => finishDraft(stage, state)).catch(() => {})
    attempts.set(state, attempt)
  }
}

async function finishDraft(stage: Stage, state: VersionState): Promise<void> {
  const { runner, hearings } = stage
  const earlier = hearings.get(state)
  // Twice: with the last check that ends, the authors are asked, whose calls begin only then.
  await runner.ended(state)
  await hearings.get(state)?.end
  await runner.ended(state)
  // What was asked before this attempt may have been cut, and is asked again.
  if (hearings.get(state) === earlier) hearings.delete(state)
  if (state.checked === null) {
    const calls = await missingChecks(stage, state, SEAT_SLOTS)
    await Promise.all(
      calls.map((call) =>
        runner.runAside(state, call, (...landed) => onStageLanding(stage, state, ...landed)),
      ),
    )
    // Both may have been in before, and waited for pages that come no more.
    await finishChecks(stage, state, 'hold')
    await historyLayOut(stage, state)
  }
  await askLastWords(stage, state)
}
