/** The error with which a stored question is refused a new run. */
import { errorCode } from '../../../../shared/basics/error-code'
import { RESTORE_REFUSAL_REASONS, type RestoreRefusalReason } from '../../../../shared/question/view'

/** It keeps the name "Error": behind any other name the window would not find the code word of its message. */
export class RestoreRefusal extends Error {
  constructor(
    readonly reason: RestoreRefusalReason,
    /** The code word of the rule that failed. */
    readonly check: string | null = null,
  ) {
    super(`CHAT_QUESTION_NOT_RESUMABLE: ${reason}`)
  }
}

export function refuseRestore(reason: RestoreRefusalReason, check: string | null = null): never {
  throw new RestoreRefusal(reason, check)
}

export type RefusalDetail = { readonly reason: RestoreRefusalReason; readonly code: string }

/** What may be logged of anything thrown while a question was checked: code words, never its content. */
export function refusalDetail(thrown: unknown): RefusalDetail {
  if (thrown instanceof RestoreRefusal) return { reason: thrown.reason, code: thrown.check ?? 'unspecified' }
  if (!(thrown instanceof Error)) return { reason: 'state_unreadable', code: 'exception_unknown' }

  const lastWords = thrown.message.split(': ').at(-1)
  const code = errorCode(thrown)
  return {
    reason: RESTORE_REFUSAL_REASONS.find((reason) => reason === lastWords) ?? 'state_unreadable',
    code: `exception_${thrown.constructor.name}${code === undefined ? '' : `_${code}`}`,
  }
}
