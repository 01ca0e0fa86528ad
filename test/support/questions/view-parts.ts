/** Small parts of a view, for the states that no ordinary run passes through or whose times must be exact. */
import { newVersionState } from '../../../src/core/chat/version/version-state'
import type { AnswerClaim, FirstAnswer } from '../../../src/shared/question/answer/first-answer'
import type {
  CheckedClaim,
  CheckFinding,
  ClaimMark,
  CrossCheckRecord,
} from '../../../src/shared/question/checks'
import type { PhaseRow, TimingWindow } from '../../../src/shared/question/timing'
import type { VersionState } from '../../../src/shared/question/version-state'
import type { QuestionRun, QuestionView } from '../../../src/shared/question/view'
import { otherSlot, type SeatPhase, type SeatSlot } from '../../../src/shared/question/vocabulary'
import { bareView } from './question-view'

/**
 * For states given by hand: the versions, calls and windows are taken as they are, and nothing
 * checks that they agree with each other or with the run.
 */
export function viewWith(
  versions: readonly VersionState[],
  more: {
    run?: Partial<QuestionRun>
    phases?: PhaseRow[]
    windows?: TimingWindow[]
    tier?: QuestionView['tier']
  } = {},
): QuestionView {
  const { run, phases = [], windows = [], tier = 'deep' } = more
  const bare = bareView({ versions, tier, timing: { phases, windows, identities: [] } })
  // `run` is merged here and not handed to `bareView`, which would replace the whole default run.
  // So `{ run: { phase: null } }` keeps the status 'committed' and the other defaults.
  return { ...bare, run: { ...bare.run, ...run } }
}

/** Version `n`, with the user's messages "u1" and so on that led to it. */
export function versionWith(more: Partial<VersionState> = {}, n = 1): VersionState {
  // One message fewer than the version number: version 1 has none, version 3 has "u1" and "u2".
  const additions = Array.from({ length: n - 1 }, (_, place) => ({
    id: `u${place + 1}`,
    text: 'More',
    at: 0,
  }))
  // `more` comes last, so a `snapshot` in it replaces the one built here, together with its
  // version number and messages.
  return { ...newVersionState({ ...bareView().snapshot, questionVersion: n, additions }, 'A'), ...more }
}

/**
 * The lists are made anew on each call, so a test that changes one claim does not touch another.
 */
export function claim(claimId: string, more: Partial<AnswerClaim> = {}): AnswerClaim {
  const blank = { scope: '', evidenceIds: [], quotes: [], uncertainty: '' }
  return { claimId, text: `Text of ${claimId}`, kind: 'fact', essential: true, ...blank, ...more }
}

/**
 * Without a conclusion the slot's letter stands in for it, so the answers of A and B differ by
 * default. The version is fixed at 1; for another, spread the result and set `questionVersion`.
 */
export function firstAnswer(
  slot: SeatSlot,
  claims: AnswerClaim[] = [],
  conclusion: string = slot,
): FirstAnswer {
  const blank = { candidateUrls: [], modelProvidedLinks: [], decisionConditions: null }
  return { slot, questionVersion: 1, conclusion, claims, ...blank }
}

/**
 * The verdict does not change the other fields: whatever it is, issue type, severity and
 * correction stay null until `more` sets them.
 */
export function finding(
  targetClaimId: string,
  verdict: CheckFinding['verdict'],
  more: Partial<CheckFinding> = {},
): CheckFinding {
  const blank = { issueType: null, severity: null, evidenceIds: [], proposedCorrection: null }
  return {
    targetClaimId,
    verdict,
    checkableReason: 'Why',
    requiresNewEvidence: false,
    questionVersion: 1,
    ...blank,
    ...more,
  }
}

/**
 * The target follows from the reviewer: a check by A is of B's answer, unless `more` names
 * another.
 */
export function crossCheck(reviewer: SeatSlot, more: Partial<CrossCheckRecord> = {}): CrossCheckRecord {
  const blank = { findings: [], premiseIssue: null, sourceSupport: [], unjudgedEssential: [] }
  return { reviewer, target: otherSlot(reviewer), questionVersion: 1, ...blank, ...more }
}

/**
 * Here an id that does not start with "B" belongs to A, whereas `checkedClaim` gives every id
 * without a leading "A" to B. An id such as "X1" therefore changes owner between the two helpers.
 */
export function marked(of: AnswerClaim, mark: ClaimMark, more: Partial<CheckedClaim> = {}): CheckedClaim {
  const owner = of.claimId.startsWith('B') ? 'B' : 'A'
  return { claim: of, owner, mark, finding: null, findings: [], evidence: 'none', ...more }
}

/** A completed call, or a running one when it has no end. */
export function call(
  slot: SeatSlot,
  phase: SeatPhase,
  startedAt: number,
  endedAt: number | null,
  more: Partial<PhaseRow> = {},
): PhaseRow {
  const blank = {
    firstTokenAt: null,
    firstUsefulAt: null,
    abortRequestedAt: null,
    consumedAfterAbortMs: null,
    identity: null,
  }
  // Compared with null and not tested for truth, so a call that ends at time 0 counts as
  // completed. Any other outcome, such as a failed call, has to come through `more`.
  const outcome = endedAt === null ? 'running' : 'completed'
  return {
    slot,
    phase,
    questionVersion: 1,
    startedAt,
    endedAt,
    outcome,
    usage: [],
    turns: [],
    ...blank,
    ...more,
  }
}

export function timeWindow(
  startedAt: number,
  endedAt: number | null,
  more: Partial<TimingWindow> = {},
): TimingWindow {
  // Giving an end does not fill in the other times: `firstUsefulAt` and `finalStableAt` stay null
  // unless a test names them.
  return { questionVersion: 1, startedAt, endedAt, firstUsefulAt: null, finalStableAt: null, ...more }
}
