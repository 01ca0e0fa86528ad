/** The errors of attached files and workspace paths, told apart by a code word that is safe to log. */
import { basename } from 'node:path'
import type { MaterialView } from '../../shared/question/materials'

/** A file that cannot be taken. The message names the file, never the folders it lies in. */
export class AttachmentValidationError extends Error {
  override readonly name = 'AttachmentValidationError'

  constructor(
    readonly code: string,
    file: string,
  ) {
    super(`${code}: ${plainBaseName(file)}`)
  }
}

export class WorkspacePathError extends Error {
  override readonly name = 'WorkspacePathError'

  constructor(
    readonly code: string,
    detail: string,
  ) {
    super(`${code}: ${detail}`)
  }
}

/** At least one file of a batch was refused, so none of it was sent. */
export class ChatMaterialsRefusedError extends Error {
  override readonly name = 'ChatMaterialsRefusedError'

  /** `materials`: every file of the batch in input order, the readable ones too. */
  constructor(readonly materials: readonly MaterialView[]) {
    super('CHAT_MATERIALS_REJECTED')
  }
}

function plainBaseName(file: string): string {
  return basename(file).replace(/[\r\n\0]/g, '')
}
