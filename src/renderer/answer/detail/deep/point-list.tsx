/** Insights and risks: a bold title, the text that follows from it, and who proposed it. Risks are numbered. */
import type { StructureInsight } from '../../../../shared/question/answer/deep-structure'
import { useTranslation } from '../../../texts/i18n'
import { useOneOpen } from '../../bodies/use-one-open'
import { Origin, ViewTag } from '../../marks/origin'
import { originOf } from '../../marks/origin-mark'
import { hasOneLine } from '../../prose/blocks'
import { citedOf } from '../cited'
import type { DeepProps } from './deep-props'
import { ItemNumber } from './item-number'
import { OriginPop } from './origin-pop'
import { hasViews } from './outline'
import '../detail.css'
import './deep-detail.css'

export function DetailInsights(props: DeepProps) {
  const { t } = useTranslation()
  const { insights } = props.structure
  if (insights.length === 0) return null
  return (
    <div className="insights stack">
      <div className="row">
        <h3 className="label">{t('chat.detail.insights')}</h3>
        {hasViews(insights) && <ViewTag />}
      </div>
      <PointList {...props} items={insights} />
    </div>
  )
}

type PointListProps = DeepProps & {
  readonly items: readonly StructureInsight[]
  /** The user can refer to the items by number. */
  readonly numbered?: boolean
}

export function PointList({ items, numbered = false, ...props }: PointListProps) {
  const { view, version, answer } = props
  const { t } = useTranslation()
  const popUpOf = useOneOpen<string>()
  const List = numbered ? 'ol' : 'ul'
  return (
    <List className="point-list">
      {items.map((item, place) => {
        const { open, onToggle } = popUpOf(item.id)
        const { inline, prose } = citedOf(props, item.claimIds)
        return (
          <li key={item.id}>
            {numbered && <ItemNumber n={place + 1} />}
            <b>{citedOf(props).inline(item.title)}</b>
            {gap(item.title)}
            {hasOneLine(item.text) ? inline(item.text) : prose(item.text)}
            <Origin mark={originOf(t, view, version, item.origin)} tail expanded={open} onToggle={onToggle} />
            {open && <OriginPop view={view} version={version} answer={answer} item={item} />}
          </li>
        )
      })}
    </List>
  )
}

/** Chinese runs straight on after a title; other scripts want a blank. */
export function gap(lead: string): string {
  return /(?:^|[\p{Script=Han}\u3000-\u30ff\uff00-\uffef][”’…—]*)$/u.test(lead) ? '' : ' '
}
