/** Keeps a question's time: a row for each seat call, the windows of each version, and who sits in each slot. */
import { foldSpace } from '../../../shared/basics/fold-space'
import type { SeatIdentity } from '../../../shared/question/identity'
import type {
  PhaseRow,
  PhaseTurn,
  TimingReport,
  TimingWindow,
  WebSearchRow,
} from '../../../shared/question/timing'
import type { UsageRow } from '../../../shared/question/usage'
import type { SeatPhase, SeatSlot } from '../../../shared/question/vocabulary'
import { withStoredBounds } from '../../pricing/stored-usage'
import type { SeatCallMarks } from '../../seats/call/call-marks'

export const WEB_SEARCHES_PER_CALL_KEPT = 32
export const WEB_SEARCH_QUERY_MAX_CHARS = 300
export const WEB_SEARCH_ID_MAX_CHARS = 200

type Writable<Record> = { -readonly [Key in keyof Record]: Record[Key] }

/** A row that is still written to. Its lists are replaced, never changed, so a report may share them. */
export type LiveRow = Writable<PhaseRow>
type LiveWindow = Writable<TimingWindow>

export type CallOutcome = Exclude<PhaseRow['outcome'], 'running'>

/** What a seat that works in turns reports of one of them. */
type TurnMarks = {
  turnId(id: string): void
  reportedModel(model: string): void
  usage(row: UsageRow): void
  end(outcome: CallOutcome): void
}

type RowMarks = Pick<SeatCallMarks, 'firstToken' | 'firstUseful' | 'usage' | 'webSearch'> & {
  openUsage(most: UsageRow | null): void
  beginTurn(sessionId: string): TurnMarks
}

export class TimingRecorder {
  readonly #now: () => number
  readonly #rows: LiveRow[] = []
  readonly #windows: LiveWindow[] = []
  readonly #identities = new Map<SeatSlot, SeatIdentity>()

  constructor(now: () => number) {
    this.#now = now
  }

  /** Goes on from a stored report. The calls that it shows running ended with the application. */
  static fromReport(report: TimingReport, now: () => number, interruptedAt: number): TimingRecorder {
    const { phases, windows, identities } = structuredClone(withStoredBounds(report))
    const recorder = new TimingRecorder(now)
    for (const row of phases) recorder.#rows.push(endedByRestart(row, interruptedAt))
    for (const window of windows) recorder.#windows.push(window)
    for (const identity of identities) recorder.recordIdentity(identity)
    return recorder
  }

  openWindow(questionVersion: number): LiveWindow {
    const window = {
      questionVersion,
      startedAt: this.#now(),
      firstUsefulAt: null,
      finalStableAt: null,
      endedAt: null,
    }
    this.#windows.push(window)
    return window
  }

  latestWindow(questionVersion: number): LiveWindow | undefined {
    return this.#windows.findLast((window) => window.questionVersion === questionVersion)
  }

  finalStable(questionVersion: number): void {
    const window = this.latestWindow(questionVersion)
    if (window !== undefined) window.finalStableAt ??= this.#nowIn(window)
  }

  closeWindow(questionVersion: number): void {
    const window = this.latestWindow(questionVersion)
    if (window !== undefined) window.endedAt ??= this.#nowIn(window)
  }

