/** The pictures of one seat call: as candidates on disk, and as they leave. */
import type { Blob } from 'node:buffer'

export type PictureCandidate = {
  /** The material's id. */
  readonly id: string
  readonly title: string
  /** Where in its document the picture stands; null for a material that is itself a picture. */
  readonly label: string | null
  readonly path: string
}

export type OutgoingPicture = {
  readonly id: string
  readonly title: string
  readonly label: string | null
  readonly mediaType: 'image/png' | 'image/jpeg'
  /** The cleaned picture in base64, kept outside the texts of the program: nothing may join it to a request. */
  readonly data: Blob
}

export type SkippedPicture = Pick<PictureCandidate, 'id' | 'label'> & {
  /** "no_room" says nothing against the picture itself; "oversize" and "dimensions" mean that it is too large. */
  readonly reason: 'no_room' | 'unreadable' | 'unsupported' | 'dimensions' | 'sanitize_failed' | 'oversize'
}

export type PicturePlan = {
  readonly chosen: readonly OutgoingPicture[]
  readonly skipped: readonly SkippedPicture[]
}

export type PicturePlanDeps = {
  readonly read: (path: string) => Promise<Uint8Array>
  readonly sanitize: (picture: Uint8Array) => Uint8Array
  /** Material ids in the question's order. */
  readonly order: readonly string[]
}
