/** The insights of a deep answer as the passages of one text. Who proposed each shows with the detail. */
import { useTranslation } from '../../../texts/i18n'
import { useOneOpen } from '../../bodies/use-one-open'
import { Origin, ViewTag } from '../../marks/origin'
import { originOf } from '../../marks/origin-mark'
import { isWhollyQuote } from '../../prose/markdown'
import { citedInReply } from '../cited'
import type { DeepProps } from './deep-props'
import { OriginPop } from './origin-pop'
import './passages.css'

export function Passages({ marked, ...props }: DeepProps & { readonly marked: boolean }) {
  const { view, version, answer, structure } = props
  const { t } = useTranslation()
  const popUpOf = useOneOpen<string>()
  return structure.insights.map((item) => {
    const { open, onToggle } = popUpOf(item.id)
    const { inline, prose } = citedInReply(props, item.claimIds)
    // Both answers had a letter of their own: the organiser wrote this one, but added none.
    const isLetter = isWhollyQuote(item.text)
    const hasOrigin = marked && !(isLetter && item.origin === 'synthesis')
    return (
      <section key={item.id} className="passage">
        {item.title !== '' && <h4 dir="auto">{inline(item.title)}</h4>}
        {prose(item.text)}
        {hasOrigin && (
          <p className="passage__marks">
            <Origin mark={originOf(t, view, version, item.origin)} expanded={open} onToggle={onToggle} />
            {item.nature === 'view' && !isLetter && <ViewTag />}
          </p>
        )}
        {hasOrigin && open && <OriginPop view={view} version={version} answer={answer} item={item} />}
      </section>
    )
  })
}
