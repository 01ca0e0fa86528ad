import { randomUUID } from 'node:crypto'
import { chmodSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { storeQuestions } from '../../test/support/app/stored-library'
import { bareView } from '../../test/support/questions/question-view'
import { loadFrame, settle } from '../../test/support/shell/frame'
import type { StandInOptions } from '../../test/support/shell/stand-in-shell'
import { CHAT_STALL_MESSAGE } from './observe/log-guards'

const VIEW = bareView()
const WAITING = {
  kind: 'waiting',
  questionId: 'q1',
  slot: 'A',
  questionVersion: 1,
  phase: 'initial',
  call: 1,
  ms: 500,
  at: 1,
} as const

async function load(options: StandInOptions = {}) {
  const frame = await loadFrame(async () => {
    const { currentServices } = await import('./state')
    const { chatStopStalled, getServices } = await import('./services')
    const { SyncHost } = await import('../sync/host/sync-host')
    return { chatStopStalled, currentServices, getServices, SyncHost }
  }, options)
  // currentServices gives null when a test fails before the services are built, so the logger is
  // closed only if there is one.
  onTestFinished(async () => {
    await frame.currentServices()?.closeLogger()
  })
  return frame
}

test('the services are built once, when the application is ready, and not kept unless all were made', async () => {
  const { stand, getServices, currentServices } = await load({ ready: false })
  expect(getServices).toThrow('initialised application')
  stand.becomeReady()
  const folderModule = await import('./data/folders/folder-service')
  // Fails once and then falls back to the real factory, so one test sees a broken build and a good
  // one. The call before readiness came before this spy: the two calls counted below are the
  // failed build and the good one, and the repeated getServices adds none.
  const createFolderService = vi.spyOn(folderModule, 'createFolderService').mockImplementationOnce(() => {
    throw new Error('no folder')
  })
  expect(getServices).toThrow('no folder')
  expect(currentServices()).toBeNull()

  const services = getServices()
  expect(getServices()).toBe(services)
  expect(createFolderService).toHaveBeenCalledTimes(2)
  expect(currentServices()).toBe(services)
})

test('what the chat service pushes reaches every window, and sync learns of what was written and filed', async () => {
  const { stand, getServices, SyncHost } = await load()
  const createChatService = vi.spyOn(await import('../core/chat/service/chat-service'), 'createChatService')
  // Both sync methods are stubbed, so nothing is really synced; only the calls and their arguments
  // matter.
  const onLocalPersist = vi.spyOn(SyncHost.prototype, 'onLocalPersist').mockReturnValue()
  const onLocalFolders = vi.spyOn(SyncHost.prototype, 'onLocalFolders').mockReturnValue()
  const { folders } = getServices()
  folders.create('Work')
  expect(onLocalFolders).toHaveBeenCalledOnce()
  // The push function is taken from the dependencies that the chat service was created with, so
  // the test can speak in its place.
  const push = createChatService.mock.lastCall?.[0].push
  if (push === undefined) throw new Error('no chat service')
  for (let opened = 0; opened < 3; opened += 1) stand.openWindow()
  stand.windows[0]?.close()

  // Two views that reach the windows but are not reported to sync: one run ends with
  // storage_unavailable, the other view carries a disk_full failure. Of the four pushes only the
  // plain view counts as committed; the stream event does not either.
  const run = { ...VIEW.run, status: 'interrupted', notResumableReason: 'storage_unavailable' } as const
  const unsaved = { questionId: 'q1', view: { ...VIEW, run } }
  const failure = { reason: 'disk_full', slots: [], detail: '' } as const
  const withoutRoom = { questionId: 'q1', view: { ...VIEW, failure } }
  push('chat.stream', WAITING)
  push('chat.updated', { questionId: 'q1', view: VIEW })
  push('chat.updated', unsaved)
  push('chat.updated', withoutRoom)
  const pushes = [
    { channel: 'chat.stream', payload: WAITING },
    { channel: 'chat.updated', payload: { questionId: 'q1', view: VIEW } },
    { channel: 'chat.updated', payload: unsaved },
    { channel: 'chat.updated', payload: withoutRoom },
  ]
  expect(stand.windows.map((window) => window.pushes)).toEqual([[], pushes, pushes])
  expect(onLocalPersist.mock.calls).toEqual([['q1', 'committed']])
})

test('what sync writes is in the list at once', async () => {
  const { getServices } = await load()
  // Spied on without a replacement, so its first result is the real library made during the build,
  // and the test can write to it as sync would.
  const storeLibrary = vi.spyOn(await import('../sync/host/joints/library'), 'storeLibrary')
  const { chat } = getServices()
  const questionId = randomUUID()
  storeLibrary.mock.results[0]?.value.write({ ...VIEW, questionId })
  expect(await chat.listPage({ limit: 9 })).toMatchObject({ items: [{ questionId }] })
})

test('new models are looked for and offered, a name from the phone is kept, and a run that outlived the stop is known', async () => {
  const { stand, chatStopStalled, getServices, SyncHost } = await load()
  const createChatService = vi.spyOn(await import('../core/chat/service/chat-service'), 'createChatService')
  const discoveryModule = await import('../core/seats/discovery/model-discovery')
  // Held before the spy replaces it, so that the replacement can call the real factory without
  // calling itself.
  const { createModelDiscovery } = discoveryModule
  const [start, catalogModels] = [vi.fn(() => () => {}), () => ['new-model']]
  const discovery = vi
    .spyOn(discoveryModule, 'createModelDiscovery')
    .mockImplementation((deps) => ({ ...createModelDiscovery(deps), start, catalogModels }))
  const unlock = vi.spyOn(stand.shell.encryption, 'unlock')
  vi.spyOn(SyncHost.prototype, 'keptTitle').mockReturnValue('Typed')
  getServices()
  const chatDeps = createChatService.mock.lastCall?.[0]
  expect(start).toHaveBeenCalledOnce()
  // Asking for a key goes through the shell's encryption. The spy has watched since before the
  // build, so the single call covers both.
  await discovery.mock.lastCall?.[0].key('openai')
  expect(unlock).toHaveBeenCalledOnce()
  expect(chatDeps?.catalogModels?.('openai', 'api')).toEqual(['new-model'])
  expect(chatDeps?.keptTitle?.(VIEW)).toBe('Typed')
  expect(chatStopStalled()).toBe(false)
  // The log line itself is the signal: once the chat service logs the stall message,
  // chatStopStalled answers true.
  chatDeps?.log(CHAT_STALL_MESSAGE)
  expect(chatStopStalled()).toBe(true)
})

test('a request meets the check of consent before that of the owning device', async () => {
  const { getServices, SyncHost } = await load()
  const chatModule = await import('../core/chat/service/chat-service')
  const { createChatService } = chatModule
  vi.spyOn(chatModule, 'createChatService').mockImplementation((deps, index) => ({
    ...createChatService(deps, index),
    // Nothing stored q1 in this test; answering with VIEW gives the checks a question to judge.
    get: () => VIEW,
  }))
  // Foreign from the start, so both checks have a reason to refuse the first request, and its
  // error tells which of them came first.
  vi.spyOn(SyncHost.prototype, 'isForeign').mockReturnValue(true)
  const { chat, consent } = getServices()
  await expect(chat.interject('q1', 'more', 'soft', [])).rejects.toThrow('CONSENT_REQUIRED')
  const { copyVersion } = consent.status({})
  // Consent is given under the copy version that status reports, for both providers. With that
  // check passed, the same request meets the second refusal.
  for (const provider of ['anthropic', 'openai'] as const) consent.accept({ provider, copyVersion, epoch: 0 })
  await expect(chat.interject('q1', 'more', 'soft', [])).rejects.toThrow('foreign_owned')
})

test('the list index is closed once sync has stopped, which nobody waits for', async () => {
  const { getServices } = await load()
  const order: string[] = []
  const indexModule = await import('./data/index/open-chat-db')
  const { openChatDb } = indexModule
  // Wraps the real index so that closing it leaves a trace in the order.
  vi.spyOn(indexModule, 'openChatDb').mockImplementation((deps) => {
    const { handle } = openChatDb(deps)
    if (handle === null) throw new Error('no index')
    const close = () => {
      handle.close()
      order.push('index closed')
    }
    return { state: 'ok', handle: { ...handle, close } }
  })
  const bridgeModule = await import('../sync/helper/sync-bridge')
  const { createSyncBridge } = bridgeModule
  vi.spyOn(bridgeModule, 'createSyncBridge').mockImplementation((options) => ({
    ...createSyncBridge(options),
    // The wait puts the callback after closeChatDb has returned; without it, 'index closed' could
    // come before 'returned'. The error is thrown after the callback, so the index is closed
    // although the disposal fails, and since nobody awaits that failure it has to end in the log.
    dispose: async () => {
      await settle(1)
      options.afterHostStopped?.()
      throw new Error('no helper')
    },
  }))
  const { closeChatDb, logger } = getServices()
  const info = vi.spyOn(logger, 'info')
  closeChatDb()
  order.push('returned')
  await settle()
  expect(order).toEqual(['returned', 'index closed'])
  expect(info).toHaveBeenCalledWith({ error: 'Error: no helper' }, 'sync shutdown failed')
})

test('a run whose index file is damaged lists its questions all the same, and leaves the file alone', async () => {
  const { stand, getServices } = await load()
  const userData = stand.shell.app.folder('userData')
  // Only the side file is written, with bytes that are no SQLite log, and no main index file
  // beside it.
  const sideFile = join(userData, 'chat-index.sqlite3-wal')
  writeFileSync(sideFile, 'damaged')
  storeQuestions(userData, [{}, {}])
  // Loosened after the questions are stored, so that the 0700 below shows that building the
  // services tightens the folder again.
  chmodSync(join(userData, 'chat'), 0o755)
  const { chat } = getServices()
  expect(statSync(join(userData, 'chat')).mode & 0o777).toBe(0o700)
  // The first page comes back empty but says that it is incomplete. The list fills in the
  // background, so the total of 2 is polled for.
  expect(await chat.listPage({ limit: 9 })).toMatchObject({ items: [], indexing: true, incomplete: true })
  await expect.poll(() => chat.listPage({ limit: 9 })).toMatchObject({ total: 2, indexing: false })
  // The list filled without a new index file being put beside the damaged one, whose bytes are
  // unchanged.
  expect(readdirSync(userData)).not.toContain('chat-index.sqlite3')
  expect(readFileSync(sideFile, 'utf8')).toBe('damaged')
})
