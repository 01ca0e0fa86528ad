/*
 * Checks the frame around window requests in three parts: running and draining, the choice of
 * loggable code words, and the test of the sender's address. The performance probe and the
 * fallback log are replaced by mocks that write into one shared `probe`, whose clock moves only
 * when a test moves it. One test reads the sources of neighbouring folders and compares the words
 * thrown there with the list in the frame. The set of running requests belongs to the module and
 * outlives a test, so each test has to let its requests finish.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { AttachmentValidationError, WorkspacePathError } from '../../core/materials/attachment-errors'
import { assertTrustedSenderFrame, drainIpcHandlers, ipcErrorCode, runIpcHandler } from './frame'

/**
 * `vi.mock` factories are lifted above the imports, so what they use has to be hoisted as well.
 */
const probe = vi.hoisted(() => ({
  now: 0,
  slow: [] as [string, number][],
  results: [] as unknown[],
  fallback: [] as string[],
}))
vi.mock('../observe/perf/perf-probe', () => ({
  IPC_SLOW_MS: 50,
  perfClock: () => probe.now,
  noteIpcSync: (channel: string, ms: number) => probe.slow.push([channel, ms]),
  noteIpcResult: (_channel: string, answer: unknown) => probe.results.push(answer),
}))
vi.mock('../../core/processes/log-fallback', () => ({
  writeLogFallback: (line: string) => probe.fallback.push(line),
}))

/**
 * Finds the word that opens an error message in single quotes or backticks, provided that the
 * quote or a colon follows it. `'folder_limit'` gives `folder_limit`, while `'IPC rejected:
 * untrusted sender'` gives nothing, because a space follows `IPC`.
 */
