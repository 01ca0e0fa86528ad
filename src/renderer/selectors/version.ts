/** Finds the parts of a question and of one of its versions. */
import type { CheckedClaim, CrossCheckRecord } from '../../shared/question/checks'
import type { PhaseRow } from '../../shared/question/timing'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import { SEAT_SLOTS, type SeatPhase, type SeatSlot } from '../../shared/question/vocabulary'
import { standsAsWritten } from '../../shared/rules/deep-answer'
import { settledTargets, unheardSeats } from '../../shared/rules/dispute'
import type { Settlement } from '../../shared/rules/verdicts/check-verdicts'
import { unfinishedWriter } from '../../shared/rules/what-was-read'

export function currentVersion(view: QuestionView): VersionState | undefined {
  return view.versions.at(-1)
}

/**
 * Whether the question is working on this version right now. An answer that was given stays one while the next message
 * gets a version of its own.
 */
export function isRunningVersion(view: QuestionView, version: VersionState | undefined): boolean {
  return (
    view.run.status === 'running' && version === currentVersion(view) && version?.closedAs !== 'committed'
  )
}

/** Whether the text that stands in the place of an answer was not written to its end. */
export function breaksOff(view: QuestionView, version: VersionState): boolean {
  const writer = version.answer === null ? unfinishedWriter(version, view.timing.phases) : undefined
  return writer !== undefined && !version.summaryStreams?.[writer]?.whole
}

export function slotsOf(view: QuestionView): readonly SeatSlot[] {
  return view.tier === 'single' ? ['A'] : SEAT_SLOTS
}

/** The seats whose first answer the version holds. */
export function landedSlots(version: VersionState): SeatSlot[] {
  return SEAT_SLOTS.filter((slot) => version.initial[slot] !== undefined)
}

export function checkOf(version: VersionState, reviewer: SeatSlot): CrossCheckRecord | undefined {
  return version.crossChecks[reviewer]
}

export function bothChecked(version: VersionState): boolean {
  return SEAT_SLOTS.every((slot) => checkOf(version, slot) !== undefined)
}

export function phasesOf(view: QuestionView, version: VersionState): PhaseRow[] {
  return view.timing.phases.filter((row) => row.questionVersion === version.snapshot.questionVersion)
}

/** What a seat does for this version. The run tells it of the one that a waiting message will open. */
export function runningPhase(view: QuestionView, version: VersionState): SeatPhase | null {
  return phasesOf(view, version).find(({ outcome }) => outcome === 'running')?.phase ?? null
}

/** The organiser may plan the order beside the checks. Until those are in, that is no step of its own. */
export function callsOfSteps(view: QuestionView, version: VersionState): PhaseRow[] {
  return phasesOf(view, version).filter(({ phase }) => phase !== 'organize' || version.checked !== null)
}

/** Whether the checks can change nothing any more in what is read. */
export function isFullyChecked(version: VersionState): boolean {
  return version.checked !== null && unheardSeats(version).length === 0
}

export function checkedById(version: VersionState): Map<string, CheckedClaim> {
  return new Map(version.checked?.map((entry) => [entry.claim.claimId, entry]))
}

/** The checked claims whose place no source statement has taken. */
export function standingClaims(version: VersionState): CheckedClaim[] {
  return version.checked?.filter((entry) => entry.replacedBy === undefined) ?? []
}

/** Worked out once, since most parts of a card ask for it. */
export const settledClaims = once(settledTargets)

/** What became of the objection to a seat's conclusion; undefined where none has ended. */
export function conclusionEnd(version: VersionState, slot: SeatSlot): Settlement | undefined {
  return settledClaims(version).get(version.conclusionChecks?.[slot]?.finding?.targetClaimId ?? '')
}

export function once<Result>(work: (version: VersionState) => Result): (version: VersionState) => Result {
  const known = new WeakMap<VersionState, { readonly result: Result }>()
  return (version) => {
    const { result } = known.get(version) ?? { result: work(version) }
    known.set(version, { result })
    return result
  }
}

/** A quick answer that claims nothing, as to a word of thanks: nothing in it was checked or put in order. */
export function isClaimless({ answer, checked }: VersionState): boolean {
  return answer?.tier === 'quick' && checked?.length === 0
}

/** Whether the other seat passed a verdict on each claim, so that none is called checked which nobody judged. */
export function allJudged(version: VersionState): boolean {
  return standingClaims(version).every(({ mark }) => mark !== 'one_sided')
}

/** The source statements that stand among the version's claims. */
export function adoptedStatements(version: VersionState): CheckedClaim[] {
  return standingClaims(version).filter(({ source }) => source !== undefined)
}

/** The seats' own replies from before the cross-check ended, laid out when time or money ran out. */
export function isUnchecked({ answer, checked }: VersionState): boolean {
  return standsAsWritten(answer) && checked === null
}

/** Whether the seat's own text was too long to keep whole. */
export function isAnalysisClipped({ diagnostics }: VersionState, slot: SeatSlot): boolean {
  return diagnostics.some((noted) => noted.code === 'analysis_clipped' && noted.slot === slot)
}

/** The length of one time window. Questions saved before there was a hard cap have only `stopAfterMs`. */
export function hardCapOfView(view: QuestionView): number {
  return view.budget.hardCapMs ?? view.budget.stopAfterMs
}

/** Whether the reply at the top of the answer stands alone, so that all the rest is its detail. */
export function hasPage({ answer }: Pick<VersionState, 'answer'>): boolean {
  return answer?.page === true
}
