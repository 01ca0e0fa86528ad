/** One secret text in a file that only this user can read. */
import { randomUUID } from 'node:crypto'
import {
  chmodSync,
  closeSync,
  constants,
  fchmodSync,
  fsyncSync,
  linkSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname } from 'node:path'
import { errorCode } from '../../../shared/basics/error-code'
import type { SecretStore } from './keychain'

/** The file's folder belongs to the secret: it is created when missing and closed to other users. */
export function secretFile(path: string): SecretStore {
  return { read: () => readSecret(path), write: (text) => writeSecret(path, text) }
}

function readSecret(path: string): string | null {
  let file: number
  try {
    file = openSync(path, constants.O_RDONLY | constants.O_NOFOLLOW)
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null
    throw error
  }
  try {
    // Closes a file that a copy or a restore opened to others, and fails when the file is somebody else's.
    fchmodSync(file, 0o600)
    return readFileSync(file, 'utf8')
  } finally {
    closeSync(file)
  }
}

/** Writes a secret that was not there; never takes the place of one. It is on the disk when this returns. */
function writeSecret(path: string, text: string): void {
  const folder = dirname(path)
  mkdirSync(folder, { recursive: true })
  chmodSync(folder, 0o700)
  const temporary = `${path}.${randomUUID()}.tmp`
  try {
    writeFileSync(temporary, text, { flag: 'wx', mode: 0o600, flush: true })
    // Unlike a rename, a link fails when the name is taken.
    linkSync(temporary, path)
  } finally {
    rmSync(temporary, { force: true })
  }
  const handle = openSync(folder, 'r')
  try {
    fsyncSync(handle)
  } finally {
    closeSync(handle)
  }
}
