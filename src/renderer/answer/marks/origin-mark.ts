/** Who proposed an item, as the seat dots and words that stand beside it. */
import type { ItemOrigin } from '../../../shared/question/answer/deep-structure'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { endOf, type MarkGroupItem, presentMark } from '../../../shared/rules/quick-groups'
import { isHeldFinding } from '../../../shared/rules/verdicts/check-verdicts'
import type { SeatKey } from '../../controls/signs'
import { checkedById, settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { seatKeyOf, seatProduct } from '../model/seats'
import { standingOf } from './standing'

export type OriginMark = {
  readonly kind: 'text' | 'both' | 'seat' | 'merge'
  readonly seats: readonly SeatKey[]
  readonly label: string
  readonly warn?: boolean
}

export function originOf(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  origin: ItemOrigin,
): OriginMark {
  if (origin === 'both') return bothSeats(view, version, t('chat.detail.origin.both'))
  if (origin === 'synthesis') return { kind: 'merge', seats: [], label: t('chat.detail.origin.merge') }
  const label = t('chat.detail.origin.seat', { seat: seatProduct(view, version, origin) })
  return { kind: 'seat', seats: [seatKeyOf(view, version, origin)], label }
}

/** What only one seat said is not said by both, however much the other agrees. */
export function quickMark(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { entry, paired }: MarkGroupItem,
): OriginMark {
  const { claimId, owner, source } = entry
  if (source) return wordsOnly(t('chat.cq.agreedSource'))
  const seat = seatProduct(view, version, owner)
  const reviewer = seatProduct(view, version, otherSlot(owner), 'check')
  const settled = settledClaims(version)
  const mark = presentMark(entry, settled)
  if (mark === 'agreed') {
    const label = paired ? t('chat.detail.quick.both') : t('chat.detail.quick.confirmed', { seat, reviewer })
    return bothSeats(view, version, label)
  }
  if (mark !== 'one_sided' || endOf(entry, settled) !== null) {
    const { label, warn } = standingOf(t, view, version, entry, seat)
    return { ...wordsOnly(label), warn }
  }
  if (checkedById(version).get(claimId)?.findings.some(isHeldFinding))
    return wordsOnly(t('chat.mark.pending'))
  return {
    kind: 'seat',
    seats: [seatKeyOf(view, version, owner)],
    label: t('chat.detail.quick.only', { seat }),
  }
}

function bothSeats(view: QuestionView, version: VersionState, label: string): OriginMark {
  return { kind: 'both', seats: SEAT_SLOTS.map((slot) => seatKeyOf(view, version, slot)), label }
}

function wordsOnly(label: string): OriginMark {
  return { kind: 'text', seats: [], label }
}
