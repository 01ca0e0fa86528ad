/** The question list of a large library: the rebuilding of its index, the index's share of the start, and pages. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { QUESTION_FILE } from '../../src/core/chat/store/question-file'
import { ChatQuestionStore } from '../../src/core/chat/store/question-store'
import { openChatDb } from '../../src/main/data/index/open-chat-db'
import { bareView } from '../support/question-view'
import { median, type Row } from './rows'

/**
 * Fills a temporary library with 10,000 question files and measures the index over them in three
 * steps whose order matters. The first step builds the index, the second opens the finished index
 * again and again as a start does, and the third lists pages from it and sweeps once more.
 * `withStore` gives each step a handle of its own and closes it before the next one opens.
 */
const QUESTIONS = 10_000
/** Stands for the versions of a quick question, which a rebuild must read through. */
const BULK = Array.from({ length: 150 }, (_, index) => ({
  index,
  text: 'A claim of some length. '.repeat(5),
}))
const PAGE = 100
const ROUNDS = 9

export async function run(): Promise<Row[]> {
  const userData = mkdtempSync(join(tmpdir(), 'question-list-'))
  try {
    fill(new ChatQuestionStore(userData))
    return [
      ...(await withStore(userData, rebuildRows)),
      await startRow(userData),
      ...(await withStore(userData, pageRows)),
    ]
  } finally {
    rmSync(userData, { recursive: true, force: true })
  }
}

function fill(store: ChatQuestionStore): void {
  // The times run from 1 to 10,000 without repeats, which lets `pageRows` name a place near the
  // oldest end.
  for (let updatedAt = 1; updatedAt <= QUESTIONS; updatedAt += 1) {
    const view = bareView({ questionId: store.newQuestionId(), updatedAt })
    const file = join(store.questionDirectory(view.questionId), QUESTION_FILE)
    // Written past the store, which has no index here, so the index learns of these files only by
    // the rebuild.
    writeFileSync(file, JSON.stringify({ ...view, bulk: BULK }))
  }
}

async function withStore<Result>(
  userData: string,
  use: (store: ChatQuestionStore) => Result | Promise<Result>,
): Promise<Result> {
  const { handle } = openChatDb({ userData, logger: { warn: () => {} } })
  if (handle === null) throw new Error('the index cannot be opened')
  try {
    // The `await` is needed: without it, `finally` would close the index while an asynchronous
    // `use` still works with it.
    return await use(new ChatQuestionStore(userData, handle.index))
  } finally {
    handle.close()
  }
}

async function rebuildRows(store: ChatQuestionStore): Promise<Row[]> {
  const { slices, longestHold, total } = await sweep(store)
  // A rebuild that left questions out would be faster, so its times count only if the total is
  // right.
  if (store.listPage({ limit: 1 }).total !== QUESTIONS) throw new Error('the index lacks questions')
  return [
    { name: 'rebuild, whole', value: total, unit: 'ms' },
    // 20 ms of reading, then the last file and the commit.
    { name: 'rebuild, usual slice', value: median(slices), unit: 'ms', limit: 25 },
    { name: 'rebuild, event loop held at most', value: longestHold, unit: 'ms', limit: 50 },
  ]
}

/** What a start does with the index before its window can open. */
async function startRow(userData: string): Promise<Row> {
  // Each round covers the opening, the query and the closing.
  const value = await medianTime(() => withStore(userData, (store) => store.runningItems()))
  return { name: 'open, and find the running questions', value, unit: 'ms', limit: 50 }
}

async function pageRows(store: ChatQuestionStore): Promise<Row[]> {
  // Timed once and before anything else, since only the first call after the open can show what a
  // cold start costs.
  const first = await timeOf(() => store.listPage({ limit: PAGE }))
  // With `PAGE` at 100, the questions below this point are those with the times 1 to 99.
  const last = await medianTime(() => store.listPage({ limit: PAGE, before: { updatedAt: PAGE, id: '' } }))
  const { longestHold } = await sweep(store)
  return [
    { name: 'first page, just after the open', value: first, unit: 'ms', limit: 5 },
    { name: 'last page', value: last, unit: 'ms', limit: 5 },
    { name: 'recheck, event loop held at most', value: longestHold, unit: 'ms', limit: 50 },
  ]
}

async function sweep(store: ChatQuestionStore) {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  const slices: number[] = []
  delay.enable()
  const total = await timeOf(async () => {
    while (store.indexing) {
      slices.push(await timeOf(() => store.reconcileStep()))
      // Gives the loop a turn between slices. Otherwise they would run on in one turn, and the
      // monitor would report the whole rebuild as a single hold.
      await nextTurn()
    }
  })
  delay.disable()
  return { slices, longestHold: delay.max / 1e6, total }
}

async function medianTime(work: () => unknown): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) times.push(await timeOf(work))
  return median(times)
}

async function timeOf(work: () => unknown): Promise<number> {
  const start = performance.now()
  // `await` takes plain values too, so the same clock serves synchronous and asynchronous work.
  await work()
  return performance.now() - start
}
