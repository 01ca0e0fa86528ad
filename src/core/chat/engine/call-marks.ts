/** What a seat reports while a call runs. None of them throws in normal use. */
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { UsageRow } from '../../../shared/question/usage'

export interface SeatCallMarks {
  firstToken(): void
  firstUseful(): void
  usage(row: UsageRow): void
  webSearch(search: { readonly id: string; readonly query: string }): void
  /** The newest summary read from the reply so far. */
  summary?(summary: Summary): void
  /** The same, for the window's live draft. */
  draft?(summary: Summary): void
  /** A rate-limit wait of that many milliseconds begins; absent when nobody listens. */
  waiting?(wait: { readonly ms: number }): void
}
