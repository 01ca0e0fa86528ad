import { expect, onTestFinished, test, vi } from 'vitest'
import { loadFrame, settle } from '../../test/support/frame'
import { bareView } from '../../test/support/question-view'
import type { StandInOptions } from '../../test/support/stand-in-shell'
import type { ChatServiceDeps } from '../core/chat/service/deps'
import type { ServiceMakers } from './makers'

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
    const { serviceMakers } = await import('./makers')
    const { currentServices } = await import('./state')
    const { getServices } = await import('./services')
    const build = (makers: Partial<ServiceMakers> = {}) => getServices({ ...serviceMakers, ...makers })
    return { serviceMakers, currentServices, build }
  }, options)
  onTestFinished(async () => {
    await frame.currentServices()?.closeLogger()
  })
  return frame
}

test('the services are built once, when the application is ready, and not kept unless all were made', async () => {
  const { stand, build, currentServices } = await load({ ready: false })
  expect(() => build()).toThrow('initialised application')
  stand.becomeReady()
  const broken = () => {
    throw new Error('no folder')
  }
  expect(() => build({ folderService: broken })).toThrow('no folder')
  expect(currentServices()).toBeNull()

  const services = build()
  expect(build({ folderService: broken })).toBe(services)
  expect(currentServices()).toBe(services)
})

test('what the chat service pushes reaches every window, and sync learns of what was written', async () => {
  const { stand, serviceMakers, build } = await load()
  let push: ChatServiceDeps['push'] = () => {}
  const onLocalPersist = vi.fn()
  build({
    chatService: (deps, index) => {
      push = deps.push
      return serviceMakers.chatService(deps, index)
    },
    syncHost: (deps) => Object.assign(serviceMakers.syncHost(deps), { onLocalPersist }),
  })
  for (let opened = 0; opened < 3; opened += 1) stand.openWindow()
  stand.windows[0]?.close()

  const run = { ...VIEW.run, status: 'interrupted', notResumableReason: 'storage_unavailable' } as const
  const unsaved = { questionId: 'q1', view: { ...VIEW, run } }
  push('chat.stream', WAITING)
  push('chat.updated', { questionId: 'q1', view: VIEW })
  push('chat.updated', unsaved)
  const pushes = [
    { channel: 'chat.stream', payload: WAITING },
    { channel: 'chat.updated', payload: { questionId: 'q1', view: VIEW } },
    { channel: 'chat.updated', payload: unsaved },
  ]
  expect(stand.windows.map((window) => window.pushes)).toEqual([[], pushes, pushes])
  expect(onLocalPersist.mock.calls).toEqual([['q1', 'committed']])
})

test('a request meets the check of consent before that of the owning device', async () => {
  const { serviceMakers, build } = await load()
  const { chat, consent } = build({
    chatService: (deps, index) => ({ ...serviceMakers.chatService(deps, index), get: () => VIEW }),
    syncHost: (deps) => Object.assign(serviceMakers.syncHost(deps), { isForeign: () => true }),
  })
  await expect(chat.interject('q1', 'more', 'soft', [])).rejects.toThrow('CONSENT_REQUIRED')
  const { copyVersion } = consent.status({})
  for (const provider of ['anthropic', 'openai'] as const) consent.accept({ provider, copyVersion, epoch: 0 })
  await expect(chat.interject('q1', 'more', 'soft', [])).rejects.toThrow('foreign_owned')
})

test('the list index is closed once sync has stopped, which nobody waits for', async () => {
  const { build, serviceMakers } = await load()
  const order: string[] = []
  const { closeChatDb, logger } = build({
    openChatDb: (deps) => {
      const { handle } = serviceMakers.openChatDb(deps)
      if (handle === null) throw new Error('no index')
      const close = () => {
        handle.close()
        order.push('index closed')
      }
      return { state: 'ok', handle: { ...handle, close } }
    },
    syncBridge: (options) => ({
      ...serviceMakers.syncBridge(options),
      dispose: async () => {
        await settle(1)
        options.afterHostStopped?.()
        throw new Error('no helper')
      },
    }),
  })
  const info = vi.spyOn(logger, 'info')
  closeChatDb()
  order.push('returned')
  await settle()
  expect(order).toEqual(['returned', 'index closed'])
  expect(info).toHaveBeenCalledWith({ error: 'Error: no helper' }, 'sync shutdown failed')
})
