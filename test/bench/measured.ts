import { setImmediate as nextTurn } from 'node:timers/promises'
import { median } from './rows'

/** The medians of the whole time, and of the longest time in which nothing else had a turn. */
export async function measured(
  work: () => Promise<unknown>,
  rounds = 3,
): Promise<{ took: number; held: number }> {
  const took: number[] = []
  const held: number[] = []
  for (let round = 0; round < rounds; round += 1) {
    const start = performance.now()
    let [lastTurn, longest, running] = [start, 0, true]
    const done = work().finally(() => {
      running = false
    })
    while (running) {
      await nextTurn()
      longest = Math.max(longest, performance.now() - lastTurn)
      lastTurn = performance.now()
    }
    await done
    took.push(lastTurn - start)
    held.push(longest)
  }
  return { took: median(took), held: median(held) }
}
