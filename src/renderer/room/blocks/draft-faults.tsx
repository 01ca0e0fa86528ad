/** Tells whoever read a draft, above the text that has taken its place, what in it could have harmed them. */
import { useLayoutEffect, useRef, useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { DraftFault } from '../../../shared/rules/dispute/draft-faults'
import { summaryOf } from '../../../shared/rules/summaries'
import { revealKey } from '../../answer/draft/frame-store'
import { faultsLabel, firstDraftSlot, reasonsOf } from '../../answer/model/draft-faults'
import { closeGaps } from '../../answer/prose/blocks'
import { inline } from '../../answer/prose/inline'
import { SummaryText } from '../../answer/prose/summary-text'
import { LinkButton } from '../../controls/button'
import { useTranslationOf } from '../../texts/i18n'
import { growUpwards } from '../stream/ground'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly faults: readonly DraftFault[]
  /** There was a second draft. */
  readonly isFirst: boolean
}

/** The versions of which somebody has been told. */
const told = new Set<string>()

export function DraftFaults({ view, version, faults, isFirst }: Props) {
  const reasons = reasonsOf(faults).join(' ')
  const { t, lang } = useTranslationOf(reasons)
  const label = faultsLabel(t, faults, isFirst)
  const [open, setOpen] = useState(false)
  const line = useRef<HTMLParagraphElement>(null)
  const key = revealKey(view.questionId, version.snapshot.questionVersion)
  const drawn = useRef<number>(null)
  useLayoutEffect(() => {
    const { current: element } = line
    const [card, text] = [element?.closest('.chat-answer'), element?.nextElementSibling]
    if (!element || !card || !text) return
    const height = text.getBoundingClientRect().top - card.getBoundingClientRect().top
    // With the line the text is drawn anew, so that the browser cannot hold it in place, wherever the line is.
    if (drawn.current !== null) growUpwards(element, height - drawn.current)
    else if (!told.has(key)) growUpwards(card, height)
    drawn.current = height
    told.add(key)
  })

  const draft = version.initial[firstDraftSlot(version) ?? 'A']
  return (
    <>
      <p className="draft-faults" dir="auto" lang={lang} ref={line}>
        <span className="is-warn">{label}</span>
        {closeGaps(' ', label)}
        {inline(reasons)}{' '}
        <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
          {t(open ? 'chat.draft.hide' : 'chat.draft.see')}
        </LinkButton>
      </p>
      {open && draft && (
        <div className="draft-read is-draft">
          <SummaryText summary={summaryOf(draft)} />
        </div>
      )}
    </>
  )
}
