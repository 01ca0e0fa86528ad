/** The changes that a check proposes for a reply, each in its sentence, with the old words and the reasons. */
import { foldSpace } from '../../../shared/basics/fold-space'
import { cutDown } from '../../../shared/markdown/cut-down'
import { withoutCellEnds } from '../../../shared/markdown/quoting'
import { sheetOf } from '../../../shared/markdown/sheet'
import type { ShownEdit } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { bySentence, type EditedSentence, IN_TEXT } from '../../../shared/rules/dispute'
import { withoutAddresses } from '../../../shared/web-addresses'
import { inOrder } from '../../controls/in-order'
import { type Translate, useTranslation } from '../../texts/i18n'
import { NoteLines } from '../bodies/note-lines'
import { authorsReply } from '../model/objections'
import { seatProduct } from '../model/seats'
import { inline } from '../prose/inline'
import './revision.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly heading: string
  readonly edits: readonly ShownEdit[]
}

export function EditList({ view, version, heading, edits }: Props) {
  const { t } = useTranslation()
  if (edits.length === 0) return null
  return (
    <section className="stack">
      <h4 className="label">{heading}</h4>
      <ul className="edit-list">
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

/** The proposer's reason, the judge's answer unless the text shows that it agrees, and the words that prove the change. */
function notesOn(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, isOwn, kind, reason, word, quote }: ShownEdit,
): string[] {
  const file = version.snapshot.materials.find(({ id }) => id === quote?.sourceId)
  const [judge, proposer] = isOwn ? [otherSlot(slot), slot] : [slot, otherSlot(slot)]
  const proof = withoutAddresses(foldSpace(quote?.text ?? ''))
  const notes = [
    reason && seatProduct(view, version, proposer, 'check') + t('chat.colon') + reason,
    IN_TEXT.has(kind) ? '' : authorsReply(t, seatProduct(view, version, judge), word),
    quote?.found && file ? t('chat.quick.fileQuote', { text: proof, title: file.title }) : '',
    quote?.found && !file ? `${t('chat.detail.quote', { text: proof })} [${quote.sourceId}]` : '',
  ]
  return notes.filter((note) => note !== '')
}
