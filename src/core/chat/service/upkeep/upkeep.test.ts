/*
 * Checks what becomes of questions across the ends and starts of the chat service: crash,
 * shutdown, delete, the sweep of the index and automatic resume. Most cases play a process that
 * died by writing a chosen state into a question's file and then opening a service on the same
 * library. The states are real ones, taken from the pushes of a run that went to its end. Time is
 * moved by hand through the library's clock, and seats answer from a script that can hold them at
 * a phase, so the order of steps within a test matters.
 */
import { randomUUID } from 'node:crypto'
import { cpSync, mkdirSync, readdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Signal } from '../../../../../test/support/gate'
import { library } from '../../../../../test/support/questions/chat-service'
import { settle } from '../../../../../test/support/shell/frame'
import { openChatDb } from '../../../../main/data/index/open-chat-db'
import type { UsageRow } from '../../../../shared/question/usage'
import type { QuestionView } from '../../../../shared/question/view'
import type { SeatFactory } from '../../../seats/chat-seat'
import type { ChatServiceDeps } from '../deps'
import { AUTO_REVIVE_DELAY_MS } from './auto-revive'
import { CHAT_DISPOSE_WAIT_MS } from './dispose'
import { FIRST_FRAME_MS, SELF_DRIVE_MS } from './sweep-driver'

type Library = ReturnType<typeof library>

/**
 * Writes past the service, straight into the question's file, so the state lies there as a dead
 * process would have left it. Replaces the file if there is one, and hands back the id for the
 * calls that follow.
 */
function put({ fileOf }: Library, view: QuestionView): string {
  mkdirSync(dirname(fileOf(view.questionId)), { recursive: true })
  writeFileSync(fileOf(view.questionId), JSON.stringify(view))
  return view.questionId
}

/** Every view that one question passes through on its way to an answer; the question itself is gone again. */
async function writesOfARun(
  shelf: Library,
  deps: Partial<ChatServiceDeps> = {},
): Promise<readonly QuestionView[]> {
  // The views are collected from the pushes, which outlast the delete. Pushes on other channels,
  // or without a view, fall out through the empty array. The script is reset so that a test counts
  // only the calls of its own run.
  const { chat, ask, finished, pushes } = shelf.open(deps)
  const { questionId } = await finished(await ask())
  await chat.remove(questionId)
  shelf.script.reset()
  return pushes.flatMap(([channel, payload]) => (channel === 'chat.updated' && payload.view) || [])
}

/** Leaves the file of a question whose process died with the seats at work. */
async function crashed(shelf: Library): Promise<string> {
  // The first view in the `initial` phase is taken: the seats have been called by then, and the
  // run still counts as running.
  const view = (await writesOfARun(shelf)).find(({ run }) => run.phase === 'initial')
  if (view === undefined) throw new Error('No seat was called')
  return put(shelf, view)
}

/**
 * Opens the real database of the library. A test that opens several services hands them the same
 * index, so that the later one finds the rows of the earlier; the handle is closed when the test
 * ends.
 */
function indexOf({ userData }: Library) {
  const { handle } = openChatDb({ userData, logger: { warn: () => {} } })
  if (handle === null) throw new Error('No index')
  onTestFinished(handle.close)
  return handle.index
}

test('a question cut in its first moments is interrupted, and shows its text', async () => {
  const shelf = library()
  // The very first write is the hardest case for a recovery, as it holds no version and no event
  // yet.
  const [first] = await writesOfARun(shelf)
  if (first === undefined) throw new Error('Nothing was written')
  expect(first).toMatchObject({ versions: [], eventSeq: 0, run: { status: 'running' } })
  const questionId = put(shelf, first)

  const { chat } = shelf.open()
  // Without an index the file is rewritten while the service opens: nothing is awaited or asked
  // for between the two lines.
  expect(shelf.onDisk(questionId).run.status).toBe('interrupted')
  expect(chat.list()).toMatchObject([{ status: 'interrupted' }])
  expect(chat.get(questionId)).toMatchObject({
    run: { status: 'interrupted', resumable: false },
    degraded: { question: first.snapshot.question },
  })
})

