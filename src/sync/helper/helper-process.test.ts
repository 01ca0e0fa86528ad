/*
 * Drives HelperProcess with played children and a hand-moved clock, so that time limits are met to
 * the millisecond without a real process. A request is what starts a child; the test then speaks
 * the child's part, from the hello to replies and exit, and reads how each request ended. Every
 * step waits a turn of the event loop, because streams and promises deliver only then.
 */
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { HandClock } from '../../../test/support/hand-clock'
import type { CloudError } from '../protocol/cloud-error'
import { HelperProcess } from './helper-process'

const HELLO = {
  type: 'hello',
  v: 1,
  helper: 'h',
  helperVersion: '1',
  pid: 9,
  maxLineBytes: 1,
  bundleId: null,
  container: null,
  environment: null,
  entitlementsReadable: true,
}

/**
 * Stands in for the child process. Signals are only recorded and never end it: a test must call
 * `exit`, which allows a killed child to close late or not at all.
 */
class PlayedChild extends EventEmitter {
  readonly pid = 9
  readonly stdin = new PassThrough()
  readonly stdout = new PassThrough()
  readonly stderr = new PassThrough()
  readonly signals: string[] = []
  readonly ids: string[] = []

  constructor() {
    super()
    // Parses each chunk as one message, which holds while a request is written in a single piece.
    this.stdin.on('data', (line) => this.ids.push(JSON.parse(line).id))
  }

  kill(signal: string): boolean {
    return this.signals.push(signal) > 0
  }

  async say(message: unknown): Promise<void> {
    this.stdout.write(`${JSON.stringify(message)}\n`)
    await nextTurn()
  }

  /**
   * Replies to the newest request this child has received; `more` comes last and can replace any
   * field, the id included.
   */
  answer(more: object = {}): Promise<void> {
    return this.say({ v: 1, id: this.ids.at(-1), clearGeneration: 0, ok: true, result: {}, ...more })
  }

  async exit(): Promise<void> {
    this.emit('close', 1, null)
    await nextTurn()
  }
}

function supervised() {
  const clock = new HandClock()
  const children: PlayedChild[] = []
  const cleared = { generation: 0 }
  const helper = new HelperProcess({
    helperPath: '/helper',
    getClearGeneration: () => cleared.generation,
    timing: { maxLineBytes: 400 },
    now: clock.now,
    after: clock.after,
    spawn() {
      const child = new PlayedChild()
      children.push(child)
      return child
    },
  })
  // The newest child, so after a restart the same call means another one. Keep the result to go on
  // with the old.
  const child = () => children.at(-1) ?? expect.unreachable()
  /** Its `end` is "waiting", "ok", or the failure. */
  async function ask() {
    // Returned while still unsettled and changed in place later. Read `end` only when it is
    // wanted, since a copy taken early stays "waiting".
    const request = { end: 'waiting' }
    helper.request('pull', {}, 0).then(
      () => Object.assign(request, { end: 'ok' }),
      (error: CloudError) => Object.assign(request, { end: `${error.kind} ${error.message}` }),
    )
    await nextTurn()
    return request
  }
  // The request comes first because without one there is no child to say hello.
  async function askNewHelper() {
    const request = await ask()
    await child().say(HELLO)
    return request
  }
  async function pass(ms: number) {
    clock.advance(ms)
    await nextTurn()
  }
  return { helper, children, child, cleared, ask, askNewHelper, pass }
}

test('requests wait for the hello and for each other; a death fails only the one in flight', async () => {
  const { child, children, ask, pass } = supervised()
  const requests = [await ask(), await ask(), await ask()]
  // One millisecond short of the limit for the hello.
  await pass(4_999)
  expect(child().ids).toEqual([])
  await child().say(HELLO)
  expect(child().ids).toEqual(['r1'])
  await child().answer({ ok: false, error: { kind: 'quota', message: 'full' } })
  await child().exit()
  await child().say(HELLO)
  await child().answer()
  expect(requests.map(({ end }) => end)).toEqual(['quota full', 'helperUnavailable exited', 'ok'])
  // The death of the first child failed r2, which was in flight. r3 had not been sent, so it went
  // to the second child, and the numbering ran on.
  expect(children.map(({ ids }) => ids)).toEqual([['r1', 'r2'], ['r3']])
})

type Play = (played: ReturnType<typeof supervised>) => Promise<unknown>

// The flag tells whether the hello comes before the play. In quotes the 400 letters make 402
// bytes, over the limit of 400. The last row sends three wrong frames at once: a second hello, an
// array, and a reply with another clear generation.
test.each<[string, boolean, Play]>([
  ['helperUnavailable helloTimeout', false, ({ pass }) => pass(5_000)],
  ['helperUnavailable badHello', false, ({ child }) => child().answer({ id: 'r1' })],
  ['helperUnavailable oversizeLine', true, ({ child }) => child().say('x'.repeat(400))],
  ['helperUnavailable stdinError', true, async ({ child }) => child().stdin.destroy(new Error('EPIPE'))],
  ['network timeout', true, ({ pass }) => pass(60_000)],
  [
    'helperUnavailable tooManyBadFrames',
    true,
    ({ child }) => Promise.all([child().say(HELLO), child().say([]), child().answer({ clearGeneration: 1 })]),
  ],
])('%s kills the helper, and the next request starts another', async (end, afterHello, play) => {
  const played = supervised()
  const request = await (afterHello ? played.askNewHelper() : played.ask())
  await play(played)
  await nextTurn()
  const killed = played.child()
  expect([request.end, killed.signals]).toEqual([end, ['SIGKILL']])
  const next = await played.askNewHelper()
  // The killed child closes only after its successor has taken a request, and this late event must
  // not fail that request.
  await killed.exit()
  await played.child().answer()
  expect(next.end).toBe('ok')
})

