/**
 * What the program adds to the time of its seat calls, how long a running question holds the event loop, and what a
 * library of 10,000 questions costs. Real seats, store and index; the vendors are scripted, on loopback.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { createChatService } from '../../src/core/chat/service/chat-service'
import { createPictureSeat } from '../../src/core/seats/seat-factory'
import type { VendorFetch } from '../../src/core/seats/transport/vendor-network'
import { openChatDb } from '../../src/main/data/index/open-chat-db'
import type { PhaseRow } from '../../src/shared/question/timing'
import type { QuestionView } from '../../src/shared/question/view'
import { Script } from '../support/scripted/seats'
import { storyIn } from '../support/scripted/story'
import { type StandInVendors, startVendors } from '../support/vendors'
import { timeToFirstList } from './application.bench'
import { median, type Row } from './rows'

/**
 * Runs whole questions through the chat service against scripted vendors, first with short calls
 * to find the longest hold, then with calls of `CALL_MS` to find what the program adds to them.
 * `openService` sends the vendor calls to the loopback server and lets an answer resolve only when
 * its question is committed. The quick answer is then copied 10,000 times as the library for the
 * index, page and start rows, so it has to be finished first.
 */
const CALL_MS = 2_000
const STORED = 10_000
const START_ROUNDS = 9
const PLOT = { disagreement: true, revision: true }

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const vendors = await startVendors()
  try {
    // The calls are short because only the hold counts here, not the total time.
    const script = new Script({ ...PLOT, callMs: 20 })
    script.playAt(vendors)
    const service = openService(join(folder, 'runs'), vendors)
    const held = await longestHold(async () => {
      const { questionId } = await service.answer('deep')
      // The ask makes version 1 and the loop adds four. Each follow-up waits for its commit, so
      // the versions never overlap.
      for (let version = 2; version <= 5; version += 1) await service.followUp(questionId)
    })
    // Must come before the two timed questions, since `againstChain` reckons with calls of
    // `CALL_MS`. A limit of 1.02 leaves the program 40 ms for each call in the chain.
    script.reset({ ...PLOT, callMs: CALL_MS })
    const quick = await service.answer('quick')
    const deep = await service.answer('deep')
    await service.close()
    return [
      { name: 'quick version against its calls', value: againstChain(quick), unit: 'times', limit: 1.02 },
      { name: 'deep version against its calls', value: againstChain(deep), unit: 'times', limit: 1.02 },
      { name: 'loop held, five deep versions', value: held, unit: 'ms', limit: 50 },
      ...(await largeLibrary(folder, vendors, quick)),
    ]
  } finally {
    await vendors.close()
    // The retries help where a file is still locked for a moment after closing, as happens on
    // Windows.
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  }
}

function openService(userData: string, vendors: StandInVendors) {
  mkdirSync(userData, { recursive: true })
  const { handle } = openChatDb({ userData, logger: { warn: () => {} } })
  if (handle === null) throw new Error('The list index cannot be opened')
  // Only one of the two slashes is replaced, so the vendor's host stays in the address as the
  // first part of the path on the loopback server.
  const toStandIn: VendorFetch = (address, request) =>
    fetch(address.replace('https:/', vendors.origin), request)
  const seatDeps = { keyFor: () => 'sk-bench-0123456789', fetch: toStandIn }
  const chat = createChatService(
    {
      userData,
      settings: new Map(),
      language: () => 'en',
      seatFactory: (slot, provider, workspace, ...rest) =>
        createPictureSeat(slot, provider, workspace, seatDeps, ...rest),
      // What a push costs the main process before it leaves.
      push: (_channel, payload) => void JSON.stringify(payload),
      log: () => {},
      autoResume: false,
    },
    handle.index,
  )
  const committed = async (questionId: string): Promise<QuestionView> => {
    // The pause can delay the return by some 10 ms, but not the ratios, which are taken from the
    // times stored in the question.
    while (chat.get(questionId)?.run.status === 'running') await pause(10)
    const view = chat.get(questionId)
    if (view?.run.status !== 'committed') throw new Error(`Not answered: ${JSON.stringify(view?.failure)}`)
    return view
  }
  return {
    chat,
    answer: async (tier: 'quick' | 'deep') =>
      await committed((await chat.ask({ text: storyIn('en').question, tier })).questionId),
    followUp: async (questionId: string) => {
      // Waiting starts after `interject` has resolved; sooner, it could find the previous version
      // still committed and return at once.
      await chat.interject(questionId, 'And what if we stay ten years?', 'soft', [])
      await committed(questionId)
    },
    close: async () => {
      // The service goes first, because it works with the index that the handle closes.
      await chat.dispose()
      handle.close()
    },
  }
}

