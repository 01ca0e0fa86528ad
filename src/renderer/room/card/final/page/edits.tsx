/** What the two seats changed in the reply, and what each of them would still change, with the old words and the reasons. */
import type { VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { otherSlot } from '../../../../../shared/question/vocabulary'
import { bringsItsWords, changePoints, leadingReplies } from '../../../../../shared/rules/dispute'
import { NoteLines } from '../../../../answer/bodies/note-lines'
import { seatProduct } from '../../../../answer/model/seats'
import { doubtOnChange } from '../../../../answer/model/verdict'
import { inline } from '../../../../answer/prose/inline'
import { EditList } from '../../../../answer/revision/edit-list'
import { inOrder } from '../../../../controls/in-order'
import { toldReversals } from '../../../../selectors/findings'
import { checkedById } from '../../../../selectors/version'
import { useTranslation } from '../../../../texts/i18n'

type Props = { readonly view: QuestionView; readonly version: VersionState }

/**
 * Up to four lists come out of one reply: first the changes that bring their words, then the mere
 * wishes, and within each kind the other seat before the author. For a reply of seat A the keys
 * are `Bedits`, `Aedits`, `Bwishes` and `Awishes`.
 */
export function Edits({ view, version }: Props) {
  const { t } = useTranslation()
  // Where two replies lead, only the first is taken, and all points below are about that one.
  const [reply] = leadingReplies(version)
  if (reply === undefined) return null
  // What the reviewer is no longer sure of, it would not put differently any more.
  const points = changePoints(reply, null).filter((point) => !doubtOnChange(view, version, point))
  // A point bears the slot of the answer it is about, so its proposer is the opposite one: a point
  // with slot A goes into the list of B. What follows from a change stands directly behind it.
  const lists = (['edits', 'wishes'] as const).flatMap((kind) =>
    [otherSlot(reply.slot), reply.slot].map((proposer) => ({
      key: proposer + kind,
      heading: t(`chat.reply.${kind}`, { reviewer: seatProduct(view, version, proposer, 'check') }),
      edits: points
        .filter((point) => otherSlot(point.slot) === proposer && bringsItsWords(point) === (kind === 'edits'))
        .flatMap(({ edit, consequences }) => [edit, ...consequences]),
    })),
  )
  // React takes the key apart from the other props, so it is split off before the rest is spread.
  return lists.map(({ key, ...list }) => <EditList key={key} view={view} version={version} {...list} />)
}

/** What a seat had called incorrect in the other's answer, and why it has given that up. */
export function FirstViews({ view, version }: Props) {
  const { t } = useTranslation()
  const reversals = toldReversals(version)
  if (reversals.length === 0) return null
  // Needed for the words of the claim that was objected to; if the claim isn't found by its id,
  // the text of the change stands in for it.
  const claims = checkedById(version)
  return (
    <section className="stack">
      <h4 className="label">{t('chat.reply.firstViews')}</h4>
      <ul className="edit-list">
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
