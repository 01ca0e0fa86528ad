/*
 * Drives the folder service against a folder file on disk and checks both its answers and the
 * stored text. The helper gives each test a scratch folder, a wall clock that the test sets, ids
 * that count up and file operations that can be made to fail; reopening builds another service
 * over the same file, as a new run would. Many expectations rest on the counter in a stamp, which
 * tells how many stamps were issued before it in the same millisecond.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { fileOperations } from '../../../core/files/atomic-write'
import type { FolderRemoteBatch, RemoteFolder } from '../../../shared/folder-sync'
import { createFolderService } from './folder-service'

const uuid = (n: number) => `aaaaaaaa-0000-4000-8000-${String(n).padStart(12, '0')}`
/**
 * In a library that starts without a file, the first id drawn goes to the device and the second to
 * the first folder, so these two must be 0 and 1.
 */
const [DEVICE, FIRST, PHONE, Q1, Q2] = [uuid(0), uuid(1), uuid(900), uuid(901), uuid(902)]
/**
 * Both numbers are padded to a fixed width, so that comparing stamps as text orders them by time,
 * then counter, then device: `stamp(1000, 4)` begins with "0000000001000-00004-".
 */
const stamp = (ms: number, counter = 0, device = DEVICE) =>
  `${String(ms).padStart(13, '0')}-${String(counter).padStart(5, '0')}-${device}`

function library(content?: string | Buffer) {
  const root = join(scratchFolder(), 'chat')
  const path = join(root, 'folders.json')
  if (content !== undefined) {
    mkdirSync(root)
    writeFileSync(path, content)
  }
  const clock = { now: 1000 }
  // This `rename` is the file system's, by which a written file takes its place, and not the
  // renaming of a folder.
  const files = { ...fileOperations, rename: vi.fn(fileOperations.rename), flushFolder: vi.fn() }
  let ids = 0
  const reopen = () => createFolderService(root, { now: () => clock.now, newId: () => uuid(ids++), files })
  const text = () => readFileSync(path, 'utf8')
  return { root, path, clock, files, reopen, text, folders: reopen(), stored: () => JSON.parse(text()) }
}

const cloudFolder = (id: string, more: Partial<RemoteFolder> = {}): RemoteFolder => ({
  id,
  name: 'Cloud',
  nameStamp: null,
  sortOrder: 5,
  sortOrderStamp: null,
  createdAtMs: 2000,
  deleted: false,
  deletedStamp: null,
  ...more,
})
const batch = (more: Partial<FolderRemoteBatch>) => ({ folders: [], filings: [], maxStamp: null, ...more })
const fail = () => {
  throw new Error('EIO')
}

