/** What can still be read of a question whose saved state cannot be trusted: its texts, without a source to open. */
import type { DegradedBlock, DegradedView } from '../../../shared/question/view'
import { ChatProse } from '../../answer/prose/chat-prose'
import { inline } from '../../answer/prose/inline'
import { inOrder } from '../../controls/in-order'
import { Notice } from '../../controls/notice'
import { useTranslation } from '../../texts/i18n'
import type { UnreadableReason } from '../shown-question'
import { Bubble } from './said'

type DegradedProps = { readonly degraded: DegradedView; readonly reason: UnreadableReason }

export function ChatDegraded({ degraded: { question, additions, answer }, reason }: DegradedProps) {
  const { t } = useTranslation()
  return (
    <>
      <div className="said">
        {inOrder([question, ...additions], (text) => (
          <Bubble text={text} />
        ))}
      </div>
      <Notice {...(reason !== 'other_device' && { tone: 'warn' })}>
        {t(`chat.restart.degraded.${reason}`)}
      </Notice>
      {answer.length > 0 && (
        <article className="chat-degraded">
          {inOrder(answer, (block, place) => (
            <Block block={block} headingBefore={answer[place - 1]?.heading} />
          ))}
        </article>
      )}
    </>
  )
}

type BlockProps = { readonly block: DegradedBlock; readonly headingBefore?: string | null }

/** Each claim of a quick answer is a block with its section's title; that is said once. */
function Block({ block: { heading, text, disputed }, headingBefore }: BlockProps) {
  const { t } = useTranslation()
  return (
    <section className="stack">
      {heading !== null && heading !== headingBefore && <h2 dir="auto">{inline(heading)}</h2>}
      {disputed && <span className="chat-degraded__mark is-warn">{t('chat.mark.disputed')}</span>}
      <ChatProse text={text} />
    </section>
  )
}
