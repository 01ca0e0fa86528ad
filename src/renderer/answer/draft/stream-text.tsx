/** A seat's reply, typed out while it is written. It looks as it will stand: its Markdown is drawn as it grows. */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { VerdictLead } from '../model/verdict'
import { SummaryText } from '../prose/summary-text'
import { draftTarget } from './draft-target'
import { useDraftFrames } from './frame-store'
import { backlogOf } from './reveal'
import { typedSummary } from './unfinished'
import { useReveal } from './use-reveal'
import './stream-text.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Without it nothing is typed: the text is shown whole. */
  readonly live: boolean
  readonly chosen?: VerdictLead
  /** Types the rest, and then calls `onDone`. */
  readonly finishing?: boolean
  readonly onDone?: () => void
}

const NOTHING_YET: Summary = Object.freeze({ lead: '', points: [] })

export function ChatStreamText({ view, version, live, chosen, finishing = false, onDone }: Props) {
  const frames = useDraftFrames(view.questionId, version.snapshot.questionVersion)
  const target = draftTarget(view, version, frames, chosen)
  const reveal = useReveal({ view, version, target, live, finishing, onDone })
  const writing = live && (backlogOf(reveal) > 0 || !target?.landed)
  const box = useRef<HTMLDivElement>(null)
  useCaret(box, writing)

  if (!writing && target === undefined) return null
  const summary = target?.summary ?? NOTHING_YET
  const shown = live ? reveal.shown : reveal.text.length
  return (
    <div
      ref={box}
      className={writing ? 'chat-stream-text' : undefined}
      aria-live="off"
      data-slot={target?.slot}
      data-shown={shown}
      data-first-char-ms={reveal.firstCharMs ?? undefined}
    >
      <SummaryText
        summary={writing || !target?.landed ? typedSummary(summary, shown) : summary}
        checked={chosen?.checked ?? false}
      />
    </div>
  )
}

const BLOCKS = 'div, p, ul, ol, li, blockquote, table, tbody, tr, td, figure, pre, pre > code'

function innermostEnd(element: Element): Element {
  const last = [...element.children].findLast((child) => child.matches(BLOCKS))
  return last === undefined ? element : innermostEnd(last)
}

/** The style sheet draws the caret behind the last word, wherever in the Markdown that stands. */
function useCaret(box: RefObject<HTMLElement | null>, writing: boolean): void {
  // After every render, since each may end in another block.
  useLayoutEffect(() => {
    const end = writing && box.current ? innermostEnd(box.current) : null
    end?.setAttribute('data-caret', '')
    return () => end?.removeAttribute('data-caret')
  })
}