describe('the folders file', () => {
  test('has its exact form, and a new run goes on from it although the wall clock went back', () => {
    const { folders, text, clock, reopen, stored } = library()
    folders.create('  House ')
    // The question is given twice and counts once. The new folder took counters 0 to 3 for its
    // name, order, summary and deletion, so the filing gets 4; collapsing takes none, and
    // `clockStamp` stays at 4.
    expect(folders.move([Q1, Q1], FIRST)).toEqual({ moved: 1 })
    folders.setCollapsed(FIRST, true)
    const house = {
      id: FIRST,
      name: 'House',
      nameStamp: stamp(1000),
      sortOrder: 0,
      sortOrderStamp: stamp(1000, 1),
      summary: '',
      summaryStamp: stamp(1000, 2),
      createdAtMs: 1000,
      deleted: false,
      deletedStamp: stamp(1000, 3),
    }
    const file = {
      version: 1,
      deviceId: DEVICE,
      clockStamp: stamp(1000, 4),
      folders: [house],
      assignments: { [Q1]: { folderId: FIRST, folderIdStamp: stamp(1000, 4) } },
      ui: { collapsed: { [FIRST]: true } },
    }
    expect(text()).toBe(JSON.stringify(file))

    // The wall clock now stands far behind the file. The new run goes on from the stored 1000-4,
    // so the deletion gets 1000-5 and the released question 1000-6.
    clock.now = 5
    const next = reopen()
    expect(next.list()).toEqual(folders.list())
    next.remove(FIRST)
    expect(stored().folders).toEqual([{ ...house, deleted: true, deletedStamp: stamp(1000, 5) }])
    expect(stored().assignments[Q1]).toEqual({ folderId: null, folderIdStamp: stamp(1000, 6) })
    expect(stored().ui.collapsed).toEqual({})
    expect(next.create('After').folder.sortOrder).toBe(1)
  })

  test('is written by a rename to the same name, but not by what finds nothing to do', () => {
    const { folders, files, path, stored } = library()
    folders.list()
    folders.move([], null)
    expect([folders.remove(FIRST), folders.forget(Q1), existsSync(path)]).toEqual([
      { deleted: true },
      false,
      false,
    ])
    folders.create('House')
    folders.rename(FIRST, 'House')
    // One write for the creation and one for the rename to the same name, which still leaves the
    // name its first stamp.
    expect(files.rename).toHaveBeenCalledTimes(2)
    expect(stored().folders[0].nameStamp).toBe(stamp(1000))
  })

  // Takes the filings as raw text, because `__proto__` in an object literal would set the
  // prototype and not make a key.
  const withFilings = (filings: string) =>
    `{"version":1,"deviceId":"${DEVICE}","folders":[],"assignments":${filings},"ui":{"collapsed":{}}}`
  // The last row is valid JSON padded with spaces to one byte over the limit, so its size alone is
  // what is refused.
  test.each([
    ['an empty object', '{}'],
    ['bad UTF-8', Buffer.from([0x22, 0xff, 0x22])],
    ['filings as a list', withFilings('[]')],
    ['the key __proto__', withFilings(`{"__proto__":{"folderId":null,"folderIdStamp":"${stamp(1)}"}}`)],
    [
      'a stamp without a device',
      withFilings(`{"${Q1}":{"folderId":null,"folderIdStamp":"0000000000000-00000-"}}`),
    ],
    ['more than 8 MiB', withFilings('{}').padEnd(8 * 1024 * 1024 + 1)],
  ])('with %s is set aside; the user may go on, sync may not', (_, content) => {
    const { folders, path, reopen } = library(content)
    // The name that the clock at 1000 would give is taken, so the damaged file must go to the one
    // with "-1" and leave the earlier copy as it is.
    writeFileSync(`${path}.corrupt-1000`, 'an earlier one')
    folders.create('Fresh')
    expect(readFileSync(`${path}.corrupt-1000-1`).equals(Buffer.from(content))).toBe(true)
    // Still "corrupt" although a good file has been written since: the mark lasts for the run, and
    // the next one starts without it.
    expect([folders.degraded(), folders.exportForSync()]).toEqual(['corrupt', null])
    expect(() => folders.applyRemote(batch({}))).toThrow('folders_degraded')
    expect(reopen().list()).toMatchObject({ degraded: null, folders: [{ name: 'Fresh' }] })
  })

  test('may file a question in a folder that is gone', () => {
    const { folders } = library(
      withFilings(`{"${Q1}":{"folderId":"${PHONE}","folderIdStamp":"${stamp(1)}"}}`),
    )
    expect(folders.list()).toEqual({ degraded: null, folders: [], assignments: {} })
  })

  test('of a newer version is never touched', () => {
    const { folders, text, root } = library('{"version":2}')
    const changes = [
      () => folders.create('A'),
      () => folders.remove(FIRST),
      () => folders.move([], null),
      () => folders.forget(Q1),
      () => folders.applyRemote(batch({})),
    ]
    for (const change of changes) expect(change).toThrow('folders_format_newer')
    expect([folders.degraded(), text(), readdirSync(root)]).toEqual([
      'newer',
      '{"version":2}',
      ['folders.json'],
    ])
  })

  test('that cannot be read is tried again, not taken for missing', () => {
    const { folders, root, path } = library('')
    rmSync(path)
    // A link to itself makes reading fail with ELOOP, which is not the same as a missing file.
    // Once the folder is gone the same service answers null, so the failure was not remembered.
    symlinkSync(path, path)
    expect(() => folders.list()).toThrow('ELOOP')
    rmSync(root, { recursive: true })
    expect(folders.degraded()).toBeNull()
  })

  test('stays as it was, with its clock, when the write fails; a failed flush keeps the change', () => {
    const { folders, files, root, stored } = library()
    folders.create('House')
    files.rename.mockImplementationOnce(fail)
    expect(() => folders.rename(FIRST, 'Lost')).toThrow('EIO')
    expect([folders.list().folders[0]?.name, readdirSync(root)]).toEqual(['House', ['folders.json']])

    // The flush comes after the file has taken its name, so the change stays although the call
    // throws. The rename that failed before it used up no counter: this one gets 4, the next after
    // the creation's 0 to 3.
    files.flushFolder.mockImplementationOnce(fail)
    expect(() => folders.rename(FIRST, 'Kept')).toThrow('EIO')
    expect(folders.list().folders[0]?.name).toBe('Kept')
    expect(stored().folders[0].nameStamp).toBe(stamp(1000, 4))
  })
})

