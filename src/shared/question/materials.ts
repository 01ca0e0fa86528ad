/** The files that the user attached to a question, as the question keeps them. */
import type { SeatSlot } from './vocabulary'

/** One attached file, read or refused. */
export type MaterialView = {
  readonly id: string | null
  readonly title: string
  readonly fileName: string
  readonly extension: string
  readonly bytes: number
  readonly chars: number
  readonly status: 'accepted' | 'rejected'
  readonly reason: string | null
  readonly questionVersion: number
  readonly addedAt: number
  readonly truncated: boolean
  /** The tool that read the file; null for plain text. */
  readonly extraction: string | null
  /** What the tool could not read. */
  readonly extractionLimitations?: readonly string[]
  /** Characters before the text was cut to what is kept on disk; only on a text that was cut. */
  readonly sourceChars?: number
  readonly partial?: true
  /** Labels of the pictures inside a document, in order. */
  readonly pictures?: readonly string[]
  /** What each seat receives: characters of the text, the material's own picture, pictures inside it. */
  readonly seatChars?: Readonly<Partial<Record<SeatSlot, number>>>
  readonly imageSeats?: Readonly<Partial<Record<SeatSlot, 'image' | 'text' | 'none'>>>
  readonly pictureSeats?: Readonly<Partial<Record<SeatSlot, number | 'text'>>>
}

export type MaterialsRejected = {
  readonly status: 'materials_rejected'
  readonly materials: readonly MaterialView[]
}
