import { expect, it } from 'vitest'
import { commonPrefix, nextReveal, type RevealProgress, sentenceEnds, typedSummary } from './reveal'

it.each([
  { backlog: 80, fast: false, next: { shown: 2, fast: false } },
  { backlog: 81, fast: false, next: { shown: 4, fast: true } },
  { backlog: 20, fast: true, next: { shown: 4, fast: true } },
  { backlog: 19, fast: true, next: { shown: 2, fast: false } },
  { backlog: 1, fast: false, next: { shown: 1, fast: false } },
  { backlog: 0, fast: true, next: { shown: 0, fast: false } },
])('paces a backlog of $backlog characters, fast before: $fast', ({ backlog, fast, next }) => {
  expect(nextReveal({ shown: 0, fast }, '😀'.repeat(backlog), false)).toEqual(next)
})

it('fixes the finishing step once, whatever the backlog does afterwards', () => {
  let state: RevealProgress = { shown: 0, fast: false }
  for (let tick = 0; tick < 11; tick += 1) state = nextReveal(state, 'x'.repeat(100), true)
  expect(state).toMatchObject({ shown: 99, finishStep: 9 })
  expect(nextReveal(state, 'x'.repeat(1000), true).shown).toBe(108)
})

it.each([
  ['One. Two', false, 4],
  ['no end at all', false, 0],
  ['One. Two', true, 8],
])('shows whole sentences of "%s" under reduced motion, finishing: %s', (text, finishing, shown) => {
  expect(nextReveal({ shown: 0, fast: false }, text, finishing, true).shown).toBe(shown)
})

it('ends no sentence inside a number or before a letter', () => {
  expect(sentenceEnds('😀3.5 a.b! 好。c\nd?')).toEqual([9, 12, 14, 16])
})

it('never shares or shows half a character', () => {
  // Both emoji begin with the same surrogate.
  expect(commonPrefix('a😀', 'a😁')).toBe(1)
  const points = [
    { heading: 'H', text: '😀😀' },
    { heading: 'Later', text: 'unseen' },
  ]
  expect(typedSummary({ lead: '😀b', points }, 4)).toEqual({
    lead: '😀b',
    points: [{ heading: 'H', text: '😀' }],
  })
})
