/** Below a message that came while the answer before it was a draft: what has become of what was read there. */
import { type MouseEvent, useMemo } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { Point } from '../../../shared/rules/dispute/points'
import { hasSpoken } from '../../../shared/rules/dispute/second-thoughts'
import { sinceRead } from '../../../shared/rules/dispute/since-read'
import { scrollWithinStream } from '../../answer/detail/stream-scroll'
import { heldPoints } from '../../answer/model/verdict'
import { wishLines } from '../../answer/model/wishes'
import { inline } from '../../answer/prose/inline'
import { reducedMotion } from '../../controls/behaviour/reduced-motion'
import { LinkButton } from '../../controls/button'
import { isRunningVersion } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'

/** Of several messages in a row the last one has the lines, since that is in view. */
export function SinceRead({ view, index }: { readonly view: QuestionView; readonly index: number }) {
  const { versions } = view
  const gaveWay = (version?: VersionState) => version?.closedAs === 'superseded'
  if (gaveWay(versions[index])) return null
  const lastToEnd = versions.slice(0, index).findLastIndex((version) => !gaveWay(version))
  const first = Math.max(0, lastToEnd)
  return versions
    .slice(first, index)
    .map(
      (version, at) =>
        version.readFrom !== undefined && (
          <Line
            key={version.snapshot.questionVersion}
            view={view}
            version={version}
            place={first + at}
            running={isRunningVersion(view, versions[index])}
          />
        ),
    )
}

type LineProps = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly place: number
  readonly running: boolean
}

/** What may still change has its place from the start on, so that the answer below it stays where it is read. */
function Line({ view, version, place, running }: LineProps) {
  const { t } = useTranslation()
  const settled = useMemo(() => sinceRead(version), [version])
  const mayChange = !version.committed
  const isAwaited = mayChange && running
  const unanswered = settled || isAwaited ? [] : heldPoints(view, version).filter(isUnanswered)
  const since =
    settled ??
    (unanswered.length > 0 ? { kind: 'open' as const, now: wishLines(t, view, version, unanswered) } : null)
  const showAnswer = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    const messages = currentTarget.closest('.column')?.querySelectorAll<HTMLElement>('.said')
    const message = messages?.[place]
    if (!message?.nextElementSibling) return
    scrollWithinStream(message.nextElementSibling, !reducedMotion())
    // From here the next Tab goes into the answer, which may not be drawn yet.
    message.tabIndex = -1
    message.focus({ preventScroll: true })
  }
  if (since === null && !mayChange) return null
  return (
    <p className="since-read" dir="auto" aria-live="polite">
      {since && (
        <LinkButton onClick={showAnswer}>
          <b>{t(`chat.sinceRead.${since.kind}`)}</b> {inline(since.now.join(t('chat.joiner')), false)}&nbsp;›
        </LinkButton>
      )}
    </p>
  )
}

/** The author's last word may never come: its call can fail, or end with a stop. */
function isUnanswered(point: Point): boolean {
  return point.kind === 'rival' || (point.kind === 'change' && point.isOpen && !hasSpoken(point.edit))
}
