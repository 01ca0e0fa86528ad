/** What a version says while it goes on by itself, or waits to. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { Notice } from '../../../controls/notice'
import { type AutoLine, type AutoWait, autoLineOf, autoWaitOf } from '../../../selectors/spend'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { resetTimeText } from '../../../texts/labels/figures'
import { MINUTE } from '../../../texts/labels/limits'
import { seatName } from '../../../texts/labels/seat-names'
import { spentText } from '../../../texts/labels/usage'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly now?: number | undefined
}

export function ChatAutoLine({ view, version, now = Date.now() }: Props) {
  const { t } = useTranslation()
  const wait = autoWaitOf(view, version)
  if (wait !== null) {
    return (
      <Notice role="status" data-wait={wait.kind}>
        {waitText(t, view, wait, now)}
      </Notice>
    )
  }
  const line = autoLineOf(view, version)
  return line && <Notice role="status">{continuingText(t, line)}</Notice>
}

function continuingText(t: Translate, { n, changed, usd }: AutoLine): string {
  const spent = spentText(t, usd)
  if (changed.length === 0) return t('chat.auto.lineSame', { n, spent })
  const changes = changed.map((token) => t(`chat.auto.changed.${token}`))
  return t('chat.auto.line', { n, spent, changed: changes.join(t('chat.joiner')) })
}

export function waitText(t: Translate, view: QuestionView, wait: AutoWait, now: number): string {
  const { kind, seats, since, resetsAt } = wait
  const seat = seats.map((slot) => seatName(view, slot)).join(t('chat.joiner'))
  const elapsed = elapsedText(t, now - since)
  if (kind === 'network') return t('chat.auto.wait.network', { elapsed })
  if (kind === 'vendor') return t('chat.auto.wait.vendor', { seat, elapsed })
  if (kind === 'auth') return t('chat.auto.wait.auth', { seat })

  const both = seats.length >= 2
  if (resetsAt !== undefined) {
    const time = resetTimeText(resetsAt)
    return both ? t('chat.auto.wait.quotaBoth', { time }) : t('chat.auto.wait.quota', { seat, time })
  }
  // This vendor's refusal does not tell an empty balance from a rate limit.
  const onlyDeepSeek =
    seats.length > 0 && seats.every((slot) => view.seats[slot].provider.vendor === 'deepseek')
  if (onlyDeepSeek) return t('chat.auto.wait.quotaTopUp', { seat })
  return both ? t('chat.auto.wait.quotaBothUnknown') : t('chat.auto.wait.quotaUnknown', { seat })
}

export function elapsedText(t: Translate, ms: number): string {
  const minutes = Math.floor(ms / MINUTE)
  if (minutes >= 60) return t('chat.auto.wait.hoursMinutes', { h: Math.floor(minutes / 60), m: minutes % 60 })
  if (minutes >= 1) return t('chat.stream.minutes', { n: minutes })
  return t('chat.stream.seconds', { n: Math.max(0, Math.floor(ms / 1000)) })
}
