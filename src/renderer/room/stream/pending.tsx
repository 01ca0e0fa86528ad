/** What becomes of the messages that the user has sent and that no version has taken in yet. */
import { use } from 'react'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import { ChatRoomContext } from '../../state/question/refusals'
import { useTranslation } from '../../texts/i18n'
import { TimedLine } from './said'

export type InterruptProgress = 'sending' | 'escalated'

type PendingProps = {
  readonly view: QuestionView
  /** When the last of them was sent. */
  readonly at: number
  readonly interrupt: InterruptProgress | null
  readonly onInterrupt: () => void
}

export function Pending({ view, at, interrupt, onInterrupt }: PendingProps) {
  const { t } = useTranslation()
  const { resumable } = use(ChatRoomContext)
  const fate = fateOf(view, resumable, interrupt)
  const key = fate !== 'heldClosed' && view.tier === 'single' ? (`${fate}Single` as const) : fate
  return (
    <TimedLine at={at}>
      {t(`chat.interject.${key}`)}
      {fate === 'received' && (
        <>
          {t('chat.dot')}
          <LinkButton disabled={interrupt === 'sending'} onClick={onInterrupt}>
            {t('chat.interject.interrupt')}
          </LinkButton>
        </>
      )}
    </TimedLine>
  )
}

function fateOf({ run }: QuestionView, resumable: boolean, interrupt: InterruptProgress | null) {
  if (run.status === 'running') return interrupt === 'escalated' ? 'escalated' : 'received'
  if (!resumable) return 'heldClosed'
  return run.status === 'failed' ? 'heldFailed' : 'heldStopped'
}
