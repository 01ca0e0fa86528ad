/** What the user is told of an export or a clear that has ended. */
import type { DataCopyKey, DataCopyParams } from '../../../shared/data-copy'
import type { ClearResult, ExportResult } from '../../../shared/ipc/answers'

/**
 * `params` fills the counts in the text and is left out where the text has none.
 */
export type DataMessage = { readonly key: DataCopyKey; readonly params?: DataCopyParams }

/** A state that only a new start of the application ends. */
export type DataEnd = 'restarting' | 'stuck'

/**
 * Undefined means that nothing is to be said, as after a cancelled export. `stuck` matters only
 * for a failure whose phase is neither 'busy' nor 'export'.
 */
export function exportMessage(result: ExportResult, stuck: boolean): DataMessage | undefined {
  switch (result.status) {
    case 'canceled':
      return undefined
    case 'done':
      return { key: 'ui.export.done', params: { n: result.conversations } }
    case 'partial': {
      // Both kinds of loss are told as one number: one skipped and two unreadable entries give m =
      // 3.
      const m = result.skipped.length + result.unreadable.length
      return { key: 'ui.export.partial', params: { n: result.conversations, m } }
    }
    case 'failed':
      if (result.phase === 'busy') return { key: 'ui.clear.busy' }
      if (result.phase === 'export') return { key: 'ui.export.failed' }
      // While a clear is stuck, its own message is repeated, since that state also explains why
      // the export was blocked.
      return stuck ? endMessage('stuck') : { key: 'ui.export.blocked' }
  }
}

export function clearMessage(result: ClearResult): DataMessage | undefined {
  // The end is asked for first, so a stop that timed out gets its own text and not that of a
  // common failure.
  const end = clearEnd(result)
  if (end !== undefined) return endMessage(end)
  if (result.status === 'partial') return { key: 'ui.clear.partial' }
  if (result.status !== 'failed') return undefined
  return { key: result.phase === 'busy' ? 'ui.clear.busy' : 'ui.clear.failed' }
}

export function clearEnd(result: ClearResult): DataEnd | undefined {
  if (result.status === 'done') return 'restarting'
  // One item that timed out is enough, whatever the other items report.
  const stuck = result.status === 'failed' && result.items.some(({ reason }) => reason === 'stop_timed_out')
  return stuck ? 'stuck' : undefined
}

export function endMessage(end: DataEnd): DataMessage {
  return { key: end === 'restarting' ? 'ui.clear.done' : 'ui.clear.stopTimedOut' }
}

/**
 * Decides the tone of the line: a key not named here, the partial export among them, is shown as a
 * warning.
 */
export function isGoodNews({ key }: DataMessage): boolean {
  return key === 'ui.export.done' || key === 'ui.clear.done'
}