// A run pushes a view at every step. If one of them named a call as completed before its answer
// was in the version, a crash at that moment would leave a file that claims work it does not hold.
test('a file that counts a seat call as finished holds what the call gave', async () => {
  const shelf = library()
  // Replies come from the network one by one. The checks' come right behind the plan's, which no event follows.
  let planSent = () => {}
  const afterPlan = new Promise<void>((resolve) => {
    planSent = resolve
  })
  const seatFactory: SeatFactory = (...args) => {
    const seat = shelf.script.factory(...args)
    const call: typeof seat.call = async (request, ...rest) => {
      const reply = await seat.call(request, ...rest)
      // Holds the checks' replies back until the plan's reply is there, which brings about the
      // order described above.
      if (request.phase === 'cross_check') await afterPlan
      if (request.phase === 'organize') planSent()
      // Each reply is handed over in a turn of its own, so that the engine can deal with one
      // before the next arrives.
      return await nextTurn(reply)
    }
    return { ...seat, call }
  }
  // Gathers, over all views, the phases marked completed whose slot is empty in the first version.
  // A view without any version counts as lacking too, since `version?.` then gives undefined.
  const lacking = (await writesOfARun(shelf, { seatFactory })).flatMap(({ timing, versions: [version] }) =>
    timing.phases.filter(({ outcome, phase, slot }) => {
      if (outcome !== 'completed') return false
      if (phase === 'initial') return version?.initial[slot] === undefined
      return phase === 'cross_check' && version?.crossChecks[slot] === undefined
    }),
  )
  expect(lacking).toEqual([])
})

/** Seats that report other usage, and may be of another model. */
function spending(shelf: Library, usage: Partial<UsageRow>, requestedModelId?: string): SeatFactory {
  return (...args) => {
    const seat = shelf.script.factory(...args)
    // Only the `usage` mark is wrapped: each reported row goes on with the given fields laid over
    // it, while the other marks, the request and the signal pass through untouched.
    const call: typeof seat.call = (request, marks, signal) =>
      seat.call(request, { ...marks, usage: (row) => marks.usage({ ...row, ...usage }) }, signal)
    const identity = () => ({ ...seat.identity(), ...(requestedModelId && { requestedModelId }) })
    return { ...seat, identity, call }
  }
}

test('a question that an earlier edition held for want of a price can be continued to its answer', async () => {
  const shelf = library()
  const before = shelf.open({ seatFactory: spending(shelf, { unmetered: true }) })
  const { questionId, versions } = await before.finished(await before.ask({ tier: 'deep' }))
  expect(versions[0]?.spendHold?.metering).toBe('unavailable')
  // Disposed first, so that the earlier service is done with the file before another one opens the
  // same library.
  await before.chat.dispose()

  const { chat, finished } = shelf.open()
  expect(chat.get(questionId)?.run.offers).toEqual(['view_current', 'continue_check'])
  // The hold is taken off the version when the question is read, which is what lets the check go
  // on.
  expect(chat.get(questionId)?.versions[0]).not.toHaveProperty('spendHold')
  await chat.continueCheck(questionId)
  expect((await finished(questionId)).run.status).toBe('committed')
})

