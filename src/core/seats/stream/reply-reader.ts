/** Takes the pieces of one streamed reply: into the turn, and to the marks of the call. */
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { VendorDialect } from '../../vendors/vendor-api'
import type { SeatCallMarks } from '../call/call-marks'
import type { SearchLedger } from '../call/search-ledger'
import { cleanText } from '../reply/clean-texts'
import { SeatFailure } from '../seat-failure'
import type { LeakGuard } from '../transport/leak-guard'
import { DataLines } from './data-lines'
import { readAnthropic } from './stream-anthropic'
import { readOpenAi } from './stream-openai'
import { STREAM_LIMITS, type StreamTurn } from './stream-turn'
import { SummaryStream } from './streamed-summary'

/** Whether an attempt has done something that a further attempt would do again. */
export type Progress = { started: boolean }

type ReplyTerms = {
  readonly dialect: VendorDialect
  /** The web searches that were offered. */
  readonly searches: number
  readonly versionSearch: SearchLedger | null
  /** Of a turn that goes on after a pause. */
  readonly earlierText?: string
}

/** Throws a `SeatFailure` as soon as the reply has failed or goes beyond its limits. */
export class ReplyReader {
  private readonly lines = new DataLines((payload) => this.read(payload))
  private readonly splitter
  private readonly summary: SummaryStream | null
  private readonly marks: Pick<SeatCallMarks, 'webSearch'>
  private received = 0
  private begun = false
  /** The text of the events read so far that has not been taken yet. */
  private deltas = ''
  private searchesCounted = 0

  constructor(
    private readonly turn: StreamTurn,
    private readonly callMarks: SeatCallMarks,
    private readonly progress: Progress,
    private readonly terms: ReplyTerms,
  ) {
    this.splitter = turn.leak.stream()
    this.summary = summaryStream(callMarks, turn.leak)
    if (terms.earlierText) this.summary?.push(terms.earlierText)
    this.marks = {
      webSearch: (search) => {
        const id = turn.leak.scrub(search.id)
        callMarks.webSearch({ ...search, id: id === search.id ? id : `redacted_${turn.searchIds.size}` })
      },
    }
  }

  /** Whether any text of the answer has arrived. */
  get hasText(): boolean {
    return this.begun
  }

  push(piece: string): void {
    this.received += piece.length
    if (this.received > STREAM_LIMITS.streamChars) throw tooLarge()
    try {
      this.lines.push(piece)
    } finally {
      // An error in the stream takes back nothing that was written before it.
      this.takeText()
    }
  }

  /** What follows the last whole event is one too, unless the connection was lost in the middle of it. */
  end(isLost = false): void {
    if (!isLost) this.lines.end()
    this.takeText()
    this.append(this.splitter.flush())
  }

  private read(payload: string): void {
    if (this.terms.dialect === 'openai-responses') {
      readOpenAi(payload, this.turn, this.onText, this.marks, this.onProgress)
    } else {
      readAnthropic(payload, this.turn, this.onText, this.marks)
    }
    this.countSearches()
  }

  private readonly onProgress = (): void => {
    this.progress.started = true
  }

  private readonly onText = (delta: string): void => {
    if (!this.begun) {
      this.begun = true
      this.onProgress()
      this.callMarks.firstToken()
      this.callMarks.firstUseful()
    }
    this.deltas += delta
  }

  /** All that one piece of the body brought, at once: a fast reply has hundreds of deltas in each. */
  private takeText(): void {
    const text = this.deltas
    this.deltas = ''
    this.append(this.splitter.push(text))
  }

  private append(text: string): void {
    if (text === '') return
    if (this.turn.text.length + text.length > STREAM_LIMITS.answerChars) throw tooLarge()
    this.turn.text += text
    this.summary?.push(text)
  }

  private countSearches(): void {
    const { searchIds, searchOver } = this.turn
    let aboveCeiling = false
    for (; this.searchesCounted < searchIds.size; this.searchesCounted += 1) {
      if (this.terms.versionSearch?.record() === true) aboveCeiling = true
    }
    if (aboveCeiling) throw searchLimit('search_over_question')
    if (searchIds.size > this.terms.searches || searchOver) throw searchLimit('search_over_share')
  }
}

function tooLarge(): SeatFailure {
  return new SeatFailure('failed', 'stream_too_large', { retryable: false })
}

function searchLimit(detail: string): SeatFailure {
  return new SeatFailure('search_limit', detail, { retryable: false })
}

/** Reports the summary while it is written; null when nobody listens. */
function summaryStream(marks: SeatCallMarks, leak: LeakGuard): SummaryStream | null {
  if (marks.summary === undefined) return null
  return new SummaryStream({
    landed: (summary) => marks.summary?.(scrubSummary(leak, summary, false)),
    draft:
      marks.draft &&
      ((summary) => {
        const draft = scrubSummary(leak, summary, true)
        if (draft.lead !== '') marks.draft?.(draft)
      }),
    whole: (summary) => marks.whole?.(scrubSummary(leak, summary, false)),
    withAnalysis: marks.draftsAnalysis,
  })
}

/** The summary as the finished reply will be read, without the key; `open` says that its last text may go on. */
export function scrubSummary(leak: LeakGuard, { lead, points }: Summary, open: boolean): Summary {
  const scrub = (text: string, isLast: boolean) =>
    (open && isLast ? leak.scrubOpen : leak.scrub)(cleanText(text))
  return {
    lead: scrub(lead, points.length === 0),
    points: points.map(({ heading, text }, place) => {
      const isLast = place === points.length - 1
      return { heading: scrub(heading, isLast && text === ''), text: scrub(text, isLast) }
    }),
  }
}
