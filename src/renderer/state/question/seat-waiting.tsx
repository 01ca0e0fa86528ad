/** The countdown behind a seat's state while its vendor is rate-limiting. */
import { useSyncExternalStore } from 'react'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatStateRow } from '../../selectors/seat-rows'
import { useTranslation } from '../../texts/i18n'
import { useNow } from '../use-now'
import { type SeatWaitNote, subscribe, waitNoteOf } from './wait-notes'

const COUNTDOWN_TICK_MS = 250

/** Whole seconds left of the seat's wait, or null. Without the caller's clock it ticks by itself. */
export function useSeatWaitSeconds(
  questionId: string,
  questionVersion: number,
  row: SeatStateRow,
  now?: number,
): number | null {
  const note = useSyncExternalStore(subscribe, () => waitNoteOf(questionId, row.slot))
  const applies = note !== undefined && note.version === questionVersion && concernsRunningCall(note, row)
  const leftMs = applies ? note.until - (now ?? Date.now()) : 0
  useNow(leftMs > 0 && now === undefined, COUNTDOWN_TICK_MS)
  return leftMs > 0 ? Math.ceil(leftMs / 1000) : null
}

function concernsRunningCall(note: SeatWaitNote, { startedAt, endedAt }: SeatStateRow): boolean {
  return startedAt !== null && endedAt === null && startedAt <= note.at
}

type Props = { readonly view: QuestionView; readonly row: SeatStateRow; readonly now?: number }

export function ChatSeatWaiting({ view, row, now }: Props) {
  const { t } = useTranslation()
  const seconds = useSeatWaitSeconds(view.questionId, view.run.questionVersion, row, now)
  if (seconds === null) return null
  return (
    <span aria-live="off">
      {t('chat.dot')}
      {t('chat.stream.rateLimitWait', { n: seconds, count: seconds })}
    </span>
  )
}
