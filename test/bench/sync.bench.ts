/** The first sync of a large library, up from one computer and down to another, and the quiet cycles after it. */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { QUESTION_FILE } from '../../src/core/chat/store/question-file'
import { ChatQuestionStore } from '../../src/core/chat/store/question-store'
import { openChatDb } from '../../src/main/data/index/open-chat-db'
import type { QuestionView } from '../../src/shared/question/view'
import { MemoryCloud } from '../support/cloud/memory-cloud'
import { type SyncDevice, startDevice } from '../support/cloud/sync-device'
import { HandClock } from '../support/hand-clock'
import { sampleView } from '../support/questions/question-run'
import { measuredOnce } from './measured'
import { holdRow, type Row } from './rows'

const QUESTIONS = 2000
const FEWER = 500

/**
 * The time of one question in the large library is set against that in the small one: 500 in 1,000
 * ms are 2 ms each, 2,000 in 6,000 ms are 3 ms, which gives 1.5. A step that went through the
 * whole library for each question would push this towards 4.
 */
export async function run(): Promise<Row[]> {
  const view = await sampleView({ tier: 'quick' })
  const small = await firstSync(view, FEWER)
  const large = await firstSync(view, QUESTIONS)
  const timed = (['up', 'down', 'restart'] as const).flatMap((way): Row[] => [
    { name: `2,000 questions, ${way}`, value: large[way].took, unit: 'ms' },
    holdRow(way, large[way].held),
    {
      name: `${way}, time a question against a library of ${FEWER}`,
      value: large[way].took / QUESTIONS / (small[way].took / FEWER),
      unit: 'times',
      limit: 2,
    },
  ])
  return [
    ...timed,
    { name: 'quiet cycle, whole', value: large.quiet.took, unit: 'ms' },
    { name: 'quiet cycle, questions read or written', value: large.touched, unit: 'files', limit: 0 },
  ]
}

async function firstSync(view: QuestionView, count: number) {
  const root = mkdtempSync(join(tmpdir(), 'sync-'))
  const cloud = new MemoryCloud()
  const clock = new HandClock()
  // Each opened index registers its close here, so the finally below reaches all of them even when
  // a cycle throws half way.
  const closers: (() => void)[] = []
  let touches = 0
  const counted =
    <Input, Output>(use: (input: Input) => Output) =>
    (input: Input) => {
      touches += 1
      return use(input)
    }

  // The name picks the folder, so opening mac a second time finds the files and the index of the
  // first: that is the restart.
  function open(name: string): SyncDevice {
    const userData = join(root, name)
    const { handle } = openChatDb({ userData, logger: { warn: () => {} } })
    if (handle === null) throw new Error('the index cannot be opened')
    closers.push(handle.close)
    return startDevice({
      userData,
      cloud,
      clock,
      index: handle.index,
      adjust: ({ library }) => ({
        library: {
          ...library,
          read: counted(library.read),
          readState: counted(library.readState),
          write: counted(library.write),
        },
        // The windows' share is theirs, and the stand-in's list of pushes would hold every view.
        notify: () => {},
      }),
    })
  }

  try {
    fill(join(root, 'mac'), view, count)
    mkdirSync(join(root, 'phone'))
    const [mac, phone] = [open('mac'), open('phone')]
    // The second cycle pulls back what the first one sent.
    const up = await measuredOnce(() => cycles(mac, 2))
    const down = await measuredOnce(() => cycles(phone, 1))
    if (phone.store.listPage({ limit: 1 }).total !== count) throw new Error('questions are missing')
    // Forgets the reads and writes of the first sync. From here to the copy in touched, one quiet
    // cycle on each device is counted, though only the one of mac is timed.
    touches = 0
    const quiet = await measuredOnce(() => cycles(mac, 1))
    await cycles(phone, 1)
    const touched = touches
    // The old host has to be disposed of before the same folder gets a new one. Opening the device
    // falls inside the time of the restart, and its reads come too late to count in touched.
    await mac.host.dispose()
    return { up, down, quiet, touched, restart: await measuredOnce(() => cycles(open('mac'), 1)) }
  } finally {
    for (const close of closers) close()
    rmSync(root, { recursive: true, force: true })
  }
}

function fill(userData: string, view: QuestionView, count: number): void {
  const store = new ChatQuestionStore(userData)
  for (let made = 0; made < count; made += 1) {
    const questionId = store.newQuestionId()
    // The store serves only for ids and paths; the files are written past it, so no index has
    // heard of them yet. The new questionId comes after the spread, or every file would carry the
    // one of the shared view.
    writeFileSync(
      join(store.questionDirectory(questionId), QUESTION_FILE),
      JSON.stringify({ ...view, questionId }),
    )
  }
}

/** With the settings pane's look at the status after each. */
async function cycles({ host }: SyncDevice, count: number): Promise<void> {
  host.setEnabled(true)
  for (let cycle = 0; cycle < count; cycle += 1) {
    const { status } = await host.syncNow()
    // Anything still pending fails the run too, so a cycle that did only part of the work cannot
    // pass for a fast one.
    if (status !== 'ok' || host.status().pending > 0) throw new Error(`the cycle ended as ${status}`)
  }
}
