/** One started helper, from its hello to its end. It is killed when it breaks the protocol or keeps silent. */
import { resultWithin } from '../../core/tasks/after'
import { CloudError } from '../protocol/cloud-error'
import { LineSplitter } from '../protocol/line-splitter'
import {
  encodeRequest,
  type HelperReply,
  type HelperRequest,
  type ParsedLine,
  parseLine,
} from '../protocol/messages'
import { type HelperChild, startFailure } from './helper-child'
import type { RestartPolicy } from './restart-policy'
import type { Supervision } from './supervision'
import { type UnavailableReason, unavailable } from './unavailable'

/**
 * Bounds on what one run remembers. A reply that repeats an id older than the last 32 settled ones
 * is counted as unknown, not as duplicate.
 */
const KEPT = Object.freeze({ stderrBytes: 65_536, settledIds: 32 })

/**
 * A promise settled from outside. The order of the fields matters: the executor runs at once and
 * replaces the two empty functions, which would overwrite the real ones if they were initialised
 * after `promise`. Settling a second time has no effect.
 */
class Completion<Value> {
  resolve: (value: Value) => void = () => {}
  reject: (error: CloudError) => void = () => {}
  readonly promise = new Promise<Value>((resolve, reject) => {
    this.resolve = resolve
    this.reject = reject
  })
}

type ActiveRequest = {
  readonly request: HelperRequest
  readonly reply: Completion<HelperReply>
  readonly cancelTimeout: () => void
}

/**
 * The state only moves forward: starting, ready, closing, closed, where a run may end without
 * having been ready. From "closing" on, output is ignored and no further failure is noted.
 */
export class HelperRun {
  private state: 'starting' | 'ready' | 'closing' | 'closed' = 'starting'
  private readonly hello = new Completion<void>()
  private readonly closed = new Completion<void>()
  private readonly startedAt: number
  private readonly splitter: LineSplitter
  private readonly cancelHelloDeadline: () => void
  private active: ActiveRequest | null = null
  private badFrameTimes: readonly number[] = []
  private settledIds: readonly string[] = []
  private okCount = 0
  private stderr: Buffer = Buffer.alloc(0)
  private spawnError: Error | null = null

  constructor(
    private readonly child: HelperChild,
    private readonly supervision: Supervision,
    private readonly restarts: RestartPolicy,
  ) {
    const { timing, now, after, log } = supervision
    this.startedAt = now()
    this.splitter = new LineSplitter(timing.maxLineBytes)
    this.cancelHelloDeadline = after(timing.helloMs, () => this.kill('helloTimeout'))
    child.stdout.on('data', (chunk: Buffer) => this.onOutput(chunk))
    child.stderr.on('data', (chunk: Buffer) => {
      // A negative start keeps the last bytes, and the whole buffer while it is shorter. The cut
      // may fall inside a UTF-8 character.
      this.stderr = Buffer.concat([this.stderr, chunk]).subarray(-KEPT.stderrBytes)
    })
    // An output that fails is closed, and the close notice or a time-out follows.
    for (const output of [child.stdout, child.stderr]) output.on('error', () => {})
    child.stdin.on('error', () => this.kill('stdinError'))
    child.on('error', (error) => {
      this.spawnError = error
      // Without a pid no process came to be, so the run is closed here without waiting for a
      // "close" event. If one follows, `onClose` ignores it.
      if (child.pid === undefined) this.onClose(null, null)
    })
    child.on('close', (code, signal) => this.onClose(code, signal))
    log('spawn', { pid: child.pid ?? null })
  }

  /** Succeeds at the hello, and fails with the reason when the run ends before it. */
  get ready(): Promise<void> {
    return this.hello.promise
  }

  /**
   * True as soon as the end is decided, though the process may still be there. A later request can
   * therefore start another helper before the old one has exited.
   */
  get ended(): boolean {
    return this.state === 'closing' || this.state === 'closed'
  }

  /** Only after the hello, and only when the request before it has settled. */
  send(request: HelperRequest): Promise<HelperReply> {
    const { timing, after, log } = this.supervision
    const line = encodeRequest(request)
    const reply = new Completion<HelperReply>()
    // A time-out ends the whole run, not just the request. The caller gets a "network" error
    // instead of an unavailable helper, but the back-off counts the failure all the same.
    const cancelTimeout = after(timing.requestMs[request.op], () => {
      log('timeout', { op: request.op })
      this.kill('timeout', new CloudError('network', 'timeout'))
    })
    // Set before the write, so that a reply or a kill that follows finds the request to settle.
    this.active = { request, reply, cancelTimeout }
    this.child.stdin.write(line, (error) => {
      if (error) this.kill('stdinError')
    })
    return reply.promise
  }

  /** Asks three times, each less politely, and resolves in the end whether or not the helper is gone. */
  async shutDown(): Promise<void> {
    if (this.ended) return
    const { timing, log } = this.supervision
    // `end` and not `fail`: a wanted stop adds nothing to the back-off or the breaker. Whoever
    // waits is rejected now, before the waits for the process begin.
    this.end(unavailable('disposed'))
    this.child.stdin.end()
    if (await this.closesWithin(timing.eofWaitMs)) return
    for (const [step, waitMs] of [
      ['SIGTERM', timing.termWaitMs],
      ['SIGKILL', timing.killWaitMs],
    ] as const) {
      log('dispose', { step })
      this.signal(step)
      if (await this.closesWithin(waitMs)) return
    }
  }

