/** The messages that the user has sent and that no version has taken in yet. */
import { use } from 'react'
import type { UserMessage } from '../../../shared/question/snapshot'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import { classNames } from '../../controls/class-names'
import { ChatRoomContext } from '../../state/question/refusals'
import { useTranslation } from '../../texts/i18n'
import { Bubble, MaterialsLine, TimedLine } from './said'
import type { NewestProps } from './use-newest-turn'

export type InterruptProgress = 'sending' | 'escalated'

/** With `newest` nothing runs that the messages would have to wait for: they begin a turn. */
type PendingProps = NewestProps & {
  readonly view: QuestionView
  readonly messages: readonly UserMessage[]
  readonly interrupt: InterruptProgress | null
  readonly onInterrupt: () => void
}

export function Pending({ view, messages, newest, interrupt, onInterrupt }: PendingProps) {
  const { t } = useTranslation()
  const { resumable } = use(ChatRoomContext)
  const last = messages.at(-1)
  if (last === undefined) return null
  const fate = fateOf(view, resumable, interrupt)
  const key = fate !== 'heldClosed' && view.tier === 'single' ? (`${fate}Single` as const) : fate
  return (
    <div className={classNames('said', newest && 'is-newest')} ref={newest}>
      {messages.map(({ id, text }) => (
        <Bubble key={id} text={text} />
      ))}
      <MaterialsLine view={view} version={view.snapshot.questionVersion} />
      {!newest && (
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
