/** What can still be read of a question whose saved state cannot be trusted: plain texts, and nothing to click. */
import type { DegradedBlock, DegradedView } from '../../../shared/question/view'
import { inOrder } from '../../controls/in-order'
import { Notice } from '../../controls/notice'
import { citesAsText } from '../../selectors/sources/links'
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
  const lines = citesAsText(text)
    .split(/\r?\n/)
    .filter((line) => line.trim() !== '')
  return (
    <section className="stack">
      {heading !== null && heading !== headingBefore && <h2>{citesAsText(heading)}</h2>}
      {disputed && <span className="chat-degraded__mark is-warn">{t('chat.mark.disputed')}</span>}
      {inOrder(lines, (line) => (
        <p>{line}</p>
      ))}
    </section>
  )
}
