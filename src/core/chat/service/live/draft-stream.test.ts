/*
 * Drives a draft stream with a clock moved by hand, so a timer runs out just when a test advances
 * it. The helper builds a fresh stream for each test and notes every sent frame as its number and
 * its lead. The tests offer drafts, move the clock, and compare those notes with what should have
 * left by then.
 */
import { expect, test } from 'vitest'
import { HandClock } from '../../../../../test/support/hand-clock'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { DRAFT_FLUSH_MS, DraftStream } from './draft-stream'

function stream() {
  const clock = new HandClock()
  const question = { gone: false }
  const sent: string[] = []
  const drafts = new DraftStream({
    questionId: 'q',
    after: clock.after,
    canSend: () => !question.gone,
    send: ({ seq, summary }) => void sent.push(`${seq} ${summary.lead}`),
  })
  const offer = (questionVersion: number, slot: SeatSlot, lead: string) =>
    drafts.offer({ questionVersion, slot, phase: 'initial', call: 1, summary: { lead, points: [] }, at: 0 })
  return { clock, question, sent, drafts, offer }
}

test('the newest draft of each version and seat leaves when the first has waited, older versions first', () => {
  const { clock, sent, offer } = stream()
  offer(2, 'A', 'begun')
  clock.advance(DRAFT_FLUSH_MS - 1)
  offer(2, 'A', 'grown')
  offer(1, 'B', 'older')
  expect(sent).toEqual([])
  // The timer dates from the first offer, so this last millisecond sends both drafts, and the
  // later offers did not delay it.
  clock.advance(1)
  offer(2, 'A', 'whole')
  expect(sent).toEqual(['1 older', '2 grown'])
  clock.advance(DRAFT_FLUSH_MS)
  expect(sent.at(-1)).toBe('3 whole')
})

test.each(['closed', 'gone'])('what waits is dropped once the question is %s', (end) => {
  const { clock, question, sent, drafts, offer } = stream()
  offer(1, 'A', 'waiting')
  if (end === 'closed') drafts.close()
  else question.gone = true
  // This offer comes after the end, so it may neither join the waiting draft nor start a timer.
  offer(1, 'B', 'late')
  clock.advance(DRAFT_FLUSH_MS)
  expect(sent).toEqual([])
})
