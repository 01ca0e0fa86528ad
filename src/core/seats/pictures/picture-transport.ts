/** Sends the pictures of one call with its requests, and the text alone once the vendor has refused them. */
import type { PicturePlan } from '../../materials/picture-plan-types'
import type { After } from '../../tasks/after'
import type { VendorDialect } from '../../vendors/vendor-api'
import { boundedRefusalText } from '../call/refusal-text'
import type { SeatTransport } from '../transport/seat-transport'
import { picturesNote, withPicturesInBody } from './picture-body'
import { rememberNoImages } from './picture-models'
import { imageRefusalCandidate } from './picture-refusal'

/** Belongs to exactly one call, with all its attempts and its repair; calls of one seat can overlap. */
export type PictureState = {
  readonly plan: PicturePlan
  /** Whether the model is not known to read pictures. */
  readonly trial: boolean
  /** Whether the call has gone on without its pictures. */
  degraded: boolean
}

export type PictureFallback = {
  readonly provider: string
  readonly status: number
  /** Whether the text alone was accepted. */
  readonly recovered: boolean
}

type PictureSender = {
  readonly dialect: VendorDialect
  readonly vendor: string
  readonly model: string
  readonly refusalBodyMs: number
  readonly onFallback?: (fallback: PictureFallback) => void
  readonly now?: () => number
  readonly after?: After
}

export function picturesTransport(
  inner: SeatTransport,
  sender: PictureSender,
  state: PictureState,
): SeatTransport {
  const { dialect, vendor, model, refusalBodyMs, onFallback, now = Date.now, after } = sender

  return async (request, options) => {
    const { plan } = state
    if (state.degraded || picturesNote(plan) === '') return inner(request, options)

    const body = withPicturesInBody(request.body, dialect, plan)
    const response = await inner({ ...request, body }, options)
    if (response.status !== 400 || plan.chosen.length === 0) return response
    const text = await boundedRefusalText(response, refusalBodyMs, after)
    if (options.signal.aborted || !imageRefusalCandidate(response.status, text)) {
      // The body can be read only once.
      return { ...response, text: async () => text }
    }

    // Within the same attempt: the vendor has not refused the question.
    state.degraded = true
    const withoutPictures = await inner(request, options)
    if (withoutPictures.ok && state.trial) rememberNoImages(vendor, model, now())
    onFallback?.({ provider: vendor, status: response.status, recovered: withoutPictures.ok })
    return withoutPictures
  }
}
