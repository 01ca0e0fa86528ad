/**
 * What the program adds to the time of its seat calls, how long a running question holds the event loop, and what a
 * library of 10,000 questions costs. Real seats, store and index; the vendors are scripted, on loopback.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn, setTimeout as pause } from 'node:timers/promises'
import { createChatService } from '../../src/core/chat/service/chat-service'
import { ChatQuestionStore } from '../../src/core/chat/store/question-store'
import { createSeat } from '../../src/core/seats/seat-factory'
import type { VendorFetch } from '../../src/core/seats/transport/vendor-network'
import { openChatDb } from '../../src/main/data/index/open-chat-db'
import type { PhaseRow } from '../../src/shared/question/timing'
import type { QuestionView } from '../../src/shared/question/view'
import { Script } from '../support/scripted/seats'
import { storyIn } from '../support/scripted/story'
import { type StandInVendors, startVendors } from '../support/servers/vendors'
import { timeToFirstList } from './application.bench'
import { measured, measuredOnce } from './measured'
import { holdRow, median, type Row } from './rows'

/**
 * The script uses this as the length of each measured call and againstChain divides by it, so both
 * must take it from here. Such long calls make the limit of 1.02 workable: it leaves the program
 * 40 ms for each 2,000 ms call in the chain.
 */
const CALL_MS = 2_000
const STORED = 10_000
const START_ROUNDS = 5
const PAGE = 100
const PLOT = { disagreement: true, revision: true }

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const vendors = await startVendors()
  try {
    const script = new Script({ ...PLOT, callMs: 20 })
    script.playAt(vendors)
    const service = openService(join(folder, 'runs'), vendors)
    // Calls of 20 ms crowd the program's own work together while the hold is measured. The first
    // answer is version 1 and the loop adds versions 2 to 5, each waited for before the next is
    // asked.
    const { held } = await measuredOnce(async () => {
      const { questionId } = await service.answer('deep')
      for (let version = 2; version <= 5; version += 1) await service.followUp(questionId)
    })
    script.reset({ ...PLOT, callMs: CALL_MS })
    const quick = await service.answer('quick')
    const deep = await service.answer('deep')
    await service.close()
    return [
      { name: 'quick version against its calls', value: againstChain(quick), unit: 'times', limit: 1.02 },
      { name: 'deep version against its calls', value: againstChain(deep), unit: 'times', limit: 1.02 },
      holdRow('five deep versions', held),
      ...(await largeLibrary(folder, quick)),
    ]
  } finally {
    await vendors.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  }
}

function openIndex(userData: string) {
  mkdirSync(userData, { recursive: true })
  const { handle } = openChatDb({ userData, logger: { warn: () => {} } })
  if (handle === null) throw new Error('The list index cannot be opened')
  return handle
}

/**
 * The address loses its scheme and only one of the two slashes, so the other slash turns the
 * vendor's host into the first part of the path on the loopback server.
 */
function openService(userData: string, vendors: StandInVendors) {
  const handle = openIndex(userData)
  // The seats' own client loads its code at the first request, and whoever loaded this module is gone by then.
  const toStandIn: VendorFetch = (address, { body = null, ...request }) =>
    fetch(address.replace('https:/', vendors.origin), { ...request, body: body as BodyInit | null })
  const seatDeps = { keyFor: () => 'sk-bench-0123456789', fetch: toStandIn }
  const chat = createChatService(
    {
      userData,
      settings: new Map(),
      language: () => 'en',
      seatFactory: (slot, provider, workspace, ...rest) =>
        createSeat(slot, provider, workspace, seatDeps, ...rest),
      // What a push costs the main process before it leaves.
      push: (_channel, payload) => void JSON.stringify(payload),
      log: () => {},
      autoResume: false,
    },
    handle.index,
  )
  // Polls until the run stops. The 10 ms step does not distort the ratios, which againstChain
  // takes from the times stored in the view. An end other than committed throws, and so does a
  // question that get does not find.
  const committed = async (questionId: string): Promise<QuestionView> => {
    while (chat.get(questionId)?.run.status === 'running') await pause(10)
    const view = chat.get(questionId)
    if (view?.run.status !== 'committed') throw new Error(`Not answered: ${JSON.stringify(view?.failure)}`)
    return view
  }
  return {
    answer: async (tier: 'quick' | 'deep') =>
      await committed((await chat.ask({ text: storyIn('en').question, tier })).questionId),
    // The question is still committed from its last version, so the wait may begin only once the
    // interjection is in; before that it would return at once.
    followUp: async (questionId: string) => {
      await chat.interject(questionId, 'And what if we stay ten years?', 'soft', [])
      await committed(questionId)
    },
    // The service goes first, since it works on the index that the handle closes.
    close: async () => {
      await chat.dispose()
      handle.close()
    },
  }
}

