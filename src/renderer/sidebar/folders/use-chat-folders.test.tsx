/*
 * Drives the `useChatFolders` hook against a bridge whose replies are set by channel: answered,
 * held open or failed. The tests compare two things, the folder state that the hook shows and the
 * requests that reached the bridge. `mounted` lets the first folder read finish, so that a count
 * of `chat.folderList` starts at one.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import { FOLDERS_CHANGED_ID, type FolderListView } from '../../../shared/library'
import { useChatFolders } from './use-chat-folders'

const main = bridgeUnderTest()
// One test switches to fake timers; left on, they would stop the clock for the tests after it.
afterEach(() => vi.useRealTimers())

const HOUSE = { id: 'house', name: 'House', sortOrder: 0, collapsed: false }
/**
 * `q2` points to a folder that is not listed, and the hook is expected to leave it out of
 * `assignments`.
 */
const LISTED: FolderListView = { degraded: null, folders: [HOUSE], assignments: { q1: 'house', q2: 'lost' } }

async function mounted(view = LISTED) {
  main.answer('chat.folderList', () => view)
  const { result } = renderHook(useChatFolders)
  await act(async () => {})
  // `now` is a function because each render replaces `result.current`.
  return { now: () => result.current, actions: result.current.actions }
}

test('an edit shows at once, no read lands before its reply, and a refusal undoes it', async () => {
  const { now, actions } = await mounted()
  const deletes = main.hold('chat.folderDelete')
  // The promise travels inside an object: returned bare it would be awaited by `act`, which would
  // hang on the held reply.
  const { result } = await act(async () => ({ result: actions.remove('house') }))
  await act(async () => window.dispatchEvent(new Event('focus')))
  expect([now().folders, now().assignments, main.sent('chat.folderList').length]).toEqual([[], {}, 1])

  // With reads failing from here, the old folders can return only by the undo.
  main.fail('chat.folderList')
  await deletes.fail('folders_format_newer')
  expect(await result).toEqual({ ok: false, code: 'folders_format_newer' })
  expect([now().status, now().assignments]).toEqual(['ready', { q1: { folderId: 'house' } }])
})

test('a long move goes in batches, and keeps those that were confirmed', async () => {
  const { now, actions } = await mounted()
  const ids = Array.from({ length: 2500 }, (_, index) => `many${index}`)
  const moves = main.hold('chat.folderMove')
  main.fail('chat.folderList')
  await act(async () => void actions.move([...ids, ...ids], 'house'))
  // The ids are passed twice but count once: 2500 of them and `q1`, which was there already.
  expect(now().counts.get('house')).toBe(2501)
  await moves.answer({ moved: 1000 })
  await moves.answer({ moved: 1000 })
  await moves.fail()
  // Two confirmed batches of 1000 stay, with `q1`; the last 500 are taken back.
  expect(now().counts.get('house')).toBe(2001)
  expect(main.sent('chat.folderMove').at(-1)).toEqual({ questionIds: ids.slice(2000), folderId: 'house' })
})

test.each([
  ['at once', 0],
  ['at a later try', 2],
])(
  'a create whose reply was lost is settled by reading %s, never by a second folder',
  async (_, blindTries) => {
    const { actions } = await mounted()
    main.fail('chat.folderCreate')
    main.fail('chat.folderList')
    for (let count = 0; count < blindTries; count += 1) {
      expect(await act(() => actions.create('House'))).toEqual({ ok: false })
    }
    // The new folder bears the same name as one already known, so only its id tells which one the
    // lost create made.
    main.answer('chat.folderList', () => ({ ...LISTED, folders: [HOUSE, { ...HOUSE, id: 'second' }] }))
    expect(await act(() => actions.create(' House '))).toMatchObject({ ok: true, folder: { id: 'second' } })
    expect(main.sent('chat.folderCreate')).toEqual([{ name: 'House' }])
  },
)

test("a burst of the cloud's changes gives one read, which brings no forgotten question back", async () => {
  const { now, actions } = await mounted()
  vi.useFakeTimers()
  act(() => void expect(actions.forget('q1')).toBe(true))
  for (const questionId of [FOLDERS_CHANGED_ID, FOLDERS_CHANGED_ID, 'q9']) {
    await main.push('chat.updated', { questionId, view: null })
    await act(() => vi.advanceTimersByTimeAsync(130))
  }
  // Two reads are the one at mounting and one for the burst. The reply still files `q1` under the
  // house, yet it stays out.
  expect([main.sent('chat.folderList').length, now().assignments]).toEqual([2, {}])
})
