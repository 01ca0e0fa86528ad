/** The API seat that also sends the question's pictures, to the models that can read them. */
import { readFile } from 'node:fs/promises'
import type { PictureCandidate, PicturePlan, PicturePlanDeps } from '../../materials/picture-plan-types'
import { ApiSeat, type ApiSeatConfig, type SeatSender } from '../api-seat'
import { SeatFailure } from '../seat-failure'
import type { SeatRequest } from '../seat-request'
import { leftOut } from './picture-body'
import { pictureModelAllowed, pictureModelVerified } from './picture-models'
import { type PictureFallback, type PictureState, picturesTransport } from './picture-transport'
import { pictureMaterials } from './pictures'

/** How the pictures of a call are measured, chosen and cleaned. */
export type PictureTools = {
  /** Throws only for a fault of its own; pictures that cannot go are told in the plan. */
  planOutgoing(candidates: readonly PictureCandidate[], deps: PicturePlanDeps): Promise<PicturePlan>
  /** The picture with nothing in it but the picture. Throws when it cannot be cleaned. */
  stripImageMetadata(picture: Uint8Array): Uint8Array
  /** The tokens that a picture file costs. */
  pictureTokens(path: string): number
}

export type PictureSeatOptions = {
  /** A seat without them sends text only. */
  readonly pictures?: PictureTools
  readonly read?: (path: string) => Promise<Uint8Array>
  readonly onFallback?: (fallback: PictureFallback) => void
}

/** The plan of a call without pictures. */
const NO_PICTURES: PicturePlan = Object.freeze({ chosen: [], skipped: [] })

export class PictureApiSeat extends ApiSeat {
  constructor(
    config: ApiSeatConfig,
    private readonly options: PictureSeatOptions,
  ) {
    super(config)
  }

  protected override async senderFor(request: SeatRequest): Promise<SeatSender> {
    const state = await this.stateFor(request)
    const { vendor, model, transport, materials, now, after } = this.config
    const { unfit } = leftOut(state.plan)
    if (unfit.length > 0) materials?.picturesRefused?.(request.slot, unfit)
    const { dialect } = this.setup.endpoint
    const { refusalBodyMs } = this.setup.timeouts
    const onFallback = (fallback: PictureFallback) => {
      if (fallback.recovered) materials?.picturesRefused?.(request.slot, state.plan.chosen)
      this.options.onFallback?.(fallback)
    }
    const sender = { dialect, vendor, model, refusalBodyMs, onFallback, now, after }
    return { transport: picturesTransport(transport, sender, state), pictures: state.plan.chosen.length }
  }

  /** What goes with the call. Throws a `SeatFailure` when that cannot be told for a model that reads pictures. */
  async stateFor(request: SeatRequest): Promise<PictureState> {
    const { vendor, model, materials, now = Date.now } = this.config
    const trial = !pictureModelVerified(vendor, model)
    const textOnly = { plan: NO_PICTURES, trial, degraded: false }
    const { pictures, read = readFile } = this.options
    if (pictures === undefined || !materials || !pictureModelAllowed(vendor, model, now())) return textOnly

    try {
      const reader = { vendor, access: 'api', model } as const
      const candidates = pictureMaterials(request, materials, reader, pictures.pictureTokens)
      if (candidates.length === 0) return textOnly
      const plan = await pictures.planOutgoing(candidates, {
        read,
        sanitize: pictures.stripImageMetadata,
        order: request.snapshot.materials.map((material) => material.id),
      })
      return { plan, trial, degraded: false }
    } catch {
      if (trial) return textOnly
      throw new SeatFailure('failed', 'picture_plan_failed', { retryable: false })
    }
  }
}
