/** What is asked of a runner of outside programs, and what it answers. */

/** Tells how many milliseconds are left to stop a run. */
export type StopDeadline = { remaining(): number }

export type BoundedRunRequest = {
  /** An absolute path. */
  readonly executable: string
  /** Passed as they are, without a shell. */
  readonly args: readonly string[]
  readonly timeoutMs: number
  /** For both streams together; what comes past it is dropped, and the run goes on. */
  readonly maxOutputBytes?: number
  /** The child's whole environment; empty when absent. */
  readonly env?: Readonly<Record<string, string>>
  readonly cwd?: string
  readonly signal?: AbortSignal
  /** With it the program runs under a supervisor, which proves that it has ended. */
  readonly stopDeadline?: StopDeadline
  /** The one folder that a supervised program may write. */
  readonly ownedRoot?: string
  /** Says where the supervisor may be looked for; without it, nowhere. */
  readonly installation?: { readonly packaged: boolean; readonly resourcesFolder?: string }
}

type TerminationReason =
  'no_spawn' | 'owned_leaf_drained' | 'not_admitted' | 'owned_native_unknown' | 'owned_native_deadline'

export type BoundedRunResult = {
  readonly pid?: number
  /** Null when a signal ended the child, or it never ran. */
  readonly exitCode: number | null
  readonly signal: string | null
  readonly timedOut: boolean
  readonly cancelled?: boolean
  /** Why the program could not be started. */
  readonly spawnError?: string
  readonly stdout: string
  readonly stderr: string
  readonly durationMs: number
  /** The processes that were signalled, when the run had to be stopped. */
  readonly killed?: readonly number[]
  readonly terminationConfirmed?: boolean
  readonly terminationReason?: TerminationReason
  readonly nativeReceipt?: string
}

/** Never rejects: every way in which a run can go wrong is in its result. */
export type BoundedRunner = (request: BoundedRunRequest) => Promise<BoundedRunResult>
