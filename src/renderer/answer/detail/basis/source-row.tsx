/** One source in the basis fold, with the one line that says how far it was verified. */
import { LinkButton } from '../../../controls/button'
import { classNames } from '../../../controls/class-names'
import { StateText } from '../../../controls/signs'
import type { SourceItem } from '../../../selectors/sources/source-items'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { fetchStatusText, quoteStatusKey } from '../../../texts/labels/sources'
import { SourceHead } from '../../sources/source-head'
import { type DetailProps, sourceKey } from '../detail-state'

type SourceState = { readonly text: string; readonly dot: 'ok' | 'warn' | 'none' }

/** Only a quote that stands in the page word for word earns the green dot. */
export function stateOf(t: Translate, { source: { record }, fetchTone, quote }: SourceItem): SourceState {
  if (record.status !== 'fetched') {
    return { text: fetchStatusText(t, record), dot: fetchTone === 'warn' ? 'warn' : 'none' }
  }
  if (quote === null) return { text: t('chat.source.noQuote'), dot: 'none' }
  return { text: t(quoteStatusKey(quote.status)), dot: quote.status === 'verbatim' ? 'ok' : 'warn' }
}

export function SourceRow({ view, version, item, detail }: DetailProps & { readonly item: SourceItem }) {
  const { t } = useTranslation()
  const { sourceId } = item
  const { panel } = detail
  const state = stateOf(t, item)
  return (
    <li
      id={detail.idOf(sourceKey(sourceId))}
      className={classNames('source', detail.focusedSource === sourceId && 'is-focused')}
      tabIndex={-1}
    >
      <SourceHead view={view} version={version} item={item}>
        {panel && (
          <>
            {t('chat.dot')}
            <LinkButton onClick={() => panel(sourceId)}>{t('chat.detail.sourcePanel')}</LinkButton>
          </>
        )}
      </SourceHead>
      <StateText className="source__state" state={state.dot}>
        {state.text}
      </StateText>
    </li>
  )
}