test('refusals carry their code word, and listeners hear of every stamped change, failed or not', () => {
  const { folders } = library()
  const heard = vi.fn()
  folders.onChanged(fail)
  const stop = folders.onChanged(heard)
  // Eighty emoji are 160 UTF-16 units, so the limit of 80 counts whole code points.
  folders.create('😀'.repeat(80))
  expect(() => folders.create('a'.repeat(81))).toThrow('folder_name_invalid')
  expect(() => folders.rename(PHONE, 'A')).toThrow('folder_not_found')
  expect(() => folders.move([Q1], PHONE)).toThrow('folder_not_found')
  expect(() => folders.move(['__proto__'], null)).toThrow('question_id_invalid')
  // No "x" is a question id, yet the answer is the batch limit: the size is checked first.
  expect(() => folders.move(Array(1001).fill('x'), null)).toThrow('question_batch_limit')
  folders.move([Q1], FIRST)

  folders.setCollapsed(FIRST, true)
  expect(folders.forget(Q1)).toBe(true)
  folders.applyRemote(batch({ folders: [cloudFolder(PHONE)] }))
  stop()
  folders.remove(FIRST)
  expect(heard).toHaveBeenCalledTimes(7)
})

describe('a batch from the cloud', () => {
  test('takes each field by its own stamp, and an equal stamp keeps ours', () => {
    const { folders } = library()
    folders.create('House')
    // The name carries the same stamp as ours, 1000-0, and loses the tie; the order's 1001-0 is
    // later than our 1000-1, so 5 replaces 0.
    const remote = cloudFolder(FIRST, { nameStamp: stamp(1000), sortOrderStamp: stamp(1001, 0, PHONE) })
    expect(folders.applyRemote(batch({ folders: [remote] }))).toMatchObject({ changed: true, updated: 1 })
    expect(folders.exportForSync()?.folders).toMatchObject([
      { name: 'House', sortOrder: 5, createdAtMs: 1000 },
    ])
    expect(folders.applyRemote(batch({ folders: [remote] })).changed).toBe(false)
  })

  test('deletes whatever the stamps, and revives nothing', () => {
    const { folders, stored } = library()
    folders.create('House')
    folders.move([Q1, Q2], FIRST)
    const counts = folders.applyRemote(
      batch({
        folders: [
          cloudFolder(FIRST, { deleted: true, name: '' }),
          cloudFolder(FIRST, { nameStamp: stamp(9000) }),
        ],
        filings: [{ questionId: Q1, folderId: FIRST, folderIdStamp: stamp(9000) }],
      }),
    )
    // Both questions of the folder are released, and the filing into it is dropped as dangling
    // though its stamp is later. Q1 keeps its stamp 1000-4 here, while a local removal issues a
    // new one.
    expect(counts).toMatchObject({ deleted: 1, released: 2, dangling: 1, updated: 0, inserted: 0 })
    expect(stored().folders).toMatchObject([{ name: 'House', deleted: true }])
    expect(stored().assignments[Q1]).toEqual({ folderId: null, folderIdStamp: stamp(1000, 4) })
  })

  test('files into a folder that it brings, and counts what is malformed', () => {
    const { folders, reopen } = library()
    const filing = { questionId: Q1, folderId: PHONE, folderIdStamp: stamp(7) }
    const counts = folders.applyRemote({
      folders: [cloudFolder(PHONE), cloudFolder(FIRST, { name: 'Padded ' })],
      filings: [
        filing,
        { ...filing, folderId: null },
        { ...filing, questionId: Q2, folderId: null },
        { ...filing, folderId: PHONE.toUpperCase() },
      ],
      maxStamp: 'late',
    })
    // Invalid are the name with a space at its end, the upper-case folder id and the `maxStamp`.
    // The second filing of Q1 has the same stamp as the first and changes nothing.
    expect(counts).toMatchObject({ inserted: 1, filed: 1, released: 0, invalid: 3 })
    expect(reopen().list().assignments).toEqual({ [Q1]: PHONE })
  })

  test('keeps to 500 live folders, in which its tombstones make room', () => {
    const { folders } = library()
    const many = (from: number, length: number) =>
      Array.from({ length }, (_, n) => cloudFolder(uuid(from + n)))
    folders.applyRemote(batch({ folders: many(1000, 499) }))
    const remotes = [cloudFolder(uuid(1000), { deleted: true }), ...many(2000, 3)]
    // 499 less the deleted one is 498, so two of the three new folders fit before 500 is reached.
    expect(folders.applyRemote(batch({ folders: remotes }))).toMatchObject({ inserted: 2, overLimit: 1 })
    expect(() => folders.create('One more')).toThrow('folder_limit')
  })

  test('moves the clock even when nothing is written', () => {
    const { folders, path, stored } = library()
    folders.applyRemote(batch({ maxStamp: stamp(8000, 99_999, PHONE) }))
    expect(existsSync(path)).toBe(false)
    // The wall clock says 1000, but the batch has shown 8000 with its counter full, so the next
    // stamp moves on to 8001 with counter 0.
    folders.create('House')
    expect(stored().folders[0].nameStamp).toBe(stamp(8001))
  })
})
