/**
 * One run under the helper. The owner never kills the helper, whose death would orphan the leaf:
 * it tells the helper by when to stop, and believes only a receipt that checks out.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, rmdirSync } from 'node:fs'
import { isAbsolute, resolve } from 'node:path'
import { Writable } from 'node:stream'
import { messageOf } from '../../../shared/basics/message-of'
import type { BoundedRunRequest, BoundedRunResult, StopDeadline } from '../tools/runners/bounded-run'
import { CappedOutput } from '../tools/runners/capped-output'
import { helperPath } from './helper-path'
import { isOfficeApplication, officeLeafProfile } from './leaf-profile'
import { MAX_RECEIPT_BYTES, readReceipt } from './receipt'

/**
 * Inclusive: a budget of exactly one hour is accepted.
 */
const MAX_BUDGET_MS = 3_600_000
/** Short, since the whole path of a socket may have about a hundred bytes. */
const IPC_FOLDER_PREFIX = '/private/tmp/aqo-'
/**
 * These are positions in the `stdio` array of `#spawn` and thereby the descriptor numbers that the
 * helper sees, so the three places must change together.
 */
const CONTROL_PIPE = 3
const RECEIPT_PIPE = 4

type OfficeProcessOwner = {
  /** Never rejects. Every call gives the same result. */
  start(): Promise<BoundedRunResult>
  /** A deadline can only shorten the time that is left. */
  cancel(stopDeadline?: StopDeadline): void
  /** Resolves once nothing of the run is left; rejects when the helper closed without proof of that. */
  readonly closed: Promise<void>
  /** As much of the receipt as has been read. */
  readonly nativeReceipt: string
}

export function createOfficeProcessOwner(
  request: BoundedRunRequest,
  ipcFolderPrefix = IPC_FOLDER_PREFIX,
): OfficeProcessOwner {
  return new OwnedRun(request, ipcFolderPrefix)
}

/**
 * A run settles two promises. The result comes from whichever is first: a refusal, the timer or
 * the helper's close. `closed` waits for the helper itself, so it may settle long after the
 * result, and it alone can reject.
 */
class OwnedRun implements OfficeProcessOwner {
  readonly #request: BoundedRunRequest
  readonly #ipcFolderPrefix: string
  /**
   * The budget runs from construction, so time that passes before `start` is already spent.
   */
  readonly #startedAt = Date.now()
  readonly #stopDeadlines: StopDeadline[]
  readonly #output: CappedOutput
  readonly #result = deferred<BoundedRunResult>()
  readonly #closed = deferred<void>()
  readonly #onAbort = (): void => this.cancel()
  #helper: ChildProcess | undefined
  #ipcFolder: string | undefined
  #timer: NodeJS.Timeout | undefined
  #receipt = Buffer.alloc(0)
  /**
   * Goes only from false to true: once the receipt is in doubt, no later bytes can repair it.
   */
  #receiptInvalid = false
  #started = false
  #stopped = false
  #answered = false

  constructor(request: BoundedRunRequest, ipcFolderPrefix: string) {
    this.#request = request
    this.#ipcFolderPrefix = ipcFolderPrefix
    this.#stopDeadlines = request.stopDeadline ? [request.stopDeadline] : []
    this.#output = new CappedOutput(request.maxOutputBytes)
    // The result says the same, so nobody has to listen here.
    this.closed.catch(() => {})
  }

  get closed(): Promise<void> {
    return this.#closed.promise
  }

  get nativeReceipt(): string {
    return this.#receipt.toString()
  }

  start(): Promise<BoundedRunResult> {
    // `cancel` sets this flag too, so a start after an early cancel launches nothing and returns
    // the settled result.
    if (!this.#started) {
      this.#started = true
      const refusal = this.#launch()
      if (refusal) this.#endUnstarted(refusal)
    }
    return this.#result.promise
  }

