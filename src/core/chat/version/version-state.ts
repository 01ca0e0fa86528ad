/** The small operations on a version's working record: its start, its notices and its place in the history. */
import type { FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { QuestionSnapshot } from '../../../shared/question/snapshot'
import type { NoticeCode, VersionState } from '../../../shared/question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../shared/question/vocabulary'

/** The notices that tell how a run ended, and so no longer hold once the version runs again. */
export const OUTCOME_NOTICES: readonly NoticeCode[] = Object.freeze([
  'app_restarted',
  'cross_check_incomplete',
  'not_auto_upgraded',
  'final_review_missing',
  'final_review_open_items',
  'revision_not_done',
])

export function newVersionState(snapshot: QuestionSnapshot, organizer: SeatSlot): VersionState {
  return {
    snapshot,
    initial: {},
    responses: [],
    crossChecks: {},
    checked: null,
    quoteChecks: [],
    sources: [],
    synthesis: null,
    reviews: [],
    revisions: 0,
    answer: null,
    organizer,
    diagnostics: [],
    notices: snapshot.web === 'off' ? ['offline_no_realtime_verification'] : [],
    affectedClaimIds: [],
    stoppedIn: null,
    committed: false,
    closedAs: null,
  }
}

/** The records that the seats have, A's first. */
export function present<Value>(bySlot: Partial<Readonly<Record<SeatSlot, Value>>>): Value[] {
  return SEAT_SLOTS.map((slot) => bySlot[slot]).filter((value) => value !== undefined)
}

export function note(version: VersionState, code: NoticeCode): void {
  if (!version.notices.includes(code)) version.notices.push(code)
}

export function dropNotices(version: VersionState, codes: readonly NoticeCode[]): void {
  version.notices = version.notices.filter((code) => !codes.includes(code))
}

/** Readies a stopped or failed version to run again. */
export function reopen(version: VersionState): void {
  if (!version.committed) dropNotices(version, OUTCOME_NOTICES)
}

/** Forgets that the version's last window was cut. */
export function clearStop(version: VersionState): void {
  version.stoppedIn = null
  delete version.stoppedBy
}

/** Keeps the history at one entry for each version, the oldest first. */
export function archive(history: VersionState[], version: VersionState): void {
  const versionOf = (entry: VersionState) => entry.snapshot.questionVersion
  const index = history.findIndex((entry) => versionOf(entry) === versionOf(version))
  if (index === -1) history.push(version)
  else history[index] = version
  history.sort((one, other) => versionOf(one) - versionOf(other))
}

/** The answer that the user last saw in a finished or stopped version wins over a newer, superseded one. */
export function previousAnswerFor(history: readonly VersionState[], slot: SeatSlot): FirstAnswer | null {
  const answered = history.filter((entry) => entry.initial[slot] !== undefined)
  const seen = answered.filter(({ closedAs }) => closedAs !== null && closedAs !== 'superseded')
  return (seen.at(-1) ?? answered.at(-1))?.initial[slot] ?? null
}
