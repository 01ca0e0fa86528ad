/** A version held at the user's dollar line: what was spent, and the choice between going on and wrapping up. */
import { useState } from 'react'
import type { SpendHold, VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Button } from '../../controls/button'
import { Notice } from '../../controls/notice'
import { invoke } from '../../state/bridge'
import { useTranslation } from '../../texts/i18n'
import { seatName } from '../../texts/labels/seat-names'
import { refusedText, spendHoldText } from './stop-texts'

type SpendHoldProps = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly hold: SpendHold
  readonly canContinue: boolean
  readonly canWrapUp: boolean
  readonly onContinue: () => void
}

export function ChatSpendHold({ view, version, hold, canContinue, canWrapUp, onContinue }: SpendHoldProps) {
  const { t } = useTranslation()
  const { busy, refusal, wrapUp } = useWrapUp(view.questionId)
  const unpriced = hold.metering === 'unavailable'
  // A higher line means nothing while the spend cannot be measured against it.
  const canRaise = canContinue && !unpriced

  return (
    <div className="chat-stop__well stack">
      <p className="chat-stop__reason">
        {unpriced
          ? t('chat.stream.spendHoldUnavailable', {
              seat: seatName(view, hold.slot),
              cap: hold.capUsd.toFixed(2),
            })
          : spendHoldText(t, view, version, hold)}
      </p>
      {canRaise && <p>{t('chat.stream.spendHoldAsk', { next: hold.nextUsd.toFixed(2) })}</p>}
      {canWrapUp && <p>{t('chat.stream.spendHoldWrapUpAsk')}</p>}
      {unpriced && !canWrapUp && <p>{t('chat.stream.spendHoldUnavailableNext')}</p>}
      {(canRaise || canWrapUp) && (
        <div className="row">
          {canRaise && (
            <Button look="primary" onClick={() => onContinue()}>
              {t('chat.stream.spendHoldContinue')}
            </Button>
          )}
          {canWrapUp && (
            <Button look={canRaise ? 'plain' : 'primary'} disabled={busy} onClick={wrapUp}>
              {t('chat.stream.spendHoldWrapUp')}
            </Button>
          )}
        </div>
      )}
      {refusal !== null && <Notice tone="bad">{refusedText(t, refusal.reason)}</Notice>}
    </div>
  )
}

/** Stays busy after a success, until the view with the answer takes the hold away. */
function useWrapUp(questionId: string) {
  const [busy, setBusy] = useState(false)
  const [refusal, setRefusal] = useState<{ readonly reason?: string } | null>(null)
  useFocusKept(busy)

  const wrapUp = async () => {
    setBusy(true)
    setRefusal(null)
    // A request that failed is a refusal without a reason.
    const { wrapped, ...refused } = await invoke('chat.wrapUp', { questionId }).catch(() => ({
      wrapped: false,
    }))
    if (wrapped) return
    setRefusal(refused)
    setBusy(false)
  }
  return { busy, refusal, wrapUp }
}
