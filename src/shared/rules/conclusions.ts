/** Whose conclusion leads a version that no organiser wrote, for the window and for what the seats are told of it. */
import { foldSpace } from '../basics/fold-space'
import type { FirstAnswer } from '../question/answer/first-answer'
import type { ClaimMark } from '../question/checks'
import type { VersionState } from '../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../question/vocabulary'
import { weakestMark } from './check-verdicts'
import { advisingSlot } from './quick-groups'
import { keepsNumbering, summaryOf, userNumbering } from './summaries'

/** A seat's own conclusion, as the other seat's check left it. */
export type SeatConclusion = { readonly answer: FirstAnswer; readonly mark: ClaimMark }

/** The best founded first. */
const FOUNDATION: readonly ClaimMark[] = ['agreed', 'conditional', 'one_sided', 'unsupported', 'disputed']

/**
 * The best founded conclusion first. Only the advising seat comes before a better founded one, since its advice
 * follows, but never when its own conclusion alone was refuted. Of two that are agreed, the one that keeps the user's
 * numbering leads. Else `first` stays where it is, which the user has read: nobody wants it taken away for another
 * that is no better.
 */
function conclusionsByFoundation(version: VersionState, first: SeatSlot): SeatConclusion[] {
  const markers = userNumbering(version.snapshot)
  const faults: readonly ((conclusion: SeatConclusion) => number)[] = [
    ({ mark }) => Number(mark === 'disputed'),
    ({ answer }) => Number(answer.slot !== advisingSlot(version)),
    ({ mark }) => FOUNDATION.indexOf(mark),
    ({ answer, mark }) => Number(mark === 'agreed' && !keepsNumbering(summaryOf(answer), markers)),
  ]
  return [first, otherSlot(first)]
    .flatMap((slot) => version.initial[slot] ?? [])
    .map((answer) => ({ answer, mark: markOf(version, answer.slot) }))
    .sort((one, other) => faults.map((fault) => fault(one) - fault(other)).find(Boolean) ?? 0)
}

/**
 * The conclusions that stand at the top: one, or both where each was checked and neither was agreed to. Then none has
 * a right to stand above the other.
 */
export function leadingConclusions(
  version: VersionState,
  first = writersInOrder(version)[0] ?? 'A',
): SeatConclusion[] {
  const conclusions = conclusionsByFoundation(version, first)
  const [one, other] = conclusions
  const isOpen =
    version.checked !== null &&
    one !== undefined &&
    other !== undefined &&
    conclusions.every(({ mark }) => mark !== 'agreed') &&
    !conclusionsCoincide(one.answer, other.answer)
  return isOpen ? conclusions : conclusions.slice(0, 1)
}

/** Whether both seats concluded in the same words, white space and letter case aside. */
export function conclusionsCoincide(
  one: Pick<FirstAnswer, 'conclusion'>,
  other: Pick<FirstAnswer, 'conclusion'>,
): boolean {
  return foldSpace(one.conclusion).toLowerCase() === foldSpace(other.conclusion).toLowerCase()
}

/** The seats that began a conclusion, in the order in which they did: the record of their summaries keeps it. */
export function writersInOrder({ summaryStreams = {} }: VersionState): SeatSlot[] {
  return Object.entries(summaryStreams).flatMap(([key, { lead }]) =>
    SEAT_SLOTS.filter((slot) => slot === key && lead !== ''),
  )
}

/** The conclusion of the advising seat is no stronger than the advice in it. */
function markOf(version: VersionState, slot: SeatSlot): ClaimMark {
  const own = version.conclusionChecks?.[slot]?.mark ?? 'one_sided'
  if (slot !== advisingSlot(version)) return own
  const advice = (version.checked ?? []).filter(
    ({ owner, claim }) => owner === slot && claim.essential && claim.kind === 'recommendation',
  )
  return weakestMark([own, ...advice.map(({ mark }) => mark)]) ?? own
}
