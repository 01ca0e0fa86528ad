/** A structured deep answer below its conclusion: contents, proposals, risks, disagreements, order, and the folds. */
import type { ReactNode } from 'react'
import { useTranslation } from '../../../texts/i18n'
import { Reservations } from '../../bodies/reservations'
import { Section } from '../../marks/section'
import { BasisFold } from '../basis/basis-fold'
import { RawFold } from '../raw-fold'
import type { DeepProps } from './deep-props'
import { DisputeSection } from './dispute-section'
import { OrderSection } from './order-section'
import { hasOrder, hasViews } from './outline'
import { PlansSection } from './plans-section'
import { PointList } from './point-list'
import { Toc } from './toc'
import '../detail.css'
import './deep-detail.css'

type DeepDetailProps = DeepProps & { readonly notices?: ReactNode; readonly media?: ReactNode }

export function DeepDetail({ notices, media, ...props }: DeepDetailProps) {
  const { view, version, answer, structure } = props
  return (
    <div className="chat-detail">
      <Toc {...props} />
      {media}
      {notices}
      {structure.proposals.length > 0 && <PlansSection {...props} />}
      {structure.risks.length > 0 && <RisksSection {...props} />}
      {structure.disagreements.length > 0 && <DisputeSection {...props} />}
      {hasOrder(structure) && <OrderSection {...props} />}
      {/* A reply that stands alone tells them right below it. */}
      {!answer.page && <Reservations view={view} version={version} answer={answer} />}
      <div>
        <BasisFold {...props} />
        <RawFold {...props} />
      </div>
    </div>
  )
}

function RisksSection(props: DeepProps) {
  const { t } = useTranslation()
  const { risks } = props.structure
  return (
    <Section
      id={props.detail.idOf('risks')}
      name="risks"
      title={t('chat.detail.risks')}
      tagged={hasViews(risks)}
    >
      <PointList {...props} items={risks} numbered />
    </Section>
  )
}
