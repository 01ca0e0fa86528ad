/** What the other seat changed in the reply, and what it would change, with the old words and its reason. */
import { foldSpace } from '../../../../../shared/basics/fold-space'
import type { ShownEdit } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { otherSlot } from '../../../../../shared/question/vocabulary'
import { cutDown } from '../../../../../shared/rules/corrections/cut-down'
import { withoutCellEnds } from '../../../../../shared/rules/corrections/quoting'
import { reversalsOf } from '../../../../../shared/rules/corrections/second-thoughts'
import { sheetOf } from '../../../../../shared/rules/corrections/sheet'
import { IN_TEXT } from '../../../../../shared/rules/edits'
import { withoutAddresses } from '../../../../../shared/web-addresses'
import { NoteLines } from '../../../../answer/bodies/note-lines'
import { authorsReply } from '../../../../answer/model/objections'
import { seatProduct } from '../../../../answer/model/seats'
import { heldPoints, replacedDraft, verdictsOf } from '../../../../answer/model/verdict'
import { inline } from '../../../../answer/prose/inline'
import { inOrder } from '../../../../controls/in-order'
import { checkedById } from '../../../../selectors/version'
import { type Translate, useTranslation } from '../../../../texts/i18n'
import { bySentence, type EditedSentence } from './edited-sentences'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function Edits({ view, version }: Props) {
  const { t } = useTranslation()
  const points = heldPoints(view, version)
  return verdictsOf(view, version).flatMap(({ slot }) => {
    const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
    const edits = points.flatMap((point) =>
      point.kind === 'change' && point.slot === slot ? [point.edit, ...point.consequences] : [],
    )
    const isMade = ({ kind }: ShownEdit) => IN_TEXT.has(kind)
    const lists = [
      { heading: t('chat.reply.edits', { reviewer }), edits: edits.filter(isMade) },
      { heading: t('chat.reply.wishes', { reviewer }), edits: edits.filter((edit) => !isMade(edit)) },
    ]
    return lists.map((list) => <EditList key={slot + list.heading} view={view} version={version} {...list} />)
  })
}

/** What the other seat would have changed in the draft that was read at first, where the reply is not made of that. */
export function DraftEdits({ view, version }: Props) {
  const { t } = useTranslation()
  const draft = replacedDraft(view, version)
  if (draft === null) return null
  const heading = t('chat.reply.draftEdits', {
    reviewer: seatProduct(view, version, otherSlot(draft.slot), 'check'),
    author: seatProduct(view, version, draft.slot),
  })
  return <EditList view={view} version={version} heading={heading} edits={draft.edits} />
}

/** What a seat had called incorrect in the other's answer, and why it has given that up. */
export function FirstViews({ view, version }: Props) {
  const { t } = useTranslation()
  const reversals = reversalsOf(version)
  if (reversals.length === 0) return null
  const claims = checkedById(version)
  return (
    <section className="stack">
      <h4 className="label">{t('chat.reply.firstViews')}</h4>
      <ul className="answer-page__edits">
        {inOrder(reversals, ({ slot, objection, edit }) => (
          <li dir="auto">
            {inline(claims.get(objection.targetClaimId)?.claim.text ?? edit.text)}
            <NoteLines
              lines={[
                t('chat.quick.takenBack', {
                  seat: seatProduct(view, version, slot, 'check'),
                  reason: objection.checkableReason,
                }),
                t('chat.reply.gaveWay', {
                  seat: seatProduct(view, version, slot),
                  reason: edit.word?.reason ?? '',
                }),
              ]}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

type ListProps = Props & { readonly heading: string; readonly edits: readonly ShownEdit[] }

function EditList({ view, version, heading, edits }: ListProps) {
  const { t } = useTranslation()
  if (edits.length === 0) return null
  return (
    <section className="stack">
      <h4 className="label">{heading}</h4>
      <ul className="answer-page__edits">
        {inOrder(bySentence(edits), (sentence) => (
          <li dir="auto">
            <Changed {...sentence} />
            <NoteLines
              lines={[...new Set(sentence.edits.flatMap((edit) => notesOn(t, view, version, edit)))]}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

function Changed({ edits, gaps }: EditedSentence) {
  return (
    <>
      {inline(gaps[0] ?? '')}
      {inOrder(edits, (edit, at) => (
        <>
          <Change {...edit} />
          {inline(gaps[at + 1] ?? '')}
        </>
      ))}
    </>
  )
}

function Change({ kind, passage: written, text: proposed }: ShownEdit) {
  const passage = withoutCellEnds(written)
  const text = withoutCellEnds(IN_TEXT.has(kind) ? proposed : withoutAddresses(proposed))
  const { start, end, fresh } = cutDown(passage, text)
  const parts = [passage.slice(0, start), fresh, passage.slice(end)]
  const partsMark = parts.some((part) => [...sheetOf(part).marks.values()].includes(null))
  if (start === end && !partsMark) {
    const [before = '', , behind = ''] = parts
    return (
      <>
        {inline(before)}
        <ins className="chat-rv-ins">{inline(fresh)}</ins>
        {inline(behind)}
      </>
    )
  }
  return (
    <>
      <del className="chat-rv-del">{inline(passage)}</del> <ins className="chat-rv-ins">{inline(text)}</ins>
    </>
  )
}

/** Why the one would change it, what the author says where it does not agree, and the words that prove it. */
function notesOn(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, kind, reason, word, quote }: ShownEdit,
): string[] {
  const file = version.snapshot.materials.find(({ id }) => id === quote?.sourceId)
  const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
  const proof = withoutAddresses(foldSpace(quote?.text ?? ''))
  const notes = [
    reason && reviewer + t('chat.colon') + reason,
    IN_TEXT.has(kind) ? '' : authorsReply(t, seatProduct(view, version, slot), word),
    quote?.found && file ? t('chat.quick.fileQuote', { text: proof, title: file.title }) : '',
    quote?.found && !file ? `${t('chat.detail.quote', { text: proof })} [${quote.sourceId}]` : '',
  ]
  return notes.filter((note) => note !== '')
}
