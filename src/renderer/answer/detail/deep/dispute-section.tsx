/** Where the two seats disagree: each one's stance, side by side, and what would settle it. */
import type { StructureDisagreement } from '../../../../shared/question/answer/deep-structure'
import { useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { Fields, Section } from '../../marks/section'
import { seatKeyOf, seatProduct } from '../../model/seats'
import { citedOf } from '../cited'
import { disputeKey } from '../detail-state'
import type { DeepProps } from './deep-props'
import { disputeNote, stanceText } from './outline'
import '../../marks/voices.css'

export function DisputeSection(props: DeepProps) {
  const { t } = useTranslation()
  const { disagreements } = props.structure
  return (
    <Section
      id={props.detail.idOf('dispute')}
      name="dispute"
      title={t('chat.detail.disputes')}
      tagged
      meta={t('chat.detail.disputesMeta', { n: disagreements.length })}
    >
      {disagreements.map((disagreement) => (
        <Disagreement key={disagreement.id} {...props} disagreement={disagreement} />
      ))}
      <p className="note">{disputeNote(t, disagreements)}</p>
    </Section>
  )
}

function Disagreement({
  disagreement,
  ...props
}: DeepProps & { readonly disagreement: StructureDisagreement }) {
  const { view, version, detail } = props
  const { t } = useTranslation()
  const { inline } = citedOf(props)
  return (
    <div id={detail.idOf(disputeKey(disagreement.id))} className="disagreement" tabIndex={-1}>
      <h5>{inline(disagreement.question)}</h5>
      <div className="sides">
        {disagreement.stances.map((stance) => (
          <figure key={stance.slot} className="voice" data-seat={seatKeyOf(view, version, stance.slot)}>
            <figcaption>
              <b>{seatProduct(view, version, stance.slot)}</b>{' '}
              {inline(dotted(t, [stance.label, !stance.verbatim && t('chat.detail.dispute.paraphrase')]))}
            </figcaption>
            <blockquote>{inline(stanceText(t, stance))}</blockquote>
          </figure>
        ))}
      </div>
      <Fields rows={[[t('chat.detail.dispute.settle'), inline(disagreement.settledBy)]]} />
    </div>
  )
}
