/** SQLite writes to a database as it opens it, so one that may be damaged is first tried as a copy. */
import { constants, copyFileSync, lstatSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { attempt } from '../../observe/attempt'
import type { Connect } from './connection'
import { presentSuffixes } from './index-files'

const CHECK_FOLDER_PREFIX = '.chat-index-check-'
const STALE_CHECK_FOLDER = /^\.chat-index-check-[A-Za-z0-9]{6}$/
const STALE_CHECK_AGE_MS = 600_000

/** Throws when the copy cannot be opened. */
export function preflight(path: string, connect: Connect): void {
  const scratch = mkdtempSync(join(dirname(path), CHECK_FOLDER_PREFIX))
  try {
    const copy = join(scratch, basename(path))
    for (const suffix of presentSuffixes(path)) {
      copyFileSync(path + suffix, copy + suffix, constants.COPYFILE_EXCL)
    }
    connect(copy, { fileMustExist: true }).close()
  } finally {
    rmSync(scratch, { recursive: true, force: true })
  }
}

/** Removes the copies that a crash left behind. What cannot be removed now is tried again at the next start. */
export function sweepStaleChecks(root: string): void {
  attempt(() => {
    for (const name of readdirSync(root)) {
      if (STALE_CHECK_FOLDER.test(name)) attempt(() => removeIfStale(join(root, name)))
    }
  })
}

function removeIfStale(folder: string): void {
  const stats = lstatSync(folder)
  if (stats.isDirectory() && Date.now() - stats.mtimeMs > STALE_CHECK_AGE_MS) {
    rmSync(folder, { recursive: true, force: true })
  }
}
