import { errorCode } from '../../shared/basics/error-code'

const CODES: readonly (string | undefined)[] = ['ENOSPC', 'EDQUOT']

/** Whether a failure, or what caused it, comes of a disk without room, or of a user's used-up share of it. */
export function isDiskFull(error: unknown): boolean {
  return CODES.includes(errorCode(error)) || (error instanceof Error && isDiskFull(error.cause))
}
