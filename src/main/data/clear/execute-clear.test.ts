/*
 * Exercises a clear against profiles laid out on disk, with links, a pipe, or a file port that
 * records or swallows calls. The shared helper builds targets and a marker, runs the clear and
 * reduces its items to failure strings, so an item that went well does not show in the expected
 * lists. What remains on disk is compared separately where it matters. The two tables at the end
 * check the configuration and the marker on their own, without a clear.
 */
import { execFileSync } from 'node:child_process'
import { symlinkSync } from 'node:fs'
import { expect, test } from 'vitest'
import { dataProfile, failingPort } from '../../../../test/support/data-profile'
import type { DataFsPort } from '../fs-port'
import { dataControlConfig } from '../layout'
import { executeClear } from './execute-clear'
import { hasFailed } from './items'
import { buildMarker, parsePendingMarker } from './marker'
import { createClearApiKeys } from './removals'
import { buildClearTargets, clearConfigIsSane, type DataControlConfig } from './targets'

type Profile = ReturnType<typeof dataProfile>
/**
 * `config` is merged before the targets are built; the other fields replace arguments of the run
 * itself.
 */
type Changes = Partial<Parameters<typeof executeClear>[0]> & { readonly config?: Partial<DataControlConfig> }

/** Answers the failures, as "id: reason". */
async function clear(profile: Profile, { config, fs = profile.fs, ...changes }: Changes = {}) {
  // The same targets feed the run and its marker, since a known id that the marker does not list
  // would be skipped. With stamp 7, `chat` is set aside as `chat.clearing-7`.
  const targets = buildClearTargets({ ...dataControlConfig(profile.layout), ...config })
  const items = await executeClear({
    fs,
    userData: profile.userData,
    targets,
    marker: await buildMarker(fs, { targets, earlier: null, deleteKeys: true, stamp: 7 }),
    clearApiKeys: createClearApiKeys(
      fs,
      targets.find(({ id }) => id === 'keys'),
    ),
    clearWebStorage: async () => {},
    ...changes,
  })
  return items.filter(hasFailed).map(({ id, reason }) => `${id}: ${reason}`)
}

test('links are not followed, odd entries are told, and neither stops the rest', async () => {
  const profile = dataProfile(['outside/private', 'Crashpad/z.dmp', 'chat-seats/a', 'logs/Palimore.2.log'])
  const { at } = profile
  for (const name of ['chat', 'settings.json', 'logs/Palimore.1.log', 'Crashpad/link', 'chat-seats/link']) {
    symlinkSync(at('outside'), at(name))
  }
  // Node's file system module cannot create a named pipe, hence the external command.
  execFileSync('mkfifo', [at('Crashpad/pipe')])
  expect(await clear(profile)).toEqual([
    'chat: not_a_directory',
    'settings: not_regular_file',
    'logs: not_regular_file',
    'crash-dumps: not_regular_file',
  ])
  // The link in `Crashpad` is gone while the pipe stays, because `removeChild` unlinks a link but
  // refuses an entry of kind `other`. `outside/private` shows that only links were removed, never
  // what they point at.
  expect(profile.left()).toEqual([
    'Crashpad/pipe',
    'chat',
    'logs/Palimore.1.log',
    'outside/private',
    'settings.json',
  ])
})

test('the large folders vanish before anything is removed, and their trees go last', async () => {
  const profile = dataProfile(['chat/a', 'chat-seats/a', 'settings.json', 'consent.json'])
  const operations: string[] = []
  // `push` answers the new length, which is at least 1, so the predicate records every operation
  // and stays false.
  await clear(profile, { fs: failingPort(profile.fs, (operation) => operations.push(operation) < 0) })
  const changes = operations.filter((each) => each !== 'lstat' && each !== 'readdir')
  // Two renames for the chat folders, two unlinks for the single files, then the two renamed
  // trees.
  expect(changes).toEqual(['rename', 'rename', 'unlink', 'unlink', 'rmTree', 'rmTree'])
})

test('a removal that only claims to have worked is found out', async () => {
  const profile = dataProfile(['chat/a', 'settings.json', 'Crashpad/a', 'credentials.enc.json.1.tmp'])
  // `rename` still works, so `chat` does move, and its copy is then found by the second listing in
  // `removeTrees`.
  const fs: DataFsPort = { ...profile.fs, unlink: async () => {}, rmTree: async () => {} }
  expect(
    await clear(profile, { fs, clearApiKeys: async () => [{ id: 'keys', outcome: 'removed' }] }),
  ).toEqual(['chat', 'settings', 'keys', 'crash-dumps'].map((id) => `${id}: readback_not_empty`))
})

test('an extra target cannot reach beyond the folders of the application', async () => {
  const profile = dataProfile(['a/b'])
  const { userData, layout } = profile
  // `sibling` begins with the same characters as the user-data path, so comparing plain text would
  // let it through. `folder` lies inside and is refused for its kind instead.
  const extraTargets = [
    { id: 'slash', kind: 'file-prefix', path: userData, prefix: 'a/' },
    { id: 'empty', kind: 'file-prefix', path: userData, prefix: '' },
    { id: 'home', kind: 'dir-children', path: layout.homeDir },
    { id: 'sibling', kind: 'file', path: `${userData}2/a` },
    { id: 'folder', kind: 'dir-rename', path: profile.at('a') },
  ] as const
  expect(await clear(profile, { config: { extraTargets } })).toEqual([
    ...['slash', 'empty', 'home', 'sibling'].map((id) => `${id}: not_allowed_path`),
    'folder: unsupported_extra',
  ])
  expect(profile.left()).toEqual(['a/b'])
})

// `..folders` is an ordinary name that merely starts with two dots, so it must pass, while a real
// `..` segment must not.
test.each<[Partial<DataControlConfig>, boolean]>([
  [{}, true],
  [{ logDir: '/u/me/app/logs', foldersRoot: '/u/me/app/..folders' }, true],
  [{ userData: '/u/me', crashDumpsDir: '/u/me/dumps' }, false],
  [{ userData: '/', crashDumpsDir: '/dumps' }, false],
  [{ crashDumpsDir: '/u/me/app/' }, false],
  [{ crashDumpsDir: '/u/me/app/../Documents' }, false],
  [{ logDir: '/u/me/app' }, false],
  [{ logDir: 'logs' }, false],
  [{ foldersRoot: '/u' }, false],
  [{ homeDir: '' }, false],
])('the folders %j are sane: %s', (changes, sane) => {
  const folders = {
    userData: '/u/me/app',
    crashDumpsDir: '/u/me/app/dumps',
    logDir: '/u/me/logs',
    homeDir: '/u/me',
  }
  expect(clearConfigIsSane({ ...dataControlConfig(dataProfile([]).layout), ...folders, ...changes })).toBe(
    sane,
  )
})

test.each([
  [{}, true],
  [{ sixth: 1 }, false],
  [{ version: 2 }, false],
  [{ createdAtMs: 1.5 }, false],
  [{ itemIds: ['consent'] }, false],
  [{ renamed: [{ from: 'sources', to: 'sources.clearing-1' }] }, false],
  [{ renamed: [{ from: 'chat', to: '../chat.clearing-1' }] }, false],
])('a marker with %j is valid: %s', (changes, ok) => {
  // The base marker is valid with exactly five fields, so each row fails for its own change alone:
  // `sixth`, for example, is refused because the schema is strict.
  const marker = { version: 1, createdAtMs: 1, deleteKeys: true, itemIds: ['chat'], renamed: [], ...changes }
  expect(parsePendingMarker(JSON.stringify(marker)).ok).toBe(ok)
})