  private async closesWithin(ms: number): Promise<boolean> {
    // `closed` resolves with undefined, so the comparison must be strict: only null means that the
    // time ran out.
    return (await resultWithin(ms, this.closed.promise, this.supervision.after)) !== null
  }

  private onOutput(chunk: Buffer): void {
    for (const event of this.splitter.push(chunk)) {
      // Checked for each event, because one chunk can hold several lines and an earlier one may
      // have ended the run.
      if (this.ended) return
      if (event.type === 'line') {
        this.onLine(parseLine(event.line))
      } else {
        this.supervision.log('oversizeLine')
        this.kill('oversizeLine')
      }
    }
  }

  /**
   * The first line must be a valid hello, and anything else ends the run at once. After it, a bad
   * line is only counted, up to the limit in `onBadFrame`.
   */
  private onLine(line: ParsedLine): void {
    if (this.state === 'starting') {
      if (line.type === 'hello') this.onHello(line.hello.pid)
      else this.kill('badHello')
    } else if (line.type === 'reply') {
      this.onReply(line.reply)
    } else {
      this.onBadFrame(line.type === 'hello' ? 'secondHello' : line.reason)
    }
  }

  private onHello(pid: number): void {
    this.cancelHelloDeadline()
    this.state = 'ready'
    this.restarts.noteHello()
    this.hello.resolve()
    this.supervision.log('hello', { pid })
  }

  private onReply(reply: HelperReply): void {
    // With no active request the left side is undefined, so a late reply is unasked too. A wrong
    // generation under the right id leaves the request active, to be settled by a correct reply or
    // the time-out.
    if (this.active?.request.id !== reply.id) {
      this.onUnaskedReply(reply.id)
    } else if (this.active.request.clearGeneration !== reply.clearGeneration) {
      this.onBadFrame('clearGenerationEcho')
    } else {
      // Raised before it is passed, so the count includes this reply: with `resetAfterOk` at 3,
      // the third good reply clears the back-off. Replies that carry an error settle the request
      // but do not count.
      if (reply.ok) this.restarts.noteOkReply(++this.okCount)
      this.finishActive()?.resolve(reply)
    }
  }

  private onUnaskedReply(id: string): void {
    const { counters, log } = this.supervision
    const repeated = this.settledIds.includes(id)
    counters[repeated ? 'duplicateReplies' : 'unknownReplies'] += 1
    log(repeated ? 'duplicateReply' : 'unknownReply')
  }

  private onBadFrame(reason: string): void {
    const { timing, counters, log } = this.supervision
    const now = this.supervision.now()
    counters.badFrames += 1
    log('badFrame', { reason })
    // A sliding window. With a window of 1000 ms and a limit of 3, bad frames at 0, 900 and 1100
    // do not kill, for the first has dropped out by 1100.
    this.badFrameTimes = [...this.badFrameTimes.filter((at) => now - at < timing.badFrameWindowMs), now]
    if (this.badFrameTimes.length >= timing.badFrameLimit) this.kill('tooManyBadFrames')
  }

  private onClose(code: number | null, signal: NodeJS.Signals | null): void {
    if (this.state === 'closed') return
    // An exit nobody asked for is a failure whatever its code. This must come before the state is
    // set to "closed", as `exitReason` and `fail` read the state.
    if (!this.ended) this.fail(unavailable(this.exitReason()))
    this.state = 'closed'
    this.closed.resolve()
    const stderrTail = this.stderr.toString('utf8')
    this.supervision.log('exit', { code, signal, stderrBytes: this.stderr.length, stderrTail })
  }

  private exitReason(): UnavailableReason {
    if (this.state === 'ready') return 'exited'
    return this.spawnError === null ? 'exitedBeforeHello' : startFailure(this.spawnError)
  }

  private kill(reason: UnavailableReason, error = unavailable(reason)): void {
    if (this.ended) return
    this.supervision.log('killed', { reason })
    // The waiting callers are rejected before the signal, so they do not depend on the process's
    // exit, and the close that follows finds the run ended and notes no second failure.
    this.fail(error)
    this.signal('SIGKILL')
  }

  /** An end that counts against the next start. */
  private fail(error: CloudError): void {
    // Read before `end` changes the state, or a missing hello would go uncounted.
    if (this.state === 'starting') this.restarts.noteMissingHello()
    this.restarts.noteFailure(this.startedAt)
    this.end(error)
  }

  /** All that wait on this run get the error. */
  private end(error: CloudError): void {
    this.state = 'closing'
    this.cancelHelloDeadline()
    // No effect once the hello has come, since a settled promise stays as it is.
    this.hello.reject(error)
    this.finishActive()?.reject(error)
  }

  /**
   * Takes the request off the run and gives its completion to the caller, who settles it. Its id
   * is remembered after a failure too.
   */
  private finishActive(): Completion<HelperReply> | null {
    const { active } = this
    if (active === null) return null
    active.cancelTimeout()
    this.active = null
    this.settledIds = [...this.settledIds, active.request.id].slice(-KEPT.settledIds)
    return active.reply
  }

  private signal(signal: NodeJS.Signals): void {
    try {
      // Without an id of its own, the signal could go to this process's whole group.
      if (this.child.pid !== undefined) this.child.kill(signal)
    } catch {
      // It is gone already, or out of reach; nobody listens to it any more.
    }
  }
}
