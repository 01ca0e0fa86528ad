/** Deletes a question for good, whether it runs, is being revived, has actions waiting or only lies on disk. */
import { join } from 'node:path'
import { removeSeatWorkspaces } from '../../store/question-folders'
import { assertId } from '../../store/question-id'
import { disposeBroker } from '../live/authorize'
import { retire } from '../live/run'
import { closeSeats } from '../live/seats'
import type { ServiceCore } from '../service-core'

export async function removeQuestion(
  service: ServiceCore,
  questionId: string,
): Promise<{ readonly deleted: boolean }> {
  assertId(questionId)
  // First of all: from here on every other flow of this question ends at its next check, and starts nothing.
  service.removed.add(questionId)
  const { deps, store } = service
  const live = service.live.get(questionId)
  const sourcesClosed = deps.sourcePort?.invalidateQuestion(live?.directory ?? join(store.root, questionId))
  if (live !== undefined) retire(live)

  await Promise.allSettled([
    sourcesClosed,
    service.reviving.get(questionId),
    service.actions.ended(questionId),
    live &&
      Promise.all([closeSeats(live), live.running, service.writes.ended(questionId)]).then(() =>
        disposeBroker(live),
      ),
  ])
  service.live.delete(questionId)
  // A register that could not be closed might write into the folder again.
  await sourcesClosed

  const deleted = store.remove(questionId)
  removeSeatWorkspaces(deps.userData, questionId)
  return { deleted }
}
