/** The small numbered button that leads from a statement to its source. */
import { classNames } from '../../controls/class-names'
import { citeText, sourceNumber } from '../../selectors/sources/links'
import { useTranslation } from '../../texts/i18n'
import './cite.css'

type Props = {
  readonly sourceId: string
  readonly warn: boolean
  readonly onCite: (sourceId: string) => void
}

/**
 * Where no number can be read from the id, the spoken label names the id itself, so the button
 * never goes without a name. A click hands back the whole id, not the number that is shown.
 */
export function Cite({ sourceId, warn, onCite }: Props) {
  const { t } = useTranslation()
  return (
    <button
      type="button"
      className={classNames('chat-cite', warn && 'chat-cite--warn')}
      aria-label={t('chat.source.open', { n: sourceNumber(sourceId) ?? sourceId })}
      onClick={() => onCite(sourceId)}
    >
      {citeText(sourceId)}
    </button>
  )
}
