/*
 * Runs the question list's hook against a scripted bridge and checks what it shows and how many
 * pages it asks for. `serve` answers from a numbered list, while `hold` leaves requests open so
 * that a test settles them in the order it picks. Time is faked, so debounced reloads and index
 * retries run only when `pass` moves the clock.
 */
import { act, renderHook } from '@testing-library/react'
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { bareView } from '../../../test/support/questions/question-view'
import { bridgeUnderTest } from '../../../test/support/window/page-bridge'
import type { ChatListItem, ChatListPage } from '../../shared/library'
import { chatListChanged, useChatList } from './chat-list'

const main = bridgeUnderTest()
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const requests = () => main.sent('chat.listPage').length

/** The higher the number, the older the question. */
function item(n: number): ChatListItem {
  const same = {
    title: 'A question',
    excerpt: '',
    tier: 'deep',
    web: 'on',
    status: 'committed',
    createdAt: 0,
    versionCount: 0,
  } as const
  return { questionId: `q${n}`, updatedAt: 10_000 - n, ...same }
}

function page(numbers: number[], more = false): ChatListPage {
  const last = item(numbers.at(-1) ?? 0)
  const next = more ? { next: { updatedAt: last.updatedAt, id: last.questionId } } : {}
  return { items: numbers.map(item), total: 0, indexing: false, ...next }
}

function serve(total: number, indexing = false) {
  main.answer('chat.listPage', ({ limit, before }) => {
    const from = before === undefined ? 0 : Number(before.id.slice(1)) + 1
    const numbers = Array.from({ length: Math.min(limit, total - from) }, (_, place) => from + place)
    return { ...page(numbers, from + limit < total), indexing }
  })
}

async function shown() {
  const hook = renderHook(useChatList)
  await pass()
  return { ...hook, ids: () => hook.result.current.items.map((each) => each.questionId) }
}

it('pages to the end, and reloads as many as are shown', async () => {
  serve(650)
  const { result } = await shown()
  // The seventh call sends nothing: the first load and six further pages reach the end, which
  // leaves no cursor. The reload then wants all 650 and splits them at the 500 that one request
  // may ask for.
  for (let more = 0; more < 7; more += 1) await act(async () => result.current.loadMore())
  expect([result.current.items.length, result.current.hasMore, requests()]).toEqual([650, false, 7])
  await act(async () => chatListChanged())
  expect(main.sent('chat.listPage').slice(7)).toMatchObject([{ limit: 500 }, { limit: 150 }])
})

it('lets the newest load win', async () => {
  const loads = main.hold('chat.listPage')
  const { ids } = await shown()
  act(chatListChanged)
  // Answers the second request first. The older one then comes back with an outdated generation,
  // so its `q1` is dropped.
  await loads.answer(page([2]), 1)
  await loads.answer(page([1]))
  expect(ids()).toEqual(['q2'])
})

it('keeps its items when a load fails, and tries again only when idle', async () => {
  serve(1)
  const { result, ids } = await shown()
  const loads = main.hold('chat.listPage')
  act(chatListChanged)
  // Ignored, since the reload is still open; hence only two requests are counted below.
  act(result.current.retry)
  await loads.fail()
  expect([result.current.failed, ids(), requests()]).toEqual([true, ['q0'], 2])
  act(result.current.retry)
  await loads.answer(page([]))
  expect(result.current.failed).toBe(false)
})

it('drops a further page that no longer joins the end of the list', async () => {
  serve(300)
  const { result } = await shown()
  const loads = main.hold('chat.listPage')
  act(chatListChanged)
  // This request takes `q99` as its cursor after the reload has raised the generation, so the
  // generation cannot outdate it. The reload then ends at `q98`, and only the comparison of
  // cursors drops `q100`, which would otherwise leave `q99` out.
  act(result.current.loadMore)
  await loads.answer(
    page(
      Array.from({ length: 100 }, (_, place) => place - 1),
      true,
    ),
  )
  await loads.answer(page([100], true))
  expect([result.current.items.at(-1)?.questionId, result.current.loadingMore]).toEqual(['q98', false])
})

it('patches a known question in place, and does nothing for a push that changes nothing', async () => {
  serve(3)
  const { result, ids } = await shown()
  const push = { questionId: 'q2', view: bareView({ updatedAt: 20_000 }) }
  await main.push('chat.updated', push)
  const patched = result.current
  await main.push('chat.updated', push)
  await pass(1000)
  expect([ids(), requests()]).toEqual([['q2', 'q0', 'q1'], 1])
  expect(result.current).toBe(patched)
})

it('keeps what was pushed during a load over its older pages, and looks again for what moved past them', async () => {
  serve(3)
  const { result, ids } = await shown()
  const loads = main.hold('chat.listPage')
  act(chatListChanged)
  // Two items are fewer than the load wants, so it asks for a second page and is still open when
  // both pushes arrive. Once it ends, `q1` gets its pushed time back, while `q2` is on neither
  // page and causes the fourth request.
  await loads.answer(page([0, 1], true))
  await main.push('chat.updated', { questionId: 'q1', view: bareView({ updatedAt: 20_000 }) })
  await main.push('chat.updated', { questionId: 'q2', view: bareView({ updatedAt: 30_000 }) })
  await loads.answer(page([]))
  expect([ids()[0], result.current.items[0]?.updatedAt]).toEqual(['q1', 20_000])
  await pass(300)
  expect(requests()).toBe(4)
})

it('reloads once for several unknown or removed questions, and never during a load', async () => {
  const loads = main.hold('chat.listPage')
  await shown()
  await main.push('chat.updated', { questionId: 'new', view: bareView() })
  await main.push('chat.updated', { questionId: 'q0', view: null })
  // The debounce runs out during the load, which only notes that another is due. The 300 ms are
  // counted afresh once the load ends.
  await pass(1000)
  await loads.answer(page([0]))
  await pass(299)
  expect(requests()).toBe(1)
  await pass(1)
  await loads.answer(page([0]))
  await pass(1000)
  expect(requests()).toBe(2)
})

it('asks five more times while the index is built, and starts over after it was done', async () => {
  serve(1, true)
  const { unmount } = await shown()
  for (const [taken, delay] of [2000, 4000, 8000, 16_000, 30_000].entries()) {
    await pass(delay - 1)
    expect(requests()).toBe(taken + 1)
    await pass(1)
  }
  await pass(100_000)
  expect(requests()).toBe(6)

  // A finished index sets the count of retries back, so the next unfinished one waits 2000 ms
  // again. These two loads and that retry bring six requests to nine; unmounting clears the 4000
  // ms timer.
  for (const indexing of [false, true]) {
    serve(1, indexing)
    await act(async () => chatListChanged())
  }
  await pass(2000)
  unmount()
  chatListChanged()
  await pass(100_000)
  expect(requests()).toBe(9)
})

// Strict mode follows, stops and follows again with the same store. Stopping outdates the first
// load, so the second must fill the list.
it('survives being mounted twice', async () => {
  serve(1)
  const { result } = renderHook(useChatList, { wrapper: StrictMode })
  await pass()
  expect(result.current).toMatchObject({ loaded: true, items: [item(0)] })
})
