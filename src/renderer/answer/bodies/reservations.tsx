/** What the last re-check of a deep answer left open, or that there was none. Both deep layouts end with it. */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import { inOrder } from '../../controls/in-order'
import { Notice } from '../../controls/notice'
import { StateText } from '../../controls/signs'
import { useTranslation } from '../../texts/i18n'
import { reservationLines } from '../model/reservations'
import { inline } from '../prose/inline'
import type { BodyProps } from './body-props'
import './reservations.css'

type Props = Pick<BodyProps, 'view' | 'version'> & { readonly answer: DeepAnswer }

export function Reservations({ view, version, answer }: Props) {
  const { t } = useTranslation()
  if (answer.review === 'missing') return <Notice tone="warn">{t('chat.deep.unreviewed')}</Notice>
  if (answer.reservations.length === 0) return null
  return (
    <div className="reservations stack">
      <h4 className="label">{t('chat.deep.reservations')}</h4>
      <ul className="stack">
        {inOrder(reservationLines(t, view, version, answer), (text) => (
          <li>
            <StateText state="warn">{inline(text)}</StateText>
          </li>
        ))}
      </ul>
    </div>
  )
}
