/** What the last re-check of a deep answer left open, or that there was none. Both deep layouts end with it. */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import { inOrder } from '../../controls/in-order'
import { Notice } from '../../controls/notice'
import { StateText } from '../../controls/signs'
import { useTranslation } from '../../texts/i18n'
import { reservationText } from '../../texts/labels/checks'
import './reservations.css'

export function Reservations({ answer }: { readonly answer: DeepAnswer }) {
  const { t } = useTranslation()
  if (answer.review === 'missing') return <Notice tone="warn">{t('chat.deep.unreviewed')}</Notice>
  if (answer.reservations.length === 0) return null
  return (
    <div className="reservations stack">
      <h4 className="label">{t('chat.deep.reservations')}</h4>
      <ul className="stack">
        {inOrder(answer.reservations, (reservation) => (
          <li>
            <StateText state="warn">{reservationText(t, reservation)}</StateText>
          </li>
        ))}
      </ul>
    </div>
  )
}
