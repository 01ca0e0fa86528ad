/** What the parts of the helper's supervisor share. */
import type { After } from '../../core/tasks/after'
import type { Timing } from './timing'

/** For diagnostics; never reset. */
export type HelperCounters = {
  spawns: number
  badFrames: number
  unknownReplies: number
  duplicateReplies: number
  staleDiscards: number
}

export type LogLine = (message: string, fields?: Readonly<Record<string, unknown>>) => void

export type Supervision = {
  readonly timing: Timing
  readonly now: () => number
  readonly after: After
  /** Gets what the helper wrote on its error stream, so it must not lead to the main log. */
  readonly log: LogLine
  readonly counters: HelperCounters
}
