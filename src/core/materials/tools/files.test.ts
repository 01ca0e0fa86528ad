/*
 * Checks that an attachment is handed out only while it is still the file that was inspected, and
 * that a program's copy of it is private and short-lived. A scratch file is inspected first, then
 * changed through the hooks before the open or after the read, so the order of inspection, change
 * and check is fixed without timing. The last test covers the temporary copy by itself.
 */
import { execFileSync } from 'node:child_process'
import * as fs from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { type ReadHooks, readAuthorizedAttachment } from './authorized-read'
import { withExtractionFile } from './extraction-file'

function inspectedFile({ isDownloaded = true } = {}) {
  const path = join(scratchFolder(), 'notes.txt')
  fs.writeFileSync(path, isDownloaded ? 'mine' : '')
  // A size without any content on the disk, as of a file that lies in the cloud only.
  if (!isDownloaded) fs.truncateSync(path, 4)
  const inspected = fs.lstatSync(path)
  return {
    path,
    // The path also serves as the canonical one, so the scratch folder must not lie behind a link.
    read: (limit: number, hooks?: ReadHooks) => readAuthorizedAttachment(path, path, inspected, limit, hooks),
  }
}

const replacedBy = (make: (path: string) => unknown) => (path: string) => {
  // The old file is kept under another name, so its inode number stays taken and the new file must
  // get a different one. The link needs it as its target too.
  fs.renameSync(path, `${path}.old`)
  make(path)
}

/**
 * "evil" is as long as "mine", so size alone would not show that swap.
 */
const CHANGES: Record<string, (path: string) => void> = {
  grown: (path) => fs.appendFileSync(path, '!'),
  removed: (path) => fs.rmSync(path),
  'replaced by another of its size': replacedBy((path) => fs.writeFileSync(path, 'evil')),
  'replaced by a link': replacedBy((path) => fs.symlinkSync(`${path}.old`, path)),
  'replaced by a named pipe': replacedBy((path) => execFileSync('mkfifo', [path])),
}

test('a file is read up to exactly its limit', async () => {
  const { read } = inspectedFile()
  expect(String(await read(4))).toBe('mine')
  await expect(read(3)).rejects.toThrow('ATTACHMENT_SIZE_LIMIT: notes.txt')
})

test.each(Object.entries(CHANGES))('a file that is %s is not read', async (_, change) => {
  // A change spoils the file, so every combination of moment and kind starts with a fresh one.
  for (const moment of ['beforeOpen', 'afterRead']) {
    for (const isDownloaded of [true, false]) {
      const { path, read } = inspectedFile({ isDownloaded })
      const reading = read(100, { [moment]: () => change(path) })
      await expect(reading).rejects.toThrow('ATTACHMENT_CHANGED: notes.txt')
    }
  }
})

test('a file that reading downloads first is read, though that changes its times', async () => {
  const { path, read } = inspectedFile({ isDownloaded: false })
  const download = () => {
    // Writing in place keeps the inode and the size of 4, which are still compared for a file
    // without blocks. The times may differ, as they are taken anew after the first byte is read.
    fs.writeFileSync(path, 'mine', { flag: 'r+' })
    fs.utimesSync(path, 1, 1)
  }
  expect(String(await read(4, { beforeOpen: download }))).toBe('mine')
})

test('the copy for a program is private, bounded, and gone also after a failure', async () => {
  let folder = ''
  const failing = async (path: string) => {
    folder = dirname(path)
    throw new Error(`${basename(path)} ${(fs.statSync(path).mode & 0o777).toString(8)}`)
  }
  // Four bytes are refused before a folder is made, so `failing` first runs in the next call and
  // sets `folder` there.
  await expect(withExtractionFile(Buffer.alloc(4), 'pdf', failing, 3)).rejects.toThrow('LIMIT')
  await expect(withExtractionFile(Buffer.alloc(3), 'pdf', failing, 3)).rejects.toThrow('input.pdf 400')
  expect(fs.existsSync(folder)).toBe(false)
})
