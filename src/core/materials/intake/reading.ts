/** What the reading of a batch of attached files is told, and what it gives for each. */
import type { MaterialView } from '../../../shared/question/materials'
import type { DocumentReader, MaterialReading } from '../material-reading'
import type { ReaderTools } from '../tools/reader-tools'

export type MaterialInput = { readonly path: string }

export type ReadFile = {
  readonly status: 'read'
  readonly fileName: string
  readonly extension: string
  readonly bytes: number
  /** The code points of the reading's text. */
  readonly chars: number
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
  /** Reads documents in place of the program's own readers. */
  readonly extract?: DocumentReader | undefined
  /** Asked only when there is a file to read. Without it the system's tools serve. */
  readonly tools?: (() => Promise<ReaderTools>) | undefined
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
