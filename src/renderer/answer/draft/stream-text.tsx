/** A seat's conclusion, typed out while it is written, and formatted once it has landed and the typing caught up. */
import type { ReactNode } from 'react'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { inOrder } from '../../controls/in-order'
import type { VerdictLead } from '../model/verdict'
import { inline } from '../prose/inline'
import { markedProse } from '../prose/marked-prose'
import { SummaryText } from '../prose/summary-text'
import { draftTarget } from './draft-target'
import { useDraftFrames } from './frame-store'
import { backlogOf, typedSummary } from './reveal'
import { useReveal } from './use-reveal'
import './stream-text.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Without it nothing is typed: the text is shown whole. */
  readonly live: boolean
  readonly chosen?: VerdictLead
  /** Types the rest in a sprint, and then calls `onDone`. */
  readonly finishing?: boolean
  readonly onDone?: () => void
}

const NOTHING_YET: Summary = Object.freeze({ lead: '', points: [] })

export function ChatStreamText({ view, version, live, chosen, finishing = false, onDone }: Props) {
  const frames = useDraftFrames(view.questionId, version.snapshot.questionVersion)
  const target = draftTarget(view, version, frames, chosen)
  const reveal = useReveal({ view, version, target, live, finishing, onDone })

  if (!live || (target?.landed && backlogOf(reveal) <= 0)) {
    return target && <SummaryText summary={target.summary} checked={chosen?.checked ?? false} />
  }
  return (
    <div
      className="chat-stream-text chat-summary"
      aria-live="off"
      data-slot={target?.slot}
      data-shown={reveal.shown}
      data-first-char-ms={reveal.firstCharMs ?? undefined}
    >
      <Typed summary={typedSummary(target?.summary ?? NOTHING_YET, reveal.shown)} />
    </div>
  )
}

/** As written, since half a bold marker or half a cite cannot be formatted; the caret stands at the end. */
function Typed({ summary: { lead, points } }: { readonly summary: Summary }) {
  const caret = <span className="chat-stream-text__caret" aria-hidden />
  const leadCaret = points.length === 0 && caret
  const leadTable = visibleTable(lead)
  return (
    <>
      <div className="chat-verdict__lead">
        {leadTable ?? (
          <div className="chat-prose">
            <p>
              {lead}
              {leadCaret}
            </p>
          </div>
        )}
        {leadTable && leadCaret}
      </div>
      {points.length > 0 && (
        <ul className="chat-verdict__points">
          {inOrder(points, ({ heading, text }, index) => (
            <li>
              <b>{heading}</b>
              {visibleTable(text) ?? (text && ` ${text}`)}
              {index === points.length - 1 && caret}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

/** The text with its table drawn, once the table's rule line is complete. */
function visibleTable(text: string): ReactNode {
  return markedProse([{ kind: 'same', text }], (run) => inline(run.text), undefined, true)
}
