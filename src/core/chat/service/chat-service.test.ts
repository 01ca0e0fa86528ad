import { renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventually } from '../../../../test/support/eventually'
import { Gate } from '../../../../test/support/gate'
import { library } from '../../../../test/support/questions/chat-service'
import { storyIn } from '../../../../test/support/scripted/story'
import { articlePage, pngPicture, startSites } from '../../../../test/support/servers/sites'
import { settle } from '../../../../test/support/shell/frame'
import { withLimitations } from '../../materials/material-reading'
import type { SeatFactory } from '../../seats/chat-seat'
import { SeatFailure } from '../../seats/seat-failure'
import { createWebSources } from '../../web/source-service'
import { validateCommonSaved } from '../store/validation/saved-question'
import type { ChatServiceDeps } from './deps'

const DEEPSEEK = { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' } as const

/** A disk that takes that many writes. */
function fullAfter(writes: number, code = 'ENOSPC'): NonNullable<ChatServiceDeps['files']> {
  let left = writes
  return {
    rename: (from, to) => {
      if (left-- <= 0) throw Object.assign(new Error('no write'), { code })
      renameSync(from, to)
    },
  }
}

test('every push finds its write on disk, and every write but the first can be taken up again', async () => {
  const { open, onDisk, script } = library()
  const faults: unknown[] = []
  let pushed = 0
  const { chat, ask, finished } = open({
    push: (channel, payload) => {
      if (channel === 'chat.stream') return
      pushed += 1
      try {
        const saved = onDisk(payload.questionId)
        if (channel === 'chat.event') expect(saved.eventSeq).toBe(payload.seq)
        else expect(saved).toEqual(payload.view)
        if (saved.eventSeq > 0) validateCommonSaved(saved)
      } catch (error) {
        faults.push(error)
      }
    },
  })
  script.fail({ vendor: 'openai' })
  const questionId = await ask({ tier: 'deep' })
  await finished(questionId)
  await chat.switchSeat(questionId, 'B', DEEPSEEK)
  await finished(questionId)
  await chat.interject(questionId, 'And with a dog?', 'soft', [])
  expect((await finished(questionId)).run).toMatchObject({ status: 'committed', questionVersion: 2 })
  expect(faults).toEqual([])
  expect(pushed).toBeGreaterThan(2 * onDisk(questionId).eventSeq)
})

test.each<[string, (factory: SeatFactory) => Partial<ChatServiceDeps>, string]>([
  [
    'a second seat that cannot be made',
    (factory) => ({
      seatFactory: (slot, ...rest) => {
        if (slot === 'B') throw new Error('no seat')
        return factory(slot, ...rest)
      },
    }),
    'no seat',
  ],
  [
    'a seat that the engine refuses',
    (factory) => ({ seatFactory: (_, ...rest) => factory('A', ...rest) }),
    'slot_mismatch',
  ],
  [
    'a first write that fails',
    () => ({ files: fullAfter(0) }),
    'CHAT_QUESTION_NOT_SAVED: storage_unavailable',
  ],
])('an ask with %s leaves nothing behind', async (_, deps, message) => {
  const { open, script, folders } = library()
  const { chat, ask, pushes } = open(deps(script.factory))
  await expect(ask()).rejects.toThrow(message)
  await settle()
  expect([folders(), chat.list(), pushes]).toEqual([[], [], []])
})

test('an ask whose file would hold no version fails, and the windows forget the question', async () => {
  const { open, folders } = library()
  const { ask, pushes } = open({ files: fullAfter(1) })
  await expect(ask()).rejects.toThrow('CHAT_QUESTION_NOT_SAVED: storage_unavailable')
  expect(folders()).toEqual([])
  expect(pushes[0]).toMatchObject(['chat.updated', { view: { versions: [] } }])
  expect(pushes.at(-1)).toMatchObject(['chat.updated', { view: null }])
})

test('a refused file leaves no question, and an existing one as it was', async () => {
  const { open, folders, onDisk } = library()
  const { chat, ask, finished } = open()
  const materials = [{ path: '/somewhere/program.exe' }]
  const refusal = { message: 'CHAT_MATERIALS_REJECTED', materials: [{ reason: 'unsupported_type' }] }
  await expect(ask({ materials })).rejects.toMatchObject(refusal)
  expect(folders()).toEqual([])

  const { questionId } = await finished(await ask())
  const before = onDisk(questionId)
  await expect(chat.interject(questionId, 'See this', 'soft', materials)).rejects.toMatchObject(refusal)
  expect(onDisk(questionId)).toEqual(before)
})

test('a later message moves its question to the top of the list', async () => {
  const { open, clock } = library()
  const { chat, ask, finished } = open()
  const older = await ask()
  await finished(older)
  clock.advance(1_000)
  const newer = await ask()
  await finished(newer)
  clock.advance(1_000)
  await chat.interject(older, 'And with a dog?', 'soft', [])
  await finished(older)
  expect((await chat.list()).map((item) => item.questionId)).toEqual([older, newer])
})

test('the files of later messages stand beside the earlier ones, after a restart too', async () => {
  const { open, userData } = library()
  const file = (name: string) => {
    const path = join(userData, name)
    writeFileSync(path, name)
    return [{ path }]
  }
  const before = open()
  const questionId = await before.ask({ materials: file('a.txt') })
  await before.finished(questionId)
  await before.chat.dispose()

  const { chat, finished } = open()
  for (const name of ['b.txt', 'c.txt']) {
    await chat.interject(questionId, 'See this', 'soft', file(name))
    await finished(questionId)
  }
  expect(chat.get(questionId)?.materials).toMatchObject([
    { id: 'M1', title: 'a.txt' },
    { id: 'M2', title: 'b.txt' },
    { id: 'M3', title: 'c.txt' },
  ])
})

test('a question that goes on after a restart has kept its file, its page and its switched seat, and tells what is lost', async () => {
  const { open, fileOf, onDisk, script, settings, userData } = library()
  const sites = await startSites()
  onTestFinished(() => sites.close())
  const [address, other] = ['https://news.example.com/rents', 'https://news.example.com/taxes']
  const read = 'Rents rose by a tenth last year, and will rise again.'
  const attached = 'The deposit is two rents.'
  const more = 'So says the council of the old town.'.repeat(3)
  sites.serve(address, articlePage({ title: 'Rents', paragraphs: [read, more] }))
  sites.serve(other, articlePage({ title: 'Taxes', paragraphs: ['Taxes fell.', more] }))
  const path = join(userData, 'lease.txt')
  writeFileSync(path, attached)
  script.fail({ slot: 'B', times: 1 })
  const before = open({ sourcePort: createWebSources(sites.deps) })
  const questionId = await before.ask({ text: `Is ${address} right, or ${other}?`, materials: [{ path }] })
  await before.finished(questionId)
  await before.chat.switchSeat(questionId, 'B', DEEPSEEK)
  await before.finished(questionId)
  await before.chat.dispose()
  const { eventSeq, seatSwitches, sources } = onDisk(questionId)
  // The pages are numbered as they arrive.
  const [kept = '', lost] = [address, other].map(
    (url) => sources.find(({ record }) => record.requestUrl === url)?.record.sourceId,
  )
  rmSync(join(dirname(fileOf(questionId)), `sources/${lost}.txt`))

  settings.set('chatWebSources', false)
  script.rewrite({ slot: 'A', phase: 'respond' }, (reply) => {
    const { answer } = structuredClone(reply) as { answer: { claims: { quotes: unknown }[] } }
    const [claim] = answer.claims
    const quotes = [
      { sourceId: kept, text: read, kind: 'verbatim' },
      { sourceId: 'M1', text: attached, kind: 'verbatim' },
    ]
    return { ...reply, answer: { ...answer, claims: [{ ...claim, quotes }] } }
  })
  const { chat, finished } = open({ sourcePort: createWebSources(sites.deps) })
  await chat.interject(questionId, 'Look again', 'soft', [])
  const version = (await finished(questionId)).versions.at(-1)
  expect(version?.notices).toContain('restart_sources_missing')
  expect(new Set(version?.quoteChecks?.map(({ sourceId, status }) => `${sourceId} ${status}`))).toEqual(
    new Set([`${kept} verbatim`, 'M1 verbatim']),
  )
  expect(onDisk(questionId).eventSeq).toBeGreaterThan(eventSeq)
  expect([seatSwitches.length, onDisk(questionId).seatSwitches]).toEqual([1, seatSwitches])
})

test('what a late plan has cost is saved, though the question has its answer', async () => {
  const { open, onDisk, script } = library()
  const { ask, finished } = open()
  const plan = script.hold({ phase: 'organize' })
  const questionId = await ask()
  expect((await finished(questionId)).run.status).toBe('committed')
  plan.open()
  await eventually(() =>
    expect(onDisk(questionId).timing.phases.at(-1)).toMatchObject({
      phase: 'organize',
      outcome: 'completed',
      usage: [{ output: 500 }],
    }),
  )
})

test('a scan without text is refused when no seat sees it', async () => {
  const { open, userData, settings } = library()
  settings.set('chatSingleSeat', DEEPSEEK)
  const path = join(userData, 'scan.pdf')
  writeFileSync(path, 'x')
  const pictures = [{ label: 'page 1', png: pngPicture(8, 8).body }]
  const { ask } = open({ extract: async () => ({ text: '', tool: 'own', pictures }) })
  await expect(ask({ tier: 'single', materials: [{ path }] })).rejects.toMatchObject({
    materials: [{ reason: 'extraction_no_text' }],
  })
})

test('the preview of a file counts what stands in it, without the remarks of its reader', async () => {
  const { open, userData } = library()
  const path = join(userData, 'sign.pdf')
  writeFileSync(path, 'x')
  const remarks = ['Recognition can make mistakes.']
  const readings = [
    { text: withLimitations('Closed on Mondays', remarks) },
    { text: 'Closed on', further: [withLimitations(' Mondays', remarks)] },
    { text: 'Closed on Mondays' },
  ]
  for (const reading of readings) {
    const { chat } = open({ extract: async () => ({ ...reading, tool: 'own' }) })
    expect(await chat.prepareMaterials([{ path }])).toMatchObject({ materials: [{ chars: 17 }] })
  }
})

test('when the ask resolves, the file on disk can be taken up after a crash', async () => {
  const { open, onDisk, script } = library()
  script.hold({})
  const questionId = await open().ask()
  expect(() => validateCommonSaved(onDisk(questionId))).not.toThrow()
})

test('a failed write ends the run, and the windows are told once', async () => {
  const { open, onDisk, script } = library()
  script.hold({})
  const { chat, ask, pushes, logged } = open({ files: fullAfter(2, 'EIO') })
  const questionId = await ask()
  await settle()

  const run = {
    status: 'interrupted',
    phase: null,
    offers: [],
    resumable: false,
    notResumableReason: 'storage_unavailable',
  }
  expect(pushes).toMatchObject([
    ['chat.updated', { view: { eventSeq: 0 } }],
    ['chat.event', { seq: 1 }],
    ['chat.updated', { view: { eventSeq: 1 } }],
    ['chat.updated', { view: { eventSeq: 1, run } }],
  ])
  expect(onDisk(questionId)).toMatchObject({ eventSeq: 1, run: { status: 'running' } })
  expect(chat.get(questionId)?.run).toMatchObject(run)
  expect(chat.list()).toMatchObject([{ status: 'interrupted' }])
  expect(chat.listPage({ limit: 1 })).toMatchObject({ items: [{ status: 'interrupted' }] })
  expect(logged).toEqual(expect.arrayContaining(['chat question write failed', 'chat outcome']))
  expect(() => chat.continueCheck(questionId)).toThrow('CHAT_QUESTION_NOT_RESUMABLE: storage_unavailable')
})

const ENDED = ['committed', 'stopped_at_boundary'] as const
test.each(ENDED)('a %s question outlives a disk that was full for a moment', async (status) => {
  const { open, onDisk, userData, script } = library()
  const path = join(userData, 'note.txt')
  writeFileSync(path, 'The flat has a balcony.')
  const sites = await startSites()
  onTestFinished(() => sites.close())
  const { url: address, title, text } = storyIn('en').pages[0]
  sites.serve(address, articlePage({ title, paragraphs: text.split('\n') }))
  const disk = { isFull: false }
  const rename = (from: string, to: string) => {
    if (disk.isFull) throw Object.assign(new Error('disk full'), { code: 'ENOSPC' })
    renameSync(from, to)
  }
  const { chat, ask, finished } = open({ files: { rename }, sourcePort: createWebSources(sites.deps) })
  if (status !== 'committed') script.hold({})
  const questionId = await ask()
  if (status !== 'committed') await chat.stop(questionId)
  await finished(questionId)
  await settle()
  const { versions } = onDisk(questionId)
  const send = () => chat.interject(questionId, `And with ${address} ?`, 'soft', [{ path }])

  disk.isFull = true
  await expect(send()).rejects.toThrow('CHAT_QUESTION_NOT_SAVED: storage_unavailable')
  expect(chat.get(questionId)).toMatchObject({ versions, run: { status, resumable: true } })
  await expect(send()).rejects.toThrow('CHAT_QUESTION_NOT_SAVED: storage_unavailable')

  disk.isFull = false
  script.reset()
  expect(await send()).toEqual({ messageId: 'u1', questionVersion: 2 })
  await finished(questionId)
  expect(onDisk(questionId)).toMatchObject({
    run: { status: 'committed', questionVersion: 2 },
    snapshot: { additions: [{ id: 'u1' }], materials: [{ id: 'M1' }] },
    sources: [{ record: { requestUrl: address, status: 'fetched' } }],
  })
  expect(script.calls[0]?.pages.map(({ url }) => url)).toEqual([address])
})

test('the page of a message that could not be saved does not cost the answer before it', async () => {
  const { open } = library()
  const sites = await startSites()
  onTestFinished(() => sites.close())
  const address = 'https://news.example.com/rents'
  sites.serve(address, articlePage({ title: 'Rents', paragraphs: ['Rents rose by a tenth last year.'] }))
  const before = open()
  const questionId = await before.ask()
  await before.finished(questionId)
  await before.chat.dispose()

  const sourcePort = createWebSources(sites.deps)
  const fetchSource = vi.spyOn(sourcePort, 'fetchSource')
  const { chat } = open({ sourcePort, files: fullAfter(0) })
  await expect(chat.interject(questionId, `And ${address} ?`, 'soft', [])).rejects.toThrow('NOT_SAVED')
  await Promise.allSettled(fetchSource.mock.results.map(({ value }) => value))

  expect(open().chat.get(questionId)?.run).toMatchObject({ status: 'committed', resumable: true })
})

test('a write that is in place but not flushed keeps the question once it has a version', async () => {
  // The first write flushes the question's folder and the two above it.
  let flushes = 3
  const flushFolder = () => {
    if (flushes-- <= 0) throw new Error('no flush')
  }
  const { open, onDisk } = library()
  const { chat, ask } = open({ files: { flushFolder } })
  const questionId = await ask()
  expect(chat.get(questionId)?.run).toMatchObject({ notResumableReason: 'storage_unavailable' })
  expect(() => validateCommonSaved(onDisk(questionId))).not.toThrow()
})

test('a clock that goes back during a call leaves a file that holds', async () => {
  const { open, script, onDisk } = library()
  let now = 1_800_000_000_000
  const { ask, finished } = open({ now: () => now })
  const gate = script.hold({ phase: 'initial' })
  const questionId = await ask()
  await gate.reached
  now -= 5_000
  gate.open()
  await finished(questionId)
  expect(() => validateCommonSaved(onDisk(questionId))).not.toThrow()
})

test('a message that arrives while the run makes its last write is run', async () => {
  const { open, script } = library()
  const idle = new Gate()
  const { chat, ask, finished } = open({
    seatFactory: (...args) => ({ ...script.factory(...args), idle: () => idle.pass() }),
  })
  const questionId = await ask()
  await idle.reached
  const sent = chat.interject(questionId, 'One more thing', 'soft', [])
  await settle(200)
  idle.open()
  await sent
  expect((await finished(questionId)).versions).toMatchObject([{ committed: true }, { committed: true }])
})

test('from a switch of seats on, no write shows the question as failed, or the old seat', async () => {
  const { open, script } = library()
  const { chat, ask, finished, pushes } = open()
  script.fail({ slot: 'B', times: 1 })
  const { questionId, seats } = await finished(await ask())
  pushes.length = 0

  await chat.switchSeat(questionId, 'B', {
    ...seats.B.provider,
    vendor: 'deepseek',
    model: 'deepseek-v4-pro',
  })
  await finished(questionId)
  const views = pushes.flatMap(([channel, payload]) => (channel === 'chat.updated' && payload.view) || [])
  const shown = views.map(({ run, seats: { B } }) => `${run.status} ${B.identity?.vendor}`)
  expect([...new Set(shown)]).toEqual(['running deepseek', 'committed deepseek'])
})

test.each([
  ['quick', 'retry'],
  ['deep', 'message'],
  ['single', 'retry'],
  ['single', 'message'],
] as const)(
  'a %s question whose model the account lacks takes the one chosen since with a %s, and then keeps it',
  async (tier, next) => {
    const { open, onDisk, script, settings, userData } = library()
    const choose = (model: string) => {
      const [A, B] = [DEEPSEEK, { ...DEEPSEEK, vendor: 'openai', model } as const]
      settings.set('chatSeats', { quick: { A, B }, deep: { A: B, B: A } })
      settings.set('chatSingleSeat', B)
    }
    const lacking: SeatFactory = (...args) => {
      const seat = script.factory(...args)
      const refuse: typeof seat.call = async (_, marks) => {
        marks.summary?.(storyIn('en').summaries.B)
        throw new SeatFailure('failed', 'http_4xx_model_unknown', { retryable: false })
      }
      return args[1].model === 'gpt-6.1-sol' ? { ...seat, call: refuse } : seat
    }
    const file = (name: string) => {
      writeFileSync(join(userData, name), name)
      return [{ path: join(userData, name) }]
    }
    choose('gpt-6.1-sol')
    const { chat, ask, finished } = open({ seatFactory: lacking })
    const questionId = await ask({ tier, materials: file('a.txt') })
    expect((await finished(questionId)).run.status).toBe('failed')
    const [failed] = onDisk(questionId).versions
    const modelNow = () => {
      const { A, B } = onDisk(questionId).seats
      return [A, B].find(({ provider }) => provider.vendor === 'openai')?.provider.model
    }

    choose('gpt-5.5')
    if (next === 'retry') expect(await chat.continueCheck(questionId)).toEqual({ started: true })
    else await chat.interject(questionId, 'Again', 'soft', file('b.txt'))
    expect(await chat.continueCheck(questionId)).toEqual({ started: false, reason: 'running' })
    await expect.poll(() => chat.get(questionId)?.run.status).toBe('committed')
    expect(modelNow()).toBe('gpt-5.5')
    // What the earlier message got stays as it was read.
    if (next === 'message')
      expect(onDisk(questionId).versions[0]?.summaryStreams).toEqual(failed?.summaryStreams)

    choose('gpt-6-sol')
    await chat.interject(questionId, 'And with a dog?', 'soft', file('c.txt'))
    expect((await finished(questionId)).run.status).toBe('committed')
    expect(modelNow()).toBe('gpt-5.5')
    expect(onDisk(questionId)).toMatchObject({ seatSwitches: [{ to: { model: 'gpt-5.5' } }] })
    expect(onDisk(questionId).materials).toHaveLength(next === 'retry' ? 2 : 3)
  },
)

test('a waiting message can be hurried, once', async () => {
  const { open, script } = library()
  const { chat, ask, finished } = open()
  const gate = script.hold({ questionVersion: 1 })
  const questionId = await ask()
  await gate.reached
  expect(chat.interruptNow(questionId)).toEqual({ escalated: false, reason: 'no_pending_interjection' })
  await chat.interject(questionId, 'Now', 'soft', [])
  expect(chat.interruptNow(questionId)).toEqual({ escalated: true, reason: null })
  expect(chat.interruptNow(questionId)).toEqual({ escalated: false, reason: 'already_escalated' })
  expect((await finished(questionId)).run).toMatchObject({ status: 'committed', questionVersion: 2 })
  expect(chat.interruptNow(questionId)).toEqual({ escalated: false, reason: 'not_running' })
})

test('the title from another device is shown at once, and kept by the next write', async () => {
  const { open, onDisk } = library()
  let title: string | null = null
  const { chat, ask, finished } = open({ keptTitle: () => title })
  const { questionId } = await finished(await ask())
  title = 'Renamed'
  expect([chat.get(questionId), chat.list()]).toMatchObject([{ title }, [{ title }]])
  await chat.interject(questionId, 'More', 'soft', [])
  expect(onDisk(questionId).title).toBe(title)
})

test('a message brings new searches, a restart none, and with the web switched off the seats may not search', async () => {
  const { open, script, settings } = library()
  /** What each seat was told of the searches for both versions so far; null for a seat that may not search. */
  const told: unknown[] = []
  const seatFactory: SeatFactory = (...args) => {
    const seat = script.factory(...args)
    const call: typeof seat.call = (request, marks, signal) => {
      marks.webSearch({ id: 's1', query: 'rents' })
      return seat.call(request, marks, signal)
    }
    told.push(args[4] && [1, 2].map((version) => args[6]?.of(version).spent))
    return { ...seat, call }
  }
  const before = open({ seatFactory })
  const questionId = await before.ask({ tier: 'single' })
  await before.finished(questionId)
  await before.chat.dispose()
  for (const web of [true, false]) {
    settings.set('chatWebSources', web)
    const { chat, finished } = open({ seatFactory })
    await chat.interject(questionId, 'More', 'soft', [])
    await finished(questionId)
    await chat.dispose()
  }
  await open({ seatFactory }).ask({ tier: 'single' })
  expect(told).toEqual([[0, 0], [1, 0], null, null])
})

test('the seat that the user chose lays out a deep answer', async () => {
  const { open, settings } = library()
  settings.set('chatOrganizerPolicy', 'peer')
  const { ask, finished } = open()
  expect((await finished(await ask({ tier: 'deep' }))).organizer).toBe('B')
})

test('what a call can cost is on disk before it is made', async () => {
  const { open, folders, onDisk, script } = library()
  const kept: unknown[] = []
  const seatFactory: SeatFactory = (...args) => {
    const seat = script.factory(...args)
    const call: typeof seat.call = async (request, marks, signal) => {
      await marks.openUsage({ type: 'usage', ts: 0, output: 9, bound: true })
      const [questionId = ''] = folders()
      kept.push(onDisk(questionId).timing.phases.map(({ openUsage }) => openUsage?.output))
      return await seat.call(request, marks, signal)
    }
    return { ...seat, call }
  }
  const { ask, finished } = open({ seatFactory })
  await finished(await ask({ tier: 'single' }))
  expect(kept).toEqual([[9]])
})

test('a lower line for one vendor holds a question that is running', async () => {
  const { open, script, settings } = library()
  const { ask, finished } = open()
  const gate = script.hold({ phase: 'initial' })
  const questionId = await ask()
  await gate.reached
  settings.set('apiSpendCapUsdByVendor', { openai: 0 })
  gate.open()
  expect((await finished(questionId)).versions[0]?.spendHold).toMatchObject({ slot: 'B', capUsd: 0 })
})

test('a stop ends the wait for a managed search, and a search that fails does not hold the run', async () => {
  const { open, script } = library()
  let renewWindow = () => new Promise<void>(() => {})
  const { chat, ask, finished, logged } = open({
    managedSearchFactory: () => ({ renewWindow: () => renewWindow(), dispose: async () => {} }),
  })
  const questionId = await ask()
  expect(chat.stop(questionId)).toEqual({ stopped: true })
  expect((await finished(questionId)).run.status).toBe('stopped_at_boundary')
  expect(script.calls).toEqual([])

  renewWindow = () => Promise.reject(new Error('down'))
  await chat.continueCheck(questionId)
  await expect.poll(() => chat.get(questionId)?.run.status).toBe('committed')
  expect(logged).toContain('managed search unavailable')
})
