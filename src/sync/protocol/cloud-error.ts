/** The one failure of every cloud operation. */

export const HELPER_ERROR_KINDS = [
  'network',
  'quota',
  'zoneNotFound',
  'tokenExpired',
  'serverError',
  'helperUnavailable',
] as const

export type CloudErrorKind = (typeof HELPER_ERROR_KINDS)[number]

/** Its message is the helper's, or a reason word of ours. */
export class CloudError extends Error {
  override readonly name: string = 'CloudError'
  readonly kind: CloudErrorKind
  /** How long the cloud asks to be left alone. */
  readonly retryAfterMs: number | undefined

  constructor(kind: CloudErrorKind, message: string = kind, retryAfterMs?: number) {
    super(message)
    this.kind = kind
    this.retryAfterMs = retryAfterMs
  }
}

/** The request was made before the data was cleared, so neither it nor its answer counts any more. */
export class StaleClearGenerationError extends CloudError {
  override readonly name = 'StaleClearGenerationError'
  readonly staleClearGeneration = true

  constructor() {
    super('serverError', 'staleClearGeneration')
  }
}

/** Whether a failed `createZone` only says that the zone has its epoch record already. */
export function metaIsThere(error: unknown): boolean {
  return (
    error instanceof CloudError &&
    error.kind === 'serverError' &&
    (error.message === 'epochMetaConflict' || error.message === 'serverRecordChanged')
  )
}
