/** The messages that the user has sent and that no version has taken in yet. */
import { use } from 'react'
import type { UserMessage } from '../../../shared/question/snapshot'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import { ChatRoomContext } from '../../state/question/refusals'
import { useTranslation } from '../../texts/i18n'
import { Bubble, MaterialsLine, TimedLine } from './said'

export type InterruptProgress = 'sending' | 'escalated'

type PendingProps = {
  readonly view: QuestionView
  readonly messages: readonly UserMessage[]
  /** Nothing runs that they would have to wait for. */
  readonly isNext: boolean
  readonly interrupt: InterruptProgress | null
  readonly onInterrupt: () => void
}

export function Pending({ view, messages, isNext, interrupt, onInterrupt }: PendingProps) {
  const { t } = useTranslation()
  const { resumable } = use(ChatRoomContext)
  const last = messages.at(-1)
  if (last === undefined) return null
  const fate = fateOf(view, resumable, interrupt)
  const key = fate !== 'heldClosed' && view.tier === 'single' ? (`${fate}Single` as const) : fate
  return (
    <div className="said">
      {messages.map(({ id, text }) => (
        <Bubble key={id} text={text} />
      ))}
      <MaterialsLine view={view} version={view.snapshot.questionVersion} />
      {!isNext && (
        <TimedLine at={last.at}>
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
      )}
    </div>
  )
}

function fateOf({ run }: QuestionView, resumable: boolean, interrupt: InterruptProgress | null) {
  if (run.status === 'running') return interrupt === 'escalated' ? 'escalated' : 'received'
  if (!resumable) return 'heldClosed'
  return run.status === 'failed' ? 'heldFailed' : 'heldStopped'
}
