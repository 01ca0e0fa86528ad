/** How far a running version has come: its step track, and the line for one that takes longer than usual. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { classNames } from '../../../controls/class-names'
import { Notice } from '../../../controls/notice'
import { type AnswerStage, progressOf } from '../../../selectors/stages'
import { versionTimeMs, versionWindowElapsedMs } from '../../../selectors/timing'
import { hardCapOfView } from '../../../selectors/version'
import { useNow } from '../../../state/use-now'
import { useTranslation } from '../../../texts/i18n'
import { seconds } from '../../../texts/labels/figures'
import { limitText } from '../../../texts/labels/limits'
import { stepName } from '../../../texts/labels/progress'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function Progress({ view, version, stage }: Props & { readonly stage: AnswerStage }) {
  const { t } = useTranslation()
  const { current, total } = progressOf(stage, version.snapshot.tier, view.run.phase)
  const names = Array.from({ length: total }, (_, step) => stepName(t, step))
  return (
    <div className="chat-steps">
      <div className="chat-steps__track" aria-hidden>
        {names.map((name, step) => (
          <i
            key={name}
            className={classNames(step < current && 'is-complete', step === current && 'is-current')}
          />
        ))}
      </div>
      <p className="row">
        <span className="row" aria-live="polite" aria-atomic>
          <b>{names[current]}</b> <span className="note">{`${current + 1}/${total}`}</span>
        </span>
        {stage === 'answering' && (
          <span className="chat-steps__next note">
            {t('chat.answer.next', { steps: names.slice(current + 1).join(t('chat.dot')) })}
          </span>
        )}
      </p>
    </div>
  )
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
    <Notice className="chat-longer">
      {`${t('chat.stream.longer')} · ${t('chat.stream.usedOfCap', { s: seconds(used), cap })}`}
    </Notice>
  )
}
