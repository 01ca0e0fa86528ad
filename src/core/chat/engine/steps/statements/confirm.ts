/**
 * Before a fact that a seat stated from a page may enter the answer, the host finds its quotes and the other seat
 * confirms it. This is optional work under a deadline of its own: what it cannot finish stays out of the answer,
 * and it never cuts the version.
 */
import type { SeatIdentity } from '../../../../../shared/question/identity'
import type {
  SourceStatement,
  StatementConfirmation,
  StatementDecision,
} from '../../../../../shared/question/statements'
import type { VersionState } from '../../../../../shared/question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import type { SeatSourceEntry } from '../../../../seats/seat-request'
import { recordStatementSupportWithDiagnostics } from '../../../answer/statements/accepted-statements'
import {
  checkSourceStatement,
  type StatementCheckContext,
} from '../../../answer/statements/statement-preflight'
import { sourceConfirmRequest } from '../../../prompts/requests/sources'
import type { PhaseCall } from '../../../runner/phase-call'
import { present } from '../../../version/version-state'
import { pendingPages } from '../pages'
import type { Stage } from '../stage'
import { bindSourceConfirmReply } from './bind-reply'
import { applyDecisions, awaitsConfirmation, decideStatements, undecided } from './decide'
import { neededStatements } from './needed'

/**
 * Milliseconds: what the window must have left for a start, and how long the work may then take. A finished quick reply waits
 * for it; a deep one is written from it, and models think before they write.
 */
const TIMES = Object.freeze({
  quick: { leastLeft: 6_000, longest: 12_000 },
  deep: { leastLeft: 45_000, longest: 90_000 },
})
const PAGES_WAIT_MS = 2_000
/** The deadline keeps this far from the window's cap. */
const WINDOW_RESERVE_MS = 1_000

/** One try at a version's statements. */
type Round = {
  readonly stage: Stage
  readonly state: VersionState
  readonly context: StatementCheckContext
  readonly deadline: number
}

export async function confirmSourceStatements(stage: Stage, state: VersionState): Promise<void> {
  const { runner, questionId } = stage
  const statements = neededStatements(state)
  const window = runner.windowSignal
  const active = () => stage.isCurrent(state) && !state.committed && !runner.halted() && !window.aborted
  if (state.sourceConfirmationDone === true || state.snapshot.web === 'off' || questionId === null) return
  if (statements.length === 0 || !active()) return

  state.sourceBaseChecked ??= state.checked ?? []
  await runner.settleOptional(state, pendingPages(stage, state), PAGES_WAIT_MS)
  const { leastLeft, longest } = TIMES[state.snapshot.tier === 'quick' ? 'quick' : 'deep']
  if (!active() || runner.remainingMs() < leastLeft)
    return giveUp(state, statements, 'insufficient optional window')

  const round: Round = {
    stage,
    state,
    deadline: runner.deadlineAfter(Math.min(longest, runner.remainingMs() - WINDOW_RESERVE_MS)),
    context: {
      questionId,
      questionVersion: state.snapshot.questionVersion,
      web: state.snapshot.web,
      checked: state.sourceBaseChecked,
      crossChecks: present(state.crossChecks),
      registry: stage.registry,
      active,
    },
  }
  const tested = await runner.optionalWork(() => preflight(round, statements), round.deadline)
  if (!active()) return
  const eligible = (tested ?? []).filter(awaitsConfirmation)
  const pages = await quotedPages(round, eligible)
  if (tested === null || pages === null || !holds(round))
    return giveUp(state, statements, 'source preflight soft deadline')

  const confirmations = await askConfirmers(round, eligible, pages)
  if (!active()) return
  const decisions = decideStatements(tested, confirmations, round.deadline)
  applyDecisions(state, decisions)
  await recordSupport(round, decisions)
}

function holds({ stage, context, deadline }: Round): boolean {
  return context.active() && stage.now() <= deadline
}

