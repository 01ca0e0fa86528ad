/** Tells what has become of a draft, below the message that the user sent while they read it. */
import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { hasEveryChangeAWord, sinceRead } from '../../../shared/rules/dispute'
import { isToBeChecked, lacksCheck } from '../../../shared/rules/what-was-read'
import { scrollWithinStream } from '../../answer/detail/stream-scroll'
import { uncheckedBy } from '../../answer/model/reply-line'
import { faultsBelow, isNewsAwaited, type Told } from '../../answer/model/told-of-drafts'
import { isCheckedBeside } from '../../answer/model/verdict'
import { reducedMotion } from '../../controls/behaviour/reduced-motion'
import { LinkButton } from '../../controls/button'
import { classNames } from '../../controls/class-names'
import { phasesOf } from '../../selectors/version'
import { type Translate, useTranslationOf } from '../../texts/i18n'
import { ToldText } from '../blocks/told-text'
import { growUpwards } from './ground'

export function SinceRead({ view, index }: { readonly view: QuestionView; readonly index: number }) {
  return view.versions
    .slice(0, index)
    .map(
      (version, place) =>
        version.readFrom !== undefined &&
        placeOfLine(view, version) === index && (
          <Line key={version.snapshot.questionVersion} view={view} version={version} place={place} />
        ),
    )
}

/**
 * Which message has the line about a draft below it: the newest one, since that is in view, until an answer is finished and the
 * calls about the draft have ended.
 */
function placeOfLine(view: QuestionView, draft: VersionState): number {
  const { versions } = view
  const finished = versions.findIndex(({ committed }, index) => committed && index > versions.indexOf(draft))
  if (finished === -1) return versions.length - 1
  const calls = phasesOf(view, draft)
  const isNewsTo = ({ snapshot }: VersionState) =>
    calls.some(({ endedAt }) => endedAt === null || endedAt > (snapshot.additions.at(-1)?.at ?? 0))
  return Math.max(finished, versions.findLastIndex(isNewsTo))
}

type LineProps = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly place: number
}

/**
 * If more may still be told, the line has its place from the start on, and keeps it, so that the answer below does not move.
 * If nothing came, the place is gone when the question is next opened.
 */
function Line({ view, version, place }: LineProps) {
  const draft = version.initial[version.readFrom ?? 'A']
  const { t, lang } = useTranslationOf(draft?.conclusion ?? '')
  const isAwaited = version.checked === null || !hasEveryChangeAWord(version)
  const isBeingHeard = phasesOf(view, version).some(
    ({ phase, endedAt }) => phase === 'source_confirm' && endedAt === null,
  )
  const [hasPlace] = useState(
    (draft && lacksCheck(version)) || (isAwaited && isToBeChecked(version)) || isBeingHeard,
  )
  const faults = faultsBelow(t, view, version, Boolean(hasPlace))
  const told = faults.length > 0 ? faults : finished(t, view, version)
  const text = told.map(({ label, news }) => news || label).join(' ')
  const line = useRef<HTMLParagraphElement>(null)
  const drawn = useRef<{ readonly text: string; readonly height: number }>(null)
  useLayoutEffect(() => {
    const { current: before } = drawn
    const height = line.current?.offsetHeight ?? 0
    drawn.current = { text, height }
    if (!line.current || !before || before.text === text || isReadBefore(line.current, before.height)) return
    growUpwards(line.current, height - before.height)
  })
  const showAnswer = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    const messages = currentTarget.closest('.column')?.querySelectorAll<HTMLElement>('.said')
    const message = messages?.[place]
    const answer = message?.nextElementSibling
    if (!answer) return
    // What was wrong, and that a check is missing, stands above the answer's own edge.
    scrollWithinStream(answer.querySelector('.draft-faults, .draft-sign') ?? answer, !reducedMotion())
    // From here the next Tab goes into the answer, which may not be drawn yet.
    message.tabIndex = -1
    message.focus({ preventScroll: true })
  }
  if (text === '' && !hasPlace) return null
  const isGrave = faults.length > 0
  const isChecking = lacksCheck(version)
    ? isCheckedBeside(view, version)
    : isNewsAwaited(view, version, Boolean(hasPlace))
  return (
    <p
      className={classNames('since-read', isGrave && 'draft-faults')}
      dir="auto"
      lang={lang}
      aria-live="polite"
      ref={line}
    >
      {text !== '' && (
        <LinkButton onClick={showAnswer}>
          <ToldText told={told} isGrave={isGrave} />
          &nbsp;›
        </LinkButton>
      )}
      {text === '' &&
        (isChecking || lacksCheck(version)) &&
        t(`chat.sinceRead.${isChecking ? 'checking' : 'unchecked'}`)}
    </p>
  )
}

/** Whether the user has scrolled up by more than the line, to the text before the message. That stays in place by itself. */
function isReadBefore(line: Element, height: number): boolean {
  const [stream, answer] = [line.closest('.chat-stream'), line.closest('.said')?.previousElementSibling]
  if (!stream || !answer) return false
  return answer.getBoundingClientRect().bottom > stream.getBoundingClientRect().top + height
}

/** What has become of a deep draft that harms nobody. */
function finished(t: Translate, view: QuestionView, version: VersionState): readonly Told[] {
  const { now = [] } = (version.snapshot.tier === 'deep' && sinceRead(version)) || {}
  if (now.length === 0) return []
  const reviewer = uncheckedBy(t, view, version)
  const label = reviewer ? t('chat.sinceRead.written', { reviewer }) : t('chat.sinceRead.finished')
  return [{ label, news: now.join(' ') }]
}
