/*
 * Registers handlers through `ipc` and calls `answer` directly, with no page or browser between.
 * Whatever a handler throws has to come back as a `failure` result, since `answer` never rejects.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import { createRequestHandlers } from './requests'

class AttachmentError extends Error {
  /**
   * The failure text takes its kind from `name`, which a subclass inherits as 'Error' unless it
   * sets its own.
   */
  override name = 'AttachmentError'
}

const request = { senderUrl: 'file:///page.html', window: null }

test.each([
  ['an error', new Error('CHAT_CLOSED: done'), 'Error: CHAT_CLOSED: done'],
  ['an error of a kind of its own', new AttachmentError('too large'), 'AttachmentError: too large'],
  ['something that is no error', 'plain', 'plain'],
])('%s fails the request with its kind and message', async (_, thrown, text) => {
  const { ipc, answer } = createRequestHandlers()
  ipc.handle('chat.ask', () => Promise.reject(thrown))
  expect(await answer('chat.ask', request, null)).toEqual({
    kind: 'failure',
    text: `Error invoking remote method 'chat.ask': ${text}`,
  })
})

test('a failed schema check arrives as the JSON list of its issues alone', async () => {
  const { ipc, answer } = createRequestHandlers()
  // `parse` throws before there is any promise; the `try` around the call catches that as well as
  // a rejection. The error carries `issues`, so its message goes out without the kind in front,
  // and cutting off the channel's prefix leaves plain JSON.
  ipc.handle('chat.ask', (_, input) => z.strictObject({ text: z.string() }).parse(input))
  const failed = await answer('chat.ask', request, { text: 1 })
  const list = failed.kind === 'failure' ? failed.text.replace(/^.*?'chat\.ask': /, '') : ''
  expect(JSON.parse(list)).toEqual([expect.objectContaining({ path: ['text'] })])
})

test('a channel has one handler, and none once it was removed', async () => {
  const { ipc, answer } = createRequestHandlers()
  ipc.handle('a', () => 1)
  expect(() => ipc.handle('a', () => 2)).toThrow('already has a handler')
  expect(await answer('a', request, null)).toEqual({ kind: 'reply', value: 1 })
  ipc.removeHandler('a')
  // Removing a channel that has no handler does nothing, so the second call must not throw.
  ipc.removeHandler('a')
  expect(await answer('a', request, null)).toMatchObject({ kind: 'failure' })
})
