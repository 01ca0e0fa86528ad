/** The messages that the user has sent and that no version has taken in yet. */
import { use, useEffect, useRef } from 'react'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import { currentVersion } from '../../selectors/version'
import { ChatRoomContext } from '../../state/question/refusals'
import { useTranslation } from '../../texts/i18n'
import { Bubble, MaterialsLine, TimedLine } from './said'

export type InterruptProgress = 'sending' | 'escalated'

type PendingProps = {
  readonly view: QuestionView
  readonly interrupt: InterruptProgress | null
  readonly onInterrupt: () => void
}

export function Pending({ view, interrupt, onInterrupt }: PendingProps) {
  const { t } = useTranslation()
  const { resumable } = use(ChatRoomContext)
  const block = useRef<HTMLDivElement>(null)
  const takenIn = new Set(currentVersion(view)?.snapshot.additions.map(({ id }) => id))
  const messages = view.snapshot.additions.filter(({ id }) => !takenIn.has(id))
  const last = messages.at(-1)

  // Below a long draft the message would arrive out of sight.
  const lastId = last?.id
  useEffect(() => {
    if (lastId !== undefined) block.current?.scrollIntoView({ block: 'nearest' })
  }, [lastId])

  if (last === undefined) return null
  const fate = fateOf(view, resumable, interrupt)
  const key = fate !== 'heldClosed' && view.tier === 'single' ? (`${fate}Single` as const) : fate
  return (
    <div className="said" ref={block}>
      {messages.map(({ id, text }) => (
        <Bubble key={id} text={text} />
      ))}
      <MaterialsLine view={view} version={view.snapshot.questionVersion} />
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
    </div>
  )
}

function fateOf({ run }: QuestionView, resumable: boolean, interrupt: InterruptProgress | null) {
  if (run.status === 'running') return interrupt === 'escalated' ? 'escalated' : 'received'
  if (!resumable) return 'heldClosed'
  return run.status === 'failed' ? 'heldFailed' : 'heldStopped'
}
