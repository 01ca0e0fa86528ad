/**
 * Writes every stored question into one JSON file, one question at a time and a line for each. The file grows
 * beside its target and takes the target's place only when it is whole.
 */
import { join } from 'node:path'
import { CHAT_DIRECTORY } from '../../../core/chat/store/question-file'
import { shortHash } from '../../../core/files/sha256'
import type { ExportResult } from '../../../shared/ipc/answers'
import type { ShellRequest } from '../../../shell/shell'
import { type DataFsPort, discard, namesIn, type WriteHandle } from '../fs-port'
import type { ExportLabels } from '../labels'
import { projectConversation, type QuestionReader, readQuestionAdapter } from './conversation'
import { jsonPieces } from './json-pieces'
import { localDay } from './save-path'
import { EXPORT_START, noteUnfinished, removeUnfinished, unfinishedPath } from './unfinished'

export type DataExportDeps = {
  readonly userData: string
  readonly store: QuestionReader
  readonly fs: DataFsPort
  /** Null when the user closed the panel. */
  readonly pickSavePath: (
    options: { readonly title: string; readonly message: string; readonly defaultPath: string },
    request: ShellRequest,
  ) => Promise<string | null>
  readonly isClearPending: () => boolean
  /** Whether the application is quitting, for which a long export would be in the way. */
  readonly isQuitting: () => boolean
  readonly labels: ExportLabels
  readonly now: () => number
  /**
   * Names both the note and the partial file. It must be a lower-case UUID, the one form in which
   * the next start recognises a note.
   */
  readonly randomId: () => string
  readonly yieldToLoop: () => Promise<void>
  readonly onProgress?: (progress: { readonly done: number; readonly total: number }) => void
}

/** Every failure is an answer. */
export type DataExport = { exportAll(request: ShellRequest): Promise<ExportResult> }

const EXPORT_SCHEMA_VERSION = 1
/**
 * Counted in names, left out or not: with 450 of them the loop is released after 200 and 400.
 */
const YIELD_EVERY = 200

