/** The file that says a confirmed clear has begun and not ended. With it the next start finishes what a crash cut. */
import { basename, join } from 'node:path'
import { z } from 'zod'
import { type DataFsPort, discard, isMissing, lookAt } from '../fs-port'
import { CLEAR_ITEM_IDS, type ClearItemResult, failed, isClearItemId } from './items'
import { unlinkIfThere } from './removals'
import { type ClearTarget, isAsideDirectory } from './targets'

export const PENDING_MARKER_FILE = 'clear-pending.json'

const RENAMED_FROM = ['chat', 'chat-seats'] as const
/** A name without a separator, so that no marker can lead a rename out of the user-data folder. */
const RENAMED_TO = /^[A-Za-z0-9._-]+\.clearing-\d+(?:-\d+)?$/

const markerSchema = z.strictObject({
  version: z.literal(1),
  /** When the first clear of this series began; a retry keeps it. */
  createdAtMs: z.int().min(0),
  deleteKeys: z.boolean(),
  itemIds: z.array(z.enum(CLEAR_ITEM_IDS)),
  renamed: z.array(z.strictObject({ from: z.enum(RENAMED_FROM), to: z.string().regex(RENAMED_TO) })),
})

export type PendingClearMarker = Readonly<z.output<typeof markerSchema>>

type MarkerReading =
  | { readonly kind: 'none' | 'unreadable' | 'invalid' }
  | { readonly kind: 'ok'; readonly marker: PendingClearMarker }

export function parsePendingMarker(
  text: string,
): { readonly ok: true; readonly marker: PendingClearMarker } | { readonly ok: false } {
  try {
    return { ok: true, marker: markerSchema.parse(JSON.parse(text)) }
  } catch {
    return { ok: false }
  }
}

export async function readMarker(fs: DataFsPort, userData: string): Promise<MarkerReading> {
  try {
    const parsed = parsePendingMarker(await fs.readText(join(userData, PENDING_MARKER_FILE)))
    return parsed.ok ? { kind: 'ok', marker: parsed.marker } : { kind: 'invalid' }
  } catch (error) {
    return { kind: isMissing(error) ? 'none' : 'unreadable' }
  }
}

/** True when the marker is in place and reads back as it was written. */
export async function writeMarker(
  fs: DataFsPort,
  userData: string,
  marker: PendingClearMarker,
  randomId: () => string,
): Promise<boolean> {
  const path = join(userData, PENDING_MARKER_FILE)
  const temporary = `${path}.${randomId()}.tmp`
  const text = JSON.stringify(marker)
  const file = await fs.createExclusive(temporary).catch(() => null)
  if (file === null) return false
  try {
    await file.write(`${text}\n`)
    await file.sync()
    await file.close()
    await fs.rename(temporary, path)
  } catch {
    await discard(fs, temporary, file)
    return false
  }
  const reading = await readMarker(fs, userData)
  return reading.kind === 'ok' && JSON.stringify(reading.marker) === text
}

/** Null when the marker is gone. */
export async function removeMarker(fs: DataFsPort, userData: string): Promise<ClearItemResult | null> {
  const path = join(userData, PENDING_MARKER_FILE)
  if (!(await unlinkIfThere(fs, path))) return failed('pending-marker', 'io')
  return (await lookAt(fs, path)) === 'missing' ? null : failed('pending-marker', 'readback_not_empty')
}

type MarkerParts = {
  readonly targets: readonly ClearTarget[]
  /** Of a clear that did not finish. */
  readonly earlier: PendingClearMarker | null
  readonly deleteKeys: boolean
  readonly stamp: number
}

/** The marker of a clear that begins now; it takes over what an unfinished one still owes. */
export async function buildMarker(
  fs: DataFsPort,
  { targets, earlier, deleteKeys, stamp }: MarkerParts,
): Promise<PendingClearMarker> {
  const renamed = [...(earlier?.renamed ?? [])]
  for (const { path } of targets.filter(isAsideDirectory)) {
    const from = RENAMED_FROM.find((name) => name === basename(path))
    const to = `${from}.clearing-${stamp}`
    if (from === undefined || renamed.some((move) => move.to === to)) continue
    const hasAName = renamed.some((move) => move.from === from)
    if (!hasAName || (await lookAt(fs, path)) !== 'missing') renamed.push({ from, to })
  }
  const ids = targets.map(({ id }) => id).filter(isClearItemId)
  return {
    version: 1,
    createdAtMs: earlier?.createdAtMs ?? stamp,
    deleteKeys,
    itemIds: [...new Set([...(earlier?.itemIds ?? []), ...ids])],
    renamed,
  }
}
