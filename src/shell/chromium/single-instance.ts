/**
 * One running application for each user-data folder. The first launch holds a lock there. A later launch
 * leaves a notice in the same folder and may end at once: the running application finds the notice, whenever
 * it gets to look.
 */
import { randomUUID } from 'node:crypto'
import { chmodSync, mkdirSync, readdirSync, rmSync, statSync, watch, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { lockFile } from './file-lock'
import type { Environment } from './outside-program'

const FOLDER = 'single-instance'
const LOCK = 'lock'
const NOTICE_PREFIX = 'launch-'

/** How often the folder is looked at where the system has no watcher to spare. */
const POLL_MS = 1_000

/**
 * Takes the lock until this process ends. From then on `onLaunch` is called for every launch that was refused
 * it, on a later turn. Answers false when another process holds the lock; that process has then been told.
 */
export function holdSingleInstance(userData: string, env: Environment, onLaunch: () => void): boolean {
  const folder = join(userData, FOLDER)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  // Whoever can write here can raise our window, so that is this user alone; the folder may have come with
  // another mode from a copy of the user's data.
  chmodSync(folder, 0o700)

  if (lockFile(join(folder, LOCK), env) === null) {
    writeFileSync(join(folder, `${NOTICE_PREFIX}${randomUUID()}`), '', { flag: 'wx', mode: 0o600 })
    return false
  }

  const look = () => {
    const launches = takeNotices(folder)
    for (let launch = 0; launch < launches; launch++) onLaunch()
  }
  watchFolder(folder, look)
  // A launch may have been refused between the lock and the watcher.
  setImmediate(look)
  return true
}

/** Removes the notices and answers how many are of this run; a crash may have left older ones. */
function takeNotices(folder: string): number {
  let launches = 0
  for (const name of namesIn(folder)) {
    if (!name.startsWith(NOTICE_PREFIX)) continue
    const notice = join(folder, name)
    const left = statSync(notice, { throwIfNoEntry: false })
    if (left !== undefined && left.mtimeMs >= performance.timeOrigin) launches++
    rmSync(notice, { force: true })
  }
  return launches
}

function namesIn(folder: string): readonly string[] {
  try {
    return readdirSync(folder)
  } catch {
    // Somebody removed the folder under the running application: nobody can leave a notice there.
    return []
  }
}

function watchFolder(folder: string, look: () => void): void {
  const poll = () => {
    setInterval(look, POLL_MS).unref()
  }
  try {
    watch(folder, { persistent: false }, look).on('error', poll)
  } catch {
    poll()
  }
}
