/**
 * Whose text the user began to read while it was written, what was read, and whether a draft that was is checked: for the
 * window, the engine and the seats alike.
 */
import type { UserMessage } from '../question/snapshot'
import type { PhaseRow } from '../question/timing'
import type { VersionState } from '../question/version-state'
import { isAnswerPhase, otherSlot, SEAT_SLOTS, type SeatSlot } from '../question/vocabulary'

/** The seats that began a conclusion, in the order in which they did: the record of their summaries keeps it. */
export function writersInOrder({ summaryStreams = {} }: Pick<VersionState, 'summaryStreams'>): SeatSlot[] {
  return Object.entries(summaryStreams).flatMap(([key, { lead }]) =>
    SEAT_SLOTS.filter((slot) => slot === key && lead !== ''),
  )
}

/** Of the seats that have answered, the one that began to write first. Without a record of that, the one that was done first. */
export function firstInSight(
  version: Pick<VersionState, 'summaryStreams' | 'initial'>,
): SeatSlot | undefined {
  const { initial } = version
  const landed = Object.keys(initial).flatMap((key) => SEAT_SLOTS.filter((slot) => slot === key))
  return [...writersInOrder(version), ...landed].find((slot) => initial[slot] !== undefined)
}

/**
 * The seats whose drafts the user has read, where the only checked reply took the place of the first draft (`chosen`). It may be
 * that draft itself.
 */
export function draftsRead(version: VersionState): ReadonlySet<SeatSlot> {
  const { chosen, snapshot } = version
  // What to choose is not said before it was checked.
  const isHeldBack = snapshot.outputScope.kind === 'choice'
  return new Set(chosen === undefined || isHeldBack ? [] : [firstInSight(version) ?? chosen, chosen])
}

/**
 * The seat that began its conclusion first. Its text is what the user reads, so it stays the first one when the other
 * seat is done earlier, and also where a stop has cut it. Only a seat that failed gives its place away.
 */
function firstToWrite(version: VersionState, phases: readonly PhaseRow[]): SeatSlot | undefined {
  return writersInOrder(version).find((slot) => !hasFailedToAnswer(version, phases, slot))
}

/** The seat whose text stands at the top while the version has no answer; undefined where there is nothing to read. */
function writerInSight(version: VersionState, phases: readonly PhaseRow[]): SeatSlot | undefined {
  const { A, B } = version.initial
  // Where both have failed, something to read is better than nothing.
  return version.readFrom ?? firstToWrite(version, phases) ?? (A ?? B)?.slot ?? writersInOrder(version)[0]
}

/** The seat whose text stands at the top as far as it was written; undefined where a finished answer does. */
export function unfinishedWriter(version: VersionState, phases: readonly PhaseRow[]): SeatSlot | undefined {
  const writer = writerInSight(version, phases)
  return writer !== undefined && version.initial[writer] === undefined ? writer : undefined
}

/**
 * Whether the user had the text in sight before them at that time as an answer: written to its end, though its author may
 * still list the claims behind it, or cut by a stop.
 */
export function wasReadAt(version: VersionState, phases: readonly PhaseRow[], at: number): boolean {
  const writer = writerInSight(version, phases)
  if (writer === undefined) return false
  const endedAt = answerCall(version, phases, writer)?.endedAt ?? null
  return version.summaryStreams?.[writer]?.whole === true || (endedAt !== null && endedAt <= at)
}

/**
 * What the user had of an earlier version when the next of their `messages` came, or before that one was taken up. A reply that
 * was still being written gave way to the message.
 */
export function readingOf(
  version: VersionState,
  messages: readonly UserMessage[],
  phases: readonly PhaseRow[],
): 'read' | 'unread' | 'nothing' {
  const { answer, closedAs, readFrom, snapshot } = version
  if (readFrom !== undefined || (answer !== null && closedAs !== 'superseded')) return 'read'
  const writer = writerInSight(version, phases)
  if (writer === undefined) return 'nothing'
  const nextAt = messages[snapshot.additions.length]?.at ?? Number.POSITIVE_INFINITY
  // The message itself may cut a call within the same millisecond.
  const isCut = answerCall(version, phases, writer)?.outcome === 'aborted' && closedAs === 'superseded'
  return wasReadAt(version, phases, isCut ? nextAt - 1 : nextAt) ? 'read' : 'unread'
}

/** Whether the user has read a draft that the other seat has not checked. A check under way does not count: it can fail. */
export function lacksCheck({ readFrom, committed, crossChecks }: VersionState): boolean {
  return readFrom !== undefined && !committed && crossChecks[otherSlot(readFrom)] === undefined
}

/**
 * Whether the missing checks of a draft that was read are made beside the next answer. They are not
 * - if a seat has no answer of its own
 * - if the user has ended the work on the draft, and so is not to pay for more of it.
 */
export function isToBeChecked({ readFrom, committed, initial, stoppedBy }: VersionState): boolean {
  const isEnded = stoppedBy === 'user' || stoppedBy === 'spend'
  const isAnswered = SEAT_SLOTS.every((slot) => initial[slot] !== undefined)
  return readFrom !== undefined && !committed && isAnswered && !isEnded
}

export function hasFailedToAnswer(
  version: VersionState,
  phases: readonly PhaseRow[],
  slot: SeatSlot,
): boolean {
  return version.initial[slot] === undefined && answerCall(version, phases, slot)?.outcome === 'failed'
}

/** The seat's last call that answers the user. */
export function answerCall(
  { snapshot }: VersionState,
  phases: readonly PhaseRow[],
  slot: SeatSlot,
): PhaseRow | undefined {
  return phases.findLast(
    (row) =>
      row.questionVersion === snapshot.questionVersion && row.slot === slot && isAnswerPhase(row.phase),
  )
}
