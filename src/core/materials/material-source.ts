/** What the seats of one question can read of its materials. */
import type { MaterialView } from '../../shared/question/materials'
import type { SeatSlot } from '../../shared/question/vocabulary'
import type { PictureCandidate } from './picture-plan-types'
import type { ShownText } from './seat-text'

export interface MaterialSource {
  /** Fences every material block of the question: 12 to 32 lower-case hexadecimal digits. */
  readonly nonce: string
  /** The material's text, as far as a seat can be shown it; null when it cannot be read. */
  text(id: string): Promise<ShownText | null>
  view(id: string): MaterialView | null
  /** Tokens of material text that the seat may be sent; a source without it sets no limit. */
  budgetTokens?(slot: SeatSlot): number
  /** The file of a material that is itself a picture. A source without it offers no pictures at all. */
  image?(id: string): string | null
  /** The pictures inside a document, in order. */
  pictures?(id: string): readonly { readonly label: string; readonly path: string }[]
  pictureBudgetTokens?(slot: SeatSlot): number
  /** Told when the seat's calls go without these pictures: they cannot be sent, or its vendor did not take them. */
  picturesRefused?(slot: SeatSlot, pictures: readonly Pick<PictureCandidate, 'id' | 'label'>[]): void
}
