/** Long work on the one event loop: written once as a generator, and run in one go or in slices. */
import { setImmediate as nextTurn } from 'node:timers/promises'

/** Work that yields wherever it may be paused, and returns its result. */
export type Steps<Result> = Generator<void, Result, void>

/** How long work runs before others get a turn. */
const SLICE_MS = 8

export function runSteps<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
  }
}

export async function runInSlices<Result>(steps: Steps<Result>): Promise<Result> {
  let sliceStart = performance.now()
  for (;;) {
    const step = steps.next()
    // Also after the last step, which often joins all that came before: the caller's next work would add to it.
    if (performance.now() - sliceStart >= SLICE_MS) {
      await ownTurn()
      sliceStart = performance.now()
    }
    if (step.done) return step.value
  }
}

let lastTurn: Promise<void> = Promise.resolve()

/** A turn of the event loop that no other paused work shares, so that the slices of several never add up. */
export function ownTurn(): Promise<void> {
  lastTurn = lastTurn.then(() => nextTurn())
  return lastTurn
}
