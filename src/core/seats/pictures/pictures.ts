/**
 * Which seats read pictures, and which pictures of a question may go with one seat call: every material that
 * is itself a picture, then pictures from inside the documents while the seat's picture budget lasts.
 */
import { ownValue } from '../../../shared/basics/own-value'
import { sumOf } from '../../../shared/basics/sum-of'
import { isAnswerPhase } from '../../../shared/question/vocabulary'
import type { SeatProvider } from '../../../shared/seats/seat-providers'
import { SEAT_VENDORS } from '../../../shared/seats/vendors'
import type { MaterialSource } from '../../materials/material-source'
import type { PictureCandidate } from '../../materials/picture-plan-types'
import type { ImageReading } from '../../vendors/vendor-api'
import { modelRecordsOf, VENDOR_APIS } from '../../vendors/vendor-apis'
import { onlyOrdersClaims, type SeatRequest } from '../seat-request'

/** Candidates of one call at most, unless more materials than that are pictures themselves. */
const MAX_PICTURES_PER_REQUEST = 20

/** Only the models that differ from the others of their vendor. */
const READING_BY_MODEL: ReadonlyMap<string, ImageReading> = new Map(
  SEAT_VENDORS.flatMap((vendor) =>
    modelRecordsOf(vendor).flatMap(([id, { pictures }]) =>
      pictures === null || pictures === VENDOR_APIS[vendor].pictures ? [] : [[id, pictures]],
    ),
  ),
)

const READING_BY_ACCESS: Readonly<Record<string, ImageReading>> = Object.freeze(
  Object.fromEntries(SEAT_VENDORS.map((vendor) => [`${vendor}:api`, VENDOR_APIS[vendor].pictures])),
)

type PictureReader = Pick<SeatProvider, 'vendor' | 'access' | 'model'>

export function seatImageReading(provider: PictureReader): ImageReading {
  return (
    READING_BY_MODEL.get(provider.model) ??
    ownValue(READING_BY_ACCESS, `${provider.vendor}:${provider.access}`) ??
    'unproven'
  )
}

/** Pictures go only to these seats; all others get the materials' text alone. */
export function seatReadsImagesDirectly(provider: PictureReader): boolean {
  return seatImageReading(provider) === 'direct'
}

/** The tokens that a picture file costs. */
type PictureCost = (path: string) => number

/** The pictures that may go with one call, in the order in which they are sent. */
export function pictureMaterials(
  request: Pick<SeatRequest, 'slot' | 'snapshot' | 'phase'>,
  source: MaterialSource,
  provider: PictureReader,
  cost: PictureCost,
): readonly PictureCandidate[] {
  if (source.image === undefined || !seatReadsImagesDirectly(provider) || onlyOrdersClaims(request)) return []
  // Pages go as pictures only to those who read them for the first time; the others have their text.
  const readsPages = isAnswerPhase(request.phase) || request.phase === 'cross_check'
  const primary: PictureCandidate[] = []
  const documents: PictureCandidate[][] = []
  for (const { id, title } of request.snapshot.materials) {
    const path = source.image(id)
    if (path !== null) primary.push({ id, title, label: null, path })
    if (readsPages)
      documents.push((source.pictures?.(id) ?? []).map((picture) => ({ id, title, ...picture })))
  }
  return selectSeatPictures(primary, documents, source.pictureBudgetTokens?.(request.slot) ?? 0, cost)
}

/**
 * Every primary picture, whatever it costs; then the documents take turns, one picture each. A document whose
 * next picture exceeds the budget drops out, and the others go on.
 */
export function selectSeatPictures(
  primary: readonly PictureCandidate[],
  documents: readonly (readonly PictureCandidate[])[],
  budget: number,
  cost: PictureCost,
): readonly PictureCandidate[] {
  const chosen = [...primary]
  const most = Math.max(MAX_PICTURES_PER_REQUEST, primary.length)
  let spent = sumOf(primary, (picture) => cost(picture.path))
  let open = documents
  for (let turn = 0; open.length > 0; turn += 1) {
    const stillOpen: (readonly PictureCandidate[])[] = []
    for (const pictures of open) {
      const picture = pictures[turn]
      if (picture === undefined) continue
      if (chosen.length >= most) return chosen
      const price = cost(picture.path)
      if (spent + price > budget) continue
      chosen.push(picture)
      spent += price
      stillOpen.push(pictures)
    }
    open = stillOpen
  }
  return chosen
}
