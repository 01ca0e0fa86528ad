/*
 * Checks the production port on three promises: rmTree refuses paths outside its list and links,
 * createExclusive makes a private file without replacing one, and a short write rejects. The first
 * two tests use real files; the last passes in its own openExclusive to control the reported byte
 * count.
 */
import { readFileSync, statSync, symlinkSync } from 'node:fs'
import { expect, test } from 'vitest'
import { dataProfile } from '../../../test/support/data-profile'
import { createProductionFsPort } from './fs-port'

test.each([
  'chat',
  'Crashpad',
  'Crashpad/pending/deeper',
  'Crashpad/../chat',
  'chat/inner.clearing-1',
  'chat.clearing-1',
  'chat.clearing-1/',
])('no tree is removed at "%s"', async (name) => {
  const { fs, at, left, userData } = dataProfile(['chat/inner.clearing-1/a', 'Crashpad/pending/deeper/a'])
  // This link's name passes the name rule, so only the lstat check can refuse it, with or without
  // the trailing slash.
  symlinkSync(at('chat'), at('chat.clearing-1'))
  const before = left()
  await expect(fs.rmTree(`${userData}/${name}`)).rejects.toMatchObject({ code: 'EPERM' })
  expect(left()).toEqual(before)
})

test('a new file is private, and never takes the place of another', async () => {
  const { fs, at } = dataProfile([])
  const file = await fs.createExclusive(at('new'))
  await file.write('文本')
  await file.close()
  await expect(fs.createExclusive(at('new'))).rejects.toMatchObject({ code: 'EEXIST' })
  expect(readFileSync(at('new'), 'utf8')).toBe('文本')
  expect(statSync(at('new')).mode & 0o777).toBe(0o600)
})

test('a write that is short, counted in bytes, fails', async () => {
  const nothing = async () => {}
  const fs = createProductionFsPort(dataProfile([]).layout, {
    // The text has two characters but six UTF-8 bytes, so a count of 2 would look complete if
    // characters were compared.
    openExclusive: async () => ({ write: async () => ({ bytesWritten: 2 }), sync: nothing, close: nothing }),
  })
  const file = await fs.createExclusive('any')
  await expect(file.write('文本')).rejects.toMatchObject({ code: 'EIO', message: 'short write' })
})