/** From the ask to the last write, against the vendors' time for the most calls that ran one after another. */
function againstChain({ createdAt, updatedAt, timing }: QuestionView): number {
  // Gives the length of the longest chain that ends with this call. If A and B both run from 0 to
  // 2,000 and C from 2,010 to 4,010, A and B give 1 and C gives 2. The chain is then 4,000 ms, and
  // a question that took 4,060 comes to 1.015.
  const chainBefore = (call: PhaseRow): number => {
    const earlier = timing.phases.filter(({ endedAt }) => endedAt !== null && endedAt <= call.startedAt)
    // The 0 covers a call with none before it, for which `Math.max` would otherwise give minus
    // infinity.
    return 1 + Math.max(0, ...earlier.map(chainBefore))
  }
  return (updatedAt - createdAt) / (Math.max(...timing.phases.map(chainBefore)) * CALL_MS)
}

async function longestHold(work: () => Promise<void>): Promise<number> {
  const loop = monitorEventLoopDelay({ resolution: 1 })
  loop.enable()
  // Lets the monitor's timer start before the work. The pause afterwards lets it fire once more,
  // since a hold is recorded only when the timer next gets its turn.
  await pause(5)
  await work()
  await pause(5)
  loop.disable()
  return loop.max / 1e6
}

async function largeLibrary(folder: string, vendors: StandInVendors, model: QuestionView): Promise<Row[]> {
  const full = join(folder, 'full')
  for (let count = 0; count < STORED; count += 1) {
    const questionId = randomUUID()
    mkdirSync(join(full, 'chat', questionId), { recursive: true })
    // Each copy has its own id and is 1 ms younger than the one before, so no two share a place in
    // the order.
    const view = { ...model, questionId, updatedAt: model.updatedAt + count }
    writeFileSync(join(full, 'chat', questionId, 'question.json'), JSON.stringify(view))
  }

  const { chat, close } = openService(full, vendors)
  const began = performance.now()
  const held = await longestHold(async () => {
    // Asks every 100 ms, so the rebuild time can be too long by about that much.
    while ((await chat.listPage({ limit: 1 })).indexing) await pause(100)
  })
  const rebuild = performance.now() - began
  const pages: number[] = []
  for (let round = 0; round < 21; round += 1) {
    const start = performance.now()
    const { total } = await chat.listPage({ limit: 100 })
    pages.push(performance.now() - start)
    // Checked after the time is taken. It fails the run if the pages came from an incomplete
    // index.
    if (total !== STORED) throw new Error(`The index holds ${total} questions`)
  }
  // Closed before the starts below, which use the same folder.
  await close()

  const withAll: number[] = []
  const withNone: number[] = []
  // The `<=` makes ten rounds, of which nine remain once the first is dropped. Full and empty
  // starts alternate, so a machine that slows down affects both alike.
  for (let round = 0; round <= START_ROUNDS; round += 1) {
    withAll.push(await timeToFirstList(full))
    withNone.push(await timeToFirstList(join(folder, 'empty')))
  }
  // The first round makes the browser's profiles.
  const start = median(withAll.slice(1)) / median(withNone.slice(1))
  return [
    { name: 'index of 10,000 rebuilt', value: rebuild, unit: 'ms' },
    { name: 'loop held by its slices of 20 ms', value: held, unit: 'ms', limit: 50 },
    { name: 'first page of 10,000', value: median(pages), unit: 'ms', limit: 5 },
    { name: 'start with 10,000 against none', value: start, unit: 'times', limit: 1.1 },
  ]
}
