/** Tells a user who has acted on a draft what to do now. Stands above that draft, or above the text in its place. */
import { useState } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { summaryOf } from '../../../shared/rules/summaries'
import type { ShowSource } from '../../answer/detail/detail-state'
import { seatProduct } from '../../answer/model/seats'
import type { Told } from '../../answer/model/told-of-drafts'
import type { RenderCite } from '../../answer/prose/inline'
import { SummaryText } from '../../answer/prose/summary-text'
import { Cite } from '../../answer/sources/cite'
import { LinkButton } from '../../controls/button'
import { citeText } from '../../selectors/sources/links'
import { useTranslationOf } from '../../texts/i18n'
import { ToldText } from './told-text'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /**
   * The caller draws this box only when the list is not empty; the paragraph itself is drawn
   * without checking.
   */
  readonly faults: readonly Told[]
  /** The drafts that are called wrong, without one that stands below anyway. */
  readonly drafts: readonly SeatSlot[]
  readonly onCite: ShowSource
}

/**
 * Draws the faults as one paragraph, with a button that unfolds the drafts below it. The button is
 * left out when there is no draft to unfold.
 */
export function DraftBox({ view, version, faults, drafts, onCite }: Props) {
  // The language is taken from the words of the faults: the news, or the label where the news is
  // empty. The button's text and the lang attribute then match the warning and not the rest of the
  // interface.
  const { t, lang } = useTranslationOf(faults.map(({ label, news }) => news || label).join(' '))
  // One switch for all drafts together. It starts closed again whenever the box is mounted anew.
  const [open, setOpen] = useState(false)
  // A text may cite an id that the view has no record for. Such an id is written out by citeText,
  // and only a known one becomes a Cite that can open its source.
  const isKnown = (id: string) => view.sources.some(({ record }) => record.sourceId === id)
  const renderCite: RenderCite = (id) =>
    isKnown(id) ? <Cite sourceId={id} warn={false} onCite={onCite} /> : citeText(id)
  return (
    <>
      <p className="draft-faults" dir="auto" lang={lang}>
        <ToldText told={faults} isGrave renderCite={renderCite} />
        {drafts.length > 0 && (
          <>
            {' '}
            <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
              {t(open ? 'chat.draft.hide' : 'chat.draft.see')}
            </LinkButton>
          </>
        )}
      </p>
      {open &&
        drafts.map((slot) => {
          // A slot can be listed without having an initial draft in this version; it is skipped,
          // because summaryOf needs one to read.
          const draft = version.initial[slot]
          if (draft === undefined) return null
          return (
            <div key={slot} className="draft-read is-draft">
              <p className="label">{t('chat.draft.of', { seat: seatProduct(view, version, slot) })}</p>
              <SummaryText summary={summaryOf(draft)} />
            </div>
          )
        })}
    </>
  )
}