// Each row gives the usage that brings the hold about and, where the model matters, the id that
// the seats claim to be of. Both must lead to the same offers after the cut as before it.
test.each([
  ['at the dollar line', { input: 5_000_000 }, undefined],
  ['by spending without a price', { model: 'unheard-of' }, 'unheard-of'],
] as const)(
  'a question that is cut just as it is held %s can be continued to that hold',
  async (_, usage, model) => {
    const shelf = library()
    const before = shelf.open({ seatFactory: spending(shelf, usage, model) })
    const { questionId, run: held } = await before.finished(await before.ask({ tier: 'deep' }))
    await before.chat.dispose()
    // Looks for the narrow moment in which the version already carries its hold while the run
    // still says running. Without such a view the test would prove nothing, so its absence is an
    // error.
    const cut = before.pushes
      .flatMap(([channel, payload]) => (channel === 'chat.updated' && payload.view) || [])
      .find(({ run, versions }) => run.status === 'running' && versions[0]?.spendHold !== undefined)
    if (cut === undefined) throw new Error('No write holds the hold before the outcome')
    // Puts the moment of the cut over the finished file that the disposed service left.
    put(shelf, cut)

    const { chat, finished } = shelf.open()
    expect(chat.get(questionId)?.run.offers).toEqual(['view_current', 'continue_check'])
    await chat.continueCheck(questionId)
    // The continued run must stop at the boundary again with the offers of the first hold, and not
    // run past it.
    expect((await finished(questionId)).run).toMatchObject({
      status: 'stopped_at_boundary',
      offers: held.offers,
    })
    expect(await chat.wrapUp(questionId)).toEqual({ wrapped: true })
  },
)

test('a crashed question that the index lacks is recovered when it is opened', async () => {
  const shelf = library()
  const questionId = await crashed(shelf)
  const before = shelf.onDisk(questionId)
  const { chat } = shelf.open({}, indexOf(shelf))
  // With an index, opening alone leaves the file as it was; the recovery waits for the sweep or,
  // as here, for `get`.
  expect(shelf.onDisk(questionId)).toEqual(before)
  const shown = chat.get(questionId)
  // The view says resumable while the file below says `resumable: false`, as that is worked out
  // anew for each reading and not stored.
  expect(shown?.run).toMatchObject({ status: 'interrupted', resumable: true })
  expect(before.timing.phases.map(({ outcome }) => outcome)).toContain('running')
  expect(shown?.timing.phases.map(({ outcome }) => outcome)).not.toContain('running')
  // Everything but the run, the closing of the versions and the failure stays as it was. The file
  // even keeps its phases marked running, which only the view shows as ended.
  expect(shelf.onDisk(questionId)).toEqual({
    ...before,
    run: { ...before.run, status: 'interrupted', phase: null, resumable: false },
    versions: before.versions.map((version) => ({ ...version, closedAs: 'stopped_at_boundary' })),
    failure: { reason: 'app_restarted', slots: [], detail: 'app_restarted' },
  })
})

test('a version that a message had overtaken is not taken for a stopped one after a crash', async () => {
  const shelf = library()
  const before = shelf.open()
  const gate = shelf.script.hold({})
  const questionId = await before.ask()
  await gate.reached
  await before.chat.interject(questionId, 'More', 'soft', [])
  // Taken between the message and the version that answers it: the snapshot is at question version
  // 2, while the only version there is still open and belongs to question version 1.
  const cut = shelf.onDisk(questionId)
  expect(cut).toMatchObject({ snapshot: { questionVersion: 2 }, versions: [{ closedAs: null }] })
  await before.chat.dispose()
  // The shutdown has written its own ending into the file, so the cut is put back over it.
  put(shelf, cut)

  shelf.script.reset()
  const { chat, finished } = shelf.open()
  // Closed as superseded and not as stopped at the boundary, so that continuing opens a second
  // version instead of taking up the outdated one.
  expect(shelf.onDisk(questionId).versions).toMatchObject([{ closedAs: 'superseded' }])
  await chat.continueCheck(questionId)
  expect((await finished(questionId)).versions).toMatchObject([
    { closedAs: 'superseded' },
    { closedAs: 'committed' },
  ])
})

