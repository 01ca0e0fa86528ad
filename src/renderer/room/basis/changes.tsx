/** How each seat understood and handled each of the user's additions, over all versions. */
import type { QuestionView } from '../../../shared/question/view'
import { seatProduct } from '../../answer/model/seats'
import { Kv } from '../../controls/field-lists'
import { useTranslation } from '../../texts/i18n'

/**
 * Flattens all versions of the question into one list of seat responses and shows each with the
 * addition it answers, what the seat understood, how it handled it and how many claims that
 * touched. A question without any responses shows a single muted line instead. Entries follow
 * version order, then response order.
 */
export function Changes({ view }: { readonly view: QuestionView }) {
  const { t } = useTranslation()
  // The message is looked up in the snapshot of the response's own version, and the lead stays
  // empty when no addition has that id. The key joins version and position, so the second response
  // of version 3 gets "3.1" and stays distinct from the second response of any other version.
  const rows = view.versions.flatMap((version) =>
    version.responses.map((response, place) => ({
      key: `${version.snapshot.questionVersion}.${place}`,
      seat: seatProduct(view, version, response.slot),
      message: version.snapshot.additions.find(({ id }) => id === response.respondedToUserMessageId),
      response,
    })),
  )
  if (rows.length === 0) return <p className="is-muted">{t('chat.changes.none')}</p>
  return (
    <>
      {rows.map(({ key, seat, message, response: { understanding, handling, affectedClaimIds } }) => (
        <div key={key} className="panel-entry stack">
          <p className="panel-entry__lead">{message?.text}</p>
          <Kv
            // An answer in plain words has no account of its own.
            rows={(
              [
                [seat, understanding && t('chat.changes.understanding') + t('chat.colon') + understanding],
                [t('chat.changes.handling'), handling],
                [t('chat.changes.affected'), t('chat.changes.affectedCount', { n: affectedClaimIds.length })],
              ] as const
            ).filter(([, told]) => told !== '')}
          />
        </div>
      ))}
      <p className="note">{t('chat.interject.userFact')}</p>
    </>
  )
}
