/**
 * What the checks lack of a draft that the user has written on after. They may not have begun when the message came, and the
 * network, a stop or the end of the application may have cut them.
 */
import type { VersionState } from '../../../../../shared/question/version-state'
import { SEAT_SLOTS } from '../../../../../shared/question/vocabulary'
import { careOfDraft } from '../../../../../shared/rules/what-was-read'
import { onStageLanding } from '../answers/landing'
import { historyLayOut } from '../layout'
import type { Stage } from '../stage'
import { missingChecks } from './cross-check'
import { finishChecks } from './finish-checks'
import { hearAuthors } from './last-word'

/** The latest attempt for each draft. The next one waits for it, so that nothing is asked for twice. */
const attempts = new WeakMap<VersionState, Promise<void>>()

/** Beside the next answer, for the drafts since the last finished one. No step waits for it. */
export function finishOvertaken(stage: Stage): void {
  const { history, runner } = stage
  const lastFinished = history.findLastIndex(({ committed }) => committed)
  for (const state of history.slice(lastFinished + 1)) {
    // From here on the next prompts say that it is unchecked: only the user raises the line.
    if (careOfDraft(state) === 'check' && runner.isHeldAtLine(state)) state.stoppedBy = 'spend'
    if (careOfDraft(state) !== 'check') continue
    const finish = () => finishDraft(stage, state)
    // After a failure the draft stays as it is until the next attempt.
    attempts.set(
      state,
      (attempts.get(state) ?? Promise.resolve()).then(finish).catch(() => {}),
    )
  }
}

async function finishDraft(stage: Stage, state: VersionState): Promise<void> {
  const { runner, hearings } = stage
  await runner.ended(state)
  // Whoever has just declined to check it would do so again.
  if (careOfDraft(state) !== 'check') return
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
  // The authors may be under way by now. Who has spoken is not asked again, whatever was made of it.
  await hearings.get(state)
  await runner.ended(state)
  const calls = runner.callsOf(state)
  const areHeard =
    calls.some(({ phase }) => phase === 'source_confirm') &&
    calls.every(({ outcome }) => outcome === 'completed')
  if (areHeard) return
  hearings.delete(state)
  await hearAuthors(stage, state)
}
