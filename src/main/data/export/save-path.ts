/** The name that an export proposes, and the check of the place that the user chose. */
import { dirname, isAbsolute } from 'node:path'
import { type DataFsPort, isMissing } from '../fs-port'

const INVALID = 'save_path_invalid'

/** The local date, as "2026-03-09". */
export function localDay(ms: number): string {
  const date = new Date(ms)
  const padded = (value: number, digits: number) => String(value).padStart(digits, '0')
  return `${padded(date.getFullYear(), 4)}-${padded(date.getMonth() + 1, 2)}-${padded(date.getDate(), 2)}`
}

/** Throws unless the path names a regular file, or none yet, in a folder that is no link. */
export async function checkedSavePath(fs: DataFsPort, path: string | null): Promise<string | null> {
  if (path === null) return null
  if (!isAbsolute(path) || (await fs.lstat(dirname(path))).kind !== 'dir') throw new Error(INVALID)
  const existing = await fs.lstat(path).catch((error: unknown) => {
    if (isMissing(error)) return null
    throw error
  })
  if (existing !== null && existing.kind !== 'file') throw new Error(INVALID)
  return path
}
