/** The stand-in cloud's data as JSON files in a folder that several processes share. */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { errorCode } from '../../../src/shared/basics/error-code'
import type { CloudStorage, Shelf } from './stand-in-cloud'

const ENDING = '.json'

export function folderStorage(folder: string): CloudStorage {
  const lock = join(folder, 'lock')
  return {
    zones: fileShelf(join(folder, 'zones')),
    conditions: fileShelf(join(folder, 'conditions')),
    exclusively(work) {
      while (!tookLock(lock)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 2)
      try {
        return work()
      } finally {
        rmSync(lock, { force: true })
      }
    },
  }
}

/** The lock is a link that tells when it was taken, since its holder may have been killed. */
function tookLock(lock: string): boolean {
  try {
    symlinkSync(String(Date.now()), lock)
    return true
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') throw error
  }
  try {
    if (Date.now() - Number(readlinkSync(lock)) > 5_000) rmSync(lock, { force: true })
  } catch {
    // Its holder has just let go.
  }
  return false
}

function fileShelf<Value>(folder: string): Shelf<Value> {
  mkdirSync(folder, { recursive: true })
  const fileOf = (name: string) => join(folder, encodeURIComponent(name) + ENDING)
  return {
    get: (name) => (existsSync(fileOf(name)) ? JSON.parse(readFileSync(fileOf(name), 'utf8')) : undefined),
    set(name, value) {
      writeFileSync(`${fileOf(name)}.part`, JSON.stringify(value))
      renameSync(`${fileOf(name)}.part`, fileOf(name))
    },
    delete(name) {
      const existed = existsSync(fileOf(name))
      rmSync(fileOf(name), { force: true })
      return existed
    },
    keys: () =>
      readdirSync(folder)
        .filter((file) => file.endsWith(ENDING))
        .map((file) => decodeURIComponent(file.slice(0, -ENDING.length))),
  }
}
