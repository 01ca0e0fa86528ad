/** Tells whoever has acted on a draft what to do now, above the text that has taken its place. */
import { useLayoutEffect, useRef, useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { summaryOf } from '../../../shared/rules/summaries'
import type { ShowSource } from '../../answer/detail/detail-state'
import { revealKey } from '../../answer/draft/frame-store'
import { draftsTold, type Told } from '../../answer/model/draft-faults'
import { seatProduct } from '../../answer/model/seats'
import type { RenderCite } from '../../answer/prose/inline'
import { SummaryText } from '../../answer/prose/summary-text'
import { Cite } from '../../answer/sources/cite'
import { LinkButton } from '../../controls/button'
import { citeText } from '../../selectors/sources/links'
import { useTranslationOf } from '../../texts/i18n'
import { growUpwards } from '../stream/ground'
import { ToldText } from './told-text'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly faults: readonly Told[]
  readonly onCite: ShowSource
}

/** The versions of which somebody has been told. */
const told = new Set<string>()

/**
 * Draws the warning and keeps the text below it from jumping: the layout effect measures how much
 * room the box takes and hands the growth to growUpwards.
 */
export function DraftFaults({ view, version, faults, onCite }: Props) {
  const { t, lang } = useTranslationOf(faults.map(({ news }) => news).join(' '))
  const [open, setOpen] = useState(false)
  const box = useRef<HTMLParagraphElement>(null)
  // Names the question and the version together. The set of told versions lives outside the
  // component, so a box that is mounted again for the same key does not count as news.
  const key = revealKey(view.questionId, version.snapshot.questionVersion)
  // The height at the last measurement, or null until there has been one. It is a ref because
  // writing it must not cause another render.
  const drawn = useRef<number>(null)
  // There is no dependency list, so this runs after every render, as any of them may change the
  // height. A layout effect comes before the browser paints.
  useLayoutEffect(() => {
    const { current: element } = box
    const [card, text] = [element?.closest('.chat-answer'), element?.nextElementSibling]
    // Without a card around it or an element after it there is nothing to measure, and the version
    // is not marked as told. While drafts are unfolded, the element after the box is the first of
    // them, so their own height is not counted.
    if (!element || !card || !text) return
    // The difference of two positions on screen, so scrolling cancels out: a card at 100 and a
    // text at 180 give 80.
    const height = text.getBoundingClientRect().top - card.getBoundingClientRect().top
    // Both must be read before the next two lines overwrite them. If the height goes from 80 to
    // 104, the element grows by 24; on the first measurement of a version not yet told, the card
    // grows by the whole 80.
    const [before, isNews] = [drawn.current, !told.has(key)]
    drawn.current = height
    told.add(key)
    // With the box the text is drawn anew, so that the browser cannot hold it in place, wherever the box is.
    if (before !== null) growUpwards(element, height - before)
    else if (isNews) growUpwards(card, height)
  })

  const drafts = draftsTold(view, version)
  const isKnown = (id: string) => view.sources.some(({ record }) => record.sourceId === id)
  const renderCite: RenderCite = (id) =>
    isKnown(id) ? <Cite sourceId={id} warn={false} onCite={onCite} /> : citeText(id)
  return (
    <>
      <p className="draft-faults" dir="auto" lang={lang} ref={box}>
        <ToldText told={faults} isGrave renderCite={renderCite} />{' '}
        <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
          {t(open ? 'chat.draft.hide' : 'chat.draft.see')}
        </LinkButton>
      </p>
      {open &&
        drafts.map((slot) => {
          // A listed slot may have no initial draft, and is then passed over. A label names the
          // seat only where there are several drafts to tell apart.
          const draft = version.initial[slot]
          if (draft === undefined) return null
          return (
            <div key={slot} className="draft-read is-draft">
              {drafts.length > 1 && <p className="label">{seatProduct(view, version, slot)}</p>}
              <SummaryText summary={summaryOf(draft)} />
            </div>
          )
        })}
    </>
  )
}
