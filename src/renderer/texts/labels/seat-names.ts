/** The names of a seat: by its vendor's product, by its chosen model, or by the model that really answered. */
import type { SeatIdentity } from '../../../shared/question/identity'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { SEAT_VENDOR_LABELS, type SeatProvider } from '../../../shared/seats/seat-providers'
import { modelDisplayName } from '../../state/catalog/model-names'

export function productOf(provider: SeatProvider): string {
  return SEAT_VENDOR_LABELS[provider.vendor].product
}

export function modelOf(provider: SeatProvider): string {
  return provider.model ? modelDisplayName({ id: provider.model }) : productOf(provider)
}

export function seatName(view: QuestionView, slot: SeatSlot): string {
  const { provider, modelFallback } = view.seats[slot]
  return modelFallback === undefined ? modelOf(provider) : modelDisplayName({ id: modelFallback.used })
}

export function seatShort(view: QuestionView, slot: SeatSlot): string {
  return productOf(view.seats[slot].provider)
}

/** Who wrote or confirmed a statement; the seat may have been switched since. */
export function sourceSeatName(view: QuestionView, slot: SeatSlot, identity?: SeatIdentity | null): string {
  if (!identity) return seatName(view, slot)
  const { reportedModelId, requestedModelId } = identity
  return modelDisplayName({ id: reportedModelId === 'not_reported' ? requestedModelId : reportedModelId })
}
