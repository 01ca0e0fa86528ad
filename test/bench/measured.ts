/** The one way in which the subjects time their work and watch the event loop meanwhile. */
import { median } from './rows'

export type Measure = {
  /** The whole time. */
  readonly took: number
  /** The longest time in which nothing else had a turn. */
  readonly held: number
}

/** The medians over some rounds. */
export async function measured(work: () => unknown, rounds = 3): Promise<Measure> {
  const all: Measure[] = []
  while (all.length < rounds) all.push(await measuredOnce(work))
  return { took: median(all.map(({ took }) => took)), held: median(all.map(({ held }) => held)) }
}

/** A timer watches, since a chain of turns would take a core from the work. So a hold is up to 1 ms too long. */
export async function measuredOnce(work: () => unknown): Promise<Measure> {
  const start = performance.now()
  let lastTurn = start
  let held = 0
  const turn = () => {
    const now = performance.now()
    held = Math.max(held, now - lastTurn)
    lastTurn = now
  }
  const timer = setInterval(turn, 1)
  try {
    await work()
  } finally {
    clearInterval(timer)
  }
  turn()
  return { took: lastTurn - start, held }
}
