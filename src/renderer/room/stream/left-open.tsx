/**
 * What an answer left open of the user's messages: who did not answer them, and what the seats asked back or could not
 * settle without the user. It comes while the answer is being read, and so stands below the text.
 */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { seatKeyOf, templateSeatName } from '../../answer/model/seats'
import { inline } from '../../answer/prose/inline'
import { newMessagesOf } from '../../selectors/follow-ups'
import { currentVersion } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { Outcome, placeOfOutcome, type TurnProps } from './interjection'
import '../../answer/marks/voices.css'

export function LeftOpen({ view, version, index }: TurnProps) {
  if (newMessagesOf(view, index).length === 0) return null
  return (
    <div className="left-open stack">
      {placeOfOutcome(view, version, index) === 'below' && <Outcome view={view} version={version} />}
      <OpenPoints view={view} version={version} />
    </div>
  )
}

type PointsProps = { readonly view: QuestionView; readonly version: VersionState }

function OpenPoints({ view, version }: PointsProps) {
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
