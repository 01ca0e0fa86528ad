/*
 * Runs the guard over a fake chat, with `theirs` as the only foreign id. The fake records what
 * reaches it, so the tests can tell a call that was refused beforehand from one that the chat
 * itself failed.
 */
import { expect, test, vi } from 'vitest'
import type { ChatService } from '../../../core/chat/service/chat-operations'
import { guardForeign } from './foreign-guard'

class Chat {
  readonly #removed: string[] = []

  /**
   * `degraded` has to be there: without it, an unreadable question keeps `state_unreadable` even
   * when it is foreign.
   */
  get = vi.fn(() => ({ run: { notResumableReason: 'state_unreadable' }, degraded: {} }))
  stop = vi.fn(() => ({ stopped: true }))
  interject = vi.fn(async () => ({ messageId: 'u1', questionVersion: 2 }))
  interruptNow = vi.fn(() => ({ escalated: true, reason: null }))

  /**
   * Uses a private field, so the guard must call it on this very instance; with any other `this`
   * it would reject.
   */
  async remove(questionId: string) {
    this.#removed.push(questionId)
    return { deleted: true }
  }

  removed() {
    return this.#removed
  }
}

function guarded(onLocalDelete: (questionId: string) => void = () => {}) {
  const chat = new Chat()
  const guard = guardForeign(chat as unknown as ChatService, {
    isForeign: (questionId) => questionId === 'theirs',
    onLocalDelete,
  })
  return { chat, guard }
}

test('a question of another device can be read, stopped and deleted, but not run', async () => {
  const { chat, guard } = guarded()
  expect(guard.get('theirs')?.run).toMatchObject({ resumable: false, notResumableReason: 'other_device' })
  expect(guard.get('mine')?.run.notResumableReason).toBe('state_unreadable')
  expect(guard.stop('theirs')).toEqual({ stopped: true })
  await expect(guard.remove('theirs')).resolves.toEqual({ deleted: true })

  // `interruptNow` throws in the call itself, while `interject` is async and rejects.
  expect(() => guard.interruptNow('theirs')).toThrow('foreign_owned')
  await expect(guard.interject('theirs', 'more', 'soft', [])).rejects.toThrow('foreign_owned')
  expect(chat.interject).not.toHaveBeenCalled()

  await guard.interject('mine', 'more', 'soft', [])
  expect(chat.interject).toHaveBeenCalledWith('mine', 'more', 'soft', [])
})

test('nothing is removed when the deletion could not be recorded', async () => {
  // The guard records a deletion before it removes anything, so this throw keeps `chat.remove`
  // from being reached.
  const { chat, guard } = guarded(() => {
    throw new Error('sync_stopped')
  })
  await expect(guard.remove('mine')).rejects.toThrow('sync_stopped')
  expect(chat.removed()).toEqual([])
})
