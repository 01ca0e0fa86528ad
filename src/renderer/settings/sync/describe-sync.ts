/** What the sync settings show for a status. */
import type { SyncView } from '../../../shared/ipc/answers'
import type { Language } from '../../../shared/question/vocabulary'
import type { SyncCopyKey } from './sync-copy'

/** Null stands for a line that is left out. */
export type SyncSectionRows = {
  readonly checked: boolean
  /**
   * True for any `degraded` value, whether sync is on or off.
   */
  readonly switchLocked: boolean
  readonly state: SyncCopyKey
  readonly reason: SyncCopyKey | null
  readonly degraded: SyncCopyKey | null
  readonly needsUpdate: boolean
  /**
   * Shown as 0 while sync is on; while it is off, only a queue that is not empty is shown.
   */
  readonly pending: number | null
  readonly tooLarge: number | null
  /**
   * `'none'` says that no cycle has ended well yet, while null drops the line.
   */
  readonly lastOk: { readonly at: number } | 'none' | null
  readonly syncNow: 'hidden' | 'off' | 'on'
  readonly accept: boolean
}

/**
 * Derives all rows from one status, without state of its own. With sync off, `pending: 3` still
 * gives 3, but `tooLarge: 2` gives null.
 */
export function describeSync(view: SyncView): SyncSectionRows {
  const { enabled, state, degraded, pending, tooLarge } = view
  return {
    checked: enabled,
    switchLocked: degraded !== null,
    state: `sync.state.${state}`,
    reason: reasonOf(view),
    degraded: degraded === null ? null : `sync.degraded.${degraded}`,
    needsUpdate: view.needsUpdate,
    pending: enabled || pending > 0 ? pending : null,
    tooLarge: enabled && tooLarge > 0 ? tooLarge : null,
    lastOk: lastOkOf(view),
    syncNow: syncNowOf(view),
    accept: enabled && state === 'accountChanged',
  }
}

/**
 * A known kind wins in whatever state, so a `backoff` with `network` shows it. Without a kind,
 * only `error` gets a line.
 */
function reasonOf({ state, errorKind }: SyncView): SyncCopyKey | null {
  if (errorKind !== null) return `sync.error.${errorKind}`
  return state === 'error' ? 'sync.error.none' : null
}

/**
 * Compared with null, so a time of 0 still counts as a reading.
 */
function lastOkOf({ enabled, lastOkAtMs }: SyncView): SyncSectionRows['lastOk'] {
  if (lastOkAtMs !== null) return { at: lastOkAtMs }
  return enabled ? 'none' : null
}

function syncNowOf({ enabled, state }: SyncView): SyncSectionRows['syncNow'] {
  if (!enabled) return 'hidden'
  return state === 'busy' || state === 'backoff' ? 'off' : 'on'
}

export type FormatTime = (ms: number, language: Language) => string | undefined

/**
 * A number outside the range of `Date` gives an invalid date, which would otherwise print as
 * "Invalid Date".
 */
export const formatSyncTime: FormatTime = (ms, language) => {
  const date = new Date(ms)
  return Number.isNaN(date.getTime()) ? undefined : date.toLocaleString(language === 'zh' ? 'zh-CN' : 'en-AU')
}
