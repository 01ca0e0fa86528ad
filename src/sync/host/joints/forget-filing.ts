/** Takes a question that was deleted out of its folder. */
import { errorKindOf } from '../../error-kind'

/** Never throws: the question is gone already, and a filing that stays behind harms nobody. */
export function forgetFiling(
  folders: { forget(questionId: string): unknown } | undefined,
  questionId: string,
  log: (message: string, fields: Readonly<Record<string, unknown>>) => void,
): void {
  try {
    folders?.forget(questionId)
  } catch (error) {
    log('folder filing not dropped after a delete', { questionId, errorKind: errorKindOf(error) })
  }
}
