/** A question's story in order: what was asked, each version with the messages that opened it, and what still waits. */
import { Fragment, useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import type { StopCause } from '../../selectors/stages'
import { lastPhaseOf } from '../../selectors/version'
import { type Translate, useTranslation } from '../../texts/i18n'
import { phaseName } from '../../texts/labels/progress'
import { ChatAnswer } from '../card/answer-card'
import { Interjection } from './interjection'
import { NearView } from './near-view'
import { type InterruptProgress, Pending } from './pending'
import { Bubble, MaterialsLine } from './said'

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
  const first = view.versions[0]?.snapshot
  return (
    <>
      {first !== undefined && (
        <div className="said">
          <Bubble text={first.question} />
          <MaterialsLine view={view} version={first.questionVersion} />
        </div>
      )}
      {view.versions.map((version, index) => (
        <Fragment key={version.snapshot.questionVersion}>
          {index > 0 && <Interjection view={view} version={version} index={index} />}
          {isUnfinished(view, index) ? (
            <Unfinished {...card} version={version} index={index} />
          ) : (
            <NearView now={index === view.versions.length - 1}>
              <ChatAnswer {...card} index={index} />
            </NearView>
          )}
        </Fragment>
      ))}
      <Pending view={view} interrupt={interrupt} onInterrupt={onInterrupt} />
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
          : historyLabel(t, card.view, version)}
      </LinkButton>
      {open && <ChatAnswer {...card} />}
    </div>
  )
}

function historyLabel(t: Translate, view: QuestionView, version: VersionState): string {
  const n = version.snapshot.questionVersion
  if (version.answer !== null) return t('chat.history.organized', { n })
  return t('chat.history.stopped', { n, phase: phaseName(t, lastPhaseOf(view, version) ?? 'initial') })
}
