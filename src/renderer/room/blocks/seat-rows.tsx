/** One line for each seat: what it is doing, and for how long. */
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { Lamp } from '../../controls/signs'
import type { SeatStateRow } from '../../selectors/seat-rows'
import { ChatSeatWaiting } from '../../state/question/seat-waiting'
import { useNow } from '../../state/use-now'
import { useTranslation } from '../../texts/i18n'
import { seconds } from '../../texts/labels/figures'
import { seatStateText } from '../../texts/labels/progress'
import { seatName, seatShort } from '../../texts/labels/seat-names'
import './blocks.css'

type Props = {
  readonly view: QuestionView
  readonly rows: readonly SeatStateRow[]
  /** The caller's clock. Without it, the time of a running row ticks by itself. */
  readonly now?: number
}

/**
 * A row that a restart ended gets a note in place of its time, and one that has not started gets
 * neither. `now` only matters to a row without `endedAt`.
 */
export function SeatRows({ view, rows, now }: Props) {
  const { t } = useTranslation()
  return (
    <ul className="chat-seat-rows">
      {rows.map((row) => (
        <li key={row.slot}>
          <Lamp lamp={row.lamp} />
          <b>{seatName(view, row.slot)}</b>
          <span>
            {seatStateText(t, row, seatShort(view, otherSlot(row.slot)))}
            <ChatSeatWaiting view={view} row={row} now={now} />
          </span>
          {row.endedBy === 'app_restarted' ? (
            <span className="chat-seat-rows__unknown note">{t('chat.restart.consumptionUnknown')}</span>
          ) : (
            row.startedAt !== null && <Elapsed from={row.startedAt} until={row.endedAt ?? now} />
          )}
        </li>
      ))}
    </ul>
  )
}

/**
 * Shows `until - from`: 5000 ms reads as 5.0 s. An ended seat passes its `endedAt` and so stands
 * still, a running one the caller's clock.
 */
function Elapsed({ from, until }: { readonly from: number; readonly until: number | undefined }) {
  const { t } = useTranslation()
  // The hook is called in either case, as the order of hooks must not change between renders; its
  // argument says whether the time has to tick.
  const clock = useNow(until === undefined)
  return (
    <time className="note" aria-live="off">
      {t('chat.answer.elapsed', { s: seconds((until ?? clock) - from) })}
    </time>
  )
}
