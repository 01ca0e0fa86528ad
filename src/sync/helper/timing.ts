/** The times and limits by which the helper is supervised. */
import { MAX_LINE_BYTES } from '../protocol/limits'
import type { HelperOp } from '../protocol/messages'

const REQUEST_MS: Readonly<Record<HelperOp, number>> = Object.freeze({
  accountStatus: 15_000,
  listZones: 30_000,
  createZone: 60_000,
  deleteZone: 60_000,
  pull: 60_000,
  fetchRecords: 60_000,
  push: 120_000,
  commit: 120_000,
})

const LIMITS = {
  helloMs: 5_000,
  /** The three waits of a shutdown: after the end of its input, after SIGTERM, after SIGKILL. */
  eofWaitMs: 2_000,
  termWaitMs: 2_000,
  killWaitMs: 2_000,
  backoffBaseMs: 1_000,
  backoffMaxMs: 60_000,
  /** A run that lived this long, or answered this often, wipes out the failures before it. */
  resetAliveMs: 600_000,
  resetAfterOk: 20,
  /** So many runs in a row without a hello open the breaker. */
  missingHelloLimit: 5,
  breakerOpenMs: 600_000,
  badFrameLimit: 3,
  badFrameWindowMs: 60_000,
  maxLineBytes: MAX_LINE_BYTES,
}

export type Timing = Readonly<typeof LIMITS> & { readonly requestMs: typeof REQUEST_MS }
export type TimingChanges = Partial<typeof LIMITS> & { readonly requestMs?: Partial<typeof REQUEST_MS> }

export const DEFAULT_TIMING: Timing = Object.freeze({ ...LIMITS, requestMs: REQUEST_MS })

export function timingWith(changes: TimingChanges = {}): Timing {
  return { ...DEFAULT_TIMING, ...changes, requestMs: { ...DEFAULT_TIMING.requestMs, ...changes.requestMs } }
}
