/**
 * Finishes the checks of a draft that the user has read before writing on. They may not have begun when the message came, and
 * the network, a stop or the end of the application may have cut them.
 */
import type { VersionState } from '../../../../shared/question/version-state'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { isToBeChecked } from '../../../../shared/rules/what-was-read'
import { onStageLanding } from './answers/landing'
import { missingChecks } from './check-step'
import { finishChecks } from './checks/finish-checks'
import { askLastWords, seatsToAsk } from './checks/last-word'
import type { EngineView } from './engine-view'
import { historyLayOut } from './layout'

/** The latest attempt for each draft. The next one waits for it, so that nothing is asked for twice. */
const attempts = new WeakMap<VersionState, Promise<void>>()

/**
 * Runs beside the next answer. No step waits for it, so the last answer may have been finished before the drafts ahead of it
 * were checked: these get another attempt.
 */
export function finishOvertaken(engine: EngineView): void {
  const { history } = engine
  const lastFinished = history.findLastIndex(({ committed }) => committed)
  const oneBefore = history.slice(0, lastFinished).findLastIndex(({ committed }) => committed)
  for (const version of history.slice(oneBefore + 1)) {
    if (!isToBeChecked(version)) continue
    const earlier = attempts.get(version) ?? Promise.resolve()
    // After a failure the draft stays as it is until the next attempt.
    const attempt = earlier.then(() => finishDraft(engine, version)).catch(() => {})
    attempts.set(version, attempt)
  }
}

async function finishDraft(engine: EngineView, version: VersionState): Promise<void> {
  const { runner, hearings } = engine
  const earlier = hearings.get(version)
  // Waited for twice: the judges are asked when the last check ends, so their calls begin only then.
  await runner.ended(version)
  await hearings.get(version)?.end
  await runner.ended(version)
  // What was asked before this attempt may have been cut, and is asked again.
  if (hearings.get(version) === earlier) hearings.delete(version)
  if (version.checked === null) {
    const calls = await missingChecks(engine, version, SEAT_SLOTS)
    await Promise.all(
      calls.map((call) =>
        runner.runAside(version, call, (...reply) => onStageLanding(engine, version, ...reply)),
      ),
    )
    // Both checks may have been in before, and have waited for pages that do not come any more.
    await finishChecks(engine, version, 'hold')
    await historyLayOut(engine, version)
  }
  await askLastWords(engine, version)
  await runner.ended(version)
  // What the spend cap has kept from starting is not awaited any more.
  if (version.checked === null) runner.holdAtLine(version, 'cross_check')
  else if (seatsToAsk(engine, version).length > 0) runner.holdAtLine(version, 'source_confirm')
}
