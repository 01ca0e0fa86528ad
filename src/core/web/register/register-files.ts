/** The files of one question's sources: the register, and a snapshot of each page that was read. */
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { mkdir, open, readFile, realpath, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { errorCode } from '../../../shared/basics/error-code'
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { SOURCE_FETCH_STATUSES, SOURCE_ID_PATTERN, type SourceRecord } from '../../../shared/question/sources'
import { sha256Hex } from '../../files/sha256'
import { REGISTRY_FILE, SOURCES_DIRECTORY, snapshotPathOf } from '../source-record'

export const REGISTER_PATH = `${SOURCES_DIRECTORY}/${REGISTRY_FILE}`

const NOT_THERE = ['ENOENT', 'ELOOP', 'ENOTDIR']

export function registerText(records: readonly SourceRecord[]): string {
  return `${JSON.stringify({ version: 1, records }, null, 2)}\n`
}

/** The well-formed records, each id once. A file that is no register is moved aside, never written over. */
export async function readRecords(directory: string, now: () => number): Promise<SourceRecord[]> {
  const path = join(directory, REGISTER_PATH)
  let text: string
  try {
    text = await readFile(path, 'utf8')
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return []
    throw error
  }

  const rows = rowsIn(text)
  if (rows === null) {
    await rename(path, `${path}.corrupt-${now()}`)
    return []
  }
  const records = new Map<string, SourceRecord>()
  for (const record of rows.filter(isWellFormed)) {
    if (!records.has(record.sourceId)) records.set(record.sourceId, record)
  }
  return [...records.values()]
}

function rowsIn(text: string): readonly unknown[] | null {
  const content = parseJson(text)
  return isRecord(content) && Array.isArray(content['records']) ? content['records'] : null
}

/** Only what the register itself relies on; a stored question's records are checked in full before it runs again. */
function isWellFormed(row: unknown): row is SourceRecord {
  if (!isRecord(row)) return false
  const { sourceId, status, snapshotPath, aliasUrls, support } = row
  return (
    typeof sourceId === 'string' &&
    SOURCE_ID_PATTERN.test(sourceId) &&
    SOURCE_FETCH_STATUSES.some((known) => known === status) &&
    (snapshotPath === null || snapshotPath === snapshotPathOf(sourceId)) &&
    Array.isArray(aliasUrls) &&
    Array.isArray(support)
  )
}

/** The text that was registered; null when the file is gone, is reached through a link, or was changed. */
export async function readSnapshot(
  directory: string,
  sourceId: string,
  sha256: string,
): Promise<string | null> {
  try {
    const path = join(await realpath(directory), snapshotPathOf(sourceId))
    if ((await realpath(path)) !== path) return null
    const bytes = await readFile(path, { flag: constants.O_RDONLY | constants.O_NOFOLLOW })
    return sha256Hex(bytes) === sha256 ? bytes.toString('utf8') : null
  } catch (error) {
    if (NOT_THERE.includes(errorCode(error) ?? '')) return null
    throw error
  }
}

/**
 * Writes a file of the sources folder whole, without holding the event loop. `assertOpen` is asked before each
 * step that would leave something in the folder of a question that is being removed.
 */
export async function writeAtomic(path: string, text: string, assertOpen: () => void): Promise<void> {
  const folder = dirname(path)
  assertOpen()
  await mkdir(folder, { recursive: true })
  assertOpen()
  const temporary = `${path}.${process.pid}.${randomUUID()}.tmp`
  try {
    await flush(temporary, 'wx', text)
    assertOpen()
    await rename(temporary, path)
  } catch (error) {
    // The first error is the one that tells what went wrong.
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
  await flush(folder, 'r')
  await flush(dirname(folder), 'r')
}

async function flush(path: string, flags: 'wx' | 'r', content?: string): Promise<void> {
  const file = await open(path, flags, 0o600)
  try {
    if (content !== undefined) await file.writeFile(content, 'utf8')
    await file.sync()
  } finally {
    await file.close()
  }
}
