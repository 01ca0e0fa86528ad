/**
 * One question as the export holds it. A saved file may be damaged anywhere below its top, and is exported as it
 * is, so nothing here relies on its type.
 */
import { join } from 'node:path'
import { QUESTION_FILE } from '../../../core/chat/store/question-file'
import { isChatQuestionId } from '../../../core/chat/store/question-id'
import { materialSnapshotPath } from '../../../core/materials/intake/material-files'
import { isRecord } from '../../../shared/basics/is-record'
import { keysOf } from '../../../shared/basics/tables'
import { MATERIAL_ID_PATTERN } from '../../../shared/material-limits'
import type { SavedQuestion } from '../../../shared/question/view'
import { type DataFsPort, lookAt } from '../fs-port'

type Fields = Readonly<Record<string, unknown>>

/** By material id; null for a text that could not be read. */
type MaterialTexts = ReadonlyMap<string, string | null>

export type QuestionReader = { read(questionId: string): Fields | null }

/**
 * The two kinds that bring no view are also the names of the lists in which the export notes what
 * it left out, so they must stay equal to the keys there.
 */
type QuestionReading =
  | {
      readonly kind: 'skipped'
      readonly reason: 'bad_name' | 'vanished' | 'not_a_directory' | 'missing_file' | 'not_regular_file'
    }
  | { readonly kind: 'unreadable'; readonly reason: 'io' | 'unexpected_throw' | 'unclassified' }
  | {
      readonly kind: 'ok'
      readonly view: Fields
      readonly materialTexts: MaterialTexts
      readonly materialIssues: number
    }

/** Whether a field is exported; the others are the store's own bookkeeping. */
const EXPORTED = {
  questionId: true,
  title: true,
  createdAt: true,
  updatedAt: true,
  language: true,
  tier: true,
  web: true,
  snapshot: true,
  seats: true,
  organizer: true,
  budget: true,
  run: true,
  versions: true,
  timing: true,
  sources: true,
  failure: true,
  materials: true,
  seatSwitches: true,
  origin: true,
  persistFormat: false,
  eventSeq: false,
  eventSeqEpoch: false,
} satisfies Record<keyof SavedQuestion | 'origin', boolean>

/**
 * The order of the table becomes the order of the keys in the exported file, whatever order the
 * question was saved in.
 */
const KEPT_KEYS = keysOf(EXPORTED).filter((key) => EXPORTED[key])

type QuestionPlace = {
  readonly chatDir: string
  /** Of an entry of the chat folder. */
  readonly name: string
  readonly store: QuestionReader
  readonly fs: DataFsPort
}

/** Follows no link, so that no file from elsewhere gets into an export. Never rejects. */
export async function readQuestionAdapter({
  chatDir,
  name,
  store,
  fs,
}: QuestionPlace): Promise<QuestionReading> {
  // Checked before the name becomes part of a path: a stray entry such as ".DS_Store" ends here
  // and does not reach the store.
  if (!isChatQuestionId(name)) return { kind: 'skipped', reason: 'bad_name' }
  const questionDir = join(chatDir, name)
  const folder = await lookAt(fs, questionDir)
  if (folder === 'unknown') return { kind: 'unreadable', reason: 'io' }
  // The name came from a listing of the chat folder, so a folder that is missing now has gone
  // since. A link to a folder counts as not a directory.
  if (folder !== 'dir')
    return { kind: 'skipped', reason: folder === 'missing' ? 'vanished' : 'not_a_directory' }
  const file = await lookAt(fs, join(questionDir, QUESTION_FILE))
  if (file === 'unknown') return { kind: 'unreadable', reason: 'io' }
  if (file !== 'file')
    return { kind: 'skipped', reason: file === 'missing' ? 'missing_file' : 'not_regular_file' }

  let view: Fields | null
  // A throw is turned into an answer, so that one broken question does not end the whole export.
  try {
    view = store.read(name)
  } catch {
    return { kind: 'unreadable', reason: 'unexpected_throw' }
  }
  if (view === null) return { kind: 'unreadable', reason: 'unclassified' }

  const materialTexts = new Map<string, string | null>()
  for (const id of materialIdsOf(view)) {
    materialTexts.set(id, await readRegularFile(fs, materialTextPath(questionDir, id)))
  }
  // Counted over the map, so an id that the question lists twice counts once when its text cannot
  // be read.
  const materialIssues = [...materialTexts.values()].filter((text) => text === null).length
  return { kind: 'ok', view, materialTexts, materialIssues }
}

export function projectConversation(view: Fields, materialTexts: MaterialTexts): Fields {
  // A text saved in the entry itself is replaced: `{ id: 'M1', text: 'old' }` gets the content of
  // M1's file, or null when that could not be read. An entry that is no object passes as it is.
  const withText = (entry: unknown) => {
    if (!isRecord(entry)) return entry
    const { id } = entry
    return { ...entry, text: isMaterialId(id) ? (materialTexts.get(id) ?? null) : null }
  }
  // Undefined fields are dropped, because the JSON writer takes none; a null, as in `failure:
  // null`, is kept.
  const kept = KEPT_KEYS.filter((key) => view[key] !== undefined).map((key) => {
    const value = view[key]
    return [key, key === 'materials' && Array.isArray(value) ? value.map(withText) : value]
  })
  return Object.fromEntries(kept)
}

export function isMaterialId(id: unknown): id is string {
  return typeof id === 'string' && MATERIAL_ID_PATTERN.test(id)
}

/**
 * Throws on an id that does not match the pattern, because the id becomes part of a path: "../M1"
 * is refused here.
 */
export function materialTextPath(questionDir: string, id: string): string {
  if (!isMaterialId(id)) throw new Error('material_id_invalid')
  return materialSnapshotPath(questionDir, id)
}

/** A file that was refused has no id, and no text. */
function materialIdsOf({ materials }: Fields): readonly string[] {
  if (!Array.isArray(materials)) return []
  return materials
    .filter(isRecord)
    .map(({ id }) => id)
    .filter(isMaterialId)
}

/**
 * A link, a folder, an absent file and a failed read all give null, which the caller counts as a
 * material that could not be read.
 */
async function readRegularFile(fs: DataFsPort, path: string): Promise<string | null> {
  return (await lookAt(fs, path)) === 'file' ? fs.readText(path).catch(() => null) : null
}