  cancel(stopDeadline?: StopDeadline): void {
    if (stopDeadline) this.#stopDeadlines.push(stopDeadline)
    this.#stopped = true
    if (!this.#started) {
      this.#started = true
      this.#endUnstarted({})
      return
    }
    // Without a launched helper there is no pipe, and after its end the pipe is no longer
    // writable; in both cases the cancel is only noted.
    const control = this.#helper?.stdio?.[CONTROL_PIPE]
    if (control instanceof Writable && control.writable)
      control.write(`cancel ${Date.now() + this.#timeLeft()}\n`)
    // Only a new deadline can change when the timer is due. After the answer there is nothing left
    // to time, though the helper has still been told.
    if (stopDeadline && !this.#answered) this.#armTimer()
  }

  /** Gives the reason when nothing was started. */
  #launch(): Pick<BoundedRunResult, 'spawnError' | 'cancelled'> | null {
    const { timeoutMs, signal, cwd, ownedRoot, installation } = this.#request
    // Written as a negated range so that NaN, which fails every comparison, is refused as well.
    if (!(timeoutMs > 0 && timeoutMs <= MAX_BUDGET_MS)) return { spawnError: 'OfficeOwnedBudgetInvalid' }
    if (signal?.aborted || this.#timeLeft() === 0) return { cancelled: true }
    if (cwd !== undefined) return { spawnError: 'OfficeOwnedWorkingDirectoryForbidden' }
    const helper = helperPath(installation)
    if (helper === null || !existsSync(helper)) return { spawnError: 'OfficeOwnedHelperMissing' }
    // The root must be spelled as it resolves: `/own/../etc` is absolute but resolves to `/etc`,
    // so it is refused.
    if (ownedRoot !== undefined && !(isAbsolute(ownedRoot) && resolve(ownedRoot) === ownedRoot)) {
      return { spawnError: 'OfficeOwnedRootInvalid' }
    }
    try {
      this.#helper = this.#spawn(helper)
    } catch (error) {
      return { spawnError: messageOf(error) }
    }
    this.#watch(this.#helper)
    return null
  }

  #spawn(helper: string): ChildProcess {
    const { executable: leaf, args, env, ownedRoot } = this.#request
    // Stored before the spawn, so that `#endUnstarted` can remove the folder if the spawn then
    // fails.
    if (isOfficeApplication(leaf)) this.#ipcFolder = mkdtempSync(this.#ipcFolderPrefix)
    const profile = officeLeafProfile(leaf, helper, ownedRoot, this.#ipcFolder)
    const socket = this.#ipcFolder ? [`-env:OSL_SOCKET_PATH=${this.#ipcFolder}`] : []
    // Read once, so that both forms agree: with 60,000 ms left at clock time 1700000000000 the
    // argument is `60000:1700000060000`.
    const left = this.#timeLeft()
    // `detached` makes the helper the leader of its own process group, which `readReceipt`
    // demands: its group must equal its pid. The environment is built from the request alone.
    return spawn(helper, ['--supervise', profile, `${left}:${Date.now() + left}`, leaf, ...socket, ...args], {
      detached: true,
      stdio: ['ignore', 'pipe', 'pipe', 'pipe', 'pipe'],
      env: { ...env, ...(ownedRoot && { HOME: ownedRoot, TMPDIR: ownedRoot }) },
    })
  }

  #watch(helper: ChildProcess): void {
    // A spawn can fail without throwing: the child then has no pid and the reason follows in an
    // error event.
    if (helper.pid === undefined) {
      helper.on('error', ({ message }) => this.#endUnstarted({ spawnError: message }))
      return
    }
    const distrust = (): void => {
      this.#receiptInvalid = true
    }
    helper.stdout?.on('data', (chunk: Buffer) => this.#output.add('stdout', chunk))
    helper.stderr?.on('data', (chunk: Buffer) => this.#output.add('stderr', chunk))
    helper.stdio[CONTROL_PIPE]?.on('error', distrust)
    helper.stdio[RECEIPT_PIPE]?.on('error', distrust).on('data', (chunk: Buffer) => {
      // A chunk that would pass the limit is dropped whole: 4,000 bytes held and 97 more make
      // 4,097, so the 4,000 stay and the receipt counts as invalid.
      if (this.#receipt.length + chunk.length > MAX_RECEIPT_BYTES) distrust()
      else this.#receipt = Buffer.concat([this.#receipt, chunk])
    })
    // An error of a helper that did start proves nothing about the leaf, so the run is told to
    // stop and the answer is left to the close or the timer.
    helper.on('error', () => {
      distrust()
      this.cancel()
    })
    // `close` comes after the pipes have ended, unlike `exit`, so the receipt has been read in
    // full.
    helper.on('close', (status, signal) => this.#judge(status, signal))
    this.#request.signal?.addEventListener('abort', this.#onAbort)
    this.#armTimer()
  }

  /** The answer does not wait for the helper; `closed` tells later how it ended. */
  #armTimer(): void {
    clearTimeout(this.#timer)
    // The cancel goes first, since it marks the run as stopped and the answer takes `cancelled`
    // from that. It passes no deadline, so it does not arm the timer again.
    this.#timer = setTimeout(() => {
      this.cancel()
      this.#answer({
        timedOut: true,
        terminationConfirmed: false,
        terminationReason: 'owned_native_deadline',
        nativeReceipt: this.nativeReceipt,
      })
    }, this.#timeLeft())
  }

  #judge(helperStatus: number | null, helperSignal: string | null): void {
    const { nativeReceipt } = this
    const known = { helper: this.#helper?.pid, parent: process.pid, user: process.getuid?.() }
    const receipt = readReceipt(nativeReceipt, known)
    // A good receipt is not enough: the helper must also have exited with 0 and its pipes must
    // have stayed free of errors.
    const isConfirmed = helperStatus === 0 && !this.#receiptInvalid && receipt?.fitsIds === true
    // Null means a withheld leaf; without a readable receipt this is undefined, which must not
    // count as withheld.
    const isWithheld = receipt?.leaf === null
    const confirmedReason = isWithheld ? 'not_admitted' : 'owned_leaf_drained'

    this.#removeIpcFolder()
    if (isConfirmed) this.#closed.resolve()
    else this.#closed.reject(new Error('OfficeOwnedTerminationUnconfirmed'))
    // The leaf's end is reported even when unconfirmed; the helper's own signal is used only when
    // the receipt names no leaf.
    this.#answer({
      ...(receipt?.leaf ?? { signal: helperSignal }),
      ...(isWithheld && { cancelled: true }),
      timedOut: this.#timeLeft() === 0,
      terminationConfirmed: isConfirmed,
      terminationReason: isConfirmed ? confirmedReason : 'owned_native_unknown',
      nativeReceipt,
    })
  }

