/*
 * Runs the sidecar store against real scratch folders. Most cases put a text in place, build a
 * store on it, and then look at its state and at what the folder holds. Where a save has to be
 * proven, a second store is built on the same folder, since it knows only what reached the disk.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { freshMeta } from './meta-format'
import { SYNC_META_FILE, SyncMetaStore } from './meta-store'

const DEVICE = 'abcdefab-1111-4111-8111-111111111111'
const ENTRY = { owner: 'remote', revision: 1, bodyHash: '', wire: {} }

/**
 * JSON.stringify leaves out a member that is undefined, so `{ snapshot: undefined }` gives a file
 * without that member.
 */
const fileWith = (change: object) => JSON.stringify({ ...freshMeta(DEVICE), ...change })

function loaded(text: string) {
  const folder = scratchFolder()
  writeFileSync(join(folder, SYNC_META_FILE), text)
  // The fixed clock makes the name of a set-aside copy predictable: it ends in `.corrupt-7`.
  return { folder, store: new SyncMetaStore(folder, { nowMs: () => 7 }) }
}

test('there is no file before the first save, and then only its owner can read it', () => {
  const folder = scratchFolder()
  const store = new SyncMetaStore(folder)
  // An empty list returns before any save, so marking nothing must not create the file.
  store.markLanding([])
  expect([store.degraded, store.exists, existsSync(store.file)]).toEqual([null, false, false])
  store.save()
  expect(statSync(store.file).mode & 0o777).toBe(0o600)
  expect(new SyncMetaStore(folder)).toMatchObject({ exists: true, data: store.data })
})

test.for([
  ['no JSON', '{"version":1'],
  ['an upper-case device', fileWith({ deviceId: DEVICE.toUpperCase() })],
  ['no snapshot', fileWith({ snapshot: undefined })],
  ['a negative revision', fileWith({ conversations: { q: { ...ENTRY, revision: -1 } } })],
  ['a marker of numbers', fileWith({ landing: [1] })],
] as const)('a file with %s is set aside, and nothing is saved in that run', ([, text]) => {
  const { folder, store } = loaded(text)
  expect([store.degraded, store.data.enabled]).toEqual(['corrupt', false])
  expect(() => store.save()).toThrow('sync_meta_unavailable')
  expect(readdirSync(folder)).toEqual([`${SYNC_META_FILE}.corrupt-7`])
  expect(readFileSync(`${store.file}.corrupt-7`, 'utf8')).toBe(text)
})

test('a newer file, and one that cannot be read, stay where they are', () => {
  const { store } = loaded('{"version":2}')
  expect(() => store.save()).toThrow('sync_meta_unavailable')
  expect([store.degraded, readFileSync(store.file, 'utf8')]).toEqual(['newer', '{"version":2}'])

  const folder = scratchFolder()
  // A folder in the file's place makes the read fail, which is not the same as finding no file:
  // the store is degraded, but nothing is renamed.
  mkdirSync(join(folder, SYNC_META_FILE))
  expect([new SyncMetaStore(folder).degraded, readdirSync(folder)]).toEqual(['corrupt', [SYNC_META_FILE]])
})

test('a large library is saved whole, entry by entry', () => {
  const { folder, store } = loaded(fileWith({}))
  const ids = ['__proto__', ...Array.from({ length: 250 }, (_, at) => `q${at}`)]
  for (const id of ids) store.data.conversations[id] = { ...ENTRY, wire: { title: `标题 ${id}` } }
  store.save()
  expect(Object.entries(new SyncMetaStore(folder).data.conversations)).toEqual(
    Object.entries(store.data.conversations),
  )
})

test('"__proto__" is a key like any other', () => {
  // The odd clock must not count as damage, or the save below would throw.
  const { folder, store } = loaded(fileWith({ clock: 'no stamp' }))
  for (const id of ['__proto__', 'constructor']) {
    // An ordinary object would answer both keys with inherited values.
    expect(store.data.folders[id]).toBeUndefined()
    store.data.folders[id] = { id }
  }
  store.save()
  expect(Object.keys(new SyncMetaStore(folder).data.folders)).toEqual(['__proto__', 'constructor'])
})

test('the marker keeps the questions without an entry, and is put back when it cannot be saved', () => {
  const { folder, store } = loaded(fileWith({ landing: ['a'] }))
  // The union with the stored marker is a, b; once a has an entry, settling leaves only b.
  store.markLanding(['b', 'a'])
  store.data.conversations.a = ENTRY
  store.saveSettled()
  expect(new SyncMetaStore(folder).data.landing).toEqual(['b'])

  const blocked = new SyncMetaStore(scratchFolder())
  // Made after the store has loaded, so the store is not degraded and it is the write itself that
  // fails.
  mkdirSync(blocked.file)
  expect(() => blocked.markLanding(['a'])).toThrow()
  expect(blocked.data.landing).toBeUndefined()
})
