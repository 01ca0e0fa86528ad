/** What reading an attached file gives, and what the reading of a batch is told. */
import type { MaterialView } from '../../../shared/question/materials'

export type MaterialInput = { readonly path: string }

export type MaterialReading = {
  /** May be empty when the file holds only pictures. */
  readonly text: string
  /** The reader that made it; empty for a plain text file. */
  readonly tool: string
  readonly limitations?: readonly string[]
  readonly partial?: boolean
  /** The picture of a material that is one: PNG or JPEG bytes. */
  readonly image?: Uint8Array
  /** The pictures inside a document, in order: PNG or JPEG bytes. */
  readonly pictures?: readonly { readonly label: string; readonly png: Uint8Array }[]
  /** Code points before the text was cut; only on a text that was. */
  readonly sourceChars?: number
}

export type ReadFile = {
  readonly status: 'read'
  readonly fileName: string
  readonly extension: string
  readonly bytes: number
  readonly addedAt: number
  readonly reading: MaterialReading
}

export type MaterialInspection = ReadFile | { readonly status: 'rejected'; readonly view: MaterialView }

export interface ReadingCache {
  get(key: string): MaterialReading | undefined
  set(key: string, reading: MaterialReading): void
}

export type MaterialInspectOptions = {
  /** The version that the batch belongs to; 0 for a preview. */
  readonly questionVersion: number
  readonly now: () => number
  /** Whether some seat of the question reads pictures itself. */
  readonly seesImages: boolean
  readonly cache?: ReadingCache
  /** Called before and after the batch; throws to abandon it. */
  readonly assertActive?: () => void
}

export type MaterialReadOptions = MaterialInspectOptions & {
  /** The real path of the question's folder. */
  readonly directory: string
  /** The number of the last id given so far. */
  readonly nextIndex: number
  /** Whether one refused file keeps the whole batch from being written. */
  readonly allOrNothing: boolean
}