test('actions sent together revive a question once, on the models of today, and a refused one changes nothing', async () => {
  const shelf = library()
  const questionId = await crashed(shelf)
  let seats = 0
  const { chat, finished } = shelf.open({
    // Only one vendor gets a list, and it lacks the model that the question was asked on. That
    // forces the fallback checked below.
    catalogModels: (vendor) => (vendor === 'openai' ? ['gpt-9'] : undefined),
    seatFactory: (...args) => {
      seats += 1
      return shelf.script.factory(...args)
    },
  })
  const shown = chat.get(questionId)
  // The refusal must leave the question as it was shown before, although the action had to look
  // into it.
  expect(await chat.wrapUp(questionId)).toEqual({ wrapped: false, reason: 'not_waiting' })
  expect(chat.get(questionId)).toEqual(shown)

  // The seats are held so that the run begun by the message is still going when the second action
  // gets its turn and answers `running`.
  const gate = shelf.script.hold({})
  const answers = [chat.interject(questionId, 'More', 'hard', []), chat.continueCheck(questionId)]
  expect(await Promise.all(answers)).toMatchObject([
    { questionVersion: 2 },
    { started: false, reason: 'running' },
  ])
  gate.open()
  expect((await finished(questionId)).seats.B).toMatchObject({
    provider: { model: 'gpt-9' },
    modelFallback: { used: 'gpt-9', reason: 'not_in_live_list' },
  })
  // One revival makes two seats. Had the two actions each revived the question, there would be
  // four.
  expect(seats).toBe(2)
})

test('a delete overtakes an action, and the id stays refused', async () => {
  const shelf = library()
  const questionId = await crashed(shelf)
  const { chat, pushes } = shelf.open()
  // The expectation is attached before the delete, so that the rejection has a handler by the time
  // it comes. The action is already queued; it fails at its next check, because the delete marks
  // the id before its first wait.
  const overtaken = expect(chat.interject(questionId, 'More', 'soft', [])).rejects.toThrow('lifecycle_closed')
  expect(await chat.remove(questionId)).toEqual({ deleted: true })
  await overtaken
  // No folder, no push and no seat call: the overtaken action left nothing behind.
  expect([shelf.folders(), pushes, shelf.script.calls, chat.get(questionId)]).toEqual([[], [], [], null])
  // This one throws at the call itself, hence the wrapping function, while `wrapUp` answers with a
  // reason and a second delete with `deleted: false`.
  expect(() => chat.continueCheck(questionId)).toThrow('lifecycle_closed')
  expect(await chat.wrapUp(questionId)).toEqual({ wrapped: false, reason: 'gone' })
  expect(await chat.remove(questionId)).toEqual({ deleted: false })
  // An id that could lead out of the folder is refused before it becomes part of a path.
  await expect(chat.remove('../chat')).rejects.toThrow('CHAT_QUESTION_ID_INVALID')
})

test('a delete ends the calls that an earlier version was left to finish', async () => {
  const { open, script } = library()
  let unfinished = 0
  const { chat, ask, finished } = open({
    seatFactory: (...args) => {
      const seat = script.factory(...args)
      const call: typeof seat.call = (...request) => {
        unfinished += 1
        // Counts down for a reply and for an abort alike, so the number is that of the calls still
        // open.
        return seat.call(...request).finally(() => {
          unfinished -= 1
        })
      }
      return { ...seat, call }
    },
  })
  // Only the checks of question version 1 are held. The message then opens version 2, which runs
  // to its end while the two held calls stay open.
  script.hold({ phase: 'cross_check', questionVersion: 1 })
  const questionId = await ask()
  await settle()
  await chat.interject(questionId, 'More', 'soft', [])
  await finished(questionId)
  expect(unfinished).toBe(2)

  await chat.remove(questionId)
  await settle()
  expect(unfinished).toBe(0)
})

