/**
 * The supervisor of the cloud helper: starts it at the first request, sends one request at a time, and starts
 * another at a later request when it died. It retries nothing and never waits for a back-off.
 */
import { type After, afterMs } from '../../core/tasks/after'
import { TaskSlots } from '../../shared/basics/task-slots'
import { CloudError, StaleClearGenerationError } from '../protocol/cloud-error'
import { type HelperOp, isClearGeneration, type JsonObject } from '../protocol/messages'
import {
  type HelperChild,
  minimalHelperEnv,
  type SpawnHelper,
  spawnProcess,
  startFailure,
} from './helper-child'
import { HelperRun } from './helper-run'
import { RestartPolicy } from './restart-policy'
import type { HelperCounters, LogLine, Supervision } from './supervision'
import { type TimingChanges, timingWith } from './timing'
import { unavailable } from './unavailable'

/**
 * A null or empty `helperPath` fails a request with "notInstalled" when a start is needed, not at
 * construction. `getClearGeneration` is asked anew at each check, so it must give the present
 * number.
 */
export type HelperProcessOptions = {
  readonly helperPath: string | null
  readonly getClearGeneration: () => number
  readonly timing?: TimingChanges
  readonly spawn?: SpawnHelper
  readonly now?: () => number
  readonly after?: After
  readonly log?: LogLine
}

/** The way to the helper, as a port uses it. */
export interface HelperLink {
  readonly counters: Readonly<HelperCounters>
  /** Gives the reply's result, or fails with a `CloudError`. */
  request(op: HelperOp, args: JsonObject, clearGeneration: number): Promise<JsonObject>
  /** Fails every request from now on with "disposed". Callers share one shutdown. */
  dispose(): Promise<void>
}

export class HelperProcess implements HelperLink {
  private readonly supervision: Supervision
  private readonly restarts: RestartPolicy
  private run: HelperRun | null = null
  private readonly queue = new TaskSlots(1)
  /**
   * Not reset when another run starts, so an id such as r5 is not used again by a later helper.
   */
  private nextId = 1
  private disposed: Promise<void> | null = null

  constructor(private readonly options: HelperProcessOptions) {
    this.supervision = {
      timing: timingWith(options.timing),
      now: options.now ?? Date.now,
      after: options.after ?? afterMs,
      log: options.log ?? (() => {}),
      counters: { spawns: 0, badFrames: 0, unknownReplies: 0, duplicateReplies: 0, staleDiscards: 0 },
    }
    this.restarts = new RestartPolicy(this.supervision)
  }

  get counters(): Readonly<HelperCounters> {
    return { ...this.supervision.counters }
  }

  /**
   * The range check comes before the queue, so a bad number takes no slot. As the method is async,
   * the `RangeError` arrives as a rejection.
   */
  async request(op: HelperOp, args: JsonObject, clearGeneration: number): Promise<JsonObject> {
    if (!isClearGeneration(clearGeneration)) {
      throw new RangeError('clearGeneration must be a non-negative safe integer')
    }
    return this.queue.run(() => this.execute(op, args, clearGeneration))
  }

  /**
   * `shutDown` runs as far as its first wait within this call, so the active request is already
   * rejected on return. Requests still queued fail in `checkWanted` when their turn comes.
   */
  dispose(): Promise<void> {
    this.disposed ??= this.run?.shutDown() ?? Promise.resolve()
    return this.disposed
  }

  private async execute(op: HelperOp, args: JsonObject, clearGeneration: number): Promise<JsonObject> {
    this.checkWanted(clearGeneration)
    const run = this.run === null || this.run.ended ? this.start() : this.run
    await run.ready
    // The start may have taken seconds.
    this.checkWanted(clearGeneration)
    // The hello and a fatal line can come in one chunk: the run is then ended before this method
    // goes on. Sending to it would hang and hold the only slot, since `kill` does nothing on an
    // ended run and so even the time-out could not settle the reply.
    if (run.ended) throw unavailable('exited')

    const reply = await run.send({ id: `r${this.nextId++}`, clearGeneration, op, args })
    // A good reply is dropped too when the number moved on: sent with 3, answered while
    // `getClearGeneration` gives 4, it ends in `StaleClearGenerationError`.
    this.checkCurrent(clearGeneration, 'reply')
    if (reply.ok) return reply.result
    throw new CloudError(reply.error.kind, reply.error.message, reply.error.retryAfterMs)
  }

  private checkWanted(clearGeneration: number): void {
    if (this.disposed !== null) throw unavailable('disposed')
    this.checkCurrent(clearGeneration, 'beforeSend')
  }

  private checkCurrent(clearGeneration: number, where: 'beforeSend' | 'reply'): void {
    if (clearGeneration === this.options.getClearGeneration()) return
    this.supervision.counters.staleDiscards += 1
    this.supervision.log('staleDiscard', { where })
    throw new StaleClearGenerationError()
  }

  /**
   * A refusal throws before anything is spawned or counted. If the spawn throws, `run` keeps its
   * old value, null or ended, so the next request comes through here again.
   */
  private start(): HelperRun {
    const { helperPath } = this.options
    if (!helperPath) throw unavailable('notInstalled')
    const refusal = this.restarts.refusal()
    if (refusal !== null) throw unavailable(refusal)
    this.run = new HelperRun(this.spawn(helperPath), this.supervision, this.restarts)
    return this.run
  }

  private spawn(helperPath: string): HelperChild {
    const { spawn = spawnProcess } = this.options
    this.supervision.counters.spawns += 1
    try {
      return spawn(helperPath, [], { env: minimalHelperEnv(), stdio: 'pipe' })
    } catch (error) {
      // With the present time as the start, the attempt counts as alive for about 0 ms. It is a
      // missing hello as well, so it feeds both the back-off and the breaker. Starts that fail
      // later, by an "error" event, are noted by `HelperRun`.
      this.restarts.noteFailure(this.supervision.now())
      this.restarts.noteMissingHello()
      throw unavailable(startFailure(error))
    }
  }
}
