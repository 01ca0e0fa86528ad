/*
 * Checks two hooks of the open question: the one that merges its first load with pushes and
 * events, and the one that shows a change of the web switch before it is saved. Requests are held
 * open, so each test decides whether a push, a change of id or a second save comes before an
 * answer.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { bareView } from '../../../../test/support/questions/question-view'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { ChatEngineEvent } from '../../../shared/question/events'
import { useChatWebSources } from './chat-choices'
import { useChatQuestion } from './chat-question'

const main = bridgeUnderTest()

it('prefers a push to the answer that comes after it', async () => {
  const gets = main.hold('chat.get')
  const { result } = renderHook(() => useChatQuestion('q1'))
  await main.push('chat.updated', { questionId: 'q1', view: bareView({ title: 'pushed' }) })
  // Neither a null view nor a push for another question replaces what is shown. The first push
  // already marked the view as pushed, so the late answer is dropped.
  await main.push('chat.updated', { questionId: 'q1', view: null })
  await main.push('chat.updated', { questionId: 'q2', view: bareView({ title: 'other' }) })
  await gets.answer(bareView({ title: 'answered' }))
  expect(result.current.view?.title).toBe('pushed')
})

it('never shows one question under the id of another', async () => {
  const gets = main.hold('chat.get')
  const seen = new Set<string>()
  const { result, rerender } = renderHook(
    (id: string) => {
      const state = useChatQuestion(id)
      // Noted on every render, so even the one between a new id and its effect would be caught
      // with the old view.
      if (state.view !== null) seen.add(`${id} ${state.view.questionId}`)
      return state
    },
    { initialProps: 'q1' },
  )
  await gets.answer(bareView())
  rerender('q2')
  rerender('q3')
  // This answers the request for `q2`, which was given up when the id became `q3`. The pushes for
  // `q1` are ignored too, so the null answer for `q3` alone decides the state.
  await gets.answer(bareView({ questionId: 'q2' }))
  const event = { type: 'stop_requested', questionVersion: 1, at: 0 } as const
  await main.push('chat.updated', { questionId: 'q1', view: bareView() })
  await main.push('chat.event', { questionId: 'q1', seq: 1, epoch: 'e', event })
  await gets.answer(null)
  expect([...seen]).toEqual(['q1 q1'])
  expect(result.current).toEqual({ view: null, failed: true, stopCause: null })
})

it('remembers the cause of the last stop until a version opens', async () => {
  main.hold('chat.get')
  const { result } = renderHook(() => useChatQuestion('q1'))
  const at = { questionVersion: 1, at: 0 }
  const after = async (event: ChatEngineEvent, questionId = 'q1') => {
    await main.push('chat.event', { questionId, seq: 1, epoch: 'e', event })
    return result.current.stopCause
  }
  expect(await after({ ...at, type: 'boundary_reached', phase: 'initial', cause: 'spend' })).toBe('spend')
  // An outcome says nothing about the cause, so `spend` stays.
  expect(await after({ ...at, type: 'outcome', status: 'stopped_at_boundary' })).toBe('spend')
  expect(await after({ ...at, type: 'stop_requested' }, 'q2')).toBe('spend')
  expect(await after({ ...at, type: 'stop_requested' })).toBe('user')
  expect(await after({ ...at, type: 'version_opened' })).toBeNull()
})

it.each([
  ['both fail', false, true],
  ['only the second fails', true, false],
])(
  'shows what is stored after two overlapping changes of the web switch of which %s',
  async (_, first, stored) => {
    const [reads, saves] = [main.hold('settings.get'), main.hold('settings.set')]
    const { result } = renderHook(useChatWebSources)
    await reads.answer(true)
    act(() => result.current.set(false))
    act(() => result.current.set(true))
    // While the second save is open, the first result can only update the stored value. If both
    // fail, that is still the `true` that was read; if the first is saved, it is `false`, and the
    // switch goes there once no save is open.
    await (first ? saves.answer({ saved: true }) : saves.fail())
    await saves.fail()
    expect(result.current.enabled).toBe(stored)
  },
)

it('turns the web switch back when it cannot be saved', async () => {
  const [reads, saves] = [main.hold('settings.get'), main.hold('settings.set')]
  const { result } = renderHook(useChatWebSources)
  await reads.answer(false)
  act(() => result.current.set(true))
  expect(result.current.enabled).toBe(true)
  await saves.fail()
  expect([result.current.enabled, main.sent('settings.set')]).toEqual([
    false,
    [{ key: 'chatWebSources', value: true }],
  ])
})
