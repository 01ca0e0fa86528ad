/** Parsing in this process: in slices, and no longer than its deadline. */
import { runInSlices, type Steps } from '../../tasks/steps'
import { assertBefore } from '../deadline'

export function parseUntil<Result>(deadline: number, steps: Steps<Result>): Promise<Result> {
  return runInSlices(until(deadline, steps))
}

/** The same steps, which time out before any of them once the deadline is reached. */
export function* until<Result>(deadline: number, steps: Steps<Result>): Steps<Result> {
  for (;;) {
    assertBefore(deadline)
    const step = steps.next()
    if (step.done) return step.value
    yield
  }
}
