/**
 * A lock that one process at a time can hold. The operating system keeps it and frees it when the process
 * ends, however it ends, so there is no stale lock to recognise and no moment in which two processes hold it.
 */
import { closeSync, constants, openSync } from 'node:fs'
import { errorCode } from '../../../shared/basics/error-code'
import { type Environment, runProgramSync } from './outside-program'

/** The open flag by which macOS takes the lock together with opening the file; Node has no name for it. */
const O_EXLOCK = 0x20

const FLOCK_DEADLINE_MS = 5_000

/** Locks the file, creating it when missing. Answers the function that unlocks it, or null when it is taken. */
export function lockFile(path: string, env: Environment): (() => void) | null {
  const file = process.platform === 'darwin' ? openLocked(path) : openAndLock(path, env)
  return file === null ? null : () => closeSync(file)
}

function openLocked(path: string): number | null {
  const { O_RDWR, O_CREAT, O_NOFOLLOW, O_NONBLOCK } = constants
  try {
    return openSync(path, O_RDWR | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_EXLOCK, 0o600)
  } catch (error) {
    if (errorCode(error) === 'EAGAIN') return null
    throw error
  }
}

/**
 * Node cannot lock a file by itself on Linux. The lock belongs to the open file, not to the process that asked
 * for it: it stays with our handle when the program that took it on the inherited handle has ended.
 */
function openAndLock(path: string, env: Environment): number | null {
  const { O_RDWR, O_CREAT, O_NOFOLLOW } = constants
  const file = openSync(path, O_RDWR | O_CREAT | O_NOFOLLOW, 0o600)
  const end = runProgramSync('flock', ['-n', '3'], { env, deadlineMs: FLOCK_DEADLINE_MS, inherit: [file] })
  if (end.kind === 'ended' && end.code === 0) return file
  closeSync(file)
  if (end.kind === 'ended' && end.code === 1) return null
  throw new Error(
    end.kind === 'not-started'
      ? 'The program "flock" is missing. Please install the package "util-linux"'
      : `The program "flock" could not lock ${path}`,
  )
}
