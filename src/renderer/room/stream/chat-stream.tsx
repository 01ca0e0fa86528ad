/** A question's story in order: each message with what came of it, and last the messages that still wait. */
import { Fragment, useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import { newMessagesOf, waitingMessagesOf } from '../../selectors/follow-ups'
import type { StopCause } from '../../selectors/stages'
import { isRunningVersion, stepAt } from '../../selectors/version'
import { type Translate, useTranslation } from '../../texts/i18n'
import { phaseName } from '../../texts/labels/progress'
import { ChatAnswer } from '../card/answer-card'
import { Interjection } from './interjection'
import { LeftOpen } from './left-open'
import { NearView } from './near-view'
import { type InterruptProgress, Pending } from './pending'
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
  // A message to an answered question begins its turn at once: the run takes a moment to open a version for it.
  const isNext = waiting.length > 0 && view.run.status === 'running' && !isRunningVersion(view, last)
  const newest = useNewestTurn(isNext ? last + 1 : last, snapshot.additions.at(-1)?.id)

  return (
    <>
      {versions.map((version, index) => (
        <Fragment key={version.snapshot.questionVersion}>
          <Interjection
            view={view}
            version={version}
            index={index}
            {...(index === last && !isNext && { newest })}
          />
          {isUnfinished(view, index) ? (
            <Unfinished {...card} version={version} index={index} />
          ) : (
            <NearView now={index === last}>
              <ChatAnswer {...card} index={index} />
            </NearView>
          )}
        </Fragment>
      ))}
      <Pending
        view={view}
        messages={waiting}
        {...(isNext && { newest })}
        interrupt={interrupt}
        onInterrupt={onInterrupt}
      />
    </>
  )
}

/** An earlier version that ended without an answer, or whose answer the user's next message came before. */
function isUnfinished({ versions }: QuestionView, index: number): boolean {
  const version = versions[index]
  return index < versions.length - 1 && (version?.answer === null || version?.closedAs === 'superseded')
}

type UnfinishedProps = CardProps & { readonly version: VersionState; readonly index: number }

/** Folded away behind one line. */
function Unfinished({ version, ...card }: UnfinishedProps) {
  const { t } = useTranslation()
  const [open, setOpen] = useState(false)
  return (
    <div className="chat-history">
      <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
        {open
          ? t('chat.history.hide', { n: version.snapshot.questionVersion })
          : historyLabel(t, card.view, version, card.index)}
      </LinkButton>
      {open ? <ChatAnswer {...card} /> : <LeftOpen view={card.view} version={version} index={card.index} />}
    </div>
  )
}

function historyLabel(t: Translate, view: QuestionView, version: VersionState, index: number): string {
  const n = version.snapshot.questionVersion
  if (version.answer !== null) return t('chat.history.organized', { n })
  const [next] = newMessagesOf(view, index + 1)
  const phase = phaseName(t, stepAt(view, version, next?.at ?? Number.POSITIVE_INFINITY) ?? 'initial')
  return t(version.closedAs === 'failed' ? 'chat.history.failed' : 'chat.history.stopped', { n, phase })
}
