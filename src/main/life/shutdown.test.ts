/*
 * Starts the whole application in a test frame, sends it quit requests and checks how the shutdown
 * runs. `running` brings the application up with some chat methods replaced, so that a test can
 * make one step hang or fail. The results are then read from the frame's counts of quits and exits
 * and from the spied log calls. The clock is faked, so the wall timer fires only when a test moves
 * time on.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { eventually } from '../../../test/support/eventually'
import { loadFrame, settle } from '../../../test/support/shell/frame'
import type { ChatService } from '../../core/chat/service/chat-operations'

// The shutdown never disarms its wall timer, so with real timers it would still be pending after a
// test. `setImmediate` is not faked, because each traced step begins on a later turn of the event
// loop.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})

afterEach(() => {
  vi.useRealTimers()
})

/** The running application with a chat service of the test's own, and what its log was told. */
async function running(chat: Partial<ChatService> = {}) {
  const frame = await loadFrame(async () => {
    const { startMain } = await import('../startup')
    const { currentServices } = await import('../state')
    await import('../opening')
    const { showWindowMessageBox } = await import('../window/dialogs')
    // The real one reads the disk, which takes no fixed number of turns.
    vi.spyOn(await import('../data/wiring'), 'recoverPendingClear').mockResolvedValue({ status: 'none' })
    const chatModule = await import('../../core/chat/service/chat-service')
    // Taken out before the spy is set; otherwise the mock below would call itself without end.
    const { createChatService } = chatModule
    // The service is a real one on which only the methods in `chat` are overwritten. The spy must
    // stand before `startMain`, which leads to the building of the services.
    vi.spyOn(chatModule, 'createChatService').mockImplementation((deps, index) =>
      Object.assign(createChatService(deps, index), chat),
    )
    startMain({ observed: false })
    await vi.dynamicImportSettled()
    await settle()
    return { services: currentServices(), showWindowMessageBox }
  })
  const { services } = frame
  if (services === null) throw new Error('no services')
  // Spied on only after the startup, so the tests see no records from before this point.
  const info = vi.spyOn(services.logger, 'info')
  const error = vi.spyOn(services.logger, 'error')
  onTestFinished(() => services.closeLogger())
  return { ...frame, services, info, error }
}

/**
 * Finds the first call that passed a record and then this message. A call with the message alone
 * has it in first place and is not found, so the answer is undefined.
 */
function recordOf(log: { mock: { calls: unknown[][] } }, message: string): unknown {
  return log.mock.calls.find((call) => call[1] === message)?.[0]
}

test('the first quit request is held back until everything is written, further ones are absorbed', async () => {
  // Replaced once `dispose` runs, which happens on a later turn than the quit request. Called
  // before that, it would do nothing and the chat step would stay open.
  let stopped = () => {}
  const { stand, stderr, services, info, showWindowMessageBox } = await running({
    dispose: () =>
      new Promise((resolve) => {
        stopped = resolve
      }),
  })
  const closeChatDb = vi.spyOn(services, 'closeChatDb')
  // The box is never answered, so it is still open when the quit comes and is counted as one
  // cancelled sheet.
  stand.answers.messageBox = () => new Promise(() => {})
  void showWindowMessageBox(stand.openWindow(), { message: 'Sure?', buttons: ['Clear', 'Keep'] })
  expect(stand.requestQuit()).toBe(true)
  // The shutdown has started but is not complete, so this request is held back too and starts no
  // second run; `closeChatDb` is therefore called just once in the end.
  expect(stand.requestQuit()).toBe(true)
  // The handlers are removed within the first request itself, before any step runs.
  expect(stand.handlers.size).toBe(0)
  await settle()
  expect(stand.calls.quits).toBe(0)
  // The steps run one after the other, so the index stays open as long as the chat step hangs.
  expect(closeChatDb).not.toHaveBeenCalled()

  stopped()
  await eventually(() => expect(stand.calls.quits).toBe(1))
  expect(recordOf(info, 'shutdown cancelled open message boxes')).toEqual({ cancelledSheets: 1 })
  // `loggerClose` is not among them, since the summary is logged before that step begins.
  const steps = [{ step: 'chat' }, { step: 'chatIndex' }, { step: 'ipcDrain' }]
  expect(recordOf(info, 'app shutdown steps')).toMatchObject({ steps, unfinished: [] })
  expect(stand.requestQuit()).toBe(false)
  expect(closeChatDb).toHaveBeenCalledOnce()
  services.logger.info('after the log has closed')
  expect(stderr.at(-1)).toContain('after the log has closed')
})

test('a step that fails is logged, and the next ones run', async () => {
  const { stand, error, info } = await running({
    // Thrown synchronously, yet it fails only this step, because the trace calls the work inside
    // its own `try`.
    dispose: () => {
      throw new Error('disk full')
    },
  })
  stand.requestQuit()
  await eventually(() => expect(stand.calls.quits).toBe(1))
  expect(error).toHaveBeenCalledWith('chat shutdown failed')
  // The array must match in length, so the two empty objects demand that two more steps ended.
  expect(recordOf(info, 'app shutdown steps')).toMatchObject({
    steps: [{ step: 'chat', failed: true }, {}, {}],
  })
})

test('a request that never ends is named in the log, and the process ends all the same', async () => {
  const { stand, error, services } = await running({ list: () => new Promise(() => {}) })
  const page = `file://${stand.windows[0]?.loads[0]?.target}`
  void stand.request('chat.list', {}, { senderUrl: page })
  // Lets the request get under way before the quit removes the handlers, so that the drain has
  // something to wait for.
  await settle()
  stand.requestQuit()
  await settle()
  expect(stand.calls.quits).toBe(0)

  const flush = vi.spyOn(services.logger, 'flush')
  // Reaches the wall timeout exactly. The timer's callback runs within this call, so its effects
  // can be checked at once.
  vi.advanceTimersByTime(16_000)
  expect(recordOf(error, 'app shutdown timed out; forcing process exit')).toMatchObject({
    timeoutMs: 16_000,
    shutdownSettled: false,
    steps: [{ step: 'chat' }, { step: 'chatIndex' }],
    unfinished: [{ step: 'ipcDrain' }],
  })
  expect(flush).toHaveBeenCalled()
  expect(stand.calls.quits).toBe(1)
  expect(stand.requestQuit()).toBe(false)
  // The forced way first asks to quit; the hard exit follows only after the grace of 250 ms.
  expect(stand.calls.exits).toEqual([])
  vi.advanceTimersByTime(250)
  expect(stand.calls.exits).toEqual([0])
})

test('a quit ends the programs that are reading files, and no other begins', async () => {
  const { stand } = await running()
  const { readerTools } = await import('../chat/reader-access')
  const { runner } = await readerTools()
  // The child's interval keeps it running, so it does not end by itself during the test.
  const wait = {
    executable: process.execPath,
    args: ['-e', 'setInterval(() => {}, 1_000)'],
    timeoutMs: 60_000,
  }
  const reading = runner(wait)
  stand.requestQuit()
  expect(await reading).toMatchObject({ cancelled: true })
  // A run asked for after the quit is answered as cancelled too, with no time spent.
  expect(await runner(wait)).toMatchObject({ cancelled: true, durationMs: 0 })
})
