/**
 * How every row of a source begins: its number, its title and the line under it. A page could call itself by another
 * site's name and claim that it was checked, so its own words never share a line with the program's.
 */
import type { ReactNode } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { classNames } from '../../controls/class-names'
import { citedAddress, sourcePageUrl } from '../../selectors/sources/source-addresses'
import type { SourceItem } from '../../selectors/sources/source-items'
import { useTranslation } from '../../texts/i18n'
import { sourceSub } from '../../texts/labels/sources'
import { seatProduct } from '../model/seats'
import { ChatLink } from './chat-link'
import './source-head.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly item: SourceItem
  /** Stands at the end of the line under the title. */
  readonly children?: ReactNode
}

/** The first two cells of an element of the class "source". */
export function SourceHead({ view, version, item, children }: Props) {
  const { t } = useTranslation()
  const { record } = item.source
  const isRead = record.status === 'fetched'
  return (
    <>
      <span className={classNames('source__n', item.number === null && 'is-muted')}>
        {item.number === null ? t('chat.source.noNumber') : `[${item.number}]`}
      </span>
      <div>
        <div className="source__title">
          <ChatLink url={isRead ? sourcePageUrl(record) : null} className="source__link">
            {(isRead && record.title) || <code>{citedAddress(record)}</code>}
          </ChatLink>
        </div>
        <div className="source__sub">
          {sourceSub(t, item, (slot) => seatProduct(view, version, slot))}
          {children}
        </div>
        {isRead && record.publisher && (
          <div className="source__sub truncate">
            {t('chat.source.callsItself', { name: record.publisher })}
          </div>
        )}
      </div>
    </>
  )
}
