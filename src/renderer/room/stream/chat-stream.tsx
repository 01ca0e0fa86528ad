/** A question's story in order: what was asked, each version with the messages that opened it, and what still waits. */
import { Fragment, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import type { StopCause } from '../../selectors/stages'
import { lastPhaseOf } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { phaseName } from '../../texts/labels/progress'
import { ChatAnswer } from '../card/answer-card'
import { Interjection } from './interjection'
import { type InterruptProgress, Pending } from './pending'
import { Bubble, MaterialsLine } from './said'

type CardProps = {
  readonly view: QuestionView
  readonly stopCause: StopCause | null
  readonly onCite: (sourceId: string) => void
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
          {index < view.versions.length - 1 ? (
            <History {...card} version={version} index={index} />
          ) : (
            <ChatAnswer {...card} index={index} />
          )}
        </Fragment>
      ))}
      <Pending view={view} interrupt={interrupt} onInterrupt={onInterrupt} />
    </>
  )
}

type HistoryProps = CardProps & { readonly version: VersionState; readonly index: number }

/** An earlier version, folded away behind one line. */
export function History({ version, ...card }: HistoryProps) {
  const { t } = useTranslation()
  const [open, setOpen] = useState(false)
  return (
    <div className="chat-history">
      <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? t('chat.history.hide') : historyLabel(t, card.view, version)}
      </LinkButton>
      {open && <ChatAnswer {...card} readOnly />}
    </div>
  )
}

function historyLabel(t: Translate, view: QuestionView, version: VersionState): string {
  const n = version.snapshot.questionVersion
  if (!version.answer) {
    return t('chat.history.stopped', { n, phase: phaseName(t, lastPhaseOf(view, version) ?? 'initial') })
  }
  return t(version.closedAs === 'superseded' ? 'chat.history.organized' : 'chat.history.replaced', { n })
}
