/** What the last re-check left open, in words. */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { Translate } from '../../texts/i18n'
import { reservationText } from '../../texts/labels/checks'
import { authorsReply } from './objections'
import { seatProduct } from './seats'

/** How to settle it, then the words of both, each on a line that begins with its author's name. */
export function reservationLines(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { reservations, kept = [], organizer, reviewer: reviewing }: DeepAnswer,
): string[] {
  const author = seatProduct(view, version, organizer, 'organize')
  const reviewer = seatProduct(view, version, reviewing, 'review')
  return reservations.map((reservation) => {
    const replies = kept.filter(({ objection }) => objection === reservation)
    return [
      ...replies.flatMap(({ settle }) => settle || []),
      reservationText(t, reservation, reviewer),
      ...replies.map(({ reason }) => authorsReply(t, author, { right: 'passage', reason, follows: null })),
    ].join('\n')
  })
}
