/**
 * The database file and SQLite's two side files, which only ever move together. No file here is removed or
 * written over: one that is in the way gets another name.
 */
import { randomBytes } from 'node:crypto'
import {
  chmodSync,
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readSync,
  renameSync,
  type Stats,
} from 'node:fs'
import { attempt } from '../../observe/attempt'

export const CHAT_INDEX_FILE = 'chat-index.sqlite3'

const SUFFIXES = ['', '-wal', '-shm']
const MAGIC = Buffer.from('SQLite format 3\0')
const QUARANTINE_NAMES = 10_000

export type Move = { readonly from: string; readonly to: string }

/** Which files of the set exist, each as what it adds to the main name. */
export function presentSuffixes(path: string): string[] {
  return SUFFIXES.filter((suffix) => exists(path + suffix))
}

/** Through a link of either kind, SQLite would write into a file that is somebody else's. */
export function isSafeSet(path: string): boolean {
  return presentSuffixes(path).every((suffix) => isRegular(lstatSync(path + suffix)))
}

/** The rows hold titles. A side file that SQLite makes later takes its mode from the main file. */
export function closeToOthers(path: string): void {
  for (const suffix of presentSuffixes(path)) {
    // Some file systems keep no modes.
    attempt(() => chmodSync(path + suffix, 0o600))
  }
}

/** An empty file is a database. */
export function isNonDatabase(path: string): boolean {
  const file = openSync(path, constants.O_RDONLY | constants.O_NOFOLLOW)
  try {
    if (!isRegular(fstatSync(file))) throw new Error('unsafe-file')
    const header = Buffer.alloc(MAGIC.length)
    const length = readSync(file, header, 0, header.length, 0)
    return length > 0 && !header.subarray(0, length).equals(MAGIC)
  } finally {
    closeSync(file)
  }
}

export function quarantineName(path: string): string {
  const stem = `${path}.corrupt-${Date.now()}`
  for (let number = 0; number < QUARANTINE_NAMES; number += 1) {
    const name = number === 0 ? stem : `${stem}-${number}`
    if (presentSuffixes(name).length === 0) return name
  }
  throw new Error('quarantine-names-taken')
}

export function failedNewName(path: string): string {
  return `${path}.failed-new-${Date.now()}-${randomBytes(8).toString('hex')}`
}

/** The moves that give the set another name. */
export function movesOfSet(path: string, newPath: string): Move[] {
  return presentSuffixes(path).map((suffix) => ({ from: path + suffix, to: newPath + suffix }))
}

export function move({ from, to }: Move): void {
  if (exists(to)) throw new Error('quarantine-collision')
  renameSync(from, to)
}

/** Goes on after a move that fails, and gives whether all were made. */
export function tryMoves(moves: readonly Move[]): boolean {
  let complete = true
  for (const each of moves) {
    try {
      move(each)
    } catch {
      complete = false
    }
  }
  return complete
}

function exists(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined
}

function isRegular(stats: Stats): boolean {
  return stats.isFile() && stats.nlink === 1
}
