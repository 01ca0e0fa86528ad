/*
 * Puts the window bridge on top of a fake shell and checks what the page gets back: answers,
 * cleaned failures, pushed payloads and file paths. bridgeOver builds both and hands out the
 * shell's listener list, so that a test can push a payload by calling the entries itself.
 */
import { expect, test, vi } from 'vitest'
import { createWindowBridge } from './window-bridge'

function bridgeOver(invoke: (channel: string, input: unknown) => Promise<unknown>, language = 'en') {
  const listeners: ((payload: unknown) => void)[] = []
  const on = (_channel: string, listener: (payload: unknown) => void) => {
    listeners.push(listener)
    return () => void listeners.splice(listeners.indexOf(listener), 1)
  }
  // It throws for every file, so the empty path in the last test can only come from the bridge's
  // own catch.
  const pathForFile = () => {
    throw new Error('no such file')
  }
  return { listeners, bridge: createWindowBridge({ invoke, on, pathForFile }, () => language) }
}

test('a request name that is not listed fails without anything being sent', async () => {
  const invoke = vi.fn(async () => 'answer')
  const { bridge } = bridgeOver(invoke)
  // Every plain object inherits `constructor`, so a bare property lookup in a table of channels
  // would let that name through.
  for (const channel of ['fs.read', 'constructor', 'chat.updated']) {
    await expect(bridge.invoke(channel, {})).rejects.toEqual({
      kind: 'app.ipc-failure',
      message: 'Something went wrong. Please try again.',
      code: 'IPC_CHANNEL_UNKNOWN',
    })
  }
  expect(invoke).not.toHaveBeenCalled()
  await expect(bridge.invoke('chat.list', {})).resolves.toBe('answer')
})

test('a refusal reaches the page in its language of the moment, without the text of the failure', async () => {
  // Electron wraps a failure of the main process in such a sentence; only the code at its end may
  // reach the page.
  const refuse = () =>
    Promise.reject(new Error("Error invoking remote method 'chat.ask': Error: CONSENT_REQUIRED"))
  await expect(bridgeOver(refuse, 'zh-CN').bridge.invoke('chat.ask', {})).rejects.toEqual({
    kind: 'app.ipc-failure',
    message: '还没有得到你的同意，没有发送任何内容。',
    code: 'CONSENT_REQUIRED',
  })
})

test('a listener subscribed twice is called twice, and each subscription ends by itself', () => {
  const { bridge, listeners } = bridgeOver(async () => undefined)
  const heard = vi.fn()
  const endFirst = bridge.on('consent.required', heard)
  bridge.on('consent.required', heard)
  // This takes out the first wrapper alone; the second stays in the list, so the payload below is
  // heard once.
  endFirst()
  for (const listener of listeners) listener({ providers: ['openai'] })
  expect(heard.mock.calls).toEqual([[{ providers: ['openai'] }]])
  expect(() => bridge.on('chat.list', heard)).toThrow('Unknown IPC push channel')
})

test('an object that is no dropped file has no path', () => {
  expect(bridgeOver(async () => undefined).bridge.pathForFile({})).toBe('')
})
