/** Drives the self-heal of the list index, slice by slice, and tells the windows which rows it changed. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { messageOf } from '../../../../shared/basics/message-of'
import type { ChatListItem } from '../../../../shared/library'
import type { QuestionView } from '../../../../shared/question/view'
import type { SweepProgress } from '../../store/index-sweep'
import type { ServiceCore } from '../service-core'
import { removeLeftover } from './leftovers'

/** Late enough to leave the start alone. A list that is asked for before then does not wait for it. */
export const SELF_DRIVE_MS = 5_000
/** The sweep waits until a list that lacks no rows is drawn: with a large library, it held up that frame. */
export const FIRST_FRAME_MS = 1_000
const MAX_FAILED_SLICES = 3
/** A push carries a whole question. One for each slice took a third of the time, and the window could not follow. */
const NEW_ROWS_MS = 500

type Questions = {
  readonly get: (questionId: string) => QuestionView | null
  readonly recover: (questionId: string) => void
}

export class SweepDriver {
  private cancelSelfDrive: (() => void) | null = null
  /** Found out at the start: the first list needs to know it too, and the window would have to wait for the counting. */
  private readonly lacksRows: boolean
  private listAsked = false
  /** A question whose row is new or unchanged, and of which the windows must still be told. One is enough for all. */
  private untold: string | null = null
  private toldAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly service: ServiceCore,
    private readonly questions: Questions,
  ) {
    this.lacksRows = service.store.rebuilding
    if (service.store.indexed) this.startAfter(SELF_DRIVE_MS)
  }

  /** For a list: at once when it lacks rows, else after its first frame. Does nothing once the sweep has been started. */
  startSweepNow(): void {
    if (this.cancelSelfDrive === null || this.listAsked) return
    this.listAsked = true
    if (this.lacksRows) this.start()
    else this.startAfter(FIRST_FRAME_MS)
  }

  disarm(): void {
    this.cancelSelfDrive?.()
    this.cancelSelfDrive = null
  }

  async reconcileStep(budgetMs?: number): Promise<SweepProgress> {
    this.disarm()
    const progress = await this.service.store.reconcileStep({
      ...(budgetMs !== undefined && { budgetMs }),
      onRunning: ({ questionId }) => this.questions.recover(questionId),
      onNoFile: (questionId) => removeLeftover(this.service, questionId),
      onRebuilt: (items, created, touched) => this.tellWindows(items, new Set([...created, ...touched])),
    })
    const now = performance.now()
    if (this.untold !== null && (progress.done || now - this.toldAt >= NEW_ROWS_MS)) {
      this.push(this.untold)
      this.untold = null
      this.toldAt = now
    }
    return progress
  }

  private startAfter(ms: number): void {
    this.disarm()
    this.cancelSelfDrive = this.service.after(ms, () => this.start())
  }

  private start(): void {
    this.disarm()
    void this.sweepAll()
  }

  private async sweepAll(): Promise<void> {
    try {
      const { rebuilding } = this.service.store
      for (let failures = 0; !this.service.disposing; await nextTurn()) {
        const progress = await this.reconcileStep()
        if (progress.done) {
          if (rebuilding && progress.rebuilt === 0) this.tellComplete()
          return
        }
        failures = progress.failed ? failures + 1 : 0
        if (failures === MAX_FAILED_SLICES) throw new Error('chat_index_sweep_failing')
      }
    } catch (error) {
      this.service.deps.log('chat index sweep stopped', { error: messageOf(error) })
    }
  }

  /** A window that was given an incomplete list waits for the rest, also when the last files turned out to be none. */
  private tellComplete(): void {
    const [newest] = this.service.store.listPage({ limit: 1 }).items
    if (newest !== undefined) this.push(newest.questionId)
  }

  /** Any push makes a window read its list again, so one is enough for many `unchanged` questions. */
  private tellWindows(items: readonly ChatListItem[], unchanged: ReadonlySet<string>): void {
    const { service } = this
    for (const { questionId } of items) {
      if (service.live.has(questionId) || service.isGone(questionId)) continue
      if (unchanged.has(questionId)) this.untold ??= questionId
      else this.push(questionId)
    }
  }

  private push(questionId: string): void {
    const view = this.questions.get(questionId)
    if (view !== null) this.service.push('chat.updated', { questionId, view })
  }
}
