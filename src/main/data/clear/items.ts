/** The pieces of local data that a clear knows by name, and what it reports of each. */

export const CLEAR_ITEM_IDS = [
  'chat',
  'chat-seats',
  'auto-resume',
  'chat-db',
  'folders',
  'settings',
  'keys',
  'logs',
  'last-breath',
  'crash-dumps',
  'web-storage',
] as const

/**
 * Derived from the list, so an id added there widens this type, the guard below and the ids that a
 * marker accepts.
 */
export type ClearItemId = (typeof CLEAR_ITEM_IDS)[number]

/**
 * Targets carry plain strings as ids, because extra targets bring names of their own.
 */
export function isClearItemId(id: string): id is ClearItemId {
  return CLEAR_ITEM_IDS.some((known) => known === id)
}

type FailureReason =
  | 'config_rejected'
  | 'not_allowed_path'
  | 'io'
  | 'not_regular_file'
  | 'not_a_directory'
  | 'readback_not_empty'
  | 'unsupported_extra'
  | 'stop_timed_out'

export type ClearItemResult = {
  readonly id: string
  readonly outcome: 'removed' | 'absent' | 'failed' | 'kept'
  readonly reason?: FailureReason | 'not_configured'
}

export function failed(id: string, reason: FailureReason): ClearItemResult {
  return { id, outcome: 'failed', reason }
}

/**
 * `removed` needs something to have been there: `removeFile` passes false for a missing file and
 * so answers `absent`.
 */
export function gone(id: string, wasThere: boolean): ClearItemResult {
  return { id, outcome: wasThere ? 'removed' : 'absent' }
}

export function hasFailed({ outcome }: ClearItemResult): boolean {
  return outcome === 'failed'
}