test('bad frames far apart, repeated and stray replies leave the helper running', async () => {
  const { helper, child, ask, askNewHelper, pass } = supervised()
  await askNewHelper()
  await child().answer()
  for (let round = 0; round < 3; round++) {
    await child().say([])
    await pass(30_000)
  }
  const request = await ask()
  // r1 was answered before, which makes one duplicate; r9 was never asked, which makes two unknown
  // replies; r2 is the open request.
  for (const id of ['r1', 'r9', 'r9', 'r2']) await child().answer({ id })
  expect(request.end).toBe('ok')
  expect(helper.counters).toMatchObject({ spawns: 1, badFrames: 3, duplicateReplies: 1, unknownReplies: 2 })
})

test.each(['answering', 'living'])('the back-off grows to a minute, and long %s ends it', async (cure) => {
  const { child, ask, askNewHelper, pass } = supervised()
  // The wait after each death in seconds: none after the first, then doubling from 1 to 32, and 60
  // where doubling would give 64. Every run says hello, so the breaker for runs without one stays
  // shut.
  for (const seconds of [0, 1, 2, 4, 8, 16, 32, 60, 60]) {
    expect((await askNewHelper()).end).toBe('waiting')
    await child().exit()
    if (seconds === 0) continue
    await pass(seconds * 1_000 - 1)
    expect((await ask()).end).toBe('helperUnavailable restartBackoff')
    await pass(1)
  }
  await askNewHelper()
  await child().answer()
  // With the answer above, this makes twenty answered requests in one run; the other cure is ten
  // minutes of life.
  for (let count = 1; cure === 'answering' && count < 20; count++) await ask().then(() => child().answer())
  if (cure === 'living') await pass(600_000)
  await child().exit()
  expect((await ask()).end).toBe('waiting')
})

test('five runs in a row without a hello open the breaker for ten minutes', async () => {
  const { child, ask, askNewHelper, pass } = supervised()
  for (let run = 0; run < 10; run++) {
    // A minute is the longest back-off, so no start in this loop is refused for it.
    await pass(60_000)
    // The fifth run says hello and breaks the row after four failures. Runs 5 to 9 are then the
    // five that open the breaker.
    const request = await (run === 4 ? askNewHelper() : ask())
    await child().exit()
    expect(request.end).toBe(`helperUnavailable ${run === 4 ? 'exited' : 'exitedBeforeHello'}`)
  }
  await pass(599_999)
  expect((await ask()).end).toBe('helperUnavailable circuitOpen')
  await pass(1)
  expect((await ask()).end).toBe('waiting')
})

test('a clock that is set back delays the next start by no more than its wait', async () => {
  const { child, askNewHelper, ask, pass } = supervised()
  for (let run = 0; run < 2; run++) {
    await askNewHelper()
    await child().exit()
  }
  // The second death owes a wait of one second. Measured against the old time alone, it would now
  // last an hour longer.
  await pass(-3_600_000)
  expect((await ask()).end).toBe('helperUnavailable restartBackoff')
  await pass(1_000)
  expect((await ask()).end).toBe('waiting')
})

test('after a clearing, neither the reply in flight nor a queued request counts', async () => {
  const { child, cleared, ask, askNewHelper } = supervised()
  const requests = [await askNewHelper(), await ask()]
  cleared.generation = 1
  await child().answer()
  for (const { end } of requests) expect(end).toBe('serverError staleClearGeneration')
  // The queued r2 was never written to the child: it was already stale when its turn came.
  expect(child().ids).toEqual(['r1'])
})

test.each([true, false])(
  'a shutdown fails everything at once and ends a stubborn helper (hello: %s)',
  async (hello) => {
    const { helper, child, children, ask, askNewHelper, pass } = supervised()
    const requests = [await (hello ? askNewHelper() : ask()), await ask()]
    const shutdown = helper.dispose()
    requests.push(await ask())
    for (const { end } of requests) expect(end).toBe('helperUnavailable disposed')
    // The end of its input is the first request to leave, and signals follow only if the child
    // stays.
    expect([child().stdin.writableEnded, child().signals]).toEqual([true, []])
    await pass(2_000)
    expect(child().signals).toEqual(['SIGTERM'])
    await pass(2_000)
    expect(child().signals).toEqual(['SIGTERM', 'SIGKILL'])
    // The child never closes here, yet the shutdown must still settle, two seconds after SIGKILL.
    await pass(2_000)
    await shutdown
    expect(helper.dispose()).toBe(shutdown)
    expect(children).toHaveLength(1)
  },
)
