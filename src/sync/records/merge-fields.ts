/**
 * Two copies of one folder or conversation become one. Each field goes to the later stamp, an equal stamp never
 * wins, and a deletion is final; so every device arrives at the same record, in whatever order it sees the copies.
 */
import { Stamp } from '../../shared/stamps'
import {
  type Conversation,
  clampSortOrder,
  type Folder,
  tombstoneConversation,
  tombstoneFolder,
} from './state'

export function mergeFolder(local: Folder | undefined, pulled: Folder): Folder {
  const remote = { ...pulled, sortOrder: clampSortOrder(pulled.sortOrder) }
  if (deletes(remote, local)) return tombstoneFolder(local ?? remote, remote.deletedStamp)
  if (!local) return remote
  if (local.deleted) return local
  const { name, nameStamp } = later(local, remote, 'nameStamp')
  const { sortOrder, sortOrderStamp } = later(local, remote, 'sortOrderStamp')
  const createdAtMs = Math.min(local.createdAtMs, remote.createdAtMs)
  return { ...local, name, nameStamp, sortOrder, sortOrderStamp, createdAtMs }
}

export function mergeConversation(local: Conversation | undefined, remote: Conversation): Conversation {
  const held = local ?? { ...remote, createdAtMs: remote.createdAtMs ?? remote.updatedAt }
  if (deletes(remote, local)) return tombstoneConversation(held, remote.deletedStamp)
  if (!local || local.deleted) return held
  const creationTimes = [local.createdAtMs, remote.createdAtMs].filter((time) => time !== undefined)
  const { title, titleStamp } = later(local, remote, 'titleStamp')
  const { shortTitle, shortTitleStamp } = later(local, remote, 'shortTitleStamp')
  const { shortTitleUserSet, shortTitleUserSetStamp } = later(local, remote, 'shortTitleUserSetStamp')
  const { folderId, folderIdStamp } = later(local, remote, 'folderIdStamp')
  const { updatedAt, updatedAtStamp } = later(local, remote, 'updatedAtStamp')
  return {
    ...local,
    title,
    titleStamp,
    shortTitle,
    shortTitleStamp,
    shortTitleUserSet,
    shortTitleUserSetStamp,
    folderId,
    folderIdStamp,
    updatedAt,
    updatedAtStamp,
    ...(creationTimes.length > 0 && { createdAtMs: Math.min(...creationTimes) }),
  }
}

/** Equal in every field; an absent field equals an undefined one. */
export function sameRecord(
  a: Readonly<Record<string, unknown>>,
  b: Readonly<Record<string, unknown>>,
): boolean {
  return Object.keys({ ...a, ...b }).every((field) => {
    const [left, right] = [a[field], b[field]]
    return left instanceof Stamp && right instanceof Stamp ? Stamp.compare(left, right) === 0 : left === right
  })
}

/** A deletion beats every live copy, whatever its stamps; of two deletions the later one stands. */
function deletes(remote: Folder | Conversation, local: Folder | Conversation | undefined): boolean {
  return remote.deleted && (!local?.deleted || remote.deletedStamp.isAfter(local.deletedStamp))
}

/** The copy that was written last, going by one of its stamps. */
function later<Field extends string, Copy extends Record<Field, Stamp>>(
  local: Copy,
  remote: Copy,
  stamp: Field,
): Copy {
  return remote[stamp].isAfter(local[stamp]) ? remote : local
}