/** From the ask to the last write, against the vendors' time for the most calls that ran one after another. */
function againstChain({ createdAt, updatedAt, timing }: QuestionView): number {
  // Length of the longest chain of calls that ends with this one. Calls that ended by its start
  // count as earlier; one without an end never does. With two calls from 0 to 2,000 and a third
  // from 2,010 to 4,010, the first two give 1 and the third 2, so a version of 4,060 ms comes to
  // 4,060 / 4,000 = 1.015. The recursion ends because a call that takes time cannot precede
  // itself.
  const chainBefore = (call: PhaseRow): number => {
    const earlier = timing.phases.filter(({ endedAt }) => endedAt !== null && endedAt <= call.startedAt)
    return 1 + Math.max(0, ...earlier.map(chainBefore))
  }
  return (updatedAt - createdAt) / (Math.max(...timing.phases.map(chainBefore)) * CALL_MS)
}

async function largeLibrary(folder: string, model: QuestionView): Promise<Row[]> {
  const full = join(folder, 'full')
  for (let count = 0; count < STORED; count += 1) {
    const questionId = randomUUID()
    mkdirSync(join(full, 'chat', questionId), { recursive: true })
    const view = { ...model, questionId, updatedAt: model.updatedAt + count }
    writeFileSync(join(full, 'chat', questionId, 'question.json'), JSON.stringify(view))
  }
  // Order matters: the index rows need a folder with files that nothing has indexed yet, and the
  // start is timed only after they have filled the index and closed it.
  return [...(await indexRows(full)), await startRow(full, join(folder, 'empty'))]
}

async function indexRows(userData: string): Promise<Row[]> {
  const first = openIndex(userData)
  const rebuild = await sweep(new ChatQuestionStore(userData, first.index)).finally(first.close)
  // A second open over the index that the first sweep filled, so this one measures the check of
  // known entries and not the rebuild.
  const handle = openIndex(userData)
  try {
    const store = new ChatQuestionStore(userData, handle.index)
    const recheck = await sweep(store)
    const page = await measured(() => {
      if (store.listPage({ limit: PAGE }).total !== STORED) throw new Error('The index lacks questions')
    })
    return [
      { name: 'index of 10,000 rebuilt', value: rebuild.took, unit: 'ms' },
      { name: '  its usual slice, with the commit', value: rebuild.slice, unit: 'ms', limit: 20 },
      holdRow('index rebuilt', rebuild.held),
      holdRow('index checked again', recheck.held),
      { name: 'first page of 10,000', value: page.took, unit: 'ms', limit: 5 },
    ]
  } finally {
    handle.close()
  }
}

async function sweep(store: ChatQuestionStore) {
  const slices: number[] = []
  const whole = await measuredOnce(async () => {
    // Giving up the turn after each slice keeps the slices from adding up to one long hold.
    while (store.indexing) {
      slices.push((await measuredOnce(() => store.reconcileStep())).took)
      await nextTurn()
    }
  })
  // Without a slice the median would be NaN, and the rows would report a sweep that never ran.
  if (slices.length === 0) throw new Error('The index was not swept')
  return { ...whole, slice: median(slices) }
}

async function startRow(full: string, empty: string): Promise<Row> {
  const withAll: number[] = []
  const withNone: number[] = []
  // Runs six rounds, of which five count. The two folders take turns, so a machine that slows down
  // meanwhile affects both medians.
  for (let round = 0; round <= START_ROUNDS; round += 1) {
    withAll.push(await timeToFirstList(full))
    withNone.push(await timeToFirstList(empty))
  }
  // The first round makes the browser's profiles.
  const value = median(withAll.slice(1)) / median(withNone.slice(1))
  return { name: 'start with 10,000 against none', value, unit: 'times', limit: 1.1 }
}
