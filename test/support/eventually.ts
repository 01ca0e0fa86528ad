import { vi } from 'vitest'
import { PATIENCE_MS } from './patience'

/** Runs a check until it passes. */
export function eventually<Result>(check: () => Result | Promise<Result>): Promise<Result> {
  return vi.waitFor(check, { timeout: PATIENCE_MS })
}
