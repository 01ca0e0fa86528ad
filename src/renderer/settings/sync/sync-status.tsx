/** The state of sync in words, with the buttons that belong to it. */
import type { ReactNode } from 'react'
import type { SyncView } from '../../../shared/ipc/answers'
import { useLanguage } from '../../texts/i18n'
import { describeSync, type FormatTime } from './describe-sync'
import { useSyncCopy } from './sync-copy'
import '../../controls/signs.css'

/** In the names of the shared dots; "none" is the empty ring. */
const DOT_TONE = {
  off: 'none',
  waiting: 'accent',
  ok: 'ok',
  noAccount: 'warn',
  accountChanged: 'warn',
  paused: 'warn',
  zoneLost: 'warn',
  busy: 'accent',
  backoff: 'warn',
  error: 'bad',
} as const satisfies Record<SyncView['state'], string>

type SyncStatusProps = {
  readonly view: SyncView
  readonly formatTime: FormatTime
  readonly children: ReactNode
}

/**
 * Draws what it is given and keeps no state of its own. `describeSync` picks copy keys and counts
 * from the view, and `text` turns them into words in the markup. The dot is the exception: it
 * takes its tone from the raw `view.state`, so a new state needs an entry in `DOT_TONE` too, which
 * its `satisfies` clause enforces.
 */
export function SyncStatus({ view, formatTime, children }: SyncStatusProps) {
  const text = useSyncCopy()
  const language = useLanguage()
  // Null means "draw no line" for `reason`, `degraded`, `pending` and `tooLarge`. The counts are
  // compared with null and not tested for truth, so a 0 would still be drawn.
  const { state, reason, degraded, needsUpdate, pending, tooLarge, lastOk } = describeSync(view)
  // `lastOk` has three shapes: null draws nothing, 'none' draws its own line, and an object
  // carries the moment in `at`. For the first two `time` is false, which React renders as nothing.
  const time = lastOk !== null && lastOk !== 'none' && formatTime(lastOk.at, language)

  return (
    <div className="card sync-status">
      <div className="sync-status__words">
        <p data-dot={DOT_TONE[view.state]} role="status">
          {text(state)}
        </p>
        {view.state === 'noAccount' && <p className="note">{text('sync.noAccount.hint')}</p>}
        {reason !== null && <p className="note">{text(reason)}</p>}
        {degraded !== null && <p className="note is-warn">{text(degraded)}</p>}
        {needsUpdate && <p className="note">{text('sync.needsUpdate')}</p>}
        {pending !== null && <p className="note">{text('sync.pending', { n: pending })}</p>}
        {tooLarge !== null && <p className="note">{text('sync.tooLarge', { n: tooLarge })}</p>}
        {lastOk === 'none' && <p className="note">{text('sync.lastOk.none')}</p>}
        {time && <p className="note">{text('sync.lastOk.at', { time })}</p>}
      </div>
      <div className="row">{children}</div>
    </div>
  )
}
