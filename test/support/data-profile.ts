/** A profile on the real disk with something in every place that a clear removes, and ports that fail on it. */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { createProductionFsPort, type DataFsPort } from '../../src/main/data/fs-port'
import type { DataLayout } from '../../src/main/data/layout'
import { scratchFolder } from './scratch-folder'

/**
 * Lays out a profile in a scratch folder, by default with the data files, the key files and the
 * near misses, and returns the production port for it together with helpers that add files and
 * list what remains. The lists are separate, so a test can choose what goes in and compare it with
 * what is left. A second port can be wrapped around the first to refuse chosen operations.
 */
export const KEY_FILES = ['credentials.enc.json', 'credentials.enc.json.corrupt-1']

/**
 * Kept in the order in which left() sorts, capitals before small letters and "-" before "." before
 * "/", so the two can be compared directly.
 */
export const DATA_FILES = [
  'Crashpad/pending/1.dmp',
  'Crashpad/settings.dat',
  'chat-auto-resume.json',
  'chat-index.sqlite3',
  'chat-index.sqlite3-wal',
  'chat-seats/q/A/notes',
  'chat-sync-meta.json',
  'chat.clearing-5-2/q/question.json',
  'chat/folders.json',
  'chat/q/question.json',
  'consent.json',
  'logs/Palimore.2026-01-01.1.log',
  'logs/last-breath.1.2.jsonl',
  'model-discovery.json',
  'settings.json',
  'settings.json.1.a.tmp',
  'unfinished-export.0b6f3c1e-5d2a-4c7b-9e41-7a8d2f60c913.json',
]

/** Near misses of the names that a clear removes. */
export const STRANGERS = ['chat.clearing-x/kept', 'logs/Other.log', 'settings.json5', 'xchat.clearing-5/kept']

export function dataProfile(files: readonly string[] = [...DATA_FILES, ...KEY_FILES, ...STRANGERS]) {
  const homeDir = scratchFolder()
  const userData = join(homeDir, 'profile')
  const layout: DataLayout = {
    userData,
    homeDir,
    logDir: join(userData, 'logs'),
    crashDumpsDir: join(userData, 'Crashpad'),
    logFilePrefix: 'Palimore.',
    lastBreathPrefix: 'last-breath.',
    chatDbFileName: 'chat-index.sqlite3',
  }
  const at = (name: string) => join(userData, name)
  const put = (name: string, text = '{}') => {
    mkdirSync(dirname(at(name)), { recursive: true })
    writeFileSync(at(name), text)
  }
  // Made even when the list of files is empty, since left() would otherwise fail on a missing
  // folder.
  mkdirSync(userData)
  for (const name of files) put(name)
  // Reads the disk anew at each call. Only files appear, so a folder that has been emptied but not
  // removed does not show.
  const left = () =>
    filesIn(userData)
      .map((path) => relative(userData, path))
      .sort()
  return { layout, userData, fs: createProductionFsPort(layout), at, put, left }
}

/** Not through the recursive listing of Node, which follows links from version 22 on. */
function filesIn(folder: string): readonly string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name)
    // A link counts as no directory here, so it is listed itself and not entered.
    return entry.isDirectory() ? filesIn(path) : path
  })
}

/** The port, but every operation for which `fails` holds is refused and does nothing. */
export function failingPort(fs: DataFsPort, fails: (operation: string, path: string) => boolean): DataFsPort {
  // The work comes as a function, so that a refused operation never starts. As fails is asked anew
  // at each call, it can also count, and refuse only the second write, say.
  const unless = <Result>(operation: string, path: string, work: () => Promise<Result>) =>
    fails(operation, path) ? Promise.reject(Object.assign(new Error('disk'), { code: 'EIO' })) : work()
  return {
    readdir: (path) => unless('readdir', path, () => fs.readdir(path)),
    lstat: (path) => unless('lstat', path, () => fs.lstat(path)),
    readText: (path) => unless('readText', path, () => fs.readText(path)),
    readStart: (path, bytes) => unless('readStart', path, () => fs.readStart(path, bytes)),
    // Only the old path is put to fails, not the new one.
    rename: (from, to) => unless('rename', from, () => fs.rename(from, to)),
    unlink: (path) => unless('unlink', path, () => fs.unlink(path)),
    rmTree: (path) => unless('rmTree', path, () => fs.rmTree(path)),
    async createExclusive(path) {
      const file = await unless('create', path, () => fs.createExclusive(path))
      return {
        write: (chunk) => unless('write', path, () => file.write(chunk)),
        sync: () => unless('sync', path, file.sync),
        // The file is really closed before the refusal, so that a test of a failing close leaves
        // no handle open.
        close: () => file.close().then(() => unless('close', path, async () => {})),
      }
    },
  }
}
