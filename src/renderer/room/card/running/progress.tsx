/** How far a running version has come: its step track, what that means for the text above, and when it takes long. */
import { differenceOf } from '../../../../shared/markdown/difference'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { otherSlot } from '../../../../shared/question/vocabulary'
import { changesByOther, seatsToHear, unheardSeats } from '../../../../shared/rules/dispute'
import { writersInOrder } from '../../../../shared/rules/what-was-read'
import { draftProposals } from '../../../answer/model/draft-proposals'
import { seatProduct } from '../../../answer/model/seats'
import { draftOf, isBeingDecided } from '../../../answer/model/verdict'
import { classNames } from '../../../controls/class-names'
import { inOrder } from '../../../controls/in-order'
import { differsSoFar } from '../../../selectors/findings'
import { type AnswerStage, progressOf } from '../../../selectors/stages'
import { versionTimeMs, versionWindowElapsedMs, wasOrganisedBefore } from '../../../selectors/timing'
import { hardCapOfView, runningPhase } from '../../../selectors/version'
import { useNow } from '../../../state/use-now'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { seconds } from '../../../texts/labels/figures'
import { limitText } from '../../../texts/labels/limits'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function Progress({ view, version, stage }: Props & { readonly stage: AnswerStage }) {
  const { t } = useTranslation()
  const { current, total } = progressOf(stage, version.snapshot.tier, runningPhase(view, version))
  // The proposed changes are told before they are judged, since the user may act on the draft at once.
  const isAwaited = isBeingDecided(view, version) && unheardSeats(version).length > 0
  const draft = isAwaited ? draftOf(view, version) : null
  const proposals = draft && draftProposals(t, view, version, draft.slot)
  const standing = standingText(t, view, version, stage, proposals?.differ)
  return (
    <>
      <div className="chat-steps" aria-hidden>
        {inOrder(Array(total).fill(null), (_, step) => (
          <i className={classNames(step < current && 'is-complete', step === current && 'is-current')} />
        ))}
      </div>
      {standing && (
        <p className="note" aria-live="polite">
          {standing}
        </p>
      )}
      {inOrder(proposals?.lines ?? [], (line) => (
        <p className="note is-warn" dir="auto">
          {line}
        </p>
      ))}
      {differsSoFar(version) && <p className="note is-warn">{t('chat.prelim.second.diff')}</p>}
    </>
  )
}

/** What is being done about the text above. That it is a draft, and being checked, stands above it. */
function standingText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  stage: AnswerStage,
  differ = false,
): string | null {
  const { checked, snapshot } = version
  const unheard = unheardSeats(version)
  const [awaited, other] = unheard
  if (isBeingDecided(view, version) && awaited !== undefined) {
    if (other !== undefined && differ) return t('chat.run.secondThoughts')
    // All that a seat has to judge may be the other seat's corrections of its own reply.
    const suggested = unheard.map((slot) => changesByOther(version, slot))
    const areSuggested = suggested.every((edits) => edits.length > 0)
    const areAdditions = areSuggested && suggested.flat().every((edit) => differenceOf(edit).gone === '')
    if (other !== undefined && areAdditions) return t('chat.run.lastWords')
    const author = seatProduct(view, version, awaited)
    if (seatsToHear(version).length > 1 || !areSuggested) return t('chat.run.thinking', { author })
    const reviewer = seatProduct(view, version, otherSlot(awaited), 'check')
    return t('chat.run.lastWord', { author, reviewer })
  }
  // What has been decided may take the place of the text above.
  if (checked !== null && snapshot.tier === 'quick')
    return t(isBeingDecided(view, version) ? 'chat.run.decided' : 'chat.run.arranging')
  if (stage === 'organizing' && version.synthesis === null) return t('chat.run.merging')
  if (stage === 'organizing')
    return t(wasOrganisedBefore(view, version) ? 'chat.run.rechecking' : 'chat.run.reviewing')
  return writersInOrder(version).length > 0 ? null : t('chat.answer.backToBack')
}

/** Appears by the time of the whole version, but counts the time of this window: that is what the limit is for. */
export function LongerLine({ view, version, now }: Props & { readonly now?: number | undefined }) {
  const { t } = useTranslation()
  const clock = useNow(now === undefined)
  const at = now ?? clock
  const ms = versionTimeMs(view, view.versions.indexOf(version), at)
  if (ms === null || ms < view.budget.stopAfterMs) return null
  const used = versionWindowElapsedMs(view.timing, version.snapshot.questionVersion, at) ?? ms
  const cap = limitText(t, hardCapOfView(view))
  return (
    <p className="chat-longer note">
      {`${t('chat.stream.longer')} · ${t('chat.stream.usedOfCap', { s: seconds(used), cap })}`}
    </p>
  )
}
