/**
 * Remembers which file an export is writing. All questions stand in it in clear text, so the next start removes what
 * a killed run has left of it. The note is a file of its own in the profile, and its name holds the random part of
 * the other file's name: whatever a note says, it leads to nothing but a file that an export has made for it.
 */
import { dirname, isAbsolute, join } from 'node:path'
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { unlinkIfThere } from '../clear/removals'
import { type DataFsPort, discard, isMissing, lookAt, namesIn } from '../fs-port'

const NOTE_PREFIX = 'unfinished-export.'
const NOTE = /^unfinished-export\.([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})\.json$/

/** How every export begins. */
export const EXPORT_START = '{"schemaVersion":'

/** What clearing all data removes. */
export function unfinishedExportClearEntry(userData: string) {
  return { id: 'unfinished-export', kind: 'file-prefix', path: userData, prefix: NOTE_PREFIX } as const
}

/** The file that grows beside the target of an export. */
export function unfinishedPath(target: string, id: string): string {
  return `${target}.${id}.partial`
}

/** A profile that takes no note is no reason to refuse the export, which may be there to make room. */
export async function noteUnfinished(
  fs: DataFsPort,
  userData: string,
  target: string,
  id: string,
): Promise<void> {
  const path = notePath(userData, id)
  const note = await fs.createExclusive(path).catch(() => null)
  if (note === null) return
  try {
    await note.write(JSON.stringify({ target }))
    await note.sync()
    await note.close()
  } catch {
    await discard(fs, path, note)
  }
}

/** Removes what earlier runs have left of their exports. Never rejects. */
export async function removeUnfinishedExports(fs: DataFsPort, userData: string): Promise<void> {
  const names = await namesIn(fs, userData)
  if (typeof names === 'string') return
  for (const [, id] of names.flatMap((name) => [NOTE.exec(name) ?? []])) {
    if (id !== undefined) await removeUnfinished(fs, userData, id)
  }
}

/** The note goes once the file is gone; where its disk is not there, the next start tries again. Never rejects. */
export async function removeUnfinished(fs: DataFsPort, userData: string, id: string): Promise<void> {
  const note = notePath(userData, id)
  const target = targetIn(await fs.readText(note).catch(() => ''))
  const isGone = target === null || (await isRemoved(fs, unfinishedPath(target, id)))
  if (isGone) await fs.unlink(note).catch(() => {})
}

/** Whether nothing of the export stands at the path any more. What does not begin like one is left alone. */
async function isRemoved(fs: DataFsPort, path: string): Promise<boolean> {
  try {
    const start = await fs.readStart(path, EXPORT_START.length)
    return !EXPORT_START.startsWith(start) || (await unlinkIfThere(fs, path))
  } catch (error) {
    return isMissing(error) && (await lookAt(fs, dirname(path))) !== 'missing'
  }
}

function targetIn(note: string): string | null {
  const content = parseJson(note)
  const target = isRecord(content) ? content['target'] : null
  return typeof target === 'string' && isAbsolute(target) ? target : null
}

function notePath(userData: string, id: string): string {
  return join(userData, `${NOTE_PREFIX}${id}.json`)
}
