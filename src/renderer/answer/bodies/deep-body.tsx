/** A deep answer written as prose: each paragraph with who said it, its sources and its weakest mark. */
import type { ReactNode } from 'react'
import type { DeepAnswer, SynthesisParagraph } from '../../../shared/question/answer/deep-synthesis'
import { inOrder } from '../../controls/in-order'
import { claimTally } from '../../selectors/marks'
import type { CitingParagraph } from '../../selectors/sources/cite-warning'
import { useTranslation } from '../../texts/i18n'
import { Cites } from '../marks/cites'
import { Mark } from '../marks/mark'
import { MarkPop } from '../marks/mark-pop'
import { ViewTag } from '../marks/origin'
import { synthesisLine } from '../model/claim-notes'
import { ChatProse } from '../prose/chat-prose'
import type { BodyProps } from './body-props'
import { attribution, isNewView, markedClaims, weakestClaim, writtenSourceIds } from './paragraph-claims'
import { Reservations } from './reservations'
import { type PopUp, useOneOpen } from './use-one-open'
import './deep-body.css'

type DeepBodyProps = BodyProps & { readonly answer: DeepAnswer }

export function DeepBody(props: DeepBodyProps) {
  const { paragraphs = [] } = props.answer
  const popUpOf = useOneOpen<number>()
  return (
    <div className="deep-body">
      {paragraphs.length === 0 && <WholeText {...props} />}
      {inOrder(paragraphs, (paragraph, place) => (
        <Paragraph {...props} paragraph={paragraph} {...popUpOf(place)} />
      ))}
      <Reservations {...props} />
    </div>
  )
}

function Paragraph(props: DeepBodyProps & PopUp & { readonly paragraph: SynthesisParagraph }) {
  return (
    <div className="stack">
      <ChatProse text={props.paragraph.text} />
      <ParagraphMarks {...props}>
        <ParagraphCites {...props} />
      </ParagraphMarks>
    </div>
  )
}

type MarksProps = Omit<DeepBodyProps, 'onCite'> &
  PopUp & { readonly paragraph: SynthesisParagraph; readonly children?: ReactNode }

/** Who said it, and how that was marked. */
export function ParagraphMarks({ view, version, answer, paragraph, open, onToggle, children }: MarksProps) {
  const { t } = useTranslation()
  const entries = markedClaims(version, paragraph)
  const weakest = weakestClaim(version, entries)
  return (
    <>
      <p className="tail row">
        <span>{attribution(t, view, version, paragraph) ?? synthesisLine(t, view, version, answer)}</span>
        {children}
        {entries.some(isNewView) && <ViewTag />}
        {weakest && <Mark view={view} version={version} entry={weakest} open={open} onToggle={onToggle} />}
      </p>
      {weakest && open && <MarkPop view={view} version={version} entry={weakest} pairedWith={null} />}
    </>
  )
}

/** An answer that came as one text tells only how its claims were marked in all. */
function WholeText(props: DeepBodyProps) {
  const { text, usedClaimIds, citedSourceIds } = props.answer
  const { t } = useTranslation()
  const whole = { text, claimIds: usedClaimIds, sourceIds: citedSourceIds }
  return (
    <div className="stack">
      <ChatProse text={text} />
      {citedIds(whole).length > 0 && (
        <p className="tail row">
          <ParagraphCites {...props} paragraph={whole} />
        </p>
      )}
      <p className="note">{t('chat.deep.tally', claimTally(props.version, usedClaimIds))}</p>
    </div>
  )
}

function ParagraphCites({
  view,
  version,
  paragraph,
  onCite,
}: BodyProps & { readonly paragraph: CitingParagraph }) {
  return (
    <span className="tail__cites">
      <Cites
        {...{ view, version, paragraph, onCite }}
        ids={citedIds(paragraph)}
        claimIds={paragraph.claimIds}
      />
    </span>
  )
}

function citedIds({ text, sourceIds }: CitingParagraph): string[] {
  return [...writtenSourceIds(text), ...sourceIds]
}
