/** Why the helper cannot serve. */
import { CloudError } from '../protocol/cloud-error'

/** The words that may be logged: our own, and those we know of the helper. Another could hold anything. */
export const UNAVAILABLE_REASONS = [
  'notInstalled',
  'spawnFailed',
  'exitedBeforeHello',
  'exited',
  'circuitOpen',
  'restartBackoff',
  'disposed',
  'helloTimeout',
  'badHello',
  'oversizeLine',
  'stdinError',
  'tooManyBadFrames',
  'timeout',
  'missingEntitlement',
  'badContainer',
  'permissionFailure',
  'incompatibleVersion',
] as const

export type UnavailableReason = (typeof UNAVAILABLE_REASONS)[number]

export function unavailable(reason: UnavailableReason): CloudError {
  return new CloudError('helperUnavailable', reason)
}