/** The file of the sidebar's folders lies among the questions, and so do its temporary and damaged copies. */
const FOLDER_STORE_NAME =
  /^folders\.json(?:\.\d+\.[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp|\.corrupt-\d+(?:-\d+)?)?$/

type ExportListEntry = { readonly idHash: string; readonly reason: string }

type LeftOut = { readonly skipped: ExportListEntry[]; readonly unreadable: ExportListEntry[] }

type FailureReason =
  'dialog_unavailable' | 'create_temp' | 'readdir' | 'all_unreadable' | 'write' | 'quitting' | 'unexpected'

/**
 * Carries a reason from any depth of the writing up to the one catch that discards the partial
 * file; an error of another class is answered as "unexpected".
 */
class Abandoned extends Error {
  constructor(readonly reason: FailureReason) {
    super(reason)
  }
}

export function createDataExport(deps: DataExportDeps): DataExport {
  return {
    async exportAll(request) {
      if (deps.isClearPending()) return refusedExport('clear_pending')
      const { fileNamePrefix, title, message } = deps.labels
      const defaultPath = `${fileNamePrefix}-${localDay(deps.now())}.json`
      let target: string | null
      try {
        target = await deps.pickSavePath({ defaultPath, title, message }, request)
      } catch {
        return failure('dialog_unavailable')
      }
      return target === null ? { status: 'canceled' } : writeExport(deps, target)
    },
  }
}

export function refusedExport(reason: 'clear_running' | 'export_running' | 'clear_pending'): ExportResult {
  const phase = reason === 'clear_pending' ? 'cleared_state' : 'busy'
  return { status: 'failed', phase, reason, skipped: [], unreadable: [] }
}

/** Stands for a folder in an answer: the name of a stray file may be private. */
export const idHash = shortHash

/**
 * The note is made before the file, so a kill between the two leaves a note without a file and not
 * a file that nothing points to. After a successful rename the partial path is empty and the
 * cleanup just removes the note; after a failure it gives the file a second try.
 */
async function writeExport(deps: DataExportDeps, target: string): Promise<ExportResult> {
  const { fs, userData } = deps
  const id = deps.randomId()
  await noteUnfinished(fs, userData, target, id)
  try {
    return await writeNoted(deps, target, unfinishedPath(target, id))
  } finally {
    await removeUnfinished(fs, userData, id)
  }
}

async function writeNoted(deps: DataExportDeps, target: string, temporary: string): Promise<ExportResult> {
  const { fs } = deps
  const file = await fs.createExclusive(temporary).catch(() => null)
  if (file === null) return failure('create_temp')

  const leftOut: LeftOut = { skipped: [], unreadable: [] }
  try {
    const conversations = await writeDocument(deps, file, leftOut)
    const whole = leftOut.skipped.length + leftOut.unreadable.length === 0
    // Without this check, a chat folder in which nothing could be read would replace an earlier
    // export with an empty one. A library with no questions passes, as it has 0 written and 0 left
    // out.
    if (conversations === 0 && !whole) throw new Abandoned('all_unreadable')
    // The order matters: the content is synced and the file closed before it takes the target's
    // name, so an older export stays in place up to the rename.
    await written(file.sync())
    await written(file.close())
    await written(fs.rename(temporary, target))
    return whole ? { status: 'done', conversations } : { status: 'partial', conversations, ...leftOut }
  } catch (error) {
    await discard(fs, temporary, file)
    return failure(error instanceof Abandoned ? error.reason : 'unexpected', leftOut)
  }
}

/** Answers how many questions it wrote, and notes the others in `leftOut`. */
async function writeDocument(deps: DataExportDeps, file: WriteHandle, leftOut: LeftOut): Promise<number> {
  const { fs, store } = deps
  // Asking before each piece lets a quit stop the export in the middle of a long material as well
  // as between questions.
  const write = (text: string) => {
    if (deps.isQuitting()) throw new Abandoned('quitting')
    return written(file.write(text))
  }
  const chatDir = join(deps.userData, CHAT_DIRECTORY)
  const names = await questionNames(fs, chatDir)

  // Must begin with `EXPORT_START`, by which the cleanup of the next start knows a partial file as
  // an export before it removes it.
  await write(
    `${EXPORT_START}${EXPORT_SCHEMA_VERSION},"exportedAtMs":${Math.trunc(deps.now())},"conversations":[\n`,
  )
  let conversations = 0
  for (const [index, name] of names.entries()) {
    const reading = await readQuestionAdapter({ chatDir, name, store, fs })
    if (reading.kind === 'ok') {
      // Goes by the questions written and not by the index: when the first name is skipped, the
      // second must not begin with a comma.
      if (conversations > 0) await write(',\n')
      const record = projectConversation(reading.view, reading.materialTexts)
      for (const piece of jsonPieces(record)) await write(piece)
      conversations += 1
      // The question has been written all the same, so it is both in the count and in this list,
      // and the answer becomes "partial".
      if (reading.materialIssues > 0)
        leftOut.unreadable.push({ idHash: idHash(name), reason: 'material_unreadable' })
    } else {
      leftOut[reading.kind].push({ idHash: idHash(name), reason: reading.reason })
    }
    const done = index + 1
    deps.onProgress?.({ done, total: names.length })
    if (done % YIELD_EVERY === 0) await deps.yieldToLoop()
  }
  // The head already ends in a line break, so an empty list closes at once and gets no blank line.
  await write(conversations > 0 ? '\n]}\n' : ']}\n')
  return conversations
}

/** In the order of their code units. */
async function questionNames(fs: DataFsPort, chatDir: string): Promise<readonly string[]> {
  const names = await namesIn(fs, chatDir)
  // A folder that cannot be listed must fail, since taking it for empty would save an export
  // without questions and call it done. A folder that does not exist does count as empty.
  if (names === 'unknown') throw new Abandoned('readdir')
  return names === 'missing' ? [] : names.filter((name) => !FOLDER_STORE_NAME.test(name)).sort()
}

/**
 * Gives all failures of a file step one reason; the original error is dropped.
 */
function written(step: Promise<void>): Promise<void> {
  return step.catch(() => Promise.reject(new Abandoned('write')))
}

function failure(reason: FailureReason, leftOut: LeftOut = { skipped: [], unreadable: [] }): ExportResult {
  return { status: 'failed', phase: 'export', reason, ...leftOut }
}
