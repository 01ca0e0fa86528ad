/*
 * Runs openChatDb against real files in scratch folders and compares the returned state, the files
 * left behind and the warnings. Each test prepares a folder, opens the index there and reads the
 * folder again. Most tests use real SQLite; one passes in a connect that fails, to reach the path
 * that restores the files.
 */
import {
  chmodSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { bareView } from '../../../../test/support/questions/question-view'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { listItem } from '../../../core/chat/store/list-items'
import type { Connect } from './connection'
import { CHAT_INDEX_FILE } from './index-files'
import { openChatDb } from './open-chat-db'

function folder() {
  const userData = scratchFolder()
  const warn = vi.fn()
  // Without an argument, connect is undefined and openChatDb falls back to its real SQLite
  // default. Each handle is closed when its test ends; a test that has already closed it does no
  // harm, as closing twice is allowed.
  const open = (connect?: Connect) => {
    const result = openChatDb({ userData, logger: { warn }, connect })
    onTestFinished(() => result.handle?.close())
    return result
  }
  // Reads every entry as a file, so a trial folder left behind would make this throw. latin1 maps
  // each byte to one character, which keeps binary pages comparable.
  const contents = () =>
    Object.fromEntries(
      readdirSync(userData).map((name) => [name, readFileSync(join(userData, name), 'latin1')]),
    )
  return { userData, path: join(userData, CHAT_INDEX_FILE), warn, open, contents }
}
type Folder = ReturnType<typeof folder>

describe('openChatDb', () => {
  it('makes a database, and finds its rows again as they were stored', () => {
    const { open, userData } = folder()
    const item = listItem(bareView())
    // The fraction must survive storage: the INTEGER column keeps a real number that is not whole
    // as it is.
    const stat = { mtimeMs: 1_790_000_000_123.4568, size: 12 }
    const first = open()
    // Both upserts carry the same question id, so the second replaces the first and the reopened
    // index holds one row.
    first.handle?.index.upsert({ ...item, title: 'replaced' }, { mtimeMs: 1, size: 1 })
    first.handle?.index.upsert(item, stat)
    first.handle?.close()

    const second = open()
    expect([first.state, second.state]).toEqual(['absent', 'ok'])
    expect(second.handle?.index.all()).toEqual([item])
    expect(second.handle?.index.stats()).toEqual(new Map([[item.questionId, stat]]))
    // The second handle is still open here, so the write-ahead log is still beside the database
    // and its mode can be read.
    for (const name of [CHAT_INDEX_FILE, `${CHAT_INDEX_FILE}-wal`]) {
      expect(statSync(join(userData, name)).mode & 0o777).toBe(0o600)
    }
  })

  it('keeps no title of a deleted question in its files', () => {
    const { open, contents } = folder()
    const index = open().handle?.index
    const item = { ...listItem(bareView()), title: 'Should I leave my job?' }
    index?.upsert(item, { mtimeMs: 1, size: 1 })
    // Proves that a title is readable in the raw files while its row exists; without this, its
    // absence below would show nothing. After the removal, both the freed page content and the
    // write-ahead log must be without it.
    expect(Object.values(contents()).join()).toContain(item.title)
    index?.remove(item.questionId)
    expect(Object.values(contents()).join()).not.toContain(item.title)
  })

  it('takes an empty file as a database', () => {
    const { path, open } = folder()
    // Zero bytes are not taken for a foreign header, and the file does exist, so the state is "ok"
    // rather than "absent".
    writeFileSync(path, '')
    expect(open().state).toBe('ok')
  })

  it.each<[string, string, (given: Folder) => void]>([
    ['a side file alone', 'orphan-sidecar', ({ path }) => writeFileSync(`${path}-wal`, 'rows')],
    [
      'a link',
      'unsafe-file',
      ({ path, open }) => {
        // Closing the last connection folds the log into the main file, so renaming that one file
        // carries the whole database.
        open().handle?.close()
        renameSync(path, `${path}.real`)
        symlinkSync(`${path}.real`, path)
      },
    ],
    [
      'a second hard link',
      'unsafe-file',
      ({ path }) => {
        writeFileSync(path, '')
        // The link count becomes 2, and only a regular file with a count of 1 is accepted.
        linkSync(path, `${path}.twin`)
      },
    ],
    [
      'damaged pages behind a right header',
      'open-failed',
      ({ path, open }) => {
        open().handle?.close()
        // The first 4096 bytes stay, so the header check passes and the damage is found only when
        // the trial copy is opened.
        writeFileSync(path, readFileSync(path).fill(0x55, 4096))
        // Opened up on purpose: the mode check below then shows that access is narrowed before the
        // trial, even for a file that fails it.
        chmodSync(path, 0o644)
      },
    ],
  ])('leaves %s as it is', (_, reason, prepare) => {
    const given = folder()
    prepare(given)
    const before = given.contents()

    expect(given.open()).toEqual({ state: 'failed', handle: null, reason })
    expect(given.contents()).toEqual(before)
    if (reason === 'open-failed') expect(statSync(given.path).mode & 0o777).toBe(0o600)
    expect(given.warn).toHaveBeenCalledExactlyOnceWith({ reason }, 'chat index unavailable')
  })

  it('refuses a user-data folder that is a link, even when the log throws', () => {
    const link = join(scratchFolder(), 'link')
    symlinkSync(scratchFolder(), link)
    const warn = () => {
      throw new Error('no log')
    }
    // The folder is examined with lstat, so a link to a good folder still does not count as a
    // directory.
    expect(openChatDb({ userData: link, logger: { warn } })).toMatchObject({ reason: 'invalid-directory' })
  })

  it('moves a foreign file aside with its side file', () => {
    const { path, open, warn, contents } = folder()
    // Six bytes that match the start of the SQLite header are still foreign, because they are
    // compared with all 16 bytes of it.
    writeFileSync(path, 'SQLite')
    writeFileSync(`${path}-shm`, 'side')

    const result = open()

    // In any other outcome the state word takes the place of the name, so the match below fails
    // and shows what happened.
    const file = result.state === 'quarantined' ? basename(result.quarantinedPath) : result.state
    expect(file).toMatch(/^chat-index\.sqlite3\.corrupt-\d+$/)
    expect(contents()).toMatchObject({ [file]: 'SQLite', [`${file}-shm`]: 'side' })
    expect(result.handle?.index.count()).toBe(0)
    expect(warn).toHaveBeenCalledExactlyOnceWith({ files: 2, file }, 'chat index quarantined')
  })

  it('puts a foreign file back when no new database can be made, and keeps what was begun', () => {
    const { path, open, contents } = folder()
    writeFileSync(path, 'foreign')

    const result = open((filePath) => {
      // Stands for a database that was begun before the failure. The foreign file has already
      // moved away, so this one must get a name of its own before the foreign file can return.
      writeFileSync(filePath, 'begun')
      throw new Error('disk full')
    })

    expect(result).toMatchObject({ state: 'failed', reason: 'open-failed' })
    expect(Object.entries(contents())).toEqual([
      [CHAT_INDEX_FILE, 'foreign'],
      [expect.stringMatching(/^chat-index\.sqlite3\.failed-new-\d+-[0-9a-f]{16}$/), 'begun'],
    ])
  })

  it('removes only old trial folders', () => {
    const { userData, open } = folder()
    // The limit is 600 seconds: 601 is past it and 500 is not. The third folder is old enough, but
    // its name does not fit the pattern.
    for (const [name, ageS] of [
      ['.chat-index-check-old123', 601],
      ['.chat-index-check-new123', 500],
      ['.other', 601],
    ] as const) {
      const time = Date.now() / 1000 - ageS
      mkdirSync(join(userData, name))
      // utimesSync takes seconds, hence the division of Date.now() by 1000 above.
      utimesSync(join(userData, name), time, time)
    }
    // Closed before listing, so that SQLite's side files are gone and only the main file remains.
    open().handle?.close()
    expect(readdirSync(userData)).toEqual(['.chat-index-check-new123', '.other', CHAT_INDEX_FILE])
  })
})
