/** In words, how a claim stands after the checks. */
import type { ClaimMark } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { endOf, presentMark } from '../../../shared/rules/quick-groups'
import { isWarnMark } from '../../selectors/marks'
import { settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { markLabel } from '../../texts/labels/checks'
import { seatProduct } from '../model/seats'

type Claim = { readonly claimId: string; readonly owner: SeatSlot; readonly mark: ClaimMark }

/** `name` is that of the seat which made the claim. */
export function standingOf(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  claim: Claim,
  name: string,
): { readonly label: string; readonly warn: boolean } {
  const { owner } = claim
  const settled = settledClaims(version)
  const [end, mark] = [endOf(claim, settled), presentMark(claim, settled)]
  if (end === null || end === 'kept') return { label: markLabel(t, mark, name), warn: isWarnMark(mark) }
  const who = {
    seat: seatProduct(view, version, owner),
    reviewer: seatProduct(view, version, otherSlot(owner), 'check'),
  }
  return { label: t(`chat.detail.quick.${end}`, who), warn: false }
}
