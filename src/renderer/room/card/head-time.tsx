/** The time in a card's head. Its clock renders this element alone. */
import type { QuestionView } from '../../../shared/question/view'
import { lastVersionWindow } from '../../../shared/rules/timing-windows'
import type { AnswerStage } from '../../selectors/stages'
import { type VersionTotal, versionTimeMs, versionTotal, wasCutByRestart } from '../../selectors/timing'
import { useNow } from '../../state/use-now'
import { type Translate, useTranslation } from '../../texts/i18n'
import { seconds } from '../../texts/labels/figures'
import { tierName } from '../../texts/labels/progress'

/** A total this close to the version's time would only repeat it. */
const SAME_TIME_MS = 50

type Props = {
  readonly view: QuestionView
  readonly index: number
  readonly stage: AnswerStage
  readonly running: boolean
  readonly now?: number | undefined
}

export function HeadTime({ view, index, stage, running, now }: Props) {
  const { t } = useTranslation()
  const clock = useNow(running && now === undefined)
  return <time className="note">{timeText(t, view, index, stage, now ?? clock, running)}</time>
}

export function timeText(
  t: Translate,
  view: QuestionView,
  index: number,
  stage: AnswerStage,
  now: number,
  running: boolean,
): string {
  const version = view.versions[index]
  if (version === undefined) return ''
  const ms = versionTimeMs(view, index, now)
  if (ms === null) return wasCutByRestart(view, version) ? t('chat.restart.consumptionUnknown') : ''

  const { questionVersion, tier } = version.snapshot
  const s = seconds(ms)
  const time = lastVersionWindow(view.timing, questionVersion)?.resumedAfterRestart
    ? t('chat.restart.resumeTime', { s })
    : stage === 'final' && !running
      ? t('chat.answer.elapsed', { s })
      : t('chat.answer.elapsedTier', { s, tier: tierName(t, tier ?? view.tier) })
  const windows = windowsText(t, versionTotal(view, index, now), ms)
  return windows === null ? time : `${time} · ${windows}`
}

function windowsText(
  t: Translate,
  { ms, windows: k, partial }: VersionTotal,
  shownMs: number,
): string | null {
  if (k < 2 || ms === null) return null
  if (!partial && Math.abs(ms - shownMs) < SAME_TIME_MS) return t('chat.answer.windowNumber', { k })
  return t(partial ? 'chat.answer.windowsTotalAtLeast' : 'chat.answer.windowsTotal', { s: seconds(ms), k })
}
