/** What the seats asked back about a message, or could not settle without the user. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { seatKeyOf, templateSeatName } from '../../answer/model/seats'
import { inline } from '../../answer/prose/inline'
import { currentVersion } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import '../../answer/marks/voices.css'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function OpenPoints({ view, version }: Props) {
  const { t } = useTranslation()
  // The user may have answered in a later message.
  const label = version === currentVersion(view) ? 'openFor' : 'askedBy'
  return version.responses.map(({ slot, respondedToUserMessageId, unresolved }) =>
    unresolved?.trim() ? (
      <figure
        key={`${slot} ${respondedToUserMessageId}`}
        className="voice"
        data-seat={seatKeyOf(view, version, slot)}
      >
        <figcaption>
          {t(`chat.interject.${label}`, { seat: templateSeatName(view, version, slot) })}
        </figcaption>
        <blockquote dir="auto">{inline(unresolved)}</blockquote>
      </figure>
    ) : null,
  )
}
