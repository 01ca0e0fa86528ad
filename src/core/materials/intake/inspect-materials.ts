/** Reads the files of a batch, a few at a time. A file that cannot be used is a rejected view, never an error. */
import { TaskSlots } from '../../../shared/basics/task-slots'
import { CHAT_READ_LIMITS } from '../read-limits'
import type { MaterialInput, MaterialInspection, MaterialInspectOptions } from './reading'

/** One inspection for each input, in their order. */
export async function inspectMaterials(
  inputs: readonly MaterialInput[],
  options: MaterialInspectOptions,
): Promise<readonly MaterialInspection[]> {
  const deadline = Date.now() + CHAT_READ_LIMITS.batchMs
  options.assertActive?.()
  if (inputs.length === 0) return []

  // The readers are loaded with the first file, so that they do not hold up the application's start.
  const { inspectMaterial } = await import('./inspect-material')
  const slots = new TaskSlots(CHAT_READ_LIMITS.concurrency)
  const inspections = await Promise.all(
    inputs.map((input, position) => slots.run(() => inspectMaterial(input, position, deadline, options))),
  )
  options.assertActive?.()
  return inspections
}
