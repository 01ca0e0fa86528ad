/**
 * One running application for each user-data folder. The first launch holds a lock there. A later launch
 * leaves a notice in the same folder and may end at once: the running application finds the notice, whenever
 * it gets to look.
 */
import { randomUUID } from 'node:crypto'
import { chmodSync, mkdirSync, readdirSync, rmSync, watch, writeFileSync } from 'node:fs'
import { join } from 'node:path'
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
  // A notice here raises our window, so only this user may write one. The folder may have come with another mode from
  // a copy of the user's data.
  chmodSync(folder, 0o700)

  // A notice that lies here before this process holds the lock was meant for an earlier run, which may have crashed.
  const earlier = noticesIn(folder)
  if (lockFile(join(folder, LOCK), env) === null) {
    writeFileSync(join(folder, `${NOTICE_PREFIX}${randomUUID()}`), '', { flag: 'wx', mode: 0o600 })
    return false
  }
  for (const notice of earlier) rmSync(notice, { force: true })

  const look = () => {
    for (const notice of noticesIn(folder)) {
      rmSync(notice, { force: true })
      onLaunch()
    }
  }
  watchFolder(folder, look)
  // A launch may have been refused between the lock and the watcher.
  setImmediate(look)
  return true
}

function noticesIn(folder: string): readonly string[] {
  try {
    const names = readdirSync(folder).filter((name) => name.startsWith(NOTICE_PREFIX))
    return names.map((name) => join(folder, name))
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