test('a shutdown writes a running question as interrupted, tells nobody, and happens once', async () => {
  const shelf = library()
  const { chat, ask, pushes, logged } = shelf.open()
  const gate = shelf.script.hold({})
  const questionId = await ask()
  await gate.reached
  await settle()
  // Forgets the pushes of the run so far, so that the empty list at the end speaks of the shutdown
  // alone.
  pushes.length = 0
  await chat.dispose()
  // Kept as text and not parsed, so that the comparison after the second `dispose` notices any
  // rewriting of the file.
  const written = readFileSync(shelf.fileOf(questionId), 'utf8')
  expect(JSON.parse(written)).toMatchObject({
    run: { status: 'interrupted', resumable: false },
    failure: { reason: 'app_restarted' },
    timing: { phases: [{ outcome: 'aborted' }, { outcome: 'aborted' }] },
  })

  // Moves the clock on, so that a second write with a fresh time would differ from the first.
  shelf.clock.advance(1_000)
  await chat.dispose()
  await expect(ask()).rejects.toThrow('service_disposing')
  expect(readFileSync(shelf.fileOf(questionId), 'utf8')).toBe(written)
  expect(pushes).toEqual([])
  expect(logged).not.toContain('chat dispose stopped waiting for a run')
})

test('a shutdown keeps an answer whose write is still waiting for its turn as the deadline passes', async () => {
  const shelf = library()
  const answered = new Signal()
  // The log line comes before the write of the outcome, which the check of the file two lines on
  // confirms. That is the moment at which the shutdown has to begin.
  const { chat, ask } = shelf.open({ log: (message) => message === 'chat outcome' && answered.give() })
  const questionId = await ask()
  await answered.given
  expect(shelf.onDisk(questionId).run.status).toBe('running')
  const disposed = chat.dispose()
  // Lets the deadline pass while the write still waits. The shutdown awaits the queue of writes
  // without a limit, so the answer reaches the file all the same.
  shelf.clock.advance(CHAT_DISPOSE_WAIT_MS)
  await disposed
  expect(shelf.onDisk(questionId).run.status).toBe('committed')
})

test('a shutdown gives up on a run that does not end, with the question written', async () => {
  const shelf = library()
  const called = new Signal()
  // Neither the call nor the close ever settles, so nothing but the deadline can end the wait for
  // this run.
  const deaf = () => {
    called.give()
    return new Promise<never>(() => {})
  }
  const { chat, ask, logged } = shelf.open({
    seatFactory: (...args) => ({ ...shelf.script.factory(...args), call: deaf, close: deaf }),
  })
  const questionId = await ask()
  await called.given
  // The engine gives a deaf seat up after a moment of real time, which slow writes would outlast.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const disposed = chat.dispose()
  // Must come before the await: only this step lets the shutdown's deadline pass. The interrupted
  // state was asked for before the wait began, so it is on disk even though the run never ended.
  shelf.clock.advance(CHAT_DISPOSE_WAIT_MS)
  await disposed
  expect(shelf.onDisk(questionId).run.status).toBe('interrupted')
  expect(logged).toContain('chat dispose stopped waiting for a run')
})

// Forty new rows could mean forty pushes. The driver instead remembers one untold question and
// pushes it at most every 500 ms, or when the sweep is done.
test('the index fills by itself, with one push for the new rows of a slice', async () => {
  const shelf = library()
  const answered = (await writesOfARun(shelf)).slice(-1)
  for (const view of answered) {
    for (let count = 0; count < 40; count += 1) put(shelf, { ...view, questionId: randomUUID() })
  }
  const index = indexOf(shelf)
  const { chat, pushes } = shelf.open({}, index)
  shelf.clock.advance(SELF_DRIVE_MS)
  await expect.poll(() => chat.indexing).toBe(false)
  expect(index.count()).toBe(40)
  expect(pushes.length).toBeGreaterThan(0)
  // A wide bound, as the pushes are spaced by real time and their number depends on how fast the
  // machine sweeps.
  expect(pushes.length).toBeLessThan(20)
})

