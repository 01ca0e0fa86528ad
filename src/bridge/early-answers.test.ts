import { expect, test, vi } from 'vitest'
import { withEarlyAnswers } from './early-answers'

test('an early answer serves every equal request until the page has loaded, and no other', async () => {
  // The number in an answer tells which call made it: 1 is the early one, while 2 and 3 prove that
  // the request was passed on.
  let count = 0
  const ask = vi.fn(async (channel: string) => `${channel} ${++count}`)
  const { invoke, over } = withEarlyAnswers(ask, [['chat.listPage', { limit: 100 }]])
  expect(ask).toHaveBeenCalledTimes(1)
  expect(await invoke('chat.listPage', { limit: 100 })).toBe('chat.listPage 1')
  expect(await invoke('chat.listPage', { limit: 100 })).toBe('chat.listPage 1')
  expect(await invoke('chat.listPage', { limit: 50 })).toBe('chat.listPage 2')
  over()
  expect(await invoke('chat.listPage', { limit: 100 })).toBe('chat.listPage 3')
})

test('an early request that fails is told to whoever asks the same', async () => {
  const { invoke } = withEarlyAnswers(() => Promise.reject(new Error('no index')), [['chat.seats', {}]])
  await expect(invoke('chat.seats', {})).rejects.toThrow('no index')
})
