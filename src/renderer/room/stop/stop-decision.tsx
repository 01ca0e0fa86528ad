/** The well under a stopped version: why it stopped, and what the user can do about it. */
import { useContext } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { Button } from '../../controls/button'
import type { AnswerStage, StopKind } from '../../selectors/stages'
import { hardCapOfView, landedSlots } from '../../selectors/version'
import { ChatRoomContext } from '../../state/question/refusals'
import { type Translate, useTranslation } from '../../texts/i18n'
import { failureCauseText, failureCode, failuresBySeat, failureText } from '../../texts/labels/failures'
import { ChatSeatSwitch } from './seat-switch'
import { ChatSpendHold } from './spend-hold'
import { noteText, spendUsedText } from './stop-texts'

export type StoppedVersion = {
  readonly view: QuestionView
  readonly version: VersionState
  /** "stopped", "oneSeat" or "noAnswer". */
  readonly stage: AnswerStage
  readonly stop: StopKind
  readonly onContinue: () => void
}

/** Only for the current version: the view's offers and its failure are those of the current run. */
export function StopDecision(stopped: StoppedVersion) {
  const { view, version, stage, stop, onContinue } = stopped
  const { t } = useTranslation()
  const { resumable } = useContext(ChatRoomContext)
  const { offers, status } = view.run
  // A failed run offers nothing, and can always be tried again.
  const canContinue = resumable && (offers.includes('continue_check') || status === 'failed')

  const hold = stop === 'spend' ? version.spendHold : undefined
  if (hold) {
    const canWrapUp = resumable && offers.includes('wrap_up')
    return (
      <ChatSpendHold key={view.questionId} {...{ view, version, hold, canContinue, canWrapUp, onContinue }} />
    )
  }

  const [reason, ...details] = explanation(t, stopped, canContinue)
  const failedSlot = resumable && status === 'failed' ? failedSeat(stopped) : undefined
  const continueKey = stage === 'stopped' && view.tier === 'single' ? 'continueSingle' : 'continue'
  return (
    <div className="chat-stop__well stack">
      {reason !== undefined && <p className="chat-stop__reason">{reason}</p>}
      {details.map((line) => (
        <p key={line}>{line}</p>
      ))}
      {failedSlot !== undefined && <ChatSeatSwitch key={view.questionId} view={view} slot={failedSlot} />}
      {canContinue && (
        <div className="row">
          <Button look="primary" onClick={() => onContinue()}>
            {t(status === 'failed' ? 'chat.failure.retry' : `chat.stop.${continueKey}`)}
          </Button>
        </div>
      )}
    </div>
  )
}

/** The reason first, then whatever adds to it. After a stop it is about the button that goes on. */
function explanation(t: Translate, stopped: StoppedVersion, canContinue: boolean): string[] {
  const { view, version, stage, stop } = stopped
  const said = (...lines: readonly (string | null | false)[]) => lines.flatMap((line) => line || [])
  const fuse = stage === 'stopped' && version.auto?.held === 'restart_fuse' && t('chat.auto.fuseHeld')
  if (stage !== 'stopped' || stop === 'failed') {
    const failures = failuresBySeat(version, view.failure)
    const codes = new Set(failures.flatMap(({ detail }) => failureCode(detail) ?? []))
    return said(
      !isUnorganised(stopped) && failureText(t, view.failure),
      ...failures.map((failure) => failureCauseText(t, view, failure)),
      stage === 'noAnswer' && codes.size > 0 && t('chat.failure.detail', { detail: [...codes].join(', ') }),
      fuse,
    )
  }
  if (!canContinue) return []
  if (view.tier === 'single') {
    if (stop === 'diskFull') return said(noteText(t, view, stop))
    const s = Math.round(hardCapOfView(view) / 1000)
    return said(stop !== 'interrupted' && t('chat.stop.noteSingle', { s }), fuse)
  }
  return said(noteText(t, view, stop), fuse, stop === 'spend' && spendUsedText(t, view, version))
}

/** Both seats have answered and checked, and neither could be reached to make one reply of that. */
function isUnorganised({ view: { failure }, version }: StoppedVersion): boolean {
  return failure?.reason === 'both_failed' && version.checked !== null
}

/** The seat to switch: the organiser's if nobody could make one reply, else the only seat that failed. */
function failedSeat(stopped: StoppedVersion): SeatSlot | undefined {
  const { view, version, stage } = stopped
  const { failure } = view
  if (isUnorganised(stopped)) return version.organizer
  if (failure?.reason !== 'seat_failed') return undefined
  if (failure.slots.length === 1) return failure.slots[0]
  return stage === 'oneSeat' ? otherSlot(landedSlots(version)[0] ?? 'A') : undefined
}
