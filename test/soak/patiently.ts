import { setTimeout as sleep } from 'node:timers/promises'
import { PATIENCE_MS } from '../support/patience'

const AGAIN_MS = 100

/** Runs a check until it passes, like the tests' `eventually`, which works only under the test runner. */
export async function patiently<Result>(check: () => Promise<Result>): Promise<Result> {
  const deadline = Date.now() + PATIENCE_MS
  for (;;) {
    try {
      return await check()
    } catch (error) {
      if (Date.now() > deadline) throw error
    }
    await sleep(AGAIN_MS)
  }
}
