/** Sends the summaries that a question's seats are writing: the newest of each version and seat, every 80 ms. */
import type { DraftFrame } from '../../../../shared/question/events'
import type { After } from '../../../tasks/after'
import type { SeatDraft } from '../../runner/phase-call'

export const DRAFT_FLUSH_MS = 80

type DraftOutlet = {
  readonly questionId: string
  /** Does not throw. */
  readonly send: (frame: DraftFrame) => void
  readonly canSend: () => boolean
  readonly after: After
}

export class DraftStream {
  /**
   * Keyed by version and seat, so a newer draft overwrites the one that waits under, say, "2:A".
   */
  private readonly pending = new Map<string, SeatDraft>()
  private cancelFlush: (() => void) | null = null
  private seq = 0
  private closed = false

  constructor(private readonly outlet: DraftOutlet) {}

  offer(draft: SeatDraft): void {
    if (!this.isOpen()) return
    this.pending.set(`${draft.questionVersion}:${draft.slot}`, draft)
    // Just the first waiting draft sets the timer; if later ones restarted it, a seat that writes
    // steadily would show nothing until it paused.
    this.cancelFlush ??= this.outlet.after(DRAFT_FLUSH_MS, () => this.flush())
  }

  flush(): void {
    // Taken before the check, so the drafts of a question that is gone are dropped. Within one
    // version, seats keep the order of their first offer.
    const drafts = this.takePending().sort((a, b) => a.questionVersion - b.questionVersion)
    if (!this.isOpen()) return
    const { questionId, send } = this.outlet
    for (const { questionVersion, slot, phase, call, summary, at } of drafts) {
      // One count runs over all versions and seats, and overwritten or dropped drafts leave no gap
      // in it.
      this.seq += 1
      send({ questionId, questionVersion, slot, phase, call, seq: this.seq, summary, at })
    }
  }

  close(): void {
    this.closed = true
    this.takePending()
  }

  private takePending(): SeatDraft[] {
    this.cancelFlush?.()
    this.cancelFlush = null
    const drafts = [...this.pending.values()]
    this.pending.clear()
    return drafts
  }

  private isOpen(): boolean {
    return !this.closed && this.outlet.canSend()
  }
}
