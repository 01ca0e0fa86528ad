/** What a seat reports while a call runs. None of them throws in normal use. */
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { UsageRow } from '../../../shared/question/usage'

export interface SeatCallMarks {
  firstToken(): void
  firstUseful(): void
  usage(row: UsageRow): void
  /**
   * An attempt is about to leave that can use that much at most; null once it has ended. Resolves when the question
   * is on disk with it, for which the attempt waits, so that no crash makes a call free.
   */
  openUsage(most: UsageRow | null): Promise<void>
  webSearch(search: { readonly id: string; readonly query: string }): void
  /** The newest summary read from the reply so far. */
  summary?(summary: Summary): void
  /** The same, for the window's live draft. */
  draft?(summary: Summary): void
  /** The same once it has been written to its end, though the rest of the reply has not. */
  whole?(summary: Summary): void
  /** The draft goes on with the analysis, since both are read as one text. */
  readonly draftsAnalysis?: boolean
  /** A rate-limit wait of that many milliseconds begins; absent when nobody listens. */
  waiting?(wait: { readonly ms: number }): void
}