  begin(slot: SeatSlot, phase: SeatPhase, questionVersion: number): { row: LiveRow; marks: RowMarks } {
    const window = this.latestWindow(questionVersion)
    const row: LiveRow = {
      slot,
      phase,
      questionVersion,
      startedAt: window === undefined ? this.#now() : this.#nowIn(window),
      firstTokenAt: null,
      firstUsefulAt: null,
      endedAt: null,
      outcome: 'running',
      abortRequestedAt: null,
      consumedAfterAbortMs: null,
      identity: null,
      usage: [],
      turns: [],
      ...(window === undefined ? {} : { windowStartedAt: window.startedAt }),
    }
    this.#rows.push(row)
    return { row, marks: this.#marksOf(row, window) }
  }

  /** A row ends once. With `current`, the identity that ended it also becomes the slot's. */
  end(row: LiveRow, outcome: CallOutcome, identity: SeatIdentity | null, current = true): void {
    if (row.outcome !== 'running') return
    row.endedAt = this.#nowIn(row)
    row.outcome = outcome
    if (row.abortRequestedAt !== null)
      row.consumedAfterAbortMs = Math.max(0, row.endedAt - row.abortRequestedAt)
    if (identity === null) return
    row.identity = structuredClone(identity)
    if (current) this.recordIdentity(identity)
  }

  /** Notes that the running calls among `rows` were asked to end. */
  abortRunning(rows: readonly LiveRow[] = this.#rows): void {
    for (const row of rows) if (row.outcome === 'running') row.abortRequestedAt ??= this.#nowIn(row)
  }

  recordIdentity(identity: SeatIdentity): void {
    const previous = this.#identities.get(identity.slot)
    const access = identity.access ?? previous?.access
    this.#identities.set(identity.slot, {
      ...previous,
      ...identity,
      fallback: identity.fallback ? { ...identity.fallback } : null,
      ...(access === undefined ? {} : { access }),
    })
  }

  report(): TimingReport {
    return {
      phases: this.#rows.map((row) => ({ ...row })),
      windows: this.#windows.map((window) => ({ ...window })),
      identities: [...this.#identities.values()],
    }
  }

  /** The system clock may be set back, and a saved time before its own start would make the question unreadable. */
  #nowIn(span: { readonly startedAt: number }): number {
    return Math.max(this.#now(), span.startedAt)
  }

  #marksOf(row: LiveRow, window: LiveWindow | undefined): RowMarks {
    return {
      firstToken: () => {
        row.firstTokenAt ??= this.#nowIn(row)
      },
      firstUseful: () => {
        row.firstUsefulAt ??= this.#nowIn(row)
        if (window !== undefined) window.firstUsefulAt ??= row.firstUsefulAt
      },
      usage: (usage) => addUsage(row, usage),
      openUsage: (most) => {
        delete row.openUsage
        if (most !== null && row.outcome === 'running') row.openUsage = { ...most }
      },
      webSearch: (search) => {
        row.webSearches = withSearch(row.webSearches ?? [], search)
      },
      beginTurn: (sessionId) => this.#beginTurn(row, sessionId),
    }
  }

  #beginTurn(row: LiveRow, sessionId: string): TurnMarks {
    let turn: PhaseTurn = {
      sessionId,
      turnId: null,
      startedAt: this.#nowIn(row),
      endedAt: null,
      outcome: 'running',
      reportedModels: [],
      usage: [],
    }
    const place = row.turns.length
    const isOpen = () => row.outcome === 'running' && turn.endedAt === null
    const change = (fields: Partial<PhaseTurn>) => {
      if (!isOpen()) return
      turn = { ...turn, ...fields }
      row.turns = row.turns.toSpliced(place, 1, turn)
    }
    change({})
    return {
      turnId: (turnId) => change({ turnId }),
      reportedModel: (model) => {
        if (model !== '') change({ reportedModels: [...new Set([...turn.reportedModels, model])] })
      },
      usage: (usage) => {
        if (isOpen()) addUsage(row, usage)
        change({ usage: [...turn.usage, { ...usage }] })
      },
      end: (outcome) => change({ endedAt: this.#nowIn(turn), outcome }),
    }
  }
}

function addUsage(row: LiveRow, usage: UsageRow): void {
  if (row.outcome === 'running') row.usage = [...row.usage, { ...usage }]
}

/** A vendor may name a search first and tell its query later. */
function withSearch(kept: readonly WebSearchRow[], search: WebSearchRow): readonly WebSearchRow[] {
  const id = search.id.slice(0, WEB_SEARCH_ID_MAX_CHARS)
  const start = search.query.slice(0, 2 * WEB_SEARCH_QUERY_MAX_CHARS)
  const query = foldSpace(start).slice(0, WEB_SEARCH_QUERY_MAX_CHARS)
  if (kept.some((row) => row.id === id)) {
    return kept.map((row) => (row.id === id && row.query === '' ? { id, query } : row))
  }
  return kept.length < WEB_SEARCHES_PER_CALL_KEPT ? [...kept, { id, query }] : kept
}

/** No call outlives the application. Nobody knows when it ended, so the row says how. */
export function endedByRestart(row: PhaseRow, interruptedAt: number): PhaseRow {
  if (row.outcome !== 'running') return row
  return {
    ...row,
    outcome: 'aborted',
    endedAt: Math.max(interruptedAt, row.startedAt),
    endedBy: 'app_restarted',
    consumedAfterAbortMs: null,
  }
}
