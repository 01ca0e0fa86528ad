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
    if (step.done) return step.value
    if (performance.now() - sliceStart < SLICE_MS) continue
    await nextTurn()
    sliceStart = performance.now()
  }
}
