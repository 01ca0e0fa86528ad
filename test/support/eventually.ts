import { vi } from 'vitest'

/** Runs a check until it passes. The time is that of a machine with much else to do. */
export function eventually<Result>(check: () => Result | Promise<Result>): Promise<Result> {
  return vi.waitFor(check, { timeout: 15_000 })
}
