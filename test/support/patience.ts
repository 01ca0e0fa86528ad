/**
 * How long a test waits for something that must happen. Only a failing test waits it out, so it is cut for a
 * machine with much else to do.
 */
export const PATIENCE_MS = 40_000

/** A deadline for work that is to finish. */
export function farDeadline(): number {
  return Date.now() + 2 * PATIENCE_MS
}