test('a window that waits for missing questions is told when the last file turns out to be none', async () => {
  const shelf = library()
  const [answered] = (await writesOfARun(shelf)).slice(-1)
  if (answered === undefined) throw new Error('Nothing was written')
  put(shelf, answered)
  const index = indexOf(shelf)
  // A first service brings the one good question into the index, so that the second has no row to
  // add and no ordinary push to send.
  await shelf.open({}, index).chat.reconcileStep()
  const damaged = shelf.fileOf(randomUUID())
  mkdirSync(dirname(damaged))
  // The folder counts as a question that the index lacks, yet its file cannot be read. Marking the
  // index incomplete makes the next service sweep again.
  writeFileSync(damaged, '{')
  index.complete = false

  const { chat, pushes } = shelf.open({}, index)
  expect(chat.listPage({ limit: 1 })).toMatchObject({ total: 1, incomplete: true })
  // Asking for the list has started the sweep at once, without any step of the clock. It rebuilt
  // no row, so the push names the newest question that is listed.
  await expect.poll(() => pushes).toMatchObject([['chat.updated', { questionId: answered.questionId }]])
  expect(chat.listPage({ limit: 1 })).not.toHaveProperty('incomplete')
})

test('a list that lacks nothing is drawn before its files are checked again', async () => {
  const shelf = library()
  for (const view of (await writesOfARun(shelf)).slice(-1)) put(shelf, view)
  const index = indexOf(shelf)
  await shelf.open({}, index).chat.reconcileStep()
  // Unlike the test above there is no file without a row, so the list is complete and is only
  // being checked.
  index.complete = false

  const { chat } = shelf.open({}, index)
  expect(chat.listPage({ limit: 1 })).toMatchObject({ total: 1, indexing: true })
  // Waits until asking for the list has replaced the longer timer of the service by the short one;
  // moving the clock before that would start nothing.
  await shelf.clock.armed(FIRST_FRAME_MS)
  shelf.clock.advance(FIRST_FRAME_MS)
  await expect.poll(() => chat.indexing).toBe(false)
})

test('of an ask that is killed the next start finds the whole question, or nothing', async () => {
  const shelf = library()
  const kills: Library[] = []
  // Copies the chat folder as it is at this instant into a fresh library, which then stands for
  // the disk after the kill. A seat folder is added for the same id, to see that it goes or stays
  // with the question.
  const kill = () => {
    const left = library()
    cpSync(join(shelf.userData, 'chat'), join(left.userData, 'chat'), { recursive: true })
    mkdirSync(join(left.userData, 'chat-seats', left.folders()[0] ?? '', 'A'), { recursive: true })
    kills.push(left)
  }
  // One copy on either side of the rename, the step by which a written file takes its final place.
  const rename = (from: string, to: string) => {
    kill()
    renameSync(from, to)
    kill()
  }
  const extract = async () => {
    kill()
    return { text: 'Read', tool: 'test' }
  }
  const attached = join(shelf.userData, 'attached.docx')
  writeFileSync(attached, 'x')
  await shelf.open({ extract, files: { rename } }).ask({ materials: [{ path: attached }] })

  // In order of time: while the attachment is read, just before the first rename, and just after
  // it. Later copies are not looked at.
  const [reading, read, saved] = kills
  for (const left of [reading, read, saved]) {
    if (left === undefined) throw new Error('Nothing was written')
    const { chat } = left.open({}, indexOf(left))
    await chat.reconcileStep()
    // Only after the rename is there a question, whose two folders stay. From the earlier two
    // moments the sweep leaves nothing.
    expect(left.folders()).toHaveLength(left === saved ? 2 : 0)
    const [question] = await chat.list()
    if (question) expect(readdirSync(dirname(left.fileOf(question.questionId)))).not.toContain('unsaved')
  }
})

