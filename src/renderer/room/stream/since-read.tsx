/** Below a message that came while the answer before it was a draft: what has become of what was read there. */
import { type MouseEvent, useMemo, useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { Point } from '../../../shared/rules/dispute/points'
import { areAllHeard, hasSpoken } from '../../../shared/rules/dispute/proposed'
import { sinceRead } from '../../../shared/rules/dispute/since-read'
import { careOfDraft } from '../../../shared/rules/what-was-read'
import { scrollWithinStream } from '../../answer/detail/stream-scroll'
import { pointLines } from '../../answer/model/objections'
import { heldPoints } from '../../answer/model/verdict'
import { wishLines } from '../../answer/model/wishes'
import { inline } from '../../answer/prose/inline'
import { reducedMotion } from '../../controls/behaviour/reduced-motion'
import { LinkButton } from '../../controls/button'
import { type Translate, useTranslation } from '../../texts/i18n'

/** The newest message has the lines, since that is in view, until an answer is finished: they stay with that one. */
export function SinceRead({ view, index }: { readonly view: QuestionView; readonly index: number }) {
  const { versions } = view
  if (index < versions.length - 1 && versions[index]?.committed !== true) return null
  const first = Math.max(
    0,
    versions.slice(0, index).findLastIndex(({ committed }) => committed),
  )
  return versions
    .slice(first, index)
    .map(
      (version, at) =>
        version.readFrom !== undefined && (
          <Line key={version.snapshot.questionVersion} view={view} version={version} place={first + at} />
        ),
    )
}

type LineProps = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly place: number
}

/**
 * What may still come has its place from the start on, and keeps it, so that the answer below stays where it is read. Where
 * nothing came of it, the place is gone when the question is next opened.
 */
function Line({ view, version, place }: LineProps) {
  const { t } = useTranslation()
  const settled = useMemo(() => sinceRead(version), [version])
  const isAwaited = version.checked === null || !areAllHeard(version)
  const [hasPlace] = useState(isAwaited && careOfDraft(version, view.timing.phases) === 'check')
  // A finished answer says itself what is held against it.
  const open = version.committed ? [] : objections(t, view, version)
  const since = settled ?? { kind: 'open' as const, now: open }
  const showAnswer = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    const messages = currentTarget.closest('.column')?.querySelectorAll<HTMLElement>('.said')
    const message = messages?.[place]
    if (!message?.nextElementSibling) return
    scrollWithinStream(message.nextElementSibling, !reducedMotion())
    // From here the next Tab goes into the answer, which may not be drawn yet.
    message.tabIndex = -1
    message.focus({ preventScroll: true })
  }
  const isTold = since.now.length > 0
  if (!isTold && !hasPlace) return null
  return (
    <p className="since-read" dir="auto" aria-live="polite">
      {isTold && (
        <LinkButton onClick={showAnswer}>
          <b>{t(`chat.sinceRead.${since.kind}`)}</b> {inline(since.now.join(' · '), false)}&nbsp;›
        </LinkButton>
      )}
    </p>
  )
}

/** What is known against the draft, until its author has had the last word. That may never come: its call can fail. */
function objections(t: Translate, view: QuestionView, version: VersionState): string[] {
  const open = heldPoints(view, version).filter(isUnanswered)
  const others = open.filter(({ kind }) => kind !== 'rival' && kind !== 'change')
  return [...wishLines(t, view, version, open), ...pointLines(t, view, version, others)]
}

function isUnanswered(point: Point): boolean {
  return point.isOpen && !(point.kind === 'change' && hasSpoken(point.edit))
}
