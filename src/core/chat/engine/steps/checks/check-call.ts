/** The call in which a seat checks the other's answer, and the reading of its reply. */
import type { FirstAnswer } from '../../../../../shared/question/answer/first-answer'
import type { CrossCheckRecord } from '../../../../../shared/question/checks'
import type { SeatIdentity } from '../../../../../shared/question/identity'
import type { VersionState } from '../../../../../shared/question/version-state'
import { otherSlot, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { conclusionsCoincide } from '../../../../../shared/rules/dispute'
import { hasFailedToAnswer } from '../../../../../shared/rules/what-was-read'
import type { SeatSourceEntry } from '../../../../seats/seat-request'
import { decisionRowIds } from '../../../answer/first/decision-conditions'
import { parseSourceStatements } from '../../../answer/statements/statement-reading'
import { parseCrossCheck } from '../../../checking/check-reading'
import { ownIds } from '../../../checking/targets'
import { crossCheckRequest } from '../../../prompts/requests/cross-check'
import type { PhaseCall } from '../../../runner/phase-call'
import type { AnswerOrCheck } from '../answer-or-check'
import { foundSource } from '../changes/found-pages'
import type { EngineView } from '../engine-view'
import { noteFormatFailure } from '../legacy-shape'
import { misquotingClaims } from '../quotes'
import { notePagesSeen } from './blind-checks'

type CheckMode = 'full' | 'brief_counter_check'

/** Seats that came to the same conclusion are asked only for what speaks against it. */
export function checkMode({ initial: { A, B } }: VersionState): CheckMode {
  return A !== undefined && B !== undefined && conclusionsCoincide(A, B) ? 'brief_counter_check' : 'full'
}

/** Null while the other seat has no answer to check. */
export async function checkCall(
  engine: EngineView,
  version: VersionState,
  reviewer: SeatSlot,
  pages: readonly SeatSourceEntry[],
  mode: CheckMode,
  shape?: 'legacy',
): Promise<PhaseCall<AnswerOrCheck> | null> {
  const target = version.initial[otherSlot(reviewer)]
  if (target === undefined) return null
  const misquoting = await misquotingClaims(engine, target)
  const request = crossCheckRequest(version.snapshot, reviewer, target, pages, engine.budget, mode, {
    ownAnswer: version.initial[reviewer] ?? null,
    shape,
    misquoting,
  })
  return {
    slot: reviewer,
    phase: 'cross_check',
    request,
    // A reply that has broken off was paid for. The next step asks for it again at once.
    ...(mayWait(engine, version, reviewer) && { repeatsLater: ({ hasCutReply }) => !hasCutReply }),
    parse: (reply, producer, searched) => {
      const found = (address: string) => foundSource(engine, version, request, searched, address)
      const check = readCheck(engine, version, reviewer, target, reply, found)
      if (check === null) return null
      takeStatements(engine, version, reviewer, reply, producer)
      notePagesSeen(check, pages)
      return { kind: 'check', check }
    },
  }
}

/**
 * Whether the check is asked for again after a wait, if its vendor is overloaded.
 * - Only its first call is repeated so. The next step asks for a missing check once more, so there are three calls at most,
 *   each of up to three requests.
 * - A seat that failed to answer is not waited for: the question fails without its answer.
 */
function mayWait(engine: EngineView, version: VersionState, reviewer: SeatSlot): boolean {
  const hasAnswered = !hasFailedToAnswer(version, engine.runner.callsOf(version), reviewer)
  return hasAnswered && !hasFailedToCheck(engine, version, reviewer)
}

/** Whether the seat's call for its check has failed since the window opened or, in a version that was overtaken, ever. */
export function hasFailedToCheck(engine: EngineView, version: VersionState, reviewer: SeatSlot): boolean {
  const { runner } = engine
  const since = engine.isCurrent(version) ? runner.windowStartedAt : 0
  return runner
    .callsOf(version)
    .some(
      (call) =>
        call.slot === reviewer &&
        call.phase === 'cross_check' &&
        call.outcome === 'failed' &&
        call.startedAt >= since,
    )
}

function readCheck(
  engine: EngineView,
  version: VersionState,
  reviewer: SeatSlot,
  target: FirstAnswer,
  reply: unknown,
  found: (address: string) => string | null,
): CrossCheckRecord | null {
  const { registry } = engine
  // The reviewer's own answer may have arrived while it checked.
  const own = version.initial[reviewer]
  const { check, diagnostics } = parseCrossCheck(
    reply,
    reviewer,
    target.slot,
    version.snapshot.questionVersion,
    target.claims,
    own === undefined ? new Set() : ownIds(own),
    engine.budget,
    registry.citable(version.snapshot.materials),
    {
      fetchedIds: registry.fetchedIds(),
      peerRowIds: decisionRowIds(target.decisionConditions),
      summaryPointCount: target.summary?.points.length ?? 0,
      found,
    },
  )
  version.diagnostics.push(...diagnostics)
  if (check === null) noteFormatFailure(engine, version, reviewer, 'check', diagnostics)
  return check
}

/** The statements of this reply take the place of the author's earlier ones. */
function takeStatements(
  { questionId }: EngineView,
  version: VersionState,
  author: SeatSlot,
  reply: unknown,
  producer: SeatIdentity,
): void {
  // Without pages no statement can hold, and one saved without its question's id would make the file unreadable.
  if (questionId === null) return
  const { questionVersion, tier } = version.snapshot
  const stated = parseSourceStatements(reply, questionId, questionVersion, author, tier, version.diagnostics)
  version.sourceStatements = [
    ...(version.sourceStatements ?? []).filter((statement) => statement.author !== author),
    ...stated.map((statement) => ({ ...statement, producer })),
  ]
}
