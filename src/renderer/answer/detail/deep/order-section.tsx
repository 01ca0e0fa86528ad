/** What to do when, and the three proposals to start with. */
import { noLinks } from '../../../selectors/sources/links'
import { LinkScope } from '../../../state/question/link-scope'
import { useTranslation } from '../../../texts/i18n'
import { Fields, Section } from '../../marks/section'
import { inline } from '../../prose/inline'
import { citedOf } from '../cited'
import { planKey } from '../detail-state'
import type { DeepProps } from './deep-props'
import { ItemNumber } from './item-number'
import { JumpLink } from './jump-link'
import { orderTitle, pickNote, topThreeRows } from './outline'

export function OrderSection(props: DeepProps) {
  const { structure, detail } = props
  const { t } = useTranslation()
  const cited = citedOf(props)
  const steps = structure.sequence.map(({ when, text }, place) => {
    const label = (
      <>
        <ItemNumber n={place + 1} />
        {cited.inline(when)}
      </>
    )
    return [label, cited.inline(text)] as const
  })
  return (
    <Section id={detail.idOf('order')} name="order" title={orderTitle(t, structure)} tagged>
      <Fields rows={steps} />
      <Picks {...props} />
    </Section>
  )
}

function Picks(props: DeepProps) {
  const { view, version, structure, detail } = props
  const { t } = useTranslation()
  const rows = topThreeRows(structure)
  if (rows.length === 0) return null
  const note = pickNote(t, view, version, rows)
  return (
    <div className="picks">
      <h5 className="label">{t('chat.detail.three.title')}</h5>
      <ol>
        {rows.map(({ n, proposal, reason }) => (
          <li key={proposal.id}>
            <ItemNumber n={n} />
            <JumpLink detail={detail} to={planKey(proposal.id)}>
              {/* A link inside the name would open a page along with the jump. */}
              <LinkScope value={noLinks}>{inline(proposal.name, false)}</LinkScope>
            </JumpLink>{' '}
            {citedOf(props).inline(reason)}
          </li>
        ))}
      </ol>
      {note && <p className="note">{note}</p>}
    </div>
  )
}
