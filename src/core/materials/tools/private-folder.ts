/**
 * The temporary folders in which programs are handed the user's files. None may stay: not after its reading, not
 * after an exit in the middle of one, and after a kill no longer than until the next start or clearing. Each bears
 * the id of its process, since another instance may be reading.
 */
import { rmSync } from 'node:fs'
import { lstat, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { processExists } from '../../processes/signals'

const PREFIXES = Object.freeze({ extraction: 'kestrane-extract-', validation: 'kestrane-image-validation-' })
const OWNER = /-(\d+)-[^-]+$/
/** Far longer than any reading may take: the folder's process is gone, even if another one has its id by now. */
const ABANDONED_AFTER_MS = 3_600_000
const WHOLLY = Object.freeze({ recursive: true, force: true })

const inUse = new Set<string>()
let watching = false

export async function withPrivateFolder<Result>(
  purpose: keyof typeof PREFIXES,
  action: (folder: string) => Promise<Result>,
): Promise<Result> {
  watchForLeftovers()
  const folder = await mkdtemp(join(tmpdir(), `${PREFIXES[purpose]}${process.pid}-`))
  inUse.add(folder)
  try {
    return await action(folder)
  } finally {
    await rm(folder, WHOLLY)
    inUse.delete(folder)
  }
}

function watchForLeftovers(): void {
  if (watching) return
  watching = true
  process.once('exit', removeFoldersInUse)
  void removeAbandonedFolders()
}

function removeFoldersInUse(): void {
  for (const folder of inUse) {
    try {
      rmSync(folder, WHOLLY)
    } catch {
      // A program is still writing into it; a later run finds it abandoned.
    }
  }
}

/** Never rejects: what cannot be removed now, such as another user's folder, is no reason to fail a reading. */
export async function removeAbandonedFolders(): Promise<void> {
  const parent = tmpdir()
  const isOurs = (name: string) => Object.values(PREFIXES).some((prefix) => name.startsWith(prefix))
  const names = await readdir(parent).catch(() => [])
  await Promise.allSettled(names.filter(isOurs).map((name) => removeIfAbandoned(join(parent, name))))
}

async function removeIfAbandoned(path: string): Promise<void> {
  const status = await lstat(path)
  const isOwn = status.isDirectory() && status.uid === (process.getuid?.() ?? status.uid)
  const isOld = Date.now() - status.mtimeMs > ABANDONED_AFTER_MS
  if (isOwn && (isOld || hasLostItsProcess(path))) await rm(path, WHOLLY)
}

function hasLostItsProcess(path: string): boolean {
  const owner = Number(OWNER.exec(basename(path))?.[1] ?? Number.NaN)
  if (owner === process.pid) return !inUse.has(path)
  return Number.isInteger(owner) && !processExists(owner)
}
