/** What several sections of the panel have in common. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { inOrder } from '../../controls/in-order'
import { slotsOf } from '../../selectors/version'
import { modelDisplayName } from '../../state/catalog/model-names'
import { useTranslation } from '../../texts/i18n'

export type VersionProps = { readonly view: QuestionView; readonly version: VersionState }

/** Each statement on a line of its own. */
export function Lines({ lines }: { readonly lines: readonly string[] }) {
  return inOrder(lines, (line) => <p>{line}</p>)
}

/** A warning for each seat that ran another model than the one that was set. */
export function ModelFallbacks({ view }: { readonly view: QuestionView }) {
  const { t } = useTranslation()
  return slotsOf(view).map((slot) => {
    const fallback = view.seats[slot].modelFallback
    return (
      fallback && (
        <p key={slot} className="note is-warn">
          {t('chat.summary.modelFallback', {
            requested: modelDisplayName({ id: fallback.requested }),
            used: modelDisplayName({ id: fallback.used }),
          })}
        </p>
      )
    )
  })
}
