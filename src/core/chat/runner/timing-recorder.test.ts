import { expect, test } from 'vitest'
import { HandClock } from '../../../../test/support/hand-clock'
import { TimingRecorder } from './timing-recorder'

const usage = (output: number) => ({ type: 'usage', ts: 1, output }) as const

function begun() {
  const clock = new HandClock(1_000)
  const timing = new TimingRecorder(clock.now)
  timing.openWindow(1)
  return { clock, timing, ...timing.begin('A', 'initial', 1) }
}

test('a row ends once, and takes no usage afterwards; a report does not change with it', () => {
  const { clock, timing, row, marks } = begun()
  const turn = marks.beginTurn('session')
  turn.reportedModel('m')
  turn.reportedModel('m')
  turn.usage(usage(1))
  const earlier = timing.report()
  const kept = structuredClone(earlier)
  marks.usage(usage(2))
  timing.abortRunning()
  clock.advance(30)
  timing.end(row, 'aborted', null)
  clock.advance(30)
  timing.end(row, 'completed', null)
  marks.usage(usage(3))
  turn.usage(usage(4))

  expect(timing.report().phases).toMatchObject([
    {
      outcome: 'aborted',
      endedAt: 1_030,
      consumedAfterAbortMs: 30,
      usage: [usage(1), usage(2)],
      turns: [{ reportedModels: ['m'], usage: [usage(1)] }],
    },
  ])
  expect(earlier).toEqual(kept)
})

test('a call keeps 32 searches, each once, with the first query that it told', () => {
  const { timing, marks } = begun()
  for (const query of ['', ` heat \n pump ${'x'.repeat(400)}`, 'later'])
    marks.webSearch({ id: 'first', query })
  for (let n = 0; n < 40; n += 1) marks.webSearch({ id: `${n}`, query: '' })
  expect(timing.report().phases[0]?.webSearches?.[0]).toEqual({
    id: 'first',
    query: `heat pump ${'x'.repeat(290)}`,
  })
  expect(timing.report().phases[0]?.webSearches).toHaveLength(32)
})
