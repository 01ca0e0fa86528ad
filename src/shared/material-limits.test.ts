import { expect, test } from 'vitest'
import { chatMaterialsInputSchema } from './ipc/inputs/chat'
import { chatMaterialKind, MATERIAL_ID_PATTERN } from './material-limits'

test.each([
  ['Makefile', 'text'],
  ['DOCKERFILE', 'text'],
  ['page.HTM', 'html'],
  ['archive.tar.md', 'text'],
  ['deck.key', 'document'],
  ['photo.HEIC', 'image'],
  ['bundle.zip', 'archive'],
  ['data.parquet', null],
  ['.md', null],
  ['notes.', null],
  ['notes', null],
])('%s is of the kind %s', (name, kind) => {
  expect(chatMaterialKind(name)).toBe(kind)
})

test.each([
  ['M1', true],
  ['M9999', true],
  ['M0', false],
  ['M01', false],
  ['M10000', false],
  ['M1\n', false],
])('%j names a material: %s', (id, expected) => {
  expect(MATERIAL_ID_PATTERN.test(id)).toBe(expected)
})

test('a request carries at most 15 files, each only a path', () => {
  const files = Array.from({ length: 15 }, () => ({ path: '/a.txt' }))
  expect(chatMaterialsInputSchema.safeParse(files).success).toBe(true)
  expect(chatMaterialsInputSchema.safeParse([...files, { path: '/b.txt' }]).success).toBe(false)
  expect(chatMaterialsInputSchema.safeParse([{ path: '/a.txt', name: 'a' }]).success).toBe(false)
  expect(chatMaterialsInputSchema.safeParse([{ path: '' }]).success).toBe(false)
})
