/**
 * Earlier editions had no price for a reply that was cut, and held its version for good. Now every reply has one, so
 * a version that was held for nothing else can go on.
 */
import type { QuestionView } from '../../../../shared/question/view'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { seatMeteringOf } from '../../../pricing/seat-metering'
import { withStoredBounds } from '../../../pricing/stored-usage'

export function asPriced<View extends QuestionView>(stored: View): View {
  const view = { ...stored, timing: withStoredBounds(stored.timing) }
  const last = view.versions.at(-1)
  if (last?.spendHold?.metering !== 'unavailable') return view
  const { questionVersion } = last.snapshot
  if (SEAT_SLOTS.some((slot) => seatMeteringOf(view.timing, questionVersion, slot).unmetered)) return view
  const { spendHold: _, stoppedBy: __, ...released } = last
  return { ...view, versions: [...view.versions.slice(0, -1), released] }
}
