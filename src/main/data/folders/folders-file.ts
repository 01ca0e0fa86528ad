/** Reading "folders.json" at the start of a run. A damaged file is set aside, and a newer one is never touched. */
import { existsSync, readFileSync, renameSync, statSync } from 'node:fs'
import { isRecord } from '../../../shared/basics/is-record'
import { type FoldersState, liveFolder, validFile } from './folders-state'

export const FOLDERS_FILE_NAME = 'folders.json'
export const MAX_FILE_BYTES = 8 * 1024 * 1024

/** Throws what the file system throws, unless the file is merely missing. */
export function loadFolders(path: string, now: () => number): FoldersState | 'missing' | 'corrupt' | 'newer' {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (stats === undefined) return 'missing'

  const parsed = stats.isFile() && stats.size <= MAX_FILE_BYTES ? jsonIn(readFileSync(path)) : undefined
  if (isRecord(parsed) && typeof parsed.version === 'number' && parsed.version > 1) return 'newer'

  const state = validFile(parsed)
  if (state === null) {
    renameSync(path, freeName(`${path}.corrupt-${now()}`))
    return 'corrupt'
  }
  unfileFromLostFolders(state)
  return state
}

function jsonIn(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch {
    // Bad UTF-8 and bad JSON are damage like any other.
    return undefined
  }
}

function freeName(wanted: string): string {
  let name = wanted
  for (let count = 1; existsSync(name); count += 1) name = `${wanted}-${count}`
  return name
}

function unfileFromLostFolders(state: FoldersState): void {
  for (const [questionId, filing] of state.assignments) {
    if (filing.folderId === null || liveFolder(state, filing.folderId) !== undefined) continue
    state.assignments.set(questionId, { ...filing, folderId: null })
  }
}
