/** What the other seat changed in the reply, and what it would change, with the old words and its reason. */
import type { ShownEdit } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { otherSlot } from '../../../../../shared/question/vocabulary'
import { cutDown } from '../../../../../shared/rules/corrections/cut-down'
import { IN_TEXT } from '../../../../../shared/rules/edits'
import { NoteLines } from '../../../../answer/bodies/note-lines'
import { authorsReply } from '../../../../answer/model/objections'
import { seatProduct } from '../../../../answer/model/seats'
import { verdictsOf } from '../../../../answer/model/verdict'
import { inline } from '../../../../answer/prose/inline'
import { inOrder } from '../../../../controls/in-order'
import { type Translate, useTranslation } from '../../../../texts/i18n'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function Edits({ view, version }: Props) {
  const { t } = useTranslation()
  return verdictsOf(view, version).flatMap(({ slot, edits }) => {
    const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
    const isMade = ({ kind }: ShownEdit) => IN_TEXT.has(kind)
    const lists = [
      { heading: t('chat.reply.edits', { reviewer }), listed: edits.filter(isMade) },
      { heading: t('chat.reply.wishes', { reviewer }), listed: edits.filter((edit) => !isMade(edit)) },
    ]
    return lists
      .filter(({ listed }) => listed.length > 0)
      .map(({ heading, listed }) => (
        <section key={slot + heading} className="stack">
          <h4 className="label">{heading}</h4>
          <ul className="answer-page__edits">
            {inOrder(listed, (edit) => (
              <Edit edit={edit} notes={notesOn(t, view, version, edit)} />
            ))}
          </ul>
        </section>
      ))
  })
}

type EditProps = { readonly edit: ShownEdit; readonly notes: readonly string[] }

function Edit({ edit: { passage, text, around: [before, behind] = ['', ''] }, notes }: EditProps) {
  const { start, end, fresh } = cutDown(passage, text)
  return (
    <li dir="auto">
      {inline(before)}
      {start === end ? (
        <>
          {inline(passage.slice(0, start))}
          <ins className="chat-rv-ins">{inline(fresh)}</ins>
          {inline(passage.slice(end))}
        </>
      ) : (
        <>
          <del className="chat-rv-del">{inline(passage)}</del>{' '}
          <ins className="chat-rv-ins">{inline(text)}</ins>
        </>
      )}
      {inline(behind)}
      <NoteLines lines={notes} />
    </li>
  )
}

/** Why the one would change it, what the author says where it does not agree, and the words that prove it. */
function notesOn(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, reason, word, quote }: ShownEdit,
): string[] {
  const file = version.snapshot.materials.find(({ id }) => id === quote?.sourceId)
  const notes = [
    reason,
    word ? authorsReply(t, seatProduct(view, version, slot), word) : '',
    quote?.found && file ? t('chat.quick.fileQuote', { text: quote.text, title: file.title }) : '',
    quote?.found && !file ? `${t('chat.detail.quote', { text: quote.text })} [${quote.sourceId}]` : '',
  ]
  return notes.filter((note) => note !== '')
}
