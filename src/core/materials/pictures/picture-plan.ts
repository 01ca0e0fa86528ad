/**
 * Which pictures go with one seat call: the latest of the materials that are pictures, then pictures from inside
 * documents while there is room. One that cannot go is left out. Every file is read and cleaned afresh.
 */
import { Blob } from 'node:buffer'
import { CHAT_PICTURE_LIMITS } from '../../../shared/material-limits'
import type {
  OutgoingPicture,
  PictureCandidate,
  PicturePlan,
  PicturePlanDeps,
  SkippedPicture,
} from '../picture-plan-types'
import { asBuffer } from './picture-bytes'
import { type SniffedImage, sniffImage } from './sniff-image'

const { maxPictures, maxWithPages, maxPictureBase64Chars } = CHAT_PICTURE_LIMITS
const MAX_SIDE = 4096

type Prepared = Pick<OutgoingPicture, 'mediaType' | 'data'>

/**
 * Fills `taken` in two rounds, pictures first, and then lists it in the order of the candidates. A
 * picture that fails takes no room, so the next one gets its chance.
 */
export async function planOutgoing(
  candidates: readonly PictureCandidate[],
  deps: PicturePlanDeps,
): Promise<PicturePlan> {
  // Keyed by the candidate itself, because the pages of one document share its id.
  const taken = new Map<PictureCandidate, Prepared>()
  const skipped: SkippedPicture[] = []
  const take = async (pictures: readonly PictureCandidate[], most: number) => {
    for (const picture of pictures) {
      // `most` bounds all that is taken so far, not the round at hand: with four pictures taken
      // and a limit of six, two pages fit. Once the plan is full, no more files are read.
      const prepared = taken.size >= most ? 'no_room' : await prepare(picture, deps)
      if (typeof prepared === 'string')
        skipped.push({ id: picture.id, label: picture.label, reason: prepared })
      else taken.set(picture, prepared)
    }
  }
  await take(candidates.filter(({ label }) => label === null).reverse(), maxPictures)
  // `order` names the latest last. The sort is stable, so the pages of one document stay in their
  // sequence; an id missing from `order` gives -1 and goes to the end.
  const pages = candidates
    .filter(({ label }) => label !== null)
    .sort((one, other) => deps.order.indexOf(other.id) - deps.order.indexOf(one.id))
  await take(pages, maxWithPages)

  const chosen = candidates.flatMap((candidate) => {
    const { id, title, label } = candidate
    const prepared = taken.get(candidate)
    return prepared === undefined ? [] : [{ id, title, label, ...prepared }]
  })
  return { chosen, skipped }
}

async function prepare(
  { path }: PictureCandidate,
  { read, sanitize }: Pick<PicturePlanDeps, 'read' | 'sanitize'>,
): Promise<Prepared | SkippedPicture['reason']> {
  let bytes: Uint8Array
  try {
    bytes = await read(path)
  } catch {
    return 'unreadable'
  }
  const before = sniffImage(bytes)
  if (before === null) return 'unsupported'
  if (!dimensionsOk(before)) return 'dimensions'
  try {
    bytes = sanitize(bytes)
  } catch {
    return 'sanitize_failed'
  }
  const after = sniffImage(bytes)
  // Cleaning must leave a picture of the same type, and its sides are checked anew, since these
  // are the bytes that leave.
  if (after?.mediaType !== before.mediaType || !dimensionsOk(after)) return 'sanitize_failed'
  const data = new Blob([asBuffer(bytes).toString('base64')])
  // Base64 is plain ASCII, so the blob's size in bytes is its number of characters. It is measured
  // after cleaning, so dropped metadata does not count.
  return data.size > maxPictureBase64Chars ? 'oversize' : { mediaType: after.mediaType, data }
}

function dimensionsOk({ width, height }: SniffedImage): boolean {
  return [width, height].every((side) => side >= 1 && side <= MAX_SIDE)
}
