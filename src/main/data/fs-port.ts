/**
 * The only way to the disk for exporting and clearing. Its removal of trees is the last line of defence of a
 * clear: whatever it is asked, it removes nothing but set-aside folders and crash dumps, and follows no link.
 */
import { constants, type Stats } from 'node:fs'
import { lstat, open, readdir, readFile, rename, rm, unlink } from 'node:fs/promises'
import { basename, dirname, isAbsolute, resolve } from 'node:path'
import { errorCode } from '../../shared/basics/error-code'

type EntryKind = 'file' | 'dir' | 'symlink' | 'other'

export interface WriteHandle {
  /** Rejects unless the whole text was written. */
  write(chunk: string): Promise<void>
  sync(): Promise<void>
  close(): Promise<void>
}

/** Nothing is tried twice; every failure is a rejection with the system's code. */
export interface DataFsPort {
  readdir(path: string): Promise<string[]>
  /** Of the entry itself: a link is not followed. */
  lstat(path: string): Promise<{ readonly kind: EntryKind; readonly size: number }>
  readText(path: string): Promise<string>
  /** The first bytes of a file, fewer where it is shorter; rejects for a link. */
  readStart(path: string, bytes: number): Promise<string>
  /** A new file that only this user can read; rejects when the name is taken. */
  createExclusive(path: string): Promise<WriteHandle>
  rename(from: string, to: string): Promise<void>
  unlink(path: string): Promise<void>
  /** Rejects with "EPERM" for a link, and for any place but the two that a clear removes trees from. */
  rmTree(path: string): Promise<void>
}

/** How the name of a folder ends that a clear has set aside. */
export const ASIDE = /\.clearing-\d+(?:-\d+)?$/

type OpenFile = Omit<WriteHandle, 'write'> & { write(bytes: Buffer): Promise<{ bytesWritten: number }> }

type PortDeps = { readonly openExclusive?: (path: string) => Promise<OpenFile> }

export function createProductionFsPort(
  roots: { readonly userData: string; readonly crashDumpsDir: string },
  { openExclusive = (path) => open(path, 'wx', 0o600) }: PortDeps = {},
): DataFsPort {
  const userData = resolve(roots.userData)
  const crashDumps = resolve(roots.crashDumpsDir)
  const mayGoWhole = (path: string) =>
    dirname(path) === crashDumps || (dirname(path) === userData && ASIDE.test(basename(path)))

  return {
    readdir: (path) => readdir(path),
    async lstat(path) {
      const stats = await lstat(path)
      return { kind: kindOf(stats), size: stats.size }
    },
    readText: (path) => readFile(path, 'utf8'),
    async readStart(path, bytes) {
      const file = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
      try {
        const { buffer, bytesRead } = await file.read(Buffer.alloc(bytes), 0, bytes, 0)
        return buffer.toString('utf8', 0, bytesRead)
      } finally {
        await file.close()
      }
    },
    createExclusive: async (path) => writeHandleOf(await openExclusive(path)),
    rename,
    unlink,
    async rmTree(path) {
      // Without a separator at its end, which would make the system follow a link.
      const tree = resolve(path)
      if (!isAbsolute(path) || !mayGoWhole(tree)) throw codedError('EPERM', 'rmTree outside the allow-list')
      if ((await lstat(tree)).isSymbolicLink()) throw codedError('EPERM', 'rmTree does not follow links')
      await rm(tree, { recursive: true })
    },
  }
}

export function isMissing(error: unknown): boolean {
  return errorCode(error) === 'ENOENT'
}

/** What stands at a path; "unknown" when that cannot be found out. */
export function lookAt(fs: DataFsPort, path: string): Promise<EntryKind | 'missing' | 'unknown'> {
  return fs.lstat(path).then(
    ({ kind }) => kind,
    (error) => (isMissing(error) ? 'missing' : 'unknown'),
  )
}

/** The names in a folder; "unknown" when it cannot be listed. */
export function namesIn(fs: DataFsPort, folder: string): Promise<readonly string[] | 'missing' | 'unknown'> {
  return fs.readdir(folder).catch((error) => (isMissing(error) ? 'missing' : 'unknown'))
}

/** Gives up a file that was being written. The failure that led here is the one to tell, so these are dropped. */
export async function discard(fs: DataFsPort, path: string, file: WriteHandle): Promise<void> {
  await file.close().catch(() => {})
  await fs.unlink(path).catch(() => {})
}

function writeHandleOf(file: OpenFile): WriteHandle {
  return {
    async write(chunk) {
      const bytes = Buffer.from(chunk)
      const { bytesWritten } = await file.write(bytes)
      if (bytesWritten < bytes.length) throw codedError('EIO', 'short write')
    },
    sync: () => file.sync(),
    close: () => file.close(),
  }
}

function kindOf(stats: Stats): EntryKind {
  if (stats.isSymbolicLink()) return 'symlink'
  if (stats.isDirectory()) return 'dir'
  return stats.isFile() ? 'file' : 'other'
}

function codedError(code: string, message: string): Error {
  return Object.assign(new Error(message), { code })
}
