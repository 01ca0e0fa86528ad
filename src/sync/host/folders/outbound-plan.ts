/**
 * Picks from the folder file the changes that the cloud lacks. Only what the file stamped itself goes out, so a
 * change that came from the cloud is never sent back.
 */
import { compareTexts } from '../../../shared/basics/compare-texts'
import type { FolderFiling, FolderRecord, FolderSyncSnapshot } from '../../../shared/folder-sync'
import { Stamp } from '../../../shared/stamps'
import {
  type Conversation,
  clampSortOrder,
  type Folder,
  isQuestionId,
  type SyncState,
  tombstoneFolder,
} from '../../records/state'
import { isUnwritten } from './folder-fields'

/** The other devices refuse a stamp that lies two days ahead; such a change waits until it no longer does. */
const FUTURE_HOLD_MS = 47 * 60 * 60 * 1000

/** How many changes stay behind for now, by reason. */
export type HeldCounts = Record<'future' | 'noConversation' | 'target' | 'badName' | 'badStamp', number>

type FolderOutboundPlan = {
  readonly folders: readonly Folder[]
  /** Each with a new filing. */
  readonly conversations: readonly Conversation[]
  /** The folder file's stamps in these records. */
  readonly stamps: readonly Stamp[]
  readonly held: Readonly<HeldCounts>
}

type FolderChange = { readonly folder: Folder; readonly stamps: readonly Stamp[] }

/** `cloud` is what the cloud is known to hold, with what is queued for it. */
export function planFolderOutbound(
  file: FolderSyncSnapshot,
  cloud: SyncState,
  nowMs: number,
): FolderOutboundPlan {
  const held = { future: 0, noConversation: 0, target: 0, badName: 0, badStamp: 0 }
  const judge = new StampJudge(file.deviceId, nowMs, held)
  const live = new Set([...cloud.folders.values()].filter(({ deleted }) => !deleted).map(({ id }) => id))

  const changes: FolderChange[] = []
  for (const row of file.folders.toSorted((a, b) => compareTexts(a.id, b.id))) {
    const change = folderChange(row, cloud.folders.get(row.id), judge)
    if (change === null) continue
    const unsendable = change.folder.name.includes('\0')
    if (unsendable) held.badName += 1
    else changes.push(change)
    if (unsendable || change.folder.deleted) live.delete(row.id)
    else live.add(row.id)
  }

  function refiled(questionId: string, { folderId, folderIdStamp }: FolderFiling): Conversation | null {
    const stamp = isQuestionId(questionId) ? judge.own(folderIdStamp) : null
    if (stamp === null) return null
    const known = cloud.conversations.get(questionId)
    if (known === undefined) held.noConversation += 1
    if (known === undefined || known.deleted || !stamp.isAfter(known.folderIdStamp)) return null
    if (folderId !== null && !live.has(folderId)) {
      held.target += 1
      return null
    }
    return judge.isDue(stamp) ? { ...known, folderId, folderIdStamp: stamp } : null
  }
  const conversations = Object.entries(file.assignments)
    .sort(([a], [b]) => compareTexts(a, b))
    .flatMap(([questionId, filing]) => refiled(questionId, filing) ?? [])

  return {
    folders: changes.map(({ folder }) => folder),
    conversations,
    stamps: [...changes.flatMap(({ stamps }) => stamps), ...conversations.map((each) => each.folderIdStamp)],
    held,
  }
}

function folderChange(row: FolderRecord, known: Folder | undefined, judge: StampJudge): FolderChange | null {
  if (known === undefined) return row.deleted ? null : newFolder(row, judge)
  if (known.deleted) return null
  if (!row.deleted) return editedFolder(row, known, judge)
  const stamp = judge.own(row.deletedStamp)
  return stamp !== null && judge.isDue(stamp)
    ? { folder: tombstoneFolder(known, stamp), stamps: [stamp] }
    : null
}

function newFolder(row: FolderRecord, judge: StampJudge): FolderChange | null {
  const nameStamp = judge.own(row.nameStamp)
  const sortOrderStamp = judge.own(row.sortOrderStamp)
  const created = judge.own(row.deletedStamp)
  if (nameStamp === null || sortOrderStamp === null) return null
  const stamps = [nameStamp, sortOrderStamp, ...(created === null ? [] : [created])]
  if (!stamps.every((stamp) => judge.isDue(stamp))) return null
  const folder = {
    id: row.id,
    name: row.name.toWellFormed(),
    nameStamp,
    sortOrder: clampSortOrder(row.sortOrder),
    sortOrderStamp,
    deleted: false,
    deletedStamp: created ?? Stamp.zero,
    createdAtMs: row.createdAtMs,
  }
  return { folder, stamps }
}

function editedFolder(row: FolderRecord, known: Folder, judge: StampJudge): FolderChange | null {
  const nameStamp = judge.newer(row.nameStamp, known.nameStamp)
  const sortOrderStamp = judge.newer(row.sortOrderStamp, known.sortOrderStamp)
  const stamps = [nameStamp, sortOrderStamp].filter((stamp) => stamp !== null)
  if (stamps.length === 0) return null
  const folder = {
    ...known,
    ...(nameStamp && { name: row.name.toWellFormed(), nameStamp }),
    ...(sortOrderStamp && { sortOrder: clampSortOrder(row.sortOrder), sortOrderStamp }),
  }
  return { folder, stamps }
}

/** Tells which of the folder file's stamps may go out, and counts those that are broken or too early. */
class StampJudge {
  constructor(
    private readonly deviceId: string,
    private readonly nowMs: number,
    private readonly held: HeldCounts,
  ) {}

  /** Null unless the folder file made this stamp itself. */
  own(text: string): Stamp | null {
    const stamp = Stamp.decode(text)
    if (stamp === null) this.held.badStamp += 1
    return stamp !== null && !isUnwritten(stamp) && stamp.device === this.deviceId ? stamp : null
  }

  isDue(stamp: Stamp): boolean {
    const due = stamp.ms <= this.nowMs + FUTURE_HOLD_MS
    if (!due) this.held.future += 1
    return due
  }

  /** Null unless the stamp is our own, due, and later than the cloud's. */
  newer(text: string, than: Stamp): Stamp | null {
    const stamp = this.own(text)
    return stamp?.isAfter(than) && this.isDue(stamp) ? stamp : null
  }
}