function giveUp(state: VersionState, statements: readonly SourceStatement[], detail: string): void {
  // The checked claims rest on what an earlier window decided, so those decisions stay.
  state.sourceDecisions ??= statements.map(undecided)
  state.diagnostics.push({ code: 'source_confirm_missing', slot: null, detail })
}

/** The host's own tests of each statement; null when the round ended first. */
async function preflight(
  round: Round,
  statements: readonly SourceStatement[],
): Promise<StatementDecision[] | null> {
  const tested: StatementDecision[] = []
  for (const statement of statements) {
    if (!holds(round)) return null
    tested.push(await checkSourceStatement(statement, round.context))
  }
  return tested
}

/** The deep tier shows the confirmers whole pages, the quick tier the quoted passages. Null when they come too late. */
async function quotedPages(
  { stage: { registry, runner }, state: { snapshot }, deadline }: Round,
  eligible: readonly StatementDecision[],
): Promise<SeatSourceEntry[] | null> {
  if (snapshot.tier === 'quick') return registry.statementExcerptSources(eligible, snapshot.questionVersion)
  const sourceIds = new Set(
    eligible.flatMap(({ statement }) => statement.quotes.map((quote) => quote.sourceId)),
  )
  return runner.optionalWork(() => registry.seatSources(snapshot.questionVersion, { sourceIds }), deadline)
}

/** The confirmations that came in time. The version keeps the late ones too, for the record. */
async function askConfirmers(
  { stage, state, context, deadline }: Round,
  eligible: readonly StatementDecision[],
  pages: readonly SeatSourceEntry[],
): Promise<StatementConfirmation[]> {
  const { questionId, questionVersion, checked } = context
  const { budget, registry } = stage
  const statements = eligible.map((decision) => decision.statement)
  const keep = (confirmations: readonly StatementConfirmation[]) => {
    state.sourceConfirmations = [...(state.sourceConfirmations ?? []), ...confirmations]
  }

  const calls = SEAT_SLOTS.flatMap((slot): PhaseCall<StatementConfirmation[]>[] => {
    const sent = statements.filter((statement) => statement.author !== slot)
    if (sent.length === 0) return []
    const bind = (reply: unknown, at: number, producer: SeatIdentity) =>
      bindSourceConfirmReply(
        reply,
        sent,
        statements,
        checked,
        slot,
        questionId,
        questionVersion,
        at,
        state.diagnostics,
      ).map((confirmation) => ({ ...confirmation, producer }))
    return [
      {
        slot,
        phase: 'source_confirm',
        request: sourceConfirmRequest(
          state.snapshot,
          slot,
          statements,
          pages,
          budget,
          registry.fenceNonce,
          checked,
        ),
        parse: (reply, producer) => bind(reply, stage.now(), producer),
        onLate: (reply, receivedAt, producer) => keep(bind(reply, receivedAt, producer)),
      },
    ]
  })
  const { results } = await stage.runner.run(state, calls, {}, { owned: false, deadline })
  const inTime = present(results).flat()
  keep(inTime)
  return inTime
}

/** Keeps the confirmers' judgements with the pages, for as long as the window lasts. */
async function recordSupport(
  { stage, state, context }: Round,
  decisions: readonly StatementDecision[],
): Promise<void> {
  const { runner, seating } = stage
  const judgeName = (slot: SeatSlot) => `${slot}:${seating.vendorOf(slot)}`
  const finished = await runner.optionalWork(
    () =>
      recordStatementSupportWithDiagnostics(decisions, context, judgeName, state.diagnostics).then(
        () => true,
      ),
    runner.deadlineAfter(runner.remainingMs()),
  )
  if (finished || decisions.every((decision) => decision.reason !== null)) return
  const detail = 'accepted source support persistence unfinished at window close'
  state.diagnostics.push({ code: 'source_ledger_failed', slot: null, detail })
}
