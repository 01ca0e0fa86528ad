/*
 * Runs the folder functions against a real temporary folder, and the path rules against a fixed
 * home folder, so that the result does not depend on who runs them. The steps of the first test
 * share one folder and build on each other: "a" from the setup is what `createFolder` later
 * collides with, and "new" is made only after the listing has been compared.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFolder, listFolder, nearestListing, writtenPath } from './folder-listing'

test('lists folders first, links by what they lead to, and nothing hidden', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'listing-'))
  for (const name of ['b', 'a']) mkdirSync(join(folder, name))
  for (const name of ['.hidden', '1.txt']) writeFileSync(join(folder, name), '')
  symlinkSync(join(folder, 'b'), join(folder, 'c'))
  symlinkSync(join(folder, 'nowhere'), join(folder, 'dead'))
  const entries = ['a', 'b', 'c'].map((name) => ({ name, isFolder: true }))
  const files = ['1.txt', 'dead'].map((name) => ({ name, isFolder: false }))
  expect(await listFolder(folder)).toEqual({ folder, parent: tmpdir(), entries: [...entries, ...files] })

  expect(await listFolder(join(folder, 'gone'))).toBe('folder-missing')
  expect((await nearestListing(join(folder, 'gone', 'deeper'))).folder).toBe(folder)
  expect(await createFolder(folder, 'a')).toBe('folder-exists')
  expect(await createFolder(folder, '../up')).toBe('name-invalid')
  expect(await createFolder(folder, 'new')).toBeNull()
})

// Only a "~" that stands alone or before a slash means the home folder, hence the last case.
test.each([
  ['~', '/home/me'],
  ['~/Documents/', '/home/me/Documents'],
  ['Documents', '/home/me/Documents'],
  [' /srv/../data ', '/data'],
  ['~other', '/home/me/~other'],
])('"%s" means %s', (written, path) => {
  expect(writtenPath(written, '/home/me')).toBe(path)
})