test('files whose question has not arrived yet are kept, and so are those of an ask under way', async () => {
  const shelf = library()
  const copied = join(dirname(shelf.fileOf(randomUUID())), 'materials/M1.txt')
  // A folder with a text but neither a question file nor the mark of an unfinished ask, as when a
  // copy from elsewhere is still under way. The sweep must not touch it.
  mkdirSync(dirname(copied), { recursive: true })
  writeFileSync(copied, 'private')

  const reading = new Signal()
  const { chat, ask, finished } = shelf.open(
    { extract: async () => await reading.given.then(() => ({ text: 'Read', tool: 'test' })) },
    indexOf(shelf),
  )
  const attached = join(shelf.userData, 'attached.docx')
  writeFileSync(attached, 'x')
  const asked = ask({ materials: [{ path: attached }] })
  // Runs while the ask hangs in `extract`. Its folder has no question file yet either, but the
  // service knows it as one that this run has made.
  await chat.reconcileStep()
  expect(readFileSync(copied, 'utf8')).toBe('private')
  reading.give()
  // The ask can only come to its end if the sweep has left its files in place.
  await finished(await asked)
})

test('files that only got a new time cost one push for a slice, and a changed one is told with its view', async () => {
  const shelf = library()
  const [answered] = (await writesOfARun(shelf)).slice(-1)
  if (answered === undefined) throw new Error('Nothing was written')
  const views = Array.from({ length: 40 }, () => ({ ...answered, questionId: randomUUID(), title: 'Old' }))
  const index = indexOf(shelf)
  const sweep = async () => {
    const { chat, pushes } = shelf.open({}, index)
    // The endless budget fits all forty files into one slice, which makes the number of pushes
    // exact.
    expect(await chat.reconcileStep(Number.POSITIVE_INFINITY)).toMatchObject({ done: true, rebuilt: 40 })
    return pushes.flatMap(([channel, payload]) => (channel === 'chat.updated' && payload.view?.title) || [])
  }
  for (const view of views) put(shelf, view)
  await sweep()

  for (const view of views.slice(0, 2)) put(shelf, { ...view, title: 'New' })
  // All forty get the same new time, the two changed ones included, so the sweep rereads each file
  // and has to tell them apart by content.
  for (const { questionId } of views) utimesSync(shelf.fileOf(questionId), 1, 1)
  // Two pushes for the changed titles and a single one for the other 38. Sorted, since the order
  // within a slice does not matter.
  expect((await sweep()).sort()).toEqual(['New', 'New', 'Old'])
})

test('a sweep whose slices keep failing ends by itself', async () => {
  const shelf = library()
  await crashed(shelf)
  const index = indexOf(shelf)
  // Every attempt to store a row fails, so no slice can succeed and the count of failures in a row
  // is never set back.
  index.upsert = () => {
    throw new Error('database is full')
  }
  const { chat, logged } = shelf.open({}, index)
  // Starts the sweep at once, as the index lacks the question; the clock need not be moved.
  void chat.list()
  await expect.poll(() => logged).toContain('chat index sweep stopped')
  expect(logged.filter((line) => line === 'chat list index sweep slice failed')).toHaveLength(3)
})

test('with automatic resume a question restarts by itself twice, and is then held', async () => {
  const shelf = library()
  const questionId = await crashed(shelf)
  const calls: number[] = []
  for (let start = 0; start < 3; start += 1) {
    shelf.script.reset()
    // Held seats never answer, so the version stays open and each shutdown saves the question for
    // the next start.
    shelf.script.hold({})
    const { chat } = shelf.open({ autoResume: true })
    shelf.clock.advance(AUTO_REVIVE_DELAY_MS)
    await settle()
    calls.push(shelf.script.calls.length)
    await chat.dispose()
  }
  // Two seat calls for each of the first two starts, none for the third: the clock has moved only
  // a few seconds in between, so both earlier restarts still count, and the third is not added to
  // them.
  expect(calls).toEqual([2, 2, 0])
  expect(shelf.onDisk(questionId).versions[0]?.auto).toMatchObject({
    held: 'restart_fuse',
    restarts: { length: 2 },
  })
})
