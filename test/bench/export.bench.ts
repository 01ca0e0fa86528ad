/** The export of a large library: how long it takes, how long it holds the event loop, and what it keeps in memory. */
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { QUESTION_FILE } from '../../src/core/chat/store/question-file'
import { ChatQuestionStore } from '../../src/core/chat/store/question-store'
import { materialTextPath } from '../../src/main/data/export/conversation'
import { createDataExport } from '../../src/main/data/export/data-export'
import { createProductionFsPort } from '../../src/main/data/fs-port'
import { createExportLabels } from '../../src/main/data/labels'
import { CHAT_MATERIAL_LIMITS } from '../../src/shared/material-limits'
import { bareView } from '../support/questions/question-view'
import { measuredOnce } from './measured'
import { holdRow, type Row } from './rows'

/**
 * It must stay above 100, or `growth` never gets its two samples. The row names spell it out.
 */
const QUESTIONS = 10_000
const MATERIALS = 15
const TARGET = 'export.json'
const MB = 1_048_576
/** Stands for the versions of a quick question. */
const BULK = Array.from({ length: 150 }, (_, index) => ({
  index,
  text: 'A claim of some length. '.repeat(5),
}))

export async function run(): Promise<Row[]> {
  // One library after the other: the second starts empty, so its export expects exactly one
  // question.
  return [...(await inLibrary(manyQuestionsRows)), await inLibrary(largestMaterialsRow)]
}

async function inLibrary<Result>(use: (userData: string) => Promise<Result>): Promise<Result> {
  const userData = mkdtempSync(join(tmpdir(), 'export-'))
  try {
    // The `await` matters: without it the folder would be removed while `use` is still working in
    // it.
    return await use(userData)
  } finally {
    rmSync(userData, { recursive: true, force: true })
  }
}

async function manyQuestionsRows(userData: string): Promise<Row[]> {
  // Each question carries 150 texts of 120 characters, 18,000 in all, so the library holds about
  // 180 million characters of them.
  for (let count = 0; count < QUESTIONS; count += 1) save(userData, { versions: BULK })
  const { took, held } = await measuredOnce(() => exportAll(userData, QUESTIONS))
  // The order counts: the size is read from the measured export before `growth` exports again to
  // the same path.
  return [
    { name: '10,000 questions, whole', value: took, unit: 'ms' },
    { name: 'the file', value: statSync(join(userData, TARGET)).size / MB, unit: 'MB' },
    holdRow('10,000 questions', held),
    {
      name: 'memory kept, last question over the 100th',
      value: await growth(userData),
      unit: 'MB',
      limit: 2,
    },
  ]
}

async function largestMaterialsRow(userData: string): Promise<Row> {
  const materials = Array.from({ length: MATERIALS }, (_, index) => ({ id: `M${index + 1}` }))
  const directory = save(userData, { materials })
  // The quotes and the line break must be escaped in JSON, and each Chinese character takes three
  // bytes in UTF-8, so the text is not the easiest case.
  const line = 'A line of a "contract", 一行合同。\n'
  // `repeat` drops the fraction, so the text never exceeds the limit: with 30 characters a line, a
  // limit of 100 would give 3 lines.
  const text = line.repeat(CHAT_MATERIAL_LIMITS.maxSnapshotChars / line.length)
  for (const { id } of materials) {
    const path = materialTextPath(directory, id)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  const { held } = await measuredOnce(() => exportAll(userData, 1))
  return holdRow('15 largest materials', held)
}

/**
 * A new ID for each call keeps the questions apart. `more` is spread last, so its fields win over
 * those of the bare view.
 */
function save(userData: string, more: object): string {
  const view = bareView({ questionId: randomUUID() })
  const directory = new ChatQuestionStore(userData).questionDirectory(view.questionId)
  writeFileSync(join(directory, QUESTION_FILE), JSON.stringify({ ...view, ...more }))
  return directory
}

/** In a run of its own, since a forced collection holds the event loop. */
async function growth(userData: string): Promise<number> {
  // The flag acts only on contexts made after it, so `gc` is fetched from a new one.
  setFlagsFromString('--expose-gc')
  const collect: () => void = runInNewContext('gc')
  const kept: number[] = []
  await exportAll(userData, QUESTIONS, (done) => {
    // What the first 100 questions set up for good is in both samples and cancels out.
    if (done !== 100 && done !== QUESTIONS) return
    // Collecting first leaves only what is still referenced; `external` adds the buffers outside
    // the heap.
    collect()
    const { heapUsed, external } = process.memoryUsage()
    kept.push((heapUsed + external) / MB)
  })
  // A sample that never came makes the result NaN instead of a figure that looks good. With 40 MB
  // early and 41.5 MB late, the growth is 1.5 MB.
  const [early = Number.NaN, late = Number.NaN] = kept
  return late - early
}

/**
 * Runs the real export with fixed answers in place of the window and the save dialog.
 */
async function exportAll(userData: string, expected: number, told = (_done: number) => {}): Promise<void> {
  const result = await createDataExport({
    userData,
    store: new ChatQuestionStore(userData),
    fs: createProductionFsPort({ userData, crashDumpsDir: join(userData, 'dumps') }),
    pickSavePath: async () => join(userData, TARGET),
    isClearPending: () => false,
    isQuitting: () => false,
    labels: createExportLabels(() => 'en'),
    now: Date.now,
    randomId: randomUUID,
    yieldToLoop: nextTurn,
    onProgress: ({ done }) => told(done),
  }).exportAll({ window: null })
  // An export that stopped early or skipped questions would be quicker and smaller, so its figures
  // must not count.
  if (result.status !== 'done' || result.conversations !== expected)
    throw new Error('the export is not whole')
}
