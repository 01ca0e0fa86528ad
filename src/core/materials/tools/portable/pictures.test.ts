/*
 * Shows that usual and aside recognitions take their turns from separate slots. Recognitions whose
 * runner stays pending fill the aside queue, and a usual one must still reach its own runner.
 */
import { expect, test, vi } from 'vitest'
import { sampleFile } from '../../../../../test/support/materials/sample-files'
import type { BoundedRunner } from '../runners/bounded-run'
import { portablePictureTools } from './pictures'

test('a recognition does not wait for those that run aside', async () => {
  let release = () => {}
  const released = new Promise<never>((_, reject) => {
    release = () => reject(new Error('ended'))
  })
  const held = vi.fn<BoundedRunner>(() => released)
  const free = vi.fn<BoundedRunner>(() => Promise.reject(new Error('not run')))
  const recognize = (runner: BoundedRunner, ms: number, queue?: 'aside') =>
    portablePictureTools(runner).recognizeText(sampleFile('lease.png'), ms, queue)

  // A queue has at most three slots on any machine, so these three occupy the aside one entirely.
  const aside = [1, 2, 3].map(() => recognize(held, 60_000, 'aside'))
  await vi.waitFor(() => expect(held).toHaveBeenCalled())
  // With shared slots this one would time out after two seconds, its runner never called.
  await recognize(free, 2_000)
  expect(free).toHaveBeenCalled()
  release()
  await Promise.all(aside)
})
