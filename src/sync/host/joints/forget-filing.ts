/** Takes a question that was deleted out of its folder. */
import { errorKindOf } from '../../error-kind'
import type { SyncLog } from '../../log'

/** Never throws: the question is gone already, and its deletion must not look like a failure. */
export function forgetFiling(
  folders: { forget(questionId: string): unknown } | undefined,
  questionId: string,
  log: SyncLog,
): void {
  try {
    folders?.forget(questionId)
  } catch (error) {
    log('folder filing not dropped after a delete', { questionId, errorKind: errorKindOf(error) })
  }
}
