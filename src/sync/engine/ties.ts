/**
 * Equal stamps of different values. Only two computers with one device id write them, as after a copy of the whole
 * profile. In the merge neither wins and each side would send its own back for ever, so ours gets a new stamp.
 */
import type { Stamp } from '../../shared/stamps'
import type { MergeResult } from '../records/merge'
import { sameRecord } from '../records/merge-fields'
import { type Conversation, copyState, type Folder, type RecordBatch, STAMP_FIELDS } from '../records/state'

type Pulled = Pick<RecordBatch, 'folders' | 'conversations'>

export function breakTies(
  pulled: Pulled,
  { state, report }: MergeResult,
  newStamp: () => Stamp,
): MergeResult {
  const settled = copyState(state)
  const accepted = [...report.accepted]
  for (const remote of pulled.folders) {
    const held = settled.folders.get(remote.id)
    const stamps = held && newStamps(held, remote, STAMP_FIELDS.Folder, newStamp)
    if (!held || !stamps) continue
    settled.folders.set(held.id, { ...held, ...stamps })
    accepted.push({ kind: 'folder', id: held.id, action: 'updated' })
  }
  for (const remote of pulled.conversations) {
    const held = settled.conversations.get(remote.id)
    const stamps = held && newStamps(held, remote, STAMP_FIELDS.Conversation, newStamp)
    if (!held || !stamps) continue
    // A typed name is known by these two stamps being equal.
    const typed = held.shortTitleUserSet && stamps.shortTitleStamp
    settled.conversations.set(held.id, {
      ...held,
      ...stamps,
      ...(typed && { shortTitleUserSetStamp: typed }),
    })
    accepted.push({ kind: 'conversation', id: held.id, action: 'updated' })
  }
  return { state: settled, report: { ...report, accepted } }
}

/** One new stamp for all that are tied; null when none is. A deletion is no tie, it wins against every stamp. */
function newStamps<Field extends `${string}Stamp`>(
  held: Folder | Conversation,
  pulled: Folder | Conversation,
  fields: readonly Field[],
  newStamp: () => Stamp,
): Partial<Record<Field, Stamp>> | null {
  if (held.deleted || pulled.deleted) return null
  const [ours, theirs] = [new Map(Object.entries(held)), new Map(Object.entries(pulled))]
  const tied = fields.filter((field) => {
    const value = field.slice(0, -'Stamp'.length)
    const isTied = sameRecord({ stamp: ours.get(field) }, { stamp: theirs.get(field) })
    return isTied && ours.get(value) !== theirs.get(value)
  })
  if (tied.length === 0) return null
  const stamp = newStamp()
  const stamps: Partial<Record<Field, Stamp>> = {}
  for (const field of tied) stamps[field] = stamp
  return stamps
}
