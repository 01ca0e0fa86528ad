import { act, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { bareView } from '../../../../test/support/questions/question-view'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { WaitingFrame } from '../../../shared/question/events'
import type { SeatStateRow } from '../../selectors/seat-rows'
import '../../texts/i18n'
import { ChatSeatWaiting } from './seat-waiting'
import { prune, waitNoteOf } from './wait-notes'

const main = bridgeUnderTest()
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  prune(Number.POSITIVE_INFINITY)
  vi.useRealTimers()
})

const FRAME = { questionId: 'q1', slot: 'A', questionVersion: 1, phase: 'initial', call: 3, at: 50 } as const
const wait = (more: Partial<WaitingFrame> = {}) =>
  main.push('chat.stream', { kind: 'waiting', ms: 1200, ...FRAME, ...more })
const draft = (call: number) =>
  main.push('chat.stream', { ...FRAME, call, seq: 1, summary: { lead: '', points: [] } })
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

function shown(more: Partial<SeatStateRow> = {}) {
  const row: SeatStateRow = {
    slot: 'A',
    state: 'answering',
    lamp: 'active',
    startedAt: 50,
    endedAt: null,
    peerClaims: 0,
    judged: 0,
    toVerify: 0,
    withConclusion: false,
    ...more,
  }
  return render(<ChatSeatWaiting view={bareView()} row={row} />)
}

it('counts down by itself, and stops ticking at the end', async () => {
  const { container } = shown()
  await wait()
  expect(container.textContent).toBe(' · The provider is rate-limiting; retrying in about 2 seconds.')
  await pass(1000)
  expect(container.textContent).toMatch(/about 1 second\.$/)
  await pass(250)
  expect([container.textContent, vi.getTimerCount()]).toEqual(['', 0])
})

it('is ended by a draft of the same call, and untouched by older or unsound frames', async () => {
  const { container } = shown()
  await wait()
  await wait({ call: 2, ms: 9000 })
  await wait({ ms: Number.NaN })
  await draft(2)
  expect(container.textContent).toMatch(/about 2 seconds/)
  await draft(3)
  expect(container.textContent).toBe('')
})

it.each<[string, Partial<SeatStateRow>, Partial<WaitingFrame>]>([
  ['an earlier call', { startedAt: 51 }, {}],
  ['a call that has ended', { endedAt: 60 }, {}],
  ['the other seat', {}, { slot: 'B' }],
  ['another version', {}, { questionVersion: 2 }],
])('does not show the wait of %s', async (_case, row, frame) => {
  const { container } = shown(row)
  await wait(frame)
  expect(container.textContent).toBe('')
})

it('forgets old notes, and hears nothing while nobody looks', async () => {
  const { unmount } = shown()
  await wait()
  await pass(61_200)
  await wait({ questionId: 'q2' })
  unmount()
  await wait({ questionId: 'q3' })
  expect(['q1', 'q2', 'q3'].map((id) => waitNoteOf(id, 'A') !== undefined)).toEqual([false, true, false])
})
