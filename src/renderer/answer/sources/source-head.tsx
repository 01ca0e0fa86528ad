/** How every row of a source begins: its number, its title and the line under it. */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { QuestionView } from '../../../shared/question/view'
import { classNames } from '../../controls/class-names'
import { sourcePageUrl } from '../../selectors/sources/source-addresses'
import type { SourceItem } from '../../selectors/sources/source-items'
import { sourceSub } from '../../texts/labels/sources'
import { ChatLink } from './chat-link'
import './source-head.css'

type Props = {
  readonly view: QuestionView
  readonly item: SourceItem
  /** Stands at the end of the line under the title. */
  readonly children?: ReactNode
}

/** The first two cells of an element of the class "source". */
export function SourceHead({ view, item, children }: Props) {
  const { t } = useTranslation()
  const { record } = item.source
  return (
    <>
      <span className={classNames('source__n', item.number === null && 'is-muted')}>
        {item.number === null ? t('chat.source.noNumber') : `[${item.number}]`}
      </span>
      <div>
        <div className="source__title">
          <ChatLink url={record.status === 'fetched' ? sourcePageUrl(record) : null} className="source__link">
            {record.title || <code>{record.finalUrl ?? record.requestUrl}</code>}
          </ChatLink>
        </div>
        <div className="source__sub">
          {sourceSub(t, view, item)}
          {children}
        </div>
      </div>
    </>
  )
}
