/** The pictures of one seat call: as candidates on disk, and as they leave. */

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
  /** Base64 of the cleaned picture. */
  readonly data: string
}

export type PicturePlan = {
  readonly chosen: readonly OutgoingPicture[]
  /** Why the call's own pictures cannot all go; no picture goes then. */
  readonly refusal: { readonly token: string } | null
  readonly skipped: readonly { readonly id: string; readonly reason: string }[]
}

export type PicturePlanDeps = {
  readonly read: (path: string) => Promise<Uint8Array>
  readonly sanitize: (picture: Uint8Array) => Uint8Array
  /** Material ids in the question's order. */
  readonly order: readonly string[]
}
