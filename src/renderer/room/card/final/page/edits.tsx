/** What the other seat changed in the reply, and what it would change, with the old words and its reason. */
import type { VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { otherSlot } from '../../../../../shared/question/vocabulary'
import { cutDown } from '../../../../../shared/rules/corrections/cut-down'
import { type ShownEdit, TOLD_BELOW } from '../../../../../shared/rules/edits'
import { seatProduct } from '../../../../answer/model/seats'
import { verdictsOf } from '../../../../answer/model/verdict'
import { inline } from '../../../../answer/prose/inline'
import { inOrder } from '../../../../controls/in-order'
import { useTranslation } from '../../../../texts/i18n'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function Edits({ view, version }: Props) {
  const { t } = useTranslation()
  return verdictsOf(view, version).flatMap(({ slot, edits }) => {
    const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
    // The old words still stand in the reply, so a change of theirs is no more than a wish.
    const isWish = ({ kind }: ShownEdit) => kind === 'open' || TOLD_BELOW.has(kind)
    const lists = [
      { heading: t('chat.reply.edits', { reviewer }), listed: edits.filter((edit) => !isWish(edit)) },
      { heading: t('chat.reply.wishes', { reviewer }), listed: edits.filter(isWish) },
    ]
    return lists
      .filter(({ listed }) => listed.length > 0)
      .map(({ heading, listed }) => (
        <section key={slot + heading} className="stack">
          <h4 className="label">{heading}</h4>
          <ul className="answer-page__edits">
            {inOrder(listed, (edit) => (
              <Edit {...edit} />
            ))}
          </ul>
        </section>
      ))
  })
}

function Edit({ kind, passage, text, reason, around: [before, behind] = ['', ''] }: ShownEdit) {
  const { start, end, fresh } = cutDown(passage, text)
  return (
    <li dir="auto">
      {inline(before)}
      {kind === 'added' ? (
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
      {reason !== '' && <p className="note">{inline(reason)}</p>}
    </li>
  )
}
