/** Parsing in this process: in slices, until the file's deadline, and with no more work than one step may take. */
import { runInSlices, type Steps } from '../../tasks/steps'
import { assertBefore } from '../deadline'
import { ExtractionError } from '../read-errors'

/** Of work: the turns that other files take in between do not count. */
const CHAT_SYNC_PARSE_MS = 5_000

export function parseUntil<Result>(deadline: number, steps: Steps<Result>): Promise<Result> {
  return runInSlices(until(deadline, steps))
}

/** The same steps, which time out before any of them once the deadline is reached or the work is used up. */
export function* until<Result>(deadline: number, steps: Steps<Result>): Steps<Result> {
  for (let worked = 0; worked < CHAT_SYNC_PARSE_MS; ) {
    assertBefore(deadline)
    const start = performance.now()
    const step = steps.next()
    worked += performance.now() - start
    if (step.done) return step.value
    yield
  }
  throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
}
