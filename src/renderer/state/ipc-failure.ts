/** What the window says about a request that failed. The text of the error behind it is never shown. */
import { isRecord } from '../../shared/basics/is-record'
import {
  FALLBACK_COPY,
  IPC_USER_FAILURE_KIND,
  type IpcUserFailure,
  sanitizeIpcError,
  validCode,
} from '../../shared/ipc/failure'
import { onThisDevice } from '../texts/labels/platform'

export function isIpcUserFailure(value: unknown): value is IpcUserFailure {
  if (!isRecord(value)) return false
  const { kind, message, code } = value
  return (
    kind === IPC_USER_FAILURE_KIND &&
    typeof message === 'string' &&
    message.trim() !== '' &&
    (code === undefined || (typeof code === 'string' && validCode(code)))
  )
}

/** The failure's own text; the caller's `fallback` where the failure has only the generic one. */
export function ipcErrorMessage(reason: unknown, language: string, fallback = ''): string {
  const { message } = isIpcUserFailure(reason) ? reason : sanitizeIpcError(reason, language)
  const generic = Object.values(FALLBACK_COPY).includes(message)
  return (generic && fallback.trim()) || onThisDevice(message)
}
