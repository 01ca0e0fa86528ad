/**
 * The questions on disk: a folder for each, with its one file. Reads, writes and removals are synchronous, so
 * nothing else of the process runs in the middle of one. The files are the truth; the index only makes the
 * lists fast, and no failure of it fails a call.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, lstatSync, mkdirSync, rmdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { messageOf } from '../../../shared/basics/message-of'
import type { ChatListItem, ChatListPage } from '../../../shared/library'
import type { QuestionView } from '../../../shared/question/view'
import { type FileOperations, fileOperations, replaceFileSync } from '../../files/atomic-write'
import { IndexSweep, type SweepOptions, type SweepProgress } from './index-sweep'
import type { ChatListIndex, ListPageRequest } from './list-index'
import { isComplete, listItem, newestFirst, pageOfList } from './list-items'
import {
  CHAT_DIRECTORY,
  ChatWriteError,
  QUESTION_FILE,
  type QuestionReadOutcome,
  type QuestionWithStat,
  questionFilePath,
  questionIdsIn,
  readQuestion,
  readQuestionWithStat,
} from './question-file'
import { ownFolder, removeFolder, UNSAVED_FILE } from './question-folders'
import { assertId } from './question-id'
import type { StoreLog } from './store-log'
import { refuseRestore } from './validation/refusal'

/** Whatever takes an id throws for a text that is none, except `readWithStat`. */
export class ChatQuestionStore {
  readonly root: string
  private readonly files: FileOperations
  private readonly sweep: IndexSweep | null
  /** Null until somebody asks: counting the folders of a large library takes a while. */
  private beganIncomplete: boolean | null = null
  /** For each question folder, the identity of the folders on the way to it when they were last flushed. */
  private readonly durableDirectories = new Map<string, string>()

  constructor(
    userData: string,
    private readonly index: ChatListIndex | null = null,
    private readonly log: StoreLog = () => {},
    files: Partial<FileOperations> = {},
  ) {
    this.root = resolve(userData, CHAT_DIRECTORY)
    this.files = { ...fileOperations, ...files }
    this.sweep = index === null ? null : new IndexSweep(this.root, index, log)
  }

  get indexed(): boolean {
    return this.index !== null
  }

  /** Whether a page read from the index may lack questions. */
  get indexing(): boolean {
    return this.sweep?.indexing ?? false
  }

  /** Whether this run began with rows missing, and the sweep has not ended since. Cheap enough for every page. */
  get rebuilding(): boolean {
    if (this.index === null || this.index.complete) return false
    this.beganIncomplete ??= this.fromIndex(() => this.indexIncomplete()) ?? false
    return this.beganIncomplete
  }

  newQuestionId(): string {
    return randomUUID()
  }

  /** Creates the folder when it is missing, and marks it as unsaved. */
  questionDirectory(questionId: string): string {
    const directory = this.directoryOf(questionId)
    const isNew = mkdirSync(directory, { recursive: true, mode: 0o700 }) !== undefined
    if (!isNew) return directory
    try {
      writeFileSync(join(directory, UNSAVED_FILE), '', { mode: 0o600 })
      return directory
    } catch (error) {
      // Without the mark, nobody could ever remove it.
      rmdirSync(directory)
      throw error
    }
  }

  /** The real path of a stored question's folder. Throws when it is missing, or a link that leads elsewhere. */
  savedDirectory(questionId: string): string {
    assertId(questionId)
    return ownFolder(this.root, questionId) ?? refuseRestore('state_unreadable', 'directory_mismatch')
  }

  read(questionId: string): QuestionView | null {
    const outcome = this.readOutcome(questionId)
    return outcome.state === 'view' ? outcome.view : null
  }

  readOutcome(questionId: string): QuestionReadOutcome {
    return readQuestion(this.root, questionId)
  }

  readWithStat(questionId: string): QuestionWithStat | null {
    return readQuestionWithStat(this.root, questionId)
  }

  /** Whole, atomic and durable. Once the folder stands, every failure is a `ChatWriteError`. */
  write(view: QuestionView): void {
    const directory = this.questionDirectory(view.questionId)
    let installed = false
    try {
      replaceFileSync(join(directory, QUESTION_FILE), JSON.stringify(view), 0o600, this.files)
      installed = true
      rmSync(join(directory, UNSAVED_FILE), { force: true })
      // Before the flush: the new file is what every reader sees now, even if the flush fails.
      this.sweep?.indexWrite(view)
      this.makeDurable(directory)
    } catch (error) {
      throw new ChatWriteError(installed, error)
    }
  }

  /** Gives whether the question's folder existed. When it cannot be removed, the row stays too. */
  remove(questionId: string): boolean {
    const directory = this.directoryOf(questionId)
    const existed = lstatSync(directory, { throwIfNoEntry: false }) !== undefined
    removeFolder(directory)
    this.durableDirectories.delete(directory)
    this.sweep?.indexRemove(questionId)
    return existed
  }

  list(): ChatListItem[] {
    return this.fromIndex((index) => (this.indexIncomplete() ? null : index.all())) ?? this.listFromFiles()
  }

  listPage(request: ListPageRequest): ChatListPage {
    const { indexing } = this
    const page = this.fromIndex((index) => ({
      ...index.page(request),
      total: index.count(),
      indexing,
      ...(this.rebuilding && { incomplete: true as const }),
    }))
    if (page !== null) return page
    const items = this.listFromFiles()
    return { ...pageOfList(items, request), total: items.length, indexing: false }
  }

  runningItems(): ChatListItem[] {
    return (
      this.fromIndex((index) => index.running()) ??
      this.listFromFiles().filter((item) => item.status === 'running')
    )
  }

  /** An index that was complete before this start goes on serving while the sweep checks it again. */
  indexIncomplete(): boolean {
    if (this.index === null || !this.indexing) return false
    const ids = questionIdsIn(this.root)
    if (this.index.count() >= ids.length) return false
    const rows = this.index.stats()
    // A folder whose question has not arrived yet lacks no row.
    return ids.some((id) => !rows.has(id) && existsSync(questionFilePath(this.root, id)))
  }

  listFromFiles(): ChatListItem[] {
    return questionIdsIn(this.root)
      .flatMap((questionId) => {
        const view = this.read(questionId)
        return view === null ? [] : listItem(view)
      })
      .filter(isComplete)
      .sort(newestFirst)
  }

  /** One slice of the sweep that brings the index into line with the files. */
  reconcileStep(options: SweepOptions = {}): Promise<SweepProgress> {
    return this.sweep?.step(options) ?? Promise.resolve({ done: true, remaining: 0, rebuilt: 0 })
  }

  private directoryOf(questionId: string): string {
    assertId(questionId)
    return join(this.root, questionId)
  }

  /** Null when there is no index, or it failed. */
  private fromIndex<Result>(read: (index: ChatListIndex) => Result): Result | null {
    try {
      return this.index === null ? null : read(this.index)
    } catch (error) {
      this.log('chat list index unreadable, reading files', { error: messageOf(error) })
      return null
    }
  }

  /** A new file lasts only if the folders on the way to it do; those above its own are flushed once. */
  private makeDurable(directory: string): void {
    const folders = [directory, this.root, dirname(this.root)]
    const identity = folders.map(identityOf).join('/')
    const known = this.durableDirectories.get(directory) === identity
    for (const folder of known ? [directory] : folders) this.files.flushFolder(folder)
    this.durableDirectories.set(directory, identity)
  }
}

function identityOf(folder: string): string {
  const { dev, ino } = statSync(folder, { bigint: true })
  return `${dev}:${ino}`
}
