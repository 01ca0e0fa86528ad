/** The proposals of a deep answer, as numbered folds. */
import type { StructureProposal } from '../../../../shared/question/answer/deep-structure'
import { LinkButton } from '../../../controls/button'
import { Fold, FoldRow } from '../../../controls/fold'
import { useTranslation } from '../../../texts/i18n'
import { clauses } from '../../../texts/labels/dotted'
import { Origin } from '../../marks/origin'
import { originOf } from '../../marks/origin-mark'
import { Fields, Section } from '../../marks/section'
import { paragraphCorrections } from '../../model/claim-notes'
import { citedOf } from '../cited'
import { disputeKey, foldOf, planKey } from '../detail-state'
import type { DeepProps } from './deep-props'
import { ItemNumber } from './item-number'
import { JumpLink } from './jump-link'
import { planFields } from './outline'

type PlanProps = DeepProps & { readonly proposal: StructureProposal }

export function PlansSection(props: DeepProps) {
  const { structure, detail } = props
  const { t } = useTranslation()
  const keys = structure.proposals.map(({ id }) => planKey(id))
  const allOpen = keys.every(detail.isOpen)
  const toggleAll = (
    <LinkButton onClick={() => detail.setMany(keys, !allOpen)}>
      {t(allOpen ? 'chat.detail.collapseAll' : 'chat.detail.expandAll')}
    </LinkButton>
  )
  return (
    <Section
      id={detail.idOf('plans')}
      name="plans"
      title={t('chat.detail.plans')}
      tagged
      meta={keys.length > 1 ? t('chat.detail.plansMeta', { n: keys.length }) : undefined}
      action={keys.length > 1 ? toggleAll : undefined}
    >
      <div>
        {structure.proposals.map((proposal, place) => (
          <PlanRow key={proposal.id} {...props} proposal={proposal} n={place + 1} />
        ))}
      </div>
    </Section>
  )
}

export function PlanRow({ n, ...props }: PlanProps & { readonly n: number }) {
  const { view, version, detail, proposal } = props
  const { t } = useTranslation()
  const { inline, prose } = citedOf(props, proposal.claimIds)
  const title = (
    <>
      <ItemNumber n={n} />
      {inline(proposal.name)}
    </>
  )
  const summary = (
    <span className="plan__summary">
      {inline(proposal.summary)} <DisputeLink {...props} />
    </span>
  )
  const row = <FoldRow title={title} mark={<Origin mark={originOf(t, view, version, proposal.origin)} />} />
  return (
    <Fold {...foldOf(detail, planKey(proposal.id))} className="plan" row={row} subline={summary}>
      <Fields rows={planFields(t, proposal).map(([label, text]) => [label, prose(text)])} />
      <SynthesisNote {...props} />
    </Fold>
  )
}

function DisputeLink({ structure, detail, proposal }: PlanProps) {
  const { t } = useTranslation()
  const [disagreement] = proposal.disagreementIds.flatMap(
    (wanted) => structure.disagreements.find(({ id }) => id === wanted) ?? [],
  )
  if (disagreement === undefined) return null
  const { id, topic } = disagreement
  return (
    <JumpLink detail={detail} to={disputeKey(id)} className="mark is-warn">
      {topic ? t('chat.detail.plan.disputedTopic', { topic }) : t('chat.detail.plan.disputed')}
    </JumpLink>
  )
}

function SynthesisNote(props: PlanProps) {
  const { view, version, proposal } = props
  const { t } = useTranslation()
  const { origin, mergeNote } = proposal
  const note = clauses(t, [mergeNote, ...paragraphCorrections(t, view, version, proposal)])
  if (note === '') return null
  return (
    <p className="note">
      {citedOf(props).inline(
        origin === 'synthesis' && mergeNote ? t('chat.detail.plan.merged', { note }) : note,
      )}
    </p>
  )
}
