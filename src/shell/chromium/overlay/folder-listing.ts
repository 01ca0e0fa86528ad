/** What the panels of the shell read from the disk, and what they make there. */
import { mkdir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { errorCode } from '../../../shared/basics/error-code'
import type { Listing, PanelProblem } from '../page/overlay-messages'

/** A path as the user wrote it: "~" stands for the home folder, and a relative one begins there. */
export function writtenPath(written: string, home = homedir()): string {
  // "~/Documents/" becomes "./Documents/", which `resolve` places below the home folder without
  // the closing slash. An absolute path ignores `home`, and an empty one gives `home` itself.
  const path = written.trim().replace(/^~(?=\/|$)/, '.')
  return resolve(home, path)
}

/**
 * Never rejects for a folder that cannot be read: the problem comes back as a string, which
 * callers tell from a listing by `typeof`.
 */
export async function listFolder(folder: string): Promise<Listing | PanelProblem> {
  try {
    const found = await readdir(folder, { withFileTypes: true })
    // An entry describes a link itself, not its target, so links need a `stat` of their own. A
    // link that leads nowhere counts as a file.
    const entries = await Promise.all(
      found
        .filter(({ name }) => !name.startsWith('.'))
        .map(async (entry) => ({
          name: entry.name,
          isFolder: entry.isSymbolicLink() ? await isFolder(join(folder, entry.name)) : entry.isDirectory(),
        })),
    )
    // For a folder `a` and a file `b` this gives 0 - 1 = -1, so the folder comes first; equal
    // kinds give 0 and fall through to the names.
    const byKindAndName = (a: (typeof entries)[number], b: (typeof entries)[number]) =>
      Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name)
    const parent = dirname(folder)
    return { folder, parent: parent === folder ? null : parent, entries: entries.sort(byKindAndName) }
  } catch (error) {
    return problemOf(error)
  }
}

/** The folder, or the nearest one above it that can be listed. */
export async function nearestListing(folder: string): Promise<Listing> {
  const listing = await listFolder(folder)
  if (typeof listing !== 'string') return listing
  const parent = dirname(folder)
  // At the root `dirname` returns its own argument. That ends the climb, with an empty listing
  // instead of a problem.
  return parent === folder ? { folder, parent: null, entries: [] } : nearestListing(parent)
}

export async function createFolder(parent: string, name: string): Promise<PanelProblem | null> {
  if (!isFileName(name)) return 'name-invalid'
  try {
    // Not recursive, so a name already in use fails with EEXIST instead of passing for a new
    // folder.
    await mkdir(join(parent, name))
    return null
  } catch (error) {
    return problemOf(error)
  }
}

export function isFileName(name: string): boolean {
  return name !== '' && name !== '.' && name !== '..' && !/[/\0]/.test(name)
}

export async function kindOf(path: string): Promise<'folder' | 'file' | 'nothing'> {
  // `stat` follows links, and whatever makes it fail, a refused permission included, counts as
  // "nothing".
  const found = await stat(path).catch(() => null)
  return found === null ? 'nothing' : found.isDirectory() ? 'folder' : 'file'
}

async function isFolder(path: string): Promise<boolean> {
  return (await kindOf(path)) === 'folder'
}

function problemOf(error: unknown): PanelProblem {
  switch (errorCode(error)) {
    case 'EEXIST':
      return 'folder-exists'
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return 'not-allowed'
    default:
      return 'folder-missing'
  }
}
