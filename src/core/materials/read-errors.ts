/** The two ways in which a reader gives up on a file: it fails, or it refuses the file for what it is. */

export type ExtractionCode =
  | 'ATTACHMENT_EXTRACTOR_UNAVAILABLE'
  | 'ATTACHMENT_EXTRACTION_TIMEOUT'
  | 'ATTACHMENT_EXTRACTION_LIMIT'
  | 'ATTACHMENT_EXTRACTION_FAILED'
  | 'ATTACHMENT_NO_TEXT'

export class ExtractionError extends Error {
  override readonly name = 'ExtractionError'

  constructor(
    readonly code: ExtractionCode,
    options?: ErrorOptions,
  ) {
    super(code, options)
  }
}

export class ChatReadRefusal extends Error {
  override readonly name = 'ChatReadRefusal'

  constructor(readonly reason: 'encrypted' | 'image_undecodable' | 'resave_needed') {
    super(reason)
  }
}

export function failedWith(error: unknown, ...codes: readonly ExtractionCode[]): error is ExtractionError {
  return error instanceof ExtractionError && codes.includes(error.code)
}

/** A missing tool and a lack of time say nothing about the file, so they stay; all else becomes `code`. */
export function unavailableOr(error: unknown, code: ExtractionCode): unknown {
  return failedWith(error, 'ATTACHMENT_EXTRACTOR_UNAVAILABLE', 'ATTACHMENT_EXTRACTION_TIMEOUT')
    ? error
    : new ExtractionError(code, { cause: error })
}
