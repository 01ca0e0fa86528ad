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
import type { EngineView } from '../engine-view'
import { pendingPages } from '../pages'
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
  readonly engine: EngineView
  readonly version: VersionState
  readonly context: StatementCheckContext
  readonly deadline: number
}

export async function confirmSourceStatements(engine: EngineView, version: VersionState): Promise<void> {
  const { runner, questionId } = engine
  const statements = neededStatements(version)
  const window = runner.windowSignal
  const active = () => engine.isCurrent(version) && !version.committed && !runner.halted() && !window.aborted
  if (version.sourceConfirmationDone === true || version.snapshot.web === 'off' || questionId === null) return
  if (statements.length === 0 || !active()) return

  version.sourceBaseChecked ??= version.checked ?? []
  await runner.settleOptional(pendingPages(engine, version), PAGES_WAIT_MS)
  const { leastLeft, longest } = TIMES[version.snapshot.tier === 'quick' ? 'quick' : 'deep']
  if (!active() || runner.remainingMs() < leastLeft)
    return giveUp(version, statements, 'insufficient optional window')

  const round: Round = {
    engine,
    version,
    deadline: runner.deadlineAfter(Math.min(longest, runner.remainingMs() - WINDOW_RESERVE_MS)),
    context: {
      questionId,
      questionVersion: version.snapshot.questionVersion,
      web: version.snapshot.web,
      checked: version.sourceBaseChecked,
      crossChecks: present(version.crossChecks),
      registry: engine.registry,
      active,
    },
  }
  const tested = await runner.optionalWork(() => preflight(round, statements), round.deadline)
  if (!active()) return
  const eligible = (tested ?? []).filter(awaitsConfirmation)
  const pages = await quotedPages(round, eligible)
  if (tested === null || pages === null || !holds(round))
    return giveUp(version, statements, 'source preflight soft deadline')

  const confirmations = await askConfirmers(round, eligible, pages)
  if (!active()) return
  const decisions = decideStatements(tested, confirmations, round.deadline)
  applyDecisions(version, decisions)
  await recordSupport(round, decisions)
}

function holds({ engine, context, deadline }: Round): boolean {
  return context.active() && engine.now() <= deadline
}

function giveUp(version: VersionState, statements: readonly SourceStatement[], detail: string): void {
  // The checked claims rest on what an earlier window decided, so those decisions stay.
  version.sourceDecisions ??= statements.map(undecided)
  version.diagnostics.push({ code: 'source_confirm_missing', slot: null, detail })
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
  { engine: { registry, runner }, version: { snapshot }, deadline }: Round,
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
  { engine, version, context, deadline }: Round,
  eligible: readonly StatementDecision[],
  pages: readonly SeatSourceEntry[],
): Promise<StatementConfirmation[]> {
  const { questionId, questionVersion, checked } = context
  const { budget, registry } = engine
  const statements = eligible.map((decision) => decision.statement)
  const keep = (confirmations: readonly StatementConfirmation[]) => {
    version.sourceConfirmations = [...(version.sourceConfirmations ?? []), ...confirmations]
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
        version.diagnostics,
      ).map((confirmation) => ({ ...confirmation, producer }))
    return [
      {
        slot,
        phase: 'source_confirm',
        request: sourceConfirmRequest(
          version.snapshot,
          slot,
          statements,
          pages,
          budget,
          registry.fenceNonce,
          checked,
        ),
        parse: (reply, producer) => bind(reply, engine.now(), producer),
        onLate: (reply, receivedAt, producer) => keep(bind(reply, receivedAt, producer)),
      },
    ]
  })
  const { results } = await engine.runner.run(version, calls, {}, { isNeeded: false, deadline })
  const inTime = present(results).flat()
  keep(inTime)
  return inTime
}

/** Keeps the confirmers' judgements with the pages, for as long as the window lasts. */
async function recordSupport(
  { engine, version, context }: Round,
  decisions: readonly StatementDecision[],
): Promise<void> {
  const { runner, seating } = engine
  const judgeName = (slot: SeatSlot) => `${slot}:${seating.vendorOf(slot)}`
  const finished = await runner.optionalWork(
    () =>
      recordStatementSupportWithDiagnostics(decisions, context, judgeName, version.diagnostics).then(
        () => true,
      ),
    runner.deadlineAfter(runner.remainingMs()),
  )
  if (finished || decisions.every((decision) => decision.reason !== null)) return
  const detail = 'accepted source support persistence unfinished at window close'
  version.diagnostics.push({ code: 'source_ledger_failed', slot: null, detail })
}
