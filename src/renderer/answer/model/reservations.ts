/** What the last re-check left open, in words. */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { Translate } from '../../texts/i18n'
import { reservationText } from '../../texts/labels/checks'
import { authorsReply } from './objections'
import { seatProduct } from './seats'

/** Where the writer does not share one, it says so on a line that begins with its name: neither can speak for the other. */
export function reservationLines(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { reservations, kept = [], organizer }: DeepAnswer,
): string[] {
  const author = seatProduct(view, version, organizer, 'organize')
  return reservations.map((reservation) => {
    const replies = kept.filter(({ objection }) => objection === reservation)
    return [
      reservationText(t, reservation),
      ...replies.map(({ reason }) => authorsReply(t, author, { right: 'passage', reason, follows: null })),
    ].join('\n')
  })
}
