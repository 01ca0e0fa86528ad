/**
 * Carries out one clear. The large folders vanish first, each by one rename; everything small follows; the
 * renamed trees go last. Every step may be repeated, so a crash anywhere is mended by running it all again.
 */
import { basename, join } from 'node:path'
import { type DataFsPort, lookAt } from '../fs-port'
import { type ClearItemResult, failed, gone, hasFailed, isClearItemId } from './items'
import { type PendingClearMarker, removeMarker } from './marker'
import {
  asideCopiesOf,
  type ClearApiKeys,
  clearKeysChecked,
  removeAside,
  removeChildren,
  removeFile,
  removeMatching,
  succeeds,
} from './removals'
import { type ClearTarget, isAsideDirectory, rejectedItems } from './targets'

export type RemovalPorts = {
  readonly fs: DataFsPort
  readonly clearApiKeys: ClearApiKeys
  readonly clearWebStorage: () => Promise<void>
}

type Clear = RemovalPorts & {
  readonly userData: string
  readonly targets: readonly ClearTarget[]
  readonly marker: PendingClearMarker
}

type CarriedOut = {
  readonly status: 'done' | 'partial'
  readonly keysDeleted: boolean
  readonly items: ClearItemResult[]
}

/** Clears, and removes the marker when nothing is left. */
export async function carryOut(clear: Clear): Promise<CarriedOut> {
  const items = await executeClear(clear)
  // The marker goes only when no item failed, so that a later start can still take up the rest. If
  // it cannot be removed, that becomes an item too and turns the status into `partial`.
  const markerLeft = items.some(hasFailed) ? null : await removeMarker(clear.fs, clear.userData)
  if (markerLeft !== null) items.push(markerLeft)
  const keys = items.filter(({ id }) => id === 'keys')
  // `every` is true for an empty list, so without the length test a clear that had no keys target
  // would report the keys as gone.
  const keysGone =
    keys.length > 0 && keys.every(({ outcome }) => outcome === 'removed' || outcome === 'absent')
  return {
    status: items.some(hasFailed) ? 'partial' : 'done',
    keysDeleted: clear.marker.deleteKeys && keysGone,
    items,
  }
}

/** Never rejects, and a target that fails stops no other. The items are in the order of the targets. */
export async function executeClear(clear: Clear): Promise<ClearItemResult[]> {
  // An id outside the known list cannot stand in a marker, so such a target passes here
  // regardless. A known one passes only when listed: with `itemIds` of `['logs']`, `settings` is
  // left alone.
  const active = clear.targets.filter(({ id }) => !isClearItemId(id) || clear.marker.itemIds.includes(id))

  const finishers = new Map<ClearTarget, Finisher>()
  for (const target of active.filter(isAsideDirectory)) {
    finishers.set(target, await setAside(clear, target.id, basename(target.path)))
  }
  const results = new Map<ClearTarget, readonly ClearItemResult[]>()
  for (const target of active) {
    if (!finishers.has(target)) results.set(target, await removeTarget(clear, target))
  }
  // Results are gathered in the order of the work and read back by target below, which restores
  // the order of the targets.
  for (const [target, finish] of finishers) results.set(target, [await finish()])

  return active.flatMap((target) => results.get(target) ?? [])
}

/** Removes what was set aside. */
type Finisher = () => Promise<ClearItemResult>

/**
 * Moves one folder out of the way and answers the slow part as a function, to be called after the
 * small removals. What was seen before the move is kept in it, since afterwards the folder no
 * longer tells whether it existed.
 */
async function setAside({ fs, userData, marker }: Clear, id: string, name: string): Promise<Finisher> {
  const folder = join(userData, name)
  const kind = await lookAt(fs, folder)
  // A missing folder goes on, because copies that an interrupted run set aside may still have to
  // be removed.
  if (kind !== 'dir' && kind !== 'missing') {
    return async () => failed(id, kind === 'unknown' ? 'io' : 'not_a_directory')
  }
  let moveFailed = false
  for (const { to } of marker.renamed.filter(({ from }) => from === name)) {
    // A marker may list several names for one folder. Once a move has worked, the folder is
    // missing and the remaining names stay unused.
    if ((await lookAt(fs, folder)) === 'missing') break
    if (!(await succeeds(moveOver(fs, folder, join(userData, to))))) moveFailed = true
  }
  return () => removeAside(fs, id, userData, name, asideCopiesOf(name), kind === 'dir', moveFailed)
}

async function moveOver(fs: DataFsPort, folder: string, aside: string): Promise<void> {
  // A directory cannot be renamed onto one that has content, so a copy left under this name by an
  // interrupted run goes first.
  if ((await lookAt(fs, aside)) !== 'missing') await fs.rmTree(aside)
  await fs.rename(folder, aside)
}

async function removeTarget(clear: Clear, target: ClearTarget): Promise<readonly ClearItemResult[]> {
  const { fs } = clear
  const { id, kind, path, prefix } = target
  // Counts as absent rather than failed, so it does not keep the marker in place.
  if (target.notConfigured) return [{ id, outcome: 'absent', reason: 'not_configured' }]
  if (!target.allowed) return rejectedItems([target])
  if (kind === 'keys') {
    return clear.marker.deleteKeys
      ? clearKeysChecked(fs, target, clear.clearApiKeys)
      : [{ id, outcome: 'kept' }]
  }
  // Nothing here can look at the storage afterwards, so a promise that resolves counts as
  // `removed`, even if there was nothing to clear.
  if (kind === 'web-storage')
    return [(await succeeds(clear.clearWebStorage())) ? gone(id, true) : failed(id, 'io')]
  // Folders that are set aside never come here, as they have a finisher. The check also leaves
  // `path` non-null for the removals below.
  if (kind === 'dir-rename' || path === null) return [failed(id, 'unsupported_extra')]
  if (kind === 'file') return [await removeFile(fs, id, path)]
  if (kind === 'dir-children') return [await removeChildren(fs, id, path)]
  if (prefix === null) return [failed(id, 'not_allowed_path')]
  return [await removeMatching(fs, id, path, (name) => name.startsWith(prefix))]
}
