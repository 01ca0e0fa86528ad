/** Sends planned entries in chunks, together with the removal of the bodies of deleted questions. */
import { CloudError } from '../protocol/cloud-error'
import type { CloudPort } from '../protocol/cloud-port'
import { type CloudRecordRef, refKey } from '../protocol/cloud-record'
import type { PushEntry } from './push-plan'

export const DEFAULT_PUSH_BATCH = 400
const LOOKUP_BATCH = 400

type Chunk = readonly PushEntry[]

/** The reference texts of the tombstones' bodies that the cloud holds. */
export async function presentBodies(port: CloudPort, entries: readonly PushEntry[]): Promise<Set<string>> {
  const refs = entries.flatMap(({ bodyRef }) => bodyRef ?? [])
  const present = new Set<string>()
  for (let start = 0; start < refs.length; start += LOOKUP_BATCH) {
    const { records } = await port.fetchRecords(refs.slice(start, start + LOOKUP_BATCH))
    for (const record of records) present.add(refKey(record))
  }
  return present
}

/** Saving a record is one operation, removing a body another; a tombstone and its removal stay together. */
export function chunkByOperations(
  entries: readonly PushEntry[],
  present: ReadonlySet<string>,
  limit: number,
): Chunk[] {
  const chunks: PushEntry[][] = []
  let operations = 0
  for (const entry of entries) {
    const cost = 1 + removalsOf(entry, present).length
    const open = chunks.at(-1)
    if (open && operations + cost <= limit) {
      open.push(entry)
      operations += cost
    } else {
      chunks.push([entry])
      operations = cost
    }
  }
  return chunks
}

/** Gives the number of entries sent. `taken` is told each part that went through. */
export async function sendInHalves(
  port: CloudPort,
  chunk: Chunk,
  present: ReadonlySet<string>,
  taken: (chunk: Chunk) => void,
): Promise<number> {
  const save = chunk.map(({ record }) => record)
  const remove = chunk.flatMap((entry) => removalsOf(entry, present))
  try {
    await (remove.length > 0 ? port.commit({ save, remove }) : port.push(save))
  } catch (error) {
    if (chunk.length < 2 || !isRefusedForSize(error)) throw error
    const middle = Math.floor(chunk.length / 2)
    const halves = [chunk.slice(0, middle), chunk.slice(middle)]
    return await sendEach(halves, (half) => sendInHalves(port, half, present, taken))
  }
  taken(chunk)
  return chunk.length
}

/**
 * Sends the chunks in turn. A record that the cloud refuses for its size fails the push only after the rest has
 * gone: it stays queued, and would otherwise block everything behind it in every cycle.
 */
export async function sendEach(
  chunks: readonly Chunk[],
  send: (chunk: Chunk) => Promise<number>,
): Promise<number> {
  let sent = 0
  let refusal: CloudError | undefined
  for (const chunk of chunks) {
    try {
      sent += await send(chunk)
    } catch (error) {
      if (!isRefusedForSize(error)) throw error
      refusal ??= error
    }
  }
  if (refusal) throw refusal
  return sent
}

function removalsOf({ bodyRef }: PushEntry, present: ReadonlySet<string>): CloudRecordRef[] {
  return bodyRef && present.has(refKey(bodyRef)) ? [bodyRef] : []
}

function isRefusedForSize(error: unknown): error is CloudError {
  return (
    error instanceof CloudError &&
    error.kind === 'serverError' &&
    (error.message === 'limitExceeded' || error.message === 'frameTooLarge')
  )
}
