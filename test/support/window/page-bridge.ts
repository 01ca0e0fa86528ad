/**
 * The main process as a component test plays it. To be called at the top of a test file:
 *
 *     const main = bridgeUnderTest()
 *     main.answer('settings.get', ({ key }) => stored[key])
 *     const saves = main.hold('settings.set')
 *     await saves.fail()
 *     expect(main.sent('settings.set')).toEqual([{ key: 'chatWebSources', value: false }])
 *
 * A request that nothing answers fails. After each test the page is emptied and all of this is forgotten.
 */
import { act, cleanup, configure } from '@testing-library/react'
import { afterEach, beforeEach } from 'vitest'
import type { IpcAnswers } from '../../../src/shared/ipc/answer-types'
import type { IpcInvokeChannel, IpcPushChannel } from '../../../src/shared/ipc/channels'
import { sanitizeIpcError } from '../../../src/shared/ipc/failure'
import type { IpcInputs } from '../../../src/shared/ipc/inputs'
import type { IpcPushes } from '../../../src/shared/ipc/pushes'
import { BRIDGE_NAME } from '../../../src/shared/product'
import { PATIENCE_MS } from '../patience'

configure({ asyncUtilTimeout: PATIENCE_MS })

/** Requests that wait for the test. Each call settles one of them, the oldest unless another place is named. */
type HeldRequests<Answer> = {
  answer(answer: Answer, place?: number): Promise<void>
  fail(code?: string, place?: number): Promise<void>
}

type BridgeUnderTest = {
  /** What the handler throws reaches the page as the real bridge would hand it on. */
  answer<Channel extends IpcInvokeChannel>(
    channel: Channel,
    handler: (input: IpcInputs[Channel]) => IpcAnswers[Channel] | Promise<IpcAnswers[Channel]>,
  ): void
  fail(channel: IpcInvokeChannel, code?: string): void
  hold<Channel extends IpcInvokeChannel>(channel: Channel): HeldRequests<IpcAnswers[Channel]>
  push<Channel extends IpcPushChannel>(channel: Channel, payload: IpcPushes[Channel]): Promise<void>
  /** The inputs of all requests on the channel so far. */
  sent(channel: IpcInvokeChannel): readonly unknown[]
}

export function bridgeUnderTest(): BridgeUnderTest {
  const handlers = new Map<string, (input: never) => unknown>()
  const listeners = new Set<{ readonly channel: string; readonly hear: (payload: unknown) => void }>()
  let requests: { readonly channel: string; readonly input: unknown }[] = []

  const bridge = {
    async invoke(channel: string, input: never) {
      requests.push({ channel, input: structuredClone(input) })
      try {
        const handler = handlers.get(channel)
        if (handler === undefined) throw new Error('Unanswered')
        return await handler(input)
      } catch (reason) {
        throw sanitizeIpcError(reason, document.documentElement.lang)
      }
    },
    on(channel: string, hear: (payload: unknown) => void) {
      const listener = { channel, hear }
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    pathForFile: () => '',
  }

  beforeEach(() => {
    // A new object, since the page remembers its subscriptions for each bridge.
    Reflect.set(globalThis, BRIDGE_NAME, { ...bridge })
    Reflect.set(globalThis, 'IS_REACT_ACT_ENVIRONMENT', true)
  })
  afterEach(() => {
    cleanup()
    handlers.clear()
    listeners.clear()
    requests = []
  })

  return {
    answer: (channel, handler) => void handlers.set(channel, handler),
    fail: (channel, code) => void handlers.set(channel, () => Promise.reject(new Error(code))),
    hold(channel) {
      const waiting: { resolve(answer: unknown): void; reject(reason: unknown): void }[] = []
      handlers.set(channel, () => new Promise((resolve, reject) => waiting.push({ resolve, reject })))
      const take = (place = 0) => {
        const [request] = waiting.splice(place, 1)
        if (request === undefined) throw new Error(`No request waits on "${channel}"`)
        return request
      }
      return {
        answer: (answer, place) => act(async () => take(place).resolve(answer)),
        fail: (code, place) => act(async () => take(place).reject(new Error(code))),
      }
    },
    push: (channel, payload) =>
      act(async () => {
        for (const listener of [...listeners]) if (listener.channel === channel) listener.hear(payload)
      }),
    sent: (channel) => requests.filter((each) => each.channel === channel).map(({ input }) => input),
  }
}
