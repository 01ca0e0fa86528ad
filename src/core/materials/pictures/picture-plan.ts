/**
 * Which pictures go with one seat call. The materials that are pictures go all together or refuse the call;
 * pictures from inside documents fill the room that is left. Every file is read and cleaned afresh.
 */
import { CHAT_PICTURE_LIMITS } from '../../../shared/material-limits'
import type { OutgoingPicture, PictureCandidate, PicturePlan, PicturePlanDeps } from '../picture-plan-types'
import { asBuffer } from './picture-bytes'
import { type SniffedImage, sniffImage } from './sniff-image'

const {
  maxPictures: MAX_PICTURES,
  maxTotalBase64Bytes: MAX_TOTAL_BASE64,
  maxPictureBase64Chars: MAX_ONE_BASE64,
} = CHAT_PICTURE_LIMITS
const MAX_SIDE = 4096

type Prepared = Pick<OutgoingPicture, 'mediaType' | 'data'>
type PrepareFailure = 'unreadable' | 'unsupported' | 'dimensions' | 'sanitize_failed'

/** A number is the length of the picture's base64 text. */
type PrimaryOutcome = number | 'not_sent' | 'unreadable' | 'strip_failed'

type PictureRefusal =
  | 'picture_too_many'
  | 'picture_unreadable'
  | 'picture_strip_failed'
  | 'picture_too_large'
  | 'picture_total_too_large'

/** A plan in the making. */
type Selection = {
  readonly taken: Map<PictureCandidate, Prepared>
  readonly skipped: PicturePlan['skipped'][number][]
}

export async function planOutgoing(
  candidates: readonly PictureCandidate[],
  deps: PicturePlanDeps,
): Promise<PicturePlan> {
  const selection: Selection = { taken: new Map(), skipped: [] }
  const { taken, skipped } = selection
  const primaries = candidates.filter(({ label }) => label === null)
  const token =
    primaries.length > MAX_PICTURES ? 'picture_too_many' : await takePrimaries(primaries, selection, deps)
  if (token !== null) return { chosen: [], refusal: { token }, skipped }

  const latestFirst = candidates
    .filter(({ label }) => label !== null)
    .sort((one, other) => deps.order.indexOf(other.id) - deps.order.indexOf(one.id))
  await takePages(latestFirst, selection, deps)

  const chosen = candidates.flatMap((candidate) => {
    const { id, title, label } = candidate
    const prepared = taken.get(candidate)
    return prepared === undefined ? [] : [{ id, title, label, ...prepared }]
  })
  return { chosen, refusal: null, skipped }
}

async function takePrimaries(
  primaries: readonly PictureCandidate[],
  { taken, skipped }: Selection,
  deps: PicturePlanDeps,
): Promise<PictureRefusal | null> {
  const outcomes: PrimaryOutcome[] = []
  for (const candidate of primaries) {
    const prepared = await prepare(candidate, deps)
    if (prepared === 'unsupported' || prepared === 'dimensions') {
      skipped.push({ id: candidate.id, reason: prepared })
      outcomes.push('not_sent')
    } else if (typeof prepared === 'string') {
      outcomes.push(prepared === 'unreadable' ? 'unreadable' : 'strip_failed')
      break
    } else {
      taken.set(candidate, prepared)
      outcomes.push(prepared.data.length)
      if (prepared.data.length > MAX_ONE_BASE64) break
    }
  }
  return judgePrimaryPictures(outcomes).refusal
}

async function takePages(
  pages: readonly PictureCandidate[],
  { taken, skipped }: Selection,
  deps: PicturePlanDeps,
): Promise<void> {
  let total = [...taken.values()].reduce((sum, { data }) => sum + data.length, 0)
  let isFull = false
  for (const page of pages) {
    const skip = (reason: string) => skipped.push({ id: page.id, reason })
    const prepared = isFull || taken.size >= MAX_PICTURES ? 'no_room' : await prepare(page, deps)
    if (typeof prepared === 'string') skip(prepared)
    else if (prepared.data.length > MAX_ONE_BASE64) skip('oversize')
    else if (total + prepared.data.length > MAX_TOTAL_BASE64) {
      isFull = true
      skip('no_room')
    } else {
      taken.set(page, prepared)
      total += prepared.data.length
    }
  }
}

/** A verdict for each outcome, and the one that refuses the call. `existing`: pictures taken before these. */
export function judgePrimaryPictures(
  outcomes: readonly PrimaryOutcome[],
  existing: { readonly count: number; readonly total: number } = { count: 0, total: 0 },
): { readonly refusal: PictureRefusal | null; readonly verdicts: readonly (PictureRefusal | null)[] } {
  let { total } = existing
  const verdicts = outcomes.map((outcome, index): PictureRefusal | null => {
    if (existing.count + index >= MAX_PICTURES) return 'picture_too_many'
    if (outcome === 'not_sent') return null
    if (typeof outcome === 'string') return `picture_${outcome}`
    if (outcome > MAX_ONE_BASE64) return 'picture_too_large'
    if (total + outcome > MAX_TOTAL_BASE64) return 'picture_total_too_large'
    total += outcome
    return null
  })
  const faults = verdicts.filter((verdict) => verdict !== null)
  const refusal =
    faults.find((fault) => fault === 'picture_too_many') ??
    faults.find((fault) => fault !== 'picture_total_too_large') ??
    faults[0] ??
    null
  return { refusal, verdicts }
}

export async function prepare(
  { path }: PictureCandidate,
  { read, sanitize }: Pick<PicturePlanDeps, 'read' | 'sanitize'>,
): Promise<Prepared | PrepareFailure> {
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
  if (after?.mediaType !== before.mediaType || !dimensionsOk(after)) return 'sanitize_failed'
  return { mediaType: after.mediaType, data: asBuffer(bytes).toString('base64') }
}

function dimensionsOk({ width, height }: SniffedImage): boolean {
  return [width, height].every((side) => side >= 1 && side <= MAX_SIDE)
}
