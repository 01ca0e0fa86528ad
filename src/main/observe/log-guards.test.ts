/*
 * Sends messages through each guard into a list and checks what arrives there, what is thrown and
 * what the watch remembers.
 */
import { expect, test } from 'vitest'
import { createChatStallWatch, withSweepBrake } from './log-guards'

test('a sweep that fails a third time is stopped; its later failures are not logged', () => {
  const logged: string[] = []
  const log = withSweepBrake((message) => void logged.push(message))
  const failed = 'chat list index sweep slice failed'
  log(failed)
  log(failed)
  // The limit defaults to 3: the third call still logs its record and then throws, while the
  // fourth throws without logging. That is why the message is expected three times, not four.
  for (const _slice of [3, 4]) expect(() => log(failed)).toThrow('chat_index_sweep_brake')
  log('another message')
  expect(logged).toEqual([failed, failed, failed, 'another message'])
})

test('a chat service that once gave up waiting counts as stalled for good', () => {
  const logged: unknown[] = []
  const watch = createChatStallWatch()
  const log = watch.wrap((...record) => void logged.push(record))
  log('chat dispose')
  expect(watch.stalled()).toBe(false)
  log('chat dispose stopped waiting for a run', { questionId: 'q1' })
  log('chat dispose')
  expect(watch.stalled()).toBe(true)
  expect(logged[1]).toEqual(['chat dispose stopped waiting for a run', { questionId: 'q1' }])
})
