/** A disk that can be filled: a real one in memory where this user may mount it, and a played one elsewhere. */
import { spawnSync } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { errorCode } from '../../src/shared/basics/error-code'

export type SmallDisk = {
  readonly kind: string
  /** For the application's process. */
  readonly nodeOptions: readonly string[]
  fill(): void
  makeRoom(): void
  remove(): void
}

const SIZE_BYTES = 64 * 2 ** 20

export function smallDiskAt(folder: string): SmallDisk {
  mkdirSync(folder, { recursive: true })
  const ballast = join(folder, 'ballast')
  const makeRoom = () => rmSync(ballast, { force: true })
  const { status } = spawnSync('mount', ['-t', 'tmpfs', '-o', `size=${SIZE_BYTES}`, 'tmpfs', folder])
  if (status !== 0) {
    const nodeOptions = ['--import', `data:text/javascript,${encodeURIComponent(failingWrites(ballast))}`]
    return { kind: 'played', nodeOptions, makeRoom, fill: () => writeFileSync(ballast, ''), remove() {} }
  }

  const remove = () => void spawnSync('umount', ['-l', folder])
  process.prependOnceListener('exit', remove)
  return { kind: 'tmpfs', nodeOptions: [], makeRoom, remove, fill: () => fillUp(ballast) }
}

function fillUp(ballast: string): void {
  try {
    writeFileSync(ballast, Buffer.alloc(SIZE_BYTES + 1))
  } catch (error) {
    if (errorCode(error) !== 'ENOSPC') throw error
  }
}

/** A module under which, while the ballast is there, the store's writes stop half way as on a full disk. */
function failingWrites(ballast: string): string {
  return `
    import fs from 'node:fs'
    import { syncBuiltinESMExports } from 'node:module'
    const write = fs.writeFileSync
    fs.writeFileSync = (file, content, options) => {
      if (!fs.existsSync(${JSON.stringify(ballast)})) return write(file, content, options)
      write(file, content.slice(0, content.length >> 1), options)
      throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC', syscall: 'write' })
    }
    syncBuiltinESMExports()`
}
