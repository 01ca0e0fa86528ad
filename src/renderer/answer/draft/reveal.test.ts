/*
 * Drives the typewriter's pure functions by hand, with made-up arrivals and the tick number in
 * place of a clock. In the main test each tick first goes through alignReveal, which takes in the
 * longer text, and then through nextReveal, which moves the count; the result is the input of the
 * next tick.
 */
import { expect, it } from 'vitest'
import { alignReveal, type DraftReveal, nextReveal, REVEAL_TICK_MS } from './reveal'

const EMPTY: DraftReveal = {
  shown: 0,
  text: '',
  arrivals: [],
  firstCharMs: null,
  live: true,
  seen: [],
  warnings: [],
}
const SECOND = 1000

/** How much arrives in each tick. */
const ARRIVALS = {
  'steadily, as fast as models write': () => 20,
  'slowly, letter by letter': (tick: number) => (tick % 7 === 0 ? 1 : 0),
  'in bursts after long pauses': (tick: number) => (tick % 60 === 0 ? 2_400 : 0),
  'a whole long reply at once': (tick: number) => (tick === 0 ? 18_000 : 0),
  'ever faster': (tick: number) => tick,
  'at random': (tick: number) => (Math.sin(tick * 12.9898) > 0.9 ? 700 : tick % 3),
}

it.each(Object.entries(ARRIVALS))('shows a text that comes %s within a second', (_, arriving) => {
  // A busy page skips every fifth tick.
  const ticks = Array.from({ length: 200 }, (_, tick) => tick).filter((tick) => tick % 5 !== 4)
  // The sum of ticks 0 to `tick`, the skipped ones too. Before tick 0 the list is empty and the
  // sum is 0.
  const arrived = (tick: number) =>
    Array.from({ length: tick + 1 }, (_, each) => arriving(each)).reduce((sum, length) => sum + length, 0)
  let reveal = EMPTY
  for (const tick of ticks) {
    reveal = alignReveal(reveal, 'x'.repeat(arrived(tick)))
    const before = reveal.shown
    reveal = nextReveal(reveal, tick * REVEAL_TICK_MS)
    // A second is 20 ticks, so at tick 30 whatever had come by tick 10 must be shown.
    expect(reveal.shown).toBeGreaterThanOrEqual(arrived(tick - SECOND / REVEAL_TICK_MS))
    // Even in a burst it is typed, not put there.
    expect(reveal.shown - before).toBeLessThanOrEqual(Math.max(2, arrived(tick) / 4))
  }
})

it.each([
  ['One. Two', false, 'One.'],
  ['3.5 a.b', false, ''],
  ['no end at all', true, 'no end at all'],
  ['好。c', false, '好。'],
])('shows whole sentences of "%s" under reduced motion, finishing: %s', (text, finishing, shown) => {
  const next = nextReveal({ ...EMPTY, text }, 0, finishing, true)
  expect(text.slice(0, next.shown)).toBe(shown)
})

it('never shares or shows half a character', () => {
  // The least step of 2 would end inside the emoji, which fills units 1 and 2, so the count moves
  // on to 3.
  const typed = nextReveal({ ...EMPTY, text: 'a😀b' }, 0)
  expect(typed.shown).toBe(3)
  // Both emoji begin with the same surrogate.
  expect(alignReveal(typed, 'a😁b').shown).toBe(1)
})
