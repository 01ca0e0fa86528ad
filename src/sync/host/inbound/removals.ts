/** Removes what is left here of questions that sync holds as deleted. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { isQuestionId } from '../../records/state'
import { attempt, failureOf } from '../failure'
import type { InboundPorts } from './ports'

/** Never fails; a question that cannot be removed stays pending. A damaged file is left where it is. */
export async function removeTombstoned(ports: InboundPorts): Promise<void> {
  const { pendingRemovals, library } = ports
  for (const questionId of [...pendingRemovals]) {
    await nextTurn()
    if (ports.stopped()) return
    if (!pendingRemovals.delete(questionId) || !isQuestionId(questionId)) continue
    const { state } = library.readState(questionId)
    if (state === 'view') await remove(ports, questionId)
    else if (state === 'absent') dropLeftFiling(ports, questionId)
  }
}

async function remove(ports: InboundPorts, questionId: string): Promise<void> {
  ports.remoteRemoving.add(questionId)
  try {
    await ports.removeQuestion(questionId)
    ports.notify({ questionId, removed: true })
  } catch (error) {
    ports.log('question not removed after a remote delete', { questionId, ...failureOf(error) })
    ports.pendingRemovals.add(questionId)
  } finally {
    ports.remoteRemoving.delete(questionId)
  }
}

/** A crash between a removal and the dropping of its filing would leave the folder's count wrong for good. */
function dropLeftFiling({ folders, log, notifyFolders }: InboundPorts, questionId: string): void {
  const dropped = attempt(
    log,
    'folder filing not dropped after a delete',
    () => folders.degraded() === null && folders.forget(questionId),
  )
  if (dropped) notifyFolders()
}