const THROWN_WORD = /Error\(\s*['`]([A-Za-z]\w*)(?=['`:])/g

let logged: [object, string][]
const logger = { error: (fields: object, message: string) => void logged.push([fields, message]) }

beforeEach(() => {
  logged = []
  // Changes the object in place, since the mocks hold on to this very one.
  Object.assign(probe, { now: 0, slow: [], results: [], fallback: [] })
})

test('only the part that holds the event loop counts as slow', async () => {
  await runIpcHandler(logger, 'chat.get', () => {
    // One more than the limit of 50, which itself does not count as slow.
    probe.now += 51
    return 'blocked'
  })
  await runIpcHandler(logger, 'chat.list', async () => {
    await Promise.resolve()
    // These 5000 pass after the first `await`, when the frame has already taken its second reading
    // of the clock.
    probe.now += 5_000
    return 'waited'
  })
  await expect(
    runIpcHandler(logger, 'chat.stop', () => {
      // The action throws before that second reading, so 80 is never noted, and there is no answer
      // to note either.
      probe.now += 80
      throw new Error('late')
    }),
  ).rejects.toThrow('late')
  expect(probe.slow).toEqual([['chat.get', 51]])
  expect(probe.results).toEqual(['blocked', 'waited'])
})

test('a failure is logged once, by its code word alone, and passed on as it is', async () => {
  const failure = new Error('AttachmentPickerUnavailable: parent window was not found')
  const fail = () => {
    throw failure
  }
  await expect(runIpcHandler(logger, 'attachments.pick', fail)).rejects.toBe(failure)
  expect(logged).toEqual([
    [{ ipcChannel: 'attachments.pick', ipcErrorCode: 'AttachmentPickerUnavailable' }, 'IPC invoke failed'],
  ])

  // A logger that throws must not hide the request's own failure. The fallback line is fixed text
  // without the channel or the message.
  const broken = { error: fail }
  await expect(runIpcHandler(broken, 'chat.get', async () => fail())).rejects.toBe(failure)
  expect(probe.fallback).toEqual(['kestrane IPC invoke failed; error logger unavailable'])
  // Would never return if the request whose logging failed had stayed among the running ones.
  await drainIpcHandlers()
})

// The part before the first colon must match a known word exactly, so a space before the colon or
// further text after the word spoils it. An attachment or workspace error is judged by its `code`
// instead, which may have up to 48 characters: 49 times `A` is one too many.
test.each([
  [new Error('CONSENT_REQUIRED'), 'CONSENT_REQUIRED'],
  [new Error('folder_limit'), 'folder_limit'],
  [new Error('[{"message":"SEAT_VENDOR_DUPLICATE: both seats use openai"}]'), 'SEAT_VENDOR_DUPLICATE'],
  [new Error('[{"message":"my letter"}]'), undefined],
  [new Error('SettingsInvalid : x'), undefined],
  [new Error('SettingsInvalid: expected valid JSON'), 'SettingsInvalid'],
  [new Error('CHAT_QUESTION_NOT_RESUMABLE: lifecycle_closed'), 'CHAT_QUESTION_NOT_RESUMABLE'],
  [new Error("ENOSPC: no space left on device, open '/home/me/settings.json'"), 'ENOSPC'],
  [new Error('/home/me/letter.txt'), undefined],
  [new Error('sk-0123456789: refused'), undefined],
  [new Error('CONSENT_REQUIRED for my letter'), undefined],
  [new Error(': nothing'), undefined],
  ['SettingsInvalid: a text', undefined],
  [new AttachmentValidationError('ATTACHMENT_PERMISSION_DENIED', '/a/b.pdf'), 'ATTACHMENT_PERMISSION_DENIED'],
  [new AttachmentValidationError('A'.repeat(49), 'b.pdf'), undefined],
  [new AttachmentValidationError('attachment_missing', 'b.pdf'), undefined],
  [new WorkspacePathError('WORKSPACE_GONE', '/a'), 'WORKSPACE_GONE'],
])('%s is logged under %s', (error, code) => {
  expect(ipcErrorCode(error)).toBe(code)
})

// Guards against a new error word that nobody added to the list. Such a failure would be logged
// without its code.
test('every code word that a request can fail with may be logged', () => {
  const rooms = [
    '.',
    '../stores',
    '../data',
    '../../core/chat/engine',
    '../../core/chat/store',
    '../../sync/host',
  ]
  const thrown = rooms.flatMap((room) => {
    const folder = join(import.meta.dirname, room)
    const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    return files
      .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
      .flatMap((name) => [...readFileSync(join(folder, name), 'utf8').matchAll(THROWN_WORD)])
      .map(([, word]) => word)
  })
  // Shows that the search finds something. With an empty list the next check would pass without
  // having tested a word.
  expect(thrown).toContain('folder_limit')
  expect(thrown.filter((word) => ipcErrorCode(new Error(word)) !== word)).toEqual([])
})

test('the drain waits for what runs and for what begins meanwhile', async () => {
  const order: string[] = []
  let answerFirst = () => {}
  let answerSecond = () => {}
  // The action runs within the call itself, so `answerFirst` is already the real `resolve` on the
  // next line.
  void runIpcHandler(logger, 'chat.get', () => new Promise<void>((resolve) => (answerFirst = resolve)))
  const drained = drainIpcHandlers().then(() => order.push('drained'))

  // Begins after the drain has taken its first look at the running requests, so only the repeated
  // look in its loop can find it.
  void runIpcHandler(logger, 'chat.list', () => new Promise<void>((resolve) => (answerSecond = resolve)))
  answerFirst()
  // Lets all pending promise steps run. A drain that waited for the first request alone would put
  // `drained` into the list here.
  await new Promise(setImmediate)
  order.push('second answers')
  answerSecond()
  await drained
  expect(order).toEqual(['second answers', 'drained'])
})

test.each(['attachments.pick', 'chat.answerImages', 'shell.open'])(
  'the drain does not wait for %s',
  async (channel) => {
    let answer = () => {}
    const running = runIpcHandler(logger, channel, () => new Promise<void>((resolve) => (answer = resolve)))
    // The drain has only promise steps to take when nothing holds it, and those come before
    // `setImmediate`. If it waited for this channel, the race would give `still waits`.
    const nextTurn = new Promise((resolve) => setImmediate(resolve, 'still waits'))
    expect(await Promise.race([drainIpcHandlers(), nextTurn])).toBeUndefined()
    answer()
    await running
  },
)

const PAGE = '/Applications/My App/renderer/index.html'
const UNTRUSTED = 'IPC rejected: untrusted sender'

// For a file, the query and the fragment do not count and `%20` is decoded, but an encoded slash
// or a foreign host is refused. Port 80 is the default of `http:`, so the parsed address has an
// empty port, just like one without a port.
test.each([
  [undefined, 'IPC rejected: missing sender frame'],
  ['', 'IPC rejected: missing sender frame'],
  ['not an address', 'IPC rejected: invalid sender URL'],
  ['file:///Applications/My%20App/renderer/index.html?kestrane-theme=dark#a', null],
  ['file:///Applications/My%20App/renderer/other.html', UNTRUSTED],
  ['file://elsewhere/Applications/My%20App/renderer/index.html', UNTRUSTED],
  ['file:///Applications/My%20App%2Frenderer/index.html', UNTRUSTED],
  ['http://localhost:5173/', null],
  ['http://localhost/', UNTRUSTED],
  ['http://localhost:80/', UNTRUSTED],
  ['https://localhost:5173/', UNTRUSTED],
  ['http://127.0.0.1:5173/', UNTRUSTED],
  ['http://localhost.example.org:5173/', UNTRUSTED],
  ['about:blank', UNTRUSTED],
])('the sender %s: %s', (sender, refusal) => {
  const check = () => assertTrustedSenderFrame(sender, PAGE)
  if (refusal === null) expect(check).not.toThrow()
  else expect(check).toThrow(refusal)
})

test('a run allows only the development pages it can have', () => {
  const sender = 'http://localhost:5173/index.html'
  const allowed = { packaged: false, pageServer: 'http://localhost:5173' }
  expect(() => assertTrustedSenderFrame(sender, PAGE, allowed)).not.toThrow()
  // The same sender is refused for three reasons: a packaged run has no development pages, another
  // port is another origin, and a server address that cannot be parsed matches nothing.
  for (const development of [
    { packaged: true },
    { packaged: false, pageServer: 'http://localhost:5174' },
    { packaged: false, pageServer: 'nonsense' },
  ]) {
    expect(() => assertTrustedSenderFrame(sender, PAGE, development)).toThrow(UNTRUSTED)
  }
})
