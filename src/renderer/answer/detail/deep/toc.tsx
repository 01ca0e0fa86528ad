/** The contents of a structured deep answer, as one line of links. */
import { Fragment } from 'react'
import { landedSlots } from '../../../selectors/version'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { partName } from '../../../texts/labels/progress'
import { hasBasis } from '../basis/basis-fold'
import type { DeepProps } from './deep-props'
import { JumpLink } from './jump-link'
import { type TocEntry, tocOf } from './outline'

export function Toc({ view, version, structure, detail }: DeepProps) {
  const { t } = useTranslation()
  const folds = { basis: hasBasis(view, version), raw: landedSlots(version).length > 0 }
  return (
    <nav className="toc" aria-label={partName(t, t('chat.detail.tocAria'), version)}>
      <span className="label">{t('chat.tpl.details')}</span>
      {tocOf(structure, folds).map((entry, place) => (
        <Fragment key={entry.key}>
          {place > 0 && <span aria-hidden>·</span>}
          <JumpLink detail={detail} to={entry.key}>
            {entryText(t, entry)}
          </JumpLink>
        </Fragment>
      ))}
    </nav>
  )
}

function entryText(t: Translate, { key, n = 0 }: TocEntry): string {
  switch (key) {
    case 'plans':
      return t(n === 1 ? 'chat.detail.toc.planOne' : 'chat.detail.toc.plans', { n })
    case 'risks':
      return t(n === 1 ? 'chat.detail.toc.riskOne' : 'chat.detail.toc.risks', { n })
    case 'dispute':
      return t(n === 1 ? 'chat.detail.toc.disputeOne' : 'chat.detail.toc.disputes', { n })
    case 'order':
      return t('chat.detail.toc.order')
    case 'basis':
      return t('chat.detail.basis')
    case 'raw':
      return t('chat.detail.raw.title')
  }
}
