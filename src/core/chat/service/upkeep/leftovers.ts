/**
 * An ask that was killed while it read its files left their texts in a folder that no list shows. The sweep finds
 * such folders at the next start.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { errorClassOf } from '../../../../shared/basics/error-class'
import { errorCode } from '../../../../shared/basics/error-code'
import { MATERIALS_DIRECTORY } from '../../../materials/intake/material-files'
import { SOURCES_DIRECTORY } from '../../../web/source-record'
import { QUESTION_FILE } from '../../store/question-file'
import { removeSeatWorkspaces, removeUnsavedQuestionDirectory } from '../../store/question-folders'
import type { ServiceCore } from '../service-core'

/** Leaves a folder alone that an ask of this run has made, or that holds anything an ask does not write. */
export function removeLeftover({ store, deps, begun }: ServiceCore, questionId: string): void {
  if (begun.has(questionId)) return
  const directory = join(store.root, questionId)
  try {
    if (!readdirSync(directory).every(isOfAnAsk)) return
    removeUnsavedQuestionDirectory(store.root, questionId, directory)
    removeSeatWorkspaces(deps.userData, questionId)
  } catch (error) {
    const cause = errorCode(error) ?? errorClassOf(error)
    deps.log('chat unsaved question cleanup failed', { questionId, cause })
  }
}

function isOfAnAsk(name: string): boolean {
  // A write that was cut leaves a temporary file.
  const isCutWrite = name.startsWith(`${QUESTION_FILE}.`) && name.endsWith('.tmp')
  return name === MATERIALS_DIRECTORY || name === SOURCES_DIRECTORY || isCutWrite
}
