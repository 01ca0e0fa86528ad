/** How the host's failures reach the log: by kind and code, since a message can quote the user's text or name. */
import type { Steps } from '../../core/tasks/steps'
import { errorCode } from '../../shared/basics/error-code'
import { errorKindOf } from '../error-kind'
import type { SyncLog } from '../log'

const SYSTEM_CODE = /^[A-Z][A-Z0-9_]{1,31}$/
const FOLDER_REFUSAL = /^folders_[a-z_]{1,30}$/

export function failureOf(error: unknown): { readonly errorKind: string; readonly code?: string } {
  const errorKind = errorKindOf(error)
  const code = errorCode(error) ?? ''
  if (SYSTEM_CODE.test(code)) return { errorKind, code }
  if (error instanceof Error && FOLDER_REFUSAL.test(error.message)) return { errorKind, code: error.message }
  return { errorKind }
}

/** For work whose failure must not end its caller's: logs it under the message, and answers undefined. */
export function attempt<Result>(log: SyncLog, message: string, work: () => Result): Result | undefined {
  try {
    return work()
  } catch (error) {
    log(message, failureOf(error))
    return undefined
  }
}

/** The same for work in steps. */
export function* attemptSteps<Result>(
  log: SyncLog,
  message: string,
  steps: Steps<Result>,
): Steps<Result | undefined> {
  try {
    return yield* steps
  } catch (error) {
    log(message, failureOf(error))
    return undefined
  }
}