  #endUnstarted(reason: Partial<BoundedRunResult>): void {
    this.#removeIpcFolder()
    this.#closed.resolve()
    this.#answer({ ...reason, terminationConfirmed: true, terminationReason: 'no_spawn' })
  }

  /** The first answer holds. */
  #answer(fields: Partial<BoundedRunResult>): void {
    this.#answered = true
    clearTimeout(this.#timer)
    this.#request.signal?.removeEventListener('abort', this.#onAbort)
    const pid = this.#helper?.pid
    // A promise settles once, so a later call changes nothing. `fields` comes last to override the
    // defaults above it.
    this.#result.resolve({
      exitCode: null,
      signal: null,
      timedOut: false,
      ...this.#output.texts(),
      durationMs: Date.now() - this.#startedAt,
      ...(pid !== undefined && { pid }),
      ...(this.#stopped && { cancelled: true }),
      ...fields,
    })
  }

  /** In whole milliseconds. */
  #timeLeft(): number {
    const untilDue = this.#startedAt + this.#request.timeoutMs - Date.now()
    // The nearest limit wins, rounded down and never negative: 3,598,000 ms of budget and a stop
    // in 60,000.5 ms give 60,000. Each stop deadline is asked anew at every call.
    return Math.max(Math.floor(Math.min(untilDue, ...this.#stopDeadlines.map((stop) => stop.remaining()))), 0)
  }

  #removeIpcFolder(): void {
    try {
      // `rmdirSync` removes only an empty folder, so a socket left inside keeps the folder in
      // place.
      if (this.#ipcFolder) rmdirSync(this.#ipcFolder)
    } catch {
      // What still lies in it may be in use by a leaf whose end is not proved.
    }
  }
}

function deferred<Value>() {
  // The promise runs its callback at once, so both functions are replaced before they are
  // returned.
  let resolve: (value: Value) => void = () => {}
  let reject: (error: Error) => void = () => {}
  const promise = new Promise<Value>((...settlers) => {
    ;[resolve, reject] = settlers
  })
  return { promise, resolve, reject }
}
