/**
 * An ask that was killed while it read its files left their texts in a folder that no list shows. The sweep finds
 * such folders at the next start.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { errorClassOf } from '../../../../shared/basics/error-class'
import { errorCode } from '../../../../shared/basics/error-code'
import {
  removeSeatWorkspaces,
  removeUnsavedQuestionDirectory,
  UNSAVED_FILE,
} from '../../store/question-folders'
import type { ServiceCore } from '../service-core'

/** Leaves a folder alone that an ask of this run has made, or that no ask has left behind. */
export function removeLeftover({ store, deps, begun }: ServiceCore, questionId: string): void {
  const directory = join(store.root, questionId)
  if (begun.has(questionId) || !existsSync(join(directory, UNSAVED_FILE))) return
  // The question's file may have arrived since the sweep looked for it.
  if (store.readOutcome(questionId).state !== 'absent') return
  try {
    removeSeatWorkspaces(deps.userData, questionId)
    removeUnsavedQuestionDirectory(store.root, questionId, directory)
  } catch (error) {
    const cause = errorCode(error) ?? errorClassOf(error)
    deps.log('chat unsaved question cleanup failed', { questionId, cause })
  }
}
