/**
 * The ways in which one target is removed. None throws, none follows a link, and each looks at the place again
 * before it says that something is gone.
 */
import { basename, dirname, join } from 'node:path'
import { ASIDE, type DataFsPort, isMissing, lookAt, namesIn } from '../fs-port'
import { type ClearItemResult, failed, gone, hasFailed } from './items'
import type { ClearTarget } from './targets'

type NameTest = (name: string) => boolean

export function succeeds(work: Promise<void>): Promise<boolean> {
  return work.then(
    () => true,
    () => false,
  )
}

/** False when it is there and cannot be unlinked. */
export function unlinkIfThere(fs: DataFsPort, path: string): Promise<boolean> {
  return fs.unlink(path).then(() => true, isMissing)
}

export async function removeFile(fs: DataFsPort, id: string, path: string): Promise<ClearItemResult> {
  const kind = await lookAt(fs, path)
  if (kind === 'missing') return gone(id, false)
  if (kind !== 'file') return failed(id, kind === 'unknown' ? 'io' : 'not_regular_file')
  if (!(await unlinkIfThere(fs, path))) return failed(id, 'io')
  return (await lookAt(fs, path)) === 'missing' ? gone(id, true) : failed(id, 'readback_not_empty')
}

/** Removes the regular files of a folder whose names match. */
export function removeMatching(fs: DataFsPort, id: string, dir: string, matches: NameTest) {
  return removeEach(fs, id, dir, matches, removeFile)
}

/** Empties a folder, which itself stays. */
export function removeChildren(fs: DataFsPort, id: string, dir: string) {
  return removeEach(fs, id, dir, () => true, removeChild)
}

/** Tries every matching entry, whatever became of those before it; the first failure is the answer. */
async function removeEach(
  fs: DataFsPort,
  id: string,
  dir: string,
  matches: NameTest,
  remove: typeof removeFile,
): Promise<ClearItemResult> {
  const names = await namesIn(fs, dir)
  if (names === 'missing') return gone(id, false)
  if (names === 'unknown') return failed(id, 'io')
  const results: ClearItemResult[] = []
  for (const name of names.filter(matches)) results.push(await remove(fs, id, join(dir, name)))
  const wasThere = results.some(({ outcome }) => outcome === 'removed')
  return results.find(hasFailed) ?? (await leftOver(fs, id, dir, matches)) ?? gone(id, wasThere)
}

async function removeChild(fs: DataFsPort, id: string, path: string): Promise<ClearItemResult> {
  const kind = await lookAt(fs, path)
  if (kind === 'missing' || kind === 'unknown') return failed(id, 'io')
  if (kind === 'other') return failed(id, 'not_regular_file')
  const removed = await succeeds(kind === 'dir' ? fs.rmTree(path) : fs.unlink(path))
  return removed ? gone(id, true) : failed(id, 'io')
}

/** Null when the folder can be listed and holds no matching name. */
async function leftOver(fs: DataFsPort, id: string, dir: string, matches: NameTest) {
  const names = await namesIn(fs, dir)
  if (typeof names === 'string') return failed(id, 'io')
  return names.some(matches) ? failed(id, 'readback_not_empty') : null
}

/** Tells the set-aside copies of one folder, of this clear and of earlier ones. */
export function asideCopiesOf(from: string): NameTest {
  return (name) => ASIDE.exec(name)?.index === from.length && name.startsWith(from)
}

/** Removes the set-aside copies of the folder `from`, and makes sure that the folder itself is gone. */
export async function removeAside(
  fs: DataFsPort,
  id: string,
  userData: string,
  from: string,
  pattern: NameTest,
  hadOriginal: boolean,
  moveFailed: boolean,
): Promise<ClearItemResult> {
  if (moveFailed) return failed(id, 'io')
  const copies = await removeTrees(fs, id, userData, pattern)
  if (hasFailed(copies)) return copies
  if ((await lookAt(fs, join(userData, from))) !== 'missing') return failed(id, 'readback_not_empty')
  return hadOriginal ? gone(id, true) : copies
}

/** Removes the trees of a folder whose names match, up to the first that resists. */
export async function removeTrees(
  fs: DataFsPort,
  id: string,
  dir: string,
  matches: NameTest,
): Promise<ClearItemResult> {
  const names = await namesIn(fs, dir)
  if (typeof names === 'string') return failed(id, 'io')
  const trees = names.filter(matches)
  for (const name of trees) {
    if (!(await succeeds(fs.rmTree(join(dir, name))))) return failed(id, 'io')
  }
  return (await leftOver(fs, id, dir, matches)) ?? gone(id, trees.length > 0)
}

export type ClearApiKeys = () => Promise<readonly ClearItemResult[]>

export function createClearApiKeys(fs: DataFsPort, keysTarget: ClearTarget | undefined): ClearApiKeys {
  const files = keysTarget?.allowed ? keyFilesOf(keysTarget) : null
  return async () => [
    files === null
      ? failed('keys', 'not_allowed_path')
      : await removeMatching(fs, 'keys', files.dir, files.matches),
  ]
}

/** Runs the removal of the keys, and does not take its word for it. */
export async function clearKeysChecked(
  fs: DataFsPort,
  keysTarget: ClearTarget,
  clearApiKeys: ClearApiKeys,
): Promise<readonly ClearItemResult[]> {
  const { id } = keysTarget
  try {
    const reported = await clearApiKeys()
    const files = keyFilesOf(keysTarget)
    if (files === null || reported.some(hasFailed)) return reported
    const names = await namesIn(fs, files.dir)
    if (names === 'unknown') return [failed(id, 'io')]
    return names !== 'missing' && names.some(files.matches) ? [failed(id, 'readback_not_empty')] : reported
  } catch {
    return [failed(id, 'io')]
  }
}

/** The key file, with its damaged copies and what a save that was cut short left beside it. */
function keyFilesOf({ path, prefix }: ClearTarget): { dir: string; matches: NameTest } | null {
  if (path === null || prefix === null) return null
  return { dir: dirname(path), matches: (name) => name === basename(path) || name.startsWith(prefix) }
}
