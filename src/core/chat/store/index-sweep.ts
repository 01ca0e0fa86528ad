/**
 * Keeps the list index in line with the question files: at once after a write or a removal, and for everything
 * else (a new index, a row that failed, a file changed from outside) by a sweep in short slices.
 */
import { existsSync, statSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { errorCode } from '../../../shared/basics/error-code'
import { messageOf } from '../../../shared/basics/message-of'
import type { ChatListItem } from '../../../shared/library'
import type { QuestionView } from '../../../shared/question/view'
import type { ChatListIndex } from './list-index'
import { isComplete, listItem } from './list-items'
import { type QuestionFileStat, questionFilePath, readQuestionWithStat } from './question-file'
import { isChatQuestionId } from './question-id'
import type { StoreLog } from './store-log'

/** Of a slice of 20 ms, the rest is left for the last file and the commit. */
const READING_MS = 16
const STAT_BATCH = 200

export type SweepOptions = {
  readonly budgetMs?: number | undefined
  /** Start over with a fresh listing. */
  readonly restart?: boolean
  /** Told, once the files are listed, of each question folder that had no file. */
  readonly onNoFile?: (questionId: string) => void
  /** Told of each rebuilt row whose question says that it is running. */
  readonly onRunning?: (item: ChatListItem) => void
  /**
   * Told once for a slice that rebuilt rows. `created` names those that are new to the index, `touched` those in
   * which only the file's time changed, as after a restore from a backup.
   */
  readonly onRebuilt?: (
    items: readonly ChatListItem[],
    created: ReadonlySet<string>,
    touched: ReadonlySet<string>,
  ) => void
}

export type SweepProgress = {
  readonly done: boolean
  /** Ids still queued. */
  readonly remaining: number
  /** Rows written by this slice. */
  readonly rebuilt: number
  /** The database failed, and the slice was rolled back; the next one tries the same ids. */
  readonly failed?: true
}

/** Holds no view: hundreds of them, kept until a slice ends, made the collection of garbage hold the event loop. */
type Visit =
  | { readonly questionId: string; readonly row: 'current' | 'gone' | 'incomplete' }
  | {
      readonly questionId: string
      readonly row: 'created' | 'touched' | 'updated'
      readonly item: ChatListItem
    }

export class IndexSweep {
  /** Ids whose row could not be written or removed. */
  private readonly dirty = new Set<string>()
  /** Null until the files are listed. The next id to look at is the last. */
  private todo: string[] | null = null
  private sweeping: Promise<SweepProgress> | null = null

  constructor(
    private readonly root: string,
    private readonly index: ChatListIndex,
    private readonly log: StoreLog,
  ) {}

  /** Whether the index may still lack questions or be behind their files. */
  get indexing(): boolean {
    return !this.index.complete || this.dirty.size > 0
  }

  indexWrite(view: QuestionView): void {
    const item = listItem(view)
    const { questionId } = item
    if (!isComplete(item)) {
      this.indexRemove(questionId)
      this.logIncomplete(questionId)
      return
    }
    this.changeRow(questionId, 'chat list index not updated', () =>
      this.index.upsert(item, statSync(questionFilePath(this.root, questionId))),
    )
  }

  indexRemove(questionId: string): void {
    this.changeRow(questionId, 'chat list index row not removed', () => this.index.remove(questionId))
  }

  /** A call made while a slice is under way shares that slice, and its options are not used. */
  step(options: SweepOptions): Promise<SweepProgress> {
    this.sweeping ??= this.runStep(options).finally(() => {
      this.sweeping = null
    })
    return this.sweeping
  }

  private changeRow(questionId: string, failureMessage: string, change: () => void): void {
    try {
      change()
      this.dirty.delete(questionId)
    } catch (error) {
      this.dirty.add(questionId)
      this.log(failureMessage, { questionId, error: messageOf(error) })
    }
  }

  private logIncomplete(questionId: string): void {
    this.log('chat list index not updated', { questionId, error: 'list_item_incomplete' })
  }

  private async runStep(options: SweepOptions): Promise<SweepProgress> {
    if (options.restart === true) this.todo = null
    this.index.complete = false
    this.todo ??= await this.listChangedFiles(options)
    const { todo } = this
    this.queueDirty(todo)

    let visits: Visit[]
    try {
      visits = this.index.transaction(() => this.visitFor(options.budgetMs ?? READING_MS, todo))
    } catch (error) {
      this.log('chat list index sweep slice failed', { error: messageOf(error) })
      return { done: false, remaining: todo.length, rebuilt: 0, failed: true }
    }

    // Queue and dirty ids change only now, after the commit, so a failed slice has nothing to put back.
    todo.length -= visits.length
    for (const { questionId, row } of visits) {
      this.dirty.delete(questionId)
      if (row === 'incomplete') this.logIncomplete(questionId)
    }
    const done = todo.length === 0 && this.dirty.size === 0
    this.index.complete = done
    const rebuilt = tellRebuilt(visits, options)
    return { done, remaining: todo.length, rebuilt }
  }

  /** Removes the rows of vanished files, and gives the ids whose row is missing or stale, the newest file last. */
  private async listChangedFiles({ onNoFile }: SweepOptions): Promise<string[]> {
    const { files, missing } = await statQuestionFiles(this.root)
    for (const questionId of missing) {
      onNoFile?.(questionId)
      await nextTurn()
    }
    const rows = this.index.stats()
    // A question written since the listing has a row and a file, but is not in `files`.
    const gone = [...rows.keys()].filter((id) => !files.has(id) && !this.hasFile(id))
    this.index.transaction(() => {
      for (const questionId of gone) this.index.remove(questionId)
    })
    const changed = [...files]
      .filter(([questionId, file]) => !sameStat(file, rows.get(questionId)))
      .sort(([, one], [, other]) => one.mtimeMs - other.mtimeMs)
    // With a large library this took as long as a slice does.
    await nextTurn()
    return changed.map(([questionId]) => questionId)
  }

  private hasFile(questionId: string): boolean {
    return isChatQuestionId(questionId) && existsSync(questionFilePath(this.root, questionId))
  }

  private queueDirty(todo: string[]): void {
    if (this.dirty.size === 0) return
    const queued = new Set(todo)
    for (const questionId of this.dirty) if (!queued.has(questionId)) todo.push(questionId)
  }

  /** Looks at one file at least, however short the time. */
  private visitFor(budgetMs: number, todo: readonly string[]): Visit[] {
    const deadline = performance.now() + budgetMs
    const visits: Visit[] = []
    for (let next = todo.at(-1); next !== undefined; next = todo.at(-1 - visits.length)) {
      visits.push(this.visit(next))
      if (performance.now() >= deadline) break
    }
    return visits
  }

  private visit(questionId: string): Visit {
    const file = readQuestionWithStat(this.root, questionId)
    const item = file === null ? null : listItem(file.view)
    if (file === null || item === null || !isComplete(item)) {
      this.index.remove(questionId)
      return { questionId, row: file === null ? 'gone' : 'incomplete' }
    }
    const indexed = this.index.statOf(questionId)
    if (sameStat(file.stat, indexed) && !this.dirty.has(questionId)) return { questionId, row: 'current' }
    // An older row may lack its excerpt. That is no reason for a push of its own either.
    const row = { ...this.index.itemOf(questionId), excerpt: item.excerpt }
    const touched = file.stat.size === indexed?.size && isDeepStrictEqual(item, row)
    this.index.upsert(item, file.stat)
    if (indexed === null) return { questionId, row: 'created', item }
    return { questionId, row: touched ? 'touched' : 'updated', item }
  }
}

/** Gives the number of rebuilt rows. */
function tellRebuilt(visits: readonly Visit[], { onRunning, onRebuilt }: SweepOptions): number {
  const items = visits.flatMap((visit) => ('item' in visit ? visit.item : []))
  const idsOf = (kind: Visit['row']) =>
    new Set(visits.filter(({ row }) => row === kind).map(({ questionId }) => questionId))
  for (const item of items) if (item.status === 'running') onRunning?.(item)
  if (items.length > 0) onRebuilt?.(items, idsOf('created'), idsOf('touched'))
  return items.length
}

function sameStat(file: QuestionFileStat, row: QuestionFileStat | null | undefined): boolean {
  return file.mtimeMs === row?.mtimeMs && file.size === row.size
}

/** A root that cannot be read holds no questions. A file whose stat fails is none, but not therefore missing. */
async function statQuestionFiles(root: string) {
  const ids = (await readdir(root).catch(() => [])).filter(isChatQuestionId)
  const files = new Map<string, QuestionFileStat>()
  const missing: string[] = []
  const noteStat = async (questionId: string) => {
    try {
      const { mtimeMs, size } = await stat(questionFilePath(root, questionId))
      files.set(questionId, { mtimeMs, size })
    } catch (error) {
      if (errorCode(error) === 'ENOENT') missing.push(questionId)
    }
  }
  for (let start = 0; start < ids.length; start += STAT_BATCH) {
    await Promise.all(ids.slice(start, start + STAT_BATCH).map(noteStat))
    await nextTurn()
  }
  return { files, missing }
}
