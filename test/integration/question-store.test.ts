/** The question store over real files and the real list index. */
import { execFileSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import type { SweepOptions } from '../../src/core/chat/store/index-sweep'
import { ChatQuestionStore } from '../../src/core/chat/store/question-store'
import { fileOperations } from '../../src/core/files/atomic-write'
import { connect } from '../../src/main/data/index/connection'
import type { ChatListItem } from '../../src/shared/library'
import type { QuestionView } from '../../src/shared/question/view'
import { bareView } from '../support/questions/question-view'
import { scratchFolder } from '../support/scratch-folder'

/**
 * Padded to 36 characters, the length of a UUID. Equal width makes the order of the ids as text
 * the same as that of the numbers, which the lists with equal times rely on.
 */
const id = (number: number) => String(number).padStart(36, '0')
const numbersOf = (items: readonly ChatListItem[]) => items.map((item) => Number(item.questionId))
/**
 * The number serves as the time too, so the higher one is the newer unless a test sets updatedAt
 * itself.
 */
const question = (number: number, more: Partial<QuestionView> = {}) =>
  bareView({ questionId: id(number), updatedAt: number, ...more })
const running = { run: { ...bareView().run, status: 'running' } } as const

/**
 * Returns never, so its type fits in place of any operation.
 */
function broken(): never {
  throw new Error('broken')
}

function library() {
  const userData = scratchFolder()
  const { index, close } = connect(join(userData, 'index'), { fileMustExist: false })
  // Some tests close the index earlier themselves, so close has to bear a second call.
  onTestFinished(close)
  const log = vi.fn()
  // A copy, so that the spy on flushFolder stays within this library and leaves the shared
  // operations alone.
  const files = { ...fileOperations }
  const flushed = vi.spyOn(files, 'flushFolder')
  const store = new ChatQuestionStore(userData, index, log, files)
  const fileOf = (number: number) => join(store.root, id(number), 'question.json')
  /** Writes a file behind the store's back; the higher its number, the newer it is. */
  const put = (number: number, content: unknown = question(number)) => {
    // Called for its effect: the folder has to exist before the file is written into it.
    store.questionDirectory(id(number))
    // A string is written as it stands, which lets a test put down damaged JSON.
    writeFileSync(fileOf(number), typeof content === 'string' ? content : JSON.stringify(content))
    // Times are in seconds, so number 2 is modified at 2.1234 s, which is not a whole number of
    // milliseconds.
    utimesSync(fileOf(number), number, number + 0.1234)
  }
  const sweep = async (options: SweepOptions = {}) => {
    // Runs slices until one reports that it is done. The limit of 20 turns a sweep without end
    // into a failure instead of a test that hangs.
    for (let slice = 0; slice < 20; slice += 1) if ((await store.reconcileStep(options)).done) return
    throw new Error('the sweep does not end')
  }
  return { userData, index, close, log, flushed, store, fileOf, put, sweep }
}

describe('reading', () => {
  it('tells a missing file from one that cannot be read', () => {
    const { store, put, fileOf } = library()
    put(1)
    put(2, '{"cut')
    put(3, question(1))
    // Valid JSON in both this and the line before, yet not a question of this folder: number 3
    // holds the view of question 1, and number 4 has no run.
    put(4, { ...question(4), run: null })
    mkdirSync(fileOf(5), { recursive: true })
    store.questionDirectory(id(7))
    // A named pipe without a writer would block a plain read for good, so the store has to give up
    // on it without waiting.
    execFileSync('mkfifo', [fileOf(7)])

    expect([1, 2, 3, 4, 5, 6, 7].map((number) => store.readOutcome(id(number)))).toEqual([
      { state: 'view', view: question(1) },
      { state: 'unreadable', errorKind: 'badJson' },
      { state: 'unreadable', errorKind: 'badShape' },
      { state: 'unreadable', errorKind: 'badShape' },
      { state: 'unreadable', errorKind: 'EISDIR' },
      { state: 'absent' },
      { state: 'unreadable', errorKind: 'readFailed' },
    ])
    expect(store.readWithStat(id(7))).toBeNull()
    // One file that can be read is listed, and the others are passed over without an error.
    expect(numbersOf(store.listFromFiles())).toEqual([1])
  })

  it.each(['read', 'remove', 'questionDirectory', 'savedDirectory'] as const)(
    '%s takes no path for an id',
    (call) => {
      // Joined to the root, this id would lead to the folder above the store, so each of the calls
      // has to throw before it touches a path.
      expect(() => library().store[call]('..')).toThrow('CHAT_QUESTION_ID_INVALID: not a question id')
    },
  )

  it('refuses a folder that is a link to another place', () => {
    const { store, put } = library()
    put(1)
    // The name is a valid id, but the folder behind it belongs to question 1. The check therefore
    // has to look at where the folder really is, not just at how the id is spelt.
    symlinkSync(join(store.root, id(1)), join(store.root, id(2)))

    expect(store.savedDirectory(id(1))).toBe(join(store.root, id(1)))
    expect(() => store.savedDirectory(id(2))).toThrow(
      expect.objectContaining({ check: 'directory_mismatch' }),
    )
  })
})

describe('writing', () => {
  it('flushes the folders above a question only at its first write, and again after a removal', () => {
    const { store, userData, flushed, fileOf } = library()
    store.write(question(1))
    store.write(question(1))
    store.remove(id(1))
    store.write(question(1))

    const own = join(store.root, id(1))
    // The first write flushes three folders, the second only the question's own. The removal
    // flushes none here but makes the store forget the folder, so the third write flushes all
    // three again: 3 + 1 + 3 = 7.
    expect(flushed.mock.calls.flat()).toEqual([own, store.root, userData, own, own, store.root, userData])
    // The mask cuts off the bits for the file type; what remains lets the owner alone read and
    // write.
    expect(statSync(fileOf(1)).mode & 0o777).toBe(0o600)
  })

  it.each([
    ['writeFlushed', false, 'chat_snapshot_not_installed', 'old'],
    ['rename', false, 'chat_snapshot_not_installed', 'old'],
    ['flushFolder', true, 'chat_snapshot_installed_durability_unknown', 'new'],
  ])('keeps file and row together when %s fails', (step, installed, message, title) => {
    const { store, userData, index } = library()
    store.write(question(1, { title: 'old' }))
    // A second store over the same folder and index, with a single operation that throws. Before
    // the rename is done a failure leaves the old file in place; flushFolder fails after it, when
    // the new file is already there, hence installed is true.
    const failing = new ChatQuestionStore(userData, index, undefined, { [step]: broken })

    expect(() => failing.write(question(1, { title: 'new' }))).toThrow(
      expect.objectContaining({ installed, message, cause: new Error('broken') }),
    )
    // The row has to follow the file: new only where the new file was installed.
    expect([store.read(id(1))?.title, index.all()[0]?.title]).toEqual([title, title])
    // No temporary file may be left behind by the failed write.
    expect(readdirSync(join(store.root, id(1)))).toEqual(['question.json'])
  })

  it('removes the folder and the row, and tells whether there was a folder', () => {
    const { store, index } = library()
    store.write(question(1))

    // Removing what is gone is no error; the second call just answers false.
    expect([store.remove(id(1)), store.remove(id(1))]).toEqual([true, false])
    expect([readdirSync(store.root), index.count()]).toEqual([[], 0])
  })
})

describe('lists', () => {
  it.each(['the index', 'the files'])('are paged from %s without a gap among equal times', (source) => {
    const { store, close, log } = library()
    // Written out of order and with the same time, so that only the id can decide their order.
    for (const number of [3, 1, 2]) store.write(question(number, { updatedAt: 7 }))
    store.write(question(4, { updatedAt: 9, ...running }))
    // A closed index makes its queries fail, and the store has to list from the files instead.
    if (source === 'the files') close()

    const first = store.listPage({ limit: 2 })
    // The cursor holds time and id. With the time 7 alone, the second page would either repeat
    // question 1 or lose 2 and 3.
    const second = store.listPage({ limit: 2, before: first.next })

    expect([numbersOf(first.items), numbersOf(second.items)]).toEqual([
      [4, 1],
      [2, 3],
    ])
    expect(first).toMatchObject({
      next: { updatedAt: 7, id: id(1) },
      total: 4,
      indexing: source === 'the index',
    })
    expect(second).not.toHaveProperty('next')
    // A limit below one still gives one item.
    expect(store.listPage({ limit: 0.5 }).items).toHaveLength(1)
    // No question is older than time 1, so the page is empty.
    expect(store.listPage({ limit: 2, before: { updatedAt: 1, id: 'x' } }).items).toEqual([])
    expect([numbersOf(store.list()), numbersOf(store.runningItems())]).toEqual([[4, 1, 2, 3], [4]])
    expect(log.mock.calls.length > 0).toBe(source === 'the files')
  })

  it('come from an unswept index unless it is short of rows', () => {
    const { store, put } = library()
    store.write(question(1, { title: 'indexed' }))
    // Changes the file but not the row. One folder and one row still match in number, so the list
    // keeps the indexed title.
    put(1, question(1, { title: 'on disk' }))
    expect(store.list().map((item) => item.title)).toEqual(['indexed'])

    // Now two folders face one row, and the list comes from the files, which also brings out the
    // changed title of question 1.
    put(2, question(2, { title: 'new' }))
    expect(store.list().map((item) => item.title)).toEqual(['new', 'on disk'])
  })
})

describe('the sweep', () => {
  it('tells what the list still lacks, and every store over the index that it is complete', async () => {
    const { store, userData, index, put, sweep } = library()
    for (const number of [1, 2]) put(number)
    put(3, 'damaged')
    const other = new ChatQuestionStore(userData, index)
    // With no time to spend, the first slice finds what is lacking but has not filled in a row
    // yet.
    await store.reconcileStep({ budgetMs: 0 })
    expect(other.listPage({ limit: 9 })).toMatchObject({ total: 0, indexing: true, incomplete: true })

    await sweep()
    // The other store has swept nothing itself; it learns of the result through the index they
    // share.
    expect(other.listPage({ limit: 9 })).toEqual(store.listPage({ limit: 9 }))
    // The damaged file is not counted and does not keep the list incomplete either.
    expect(other.listPage({ limit: 9 })).toMatchObject({ total: 2, indexing: false })
    expect(other.listPage({ limit: 9 })).not.toHaveProperty('incomplete')
    expect(other.indexIncomplete()).toBe(false)
  })

  it('lacks nothing for a folder whose question has not arrived', async () => {
    const { userData, index, store, put, sweep } = library()
    put(1)
    mkdirSync(join(store.root, id(2), 'materials'), { recursive: true })
    await sweep()
    // Takes back the mark that the sweep left, so that the next store has to judge by the folders
    // themselves. Folder 2 has materials but no question file, and so lacks no row.
    index.complete = false
    const next = new ChatQuestionStore(userData, index)
    expect(next.listPage({ limit: 9 })).not.toHaveProperty('incomplete')
    put(2)
    expect(new ChatQuestionStore(userData, index).rebuilding).toBe(true)
  })

  it('rebuilds what changed, the newest first, and drops the rows of lost and damaged files', async () => {
    const { store, index, put, fileOf, sweep } = library()
    for (const number of [1, 2, 3, 4]) store.write(question(number))
    put(2, question(2, { title: 'changed' }))
    put(3, 'damaged')
    rmSync(fileOf(4))
    put(5, question(5, running))
    const told: unknown[] = []

    // With a budget of 0 each slice rebuilds one question, so onRebuilt reports 5 and 2
    // separately. Question 1 is unchanged and is not reported.
    await sweep({
      budgetMs: 0,
      onRunning: (item) => told.push(['running', item.questionId]),
      onRebuilt: (views, created) => told.push([views.map((view) => view.questionId), [...created]]),
    })

    // The running question is told before its slice is. The second list names the rows that are
    // new: 5 had none before, while 2 merely changed.
    expect(told).toEqual([
      ['running', id(5)],
      [[id(5)], [id(5)]],
      [[id(2)], []],
    ])
    // Only the row of the damaged question goes; its file stays on disk.
    expect([numbersOf(index.all()), store.indexing, existsSync(fileOf(3))]).toEqual([[5, 2, 1], false, true])
    // A fresh start finds nothing to do, so the damaged file without a row is not taken for new
    // work each time.
    expect(await store.reconcileStep({ restart: true })).toEqual({ done: true, remaining: 0, rebuilt: 0 })
  })

  it('reads a question once more whose row is older than excerpts', async () => {
    const { store, userData, close } = library()
    const { snapshot } = bareView()
    const text = `How long can I keep\ncooked rice in the fridge? ${'Really? '.repeat(40)}`
    store.write(question(1, { snapshot: { ...snapshot, question: text } }))
    close()
    const database = new Database(join(userData, 'index'))
    // Without this column the index looks like one made before excerpts existed; connecting again
    // below has to bring the column back.
    database.exec('ALTER TABLE chat_question_index DROP COLUMN excerpt')
    database.close()

    const updated = connect(join(userData, 'index'), { fileMustExist: true })
    onTestFinished(updated.close)
    const reopened = new ChatQuestionStore(userData, updated.index)
    expect(numbersOf(reopened.listPage({ limit: 1 }).items)).toEqual([1])
    const onRebuilt = vi.fn()
    // The second restart finds the excerpt filled in, which is why onRebuilt is expected once and
    // not twice.
    for (const _ of ['after the update', 'later']) await reopened.reconcileStep({ restart: true, onRebuilt })

    const [item] = reopened.list()
    // The line break becomes a space, and the text, well over 300 characters long, is cut at 200.
    expect(item?.excerpt).toBe(text.replace('\n', ' ').slice(0, 200))
    // The windows are told of such rows all at once.
    expect(onRebuilt).toHaveBeenCalledExactlyOnceWith([item], new Set(), new Set([id(1)]))
  })

  it('shares a slice, and keeps the row of a question written while it lists', async () => {
    const { store, index, put } = library()
    put(1)
    // Taken before the spy is set, so that the mock can still call the real one.
    const { stats } = index
    // Lets a write land in the middle of the listing. The sweep then meets the row of question 2,
    // which it must not drop as that of a lost file.
    vi.spyOn(index, 'stats').mockImplementationOnce(() => {
      store.write(question(2))
      return stats()
    })

    const slice = store.reconcileStep()
    // While a slice runs, a second call gets the very same promise and starts no work of its own.
    expect(store.reconcileStep()).toBe(slice)
    await slice
    expect(numbersOf(index.all())).toEqual([2, 1])
  })

  it('is not stopped by a question that lacks a field of its row', async () => {
    const { store, put, fileOf, sweep, log } = library()
    for (const number of [1, 2, 3]) put(number)
    // JSON leaves out a field that is undefined, so the file on disk has no tier at all.
    put(4, { ...question(4), tier: undefined })
    const odd = readFileSync(fileOf(4), 'utf8')

    await sweep()

    const page = store.listPage({ limit: 10 })
    expect([numbersOf(page.items), page.indexing]).toEqual([[3, 2, 1], false])
    // The sweep skips the question but must not alter its file, and it still comes to an end.
    expect(readFileSync(fileOf(4), 'utf8')).toBe(odd)
    expect(log).toHaveBeenCalledOnce()

    // JSON turns NaN into null, so the new file has no usable time. The write does not throw, and
    // question 3 leaves both the index and the list made from files.
    store.write(question(3, { updatedAt: Number.NaN }))
    expect([numbersOf(store.list()), store.indexing]).toEqual([[2, 1], false])
    expect(numbersOf(store.listFromFiles())).toEqual([2, 1])
  })

  it('rolls a failed slice back whole, and does it again', async () => {
    const { store, index, put, log } = library()
    for (const number of [1, 2]) put(number)
    const { upsert } = index
    // The first row goes in and the second fails. From the third call on the spy uses the real
    // method again, so the next slice can succeed.
    vi.spyOn(index, 'upsert').mockImplementationOnce(upsert).mockImplementationOnce(broken)
    // The budget is wide enough for both questions to fall into one slice.
    const slice = () => store.reconcileStep({ budgetMs: 10_000 })

    expect(await slice()).toEqual({ done: false, remaining: 2, rebuilt: 0, failed: true })
    // The row that did go in is gone too, so the slice counts as a whole.
    expect(index.count()).toBe(0)
    expect(log).toHaveBeenCalledWith('chat list index sweep slice failed', { error: 'broken' })
    expect(await slice()).toEqual({ done: true, remaining: 0, rebuilt: 2 })
  })

  it('mends the rows that a write or a removal could not', async () => {
    const { store, index, sweep } = library()
    store.write(question(1))
    await sweep()
    vi.spyOn(index, 'upsert').mockImplementationOnce(broken)
    vi.spyOn(index, 'remove').mockImplementationOnce(broken)

    store.write(question(2))
    store.remove(id(1))
    // Neither call throws, since the files themselves were written and removed. The index still
    // shows the old state, and indexing turns true to say that another sweep is due.
    expect([numbersOf(index.all()), store.indexing]).toEqual([[1], true])

    await sweep()
    expect([numbersOf(index.all()), store.indexing]).toEqual([[2], false])
  })
})
