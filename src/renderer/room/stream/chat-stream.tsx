/** A question's story in order: each message with what came of it, and last the messages that still wait. */
import { Fragment, useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { readingOf } from '../../../shared/rules/what-was-read'
import { LinkButton } from '../../controls/button'
import { newMessagesOf, waitingMessagesOf } from '../../selectors/follow-ups'
import type { StopCause } from '../../selectors/stages'
import { isRunningVersion } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { phaseName } from '../../texts/labels/progress'
import { ChatAnswer } from '../card/answer-card'
import { Interjection } from './interjection'
import { NearView } from './near-view'
import { type InterruptProgress, Pending } from './pending'
import { Said } from './said'
import { useNewestTurn } from './use-newest-turn'

type CardProps = {
  readonly view: QuestionView
  readonly stopCause: StopCause | null
  readonly onCite: (sourceId: string, questionVersion: number, open: boolean) => void
  readonly onContinue: () => void
}

export type StreamProps = CardProps & {
  readonly interrupt: InterruptProgress | null
  readonly onInterrupt: () => void
}

export function ChatStream({ interrupt, onInterrupt, ...card }: StreamProps) {
  const { view } = card
  const { versions, snapshot } = view
  const last = versions.length - 1
  const waiting = waitingMessagesOf(view)
  const lastSent = waiting.at(-1)
  // A message to an answered question begins its turn at once: the run takes a moment to open a version for it.
  const isRunning = isRunningVersion(view, versions[last])
  const isNext = view.run.status === 'running' && !isRunning
  // What waits stands below what was still being written when it came and, after a stop, below the way on. A message to a draft
  // that was read begins its turn at once too, but not
  // - while the other AI still writes its answer
  // - once both checks of a deep draft are in: it waits for the current step.
  const { readFrom, initial, checked = null } = versions[last] ?? {}
  const isAnswered = SEAT_SLOTS.every((slot) => initial?.[slot] !== undefined)
  const isTakenUp = readFrom !== undefined && isAnswered && (view.tier !== 'deep' || checked === null)
  const isBelow = lastSent !== undefined && isRunning && !isTakenUp
  const isHeld = isBelow || (lastSent !== undefined && view.run.status !== 'running')
  const newest = useNewestTurn({
    messageId: isHeld ? null : snapshot.additions.at(-1)?.id,
    waitingId: isBelow ? lastSent.id : undefined,
  })

  // By the version before it, a turn keeps its place in the page from the first message on. Its own number grows with each.
  const turnKey = (index: number) => versions[index - 1]?.snapshot.questionVersion ?? 0

  const turns = versions.map((version, index) => {
    const isLast = index === last
    const { questionVersion, question } = version.snapshot
    const messages = index === 0 ? [{ id: 'question', text: question }] : newMessagesOf(view, index)
    const reading = isLast ? 'read' : readingOf(version, snapshot.additions, view.timing.phases)
    return (
      <Fragment key={turnKey(index)}>
        <Said
          view={view}
          messages={messages}
          version={questionVersion}
          newest={isLast && (isHeld || !lastSent) && newest}
        >
          <Interjection view={view} version={version} index={index} />
        </Said>
        {reading === 'read' && (
          <NearView now={isLast}>
            <ChatAnswer {...card} index={index} />
          </NearView>
        )}
        {reading === 'unread' && <Unread {...card} version={version} index={index} />}
      </Fragment>
    )
  })
  if (lastSent === undefined) return turns
  return [
    ...turns,
    <Fragment key={turnKey(versions.length)}>
      <Said view={view} messages={waiting} version={snapshot.questionVersion} newest={!isHeld && newest}>
        {!isNext && <Pending view={view} at={lastSent.at} interrupt={interrupt} onInterrupt={onInterrupt} />}
      </Said>
    </Fragment>,
  ]
}

type UnreadProps = CardProps & { readonly version: VersionState; readonly index: number }

/** Folded away behind one line: the answer to the next message covers it. */
function Unread({ version, ...card }: UnreadProps) {
  const { t } = useTranslation()
  const [open, setOpen] = useState(false)
  const { questionVersion: n, additions } = version.snapshot
  const phase = phaseName(t, additions.length === 0 ? 'initial' : 'respond')
  const label =
    version.answer === null ? t('chat.history.stopped', { n, phase }) : t('chat.history.organized', { n })
  return (
    <div className="chat-history">
      <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? t('chat.history.hide', { n }) : label}
      </LinkButton>
      {open && <ChatAnswer {...card} />}
    </div>
  )
}
