import { mkdtempSync, readdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { writeFileAtomicSync } from './atomic-write'

const disk = vi.hoisted(() => ({ flushesFolders: true, flushesFiles: true }))

vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>()
  const fsyncSync = (handle: number) => {
    const flushes = fs.fstatSync(handle).isDirectory() ? disk.flushesFolders : disk.flushesFiles
    if (!flushes) throw new Error('not flushed')
    fs.fsyncSync(handle)
  }
  return { ...fs, fsyncSync }
})

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'atomic-write-'))
})

test('creates the folder and gives the file exactly the asked mode, whatever the mask', () => {
  const path = join(folder, 'new', 'settings.json')
  const mask = process.umask(0o077)
  try {
    writeFileAtomicSync(path, 'é', 0o644)
  } finally {
    process.umask(mask)
  }
  expect(readFileSync(path, 'utf8')).toBe('é')
  expect(statSync(path).mode & 0o777).toBe(0o644)
  expect(readdirSync(join(folder, 'new'))).toEqual(['settings.json'])
})

test('a link at the target is replaced, and the file behind it stays', () => {
  const behind = join(folder, 'behind')
  const path = join(folder, 'target')
  writeFileSync(behind, 'old')
  symlinkSync(behind, path)
  writeFileAtomicSync(path, 'new')
  expect(readFileSync(behind, 'utf8')).toBe('old')
  expect(readFileSync(path, 'utf8')).toBe('new')
})

test('a failed rename throws its own error and leaves no temporary file', () => {
  // A folder that is not empty cannot be replaced by a file.
  const path = join(folder, 'taken')
  writeFileAtomicSync(join(path, 'inside'), 'kept')
  expect(() => writeFileAtomicSync(path, 'new')).toThrow(expect.objectContaining({ syscall: 'rename' }))
  expect(readdirSync(folder)).toEqual(['taken'])
  expect(readFileSync(join(path, 'inside'), 'utf8')).toBe('kept')
})

test('content that has not reached the disk never takes the place of the old', () => {
  const path = join(folder, 'settings.json')
  writeFileAtomicSync(path, 'old')
  disk.flushesFiles = false
  try {
    expect(() => writeFileAtomicSync(path, 'new')).toThrow('not flushed')
  } finally {
    disk.flushesFiles = true
  }
  expect(readFileSync(path, 'utf8')).toBe('old')
  expect(readdirSync(folder)).toEqual(['settings.json'])
})

test('a folder that cannot be flushed fails the write only for callers that need it', () => {
  const path = join(folder, 'settings.json')
  disk.flushesFolders = false
  try {
    writeFileAtomicSync(path, 'first')
    expect(readFileSync(path, 'utf8')).toBe('first')
    const strict = { folderFlushRequired: true }
    expect(() => writeFileAtomicSync(path, 'second', 0o600, strict)).toThrow('not flushed')
  } finally {
    disk.flushesFolders = true
  }
  expect(readdirSync(folder)).toEqual(['settings.json'])
})
