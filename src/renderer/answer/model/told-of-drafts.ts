/** What this user is told of a draft that they may have acted on, in words. */
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, SEAT_SLOTS, type SeatPhase, type SeatSlot } from '../../../shared/question/vocabulary'
import { writtenAnswer } from '../../../shared/rules/deep-answer'
import {
  allChanges,
  type DraftFault,
  faultsOfDraft,
  hasSpoken,
  seatsToHear,
  withdrawnWarnings,
} from '../../../shared/rules/dispute'
import { firstInSight, isToBeChecked } from '../../../shared/rules/what-was-read'
import { once, phasesOf } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { hasSeenDraft, revealKey, revealOf } from '../draft/frame-store'
import { seatProduct } from './seats'
import { draftOf, isBeingDecided, isDraftRead } from './verdict'

/** How the draft stands, and what to do now. */
export type Told = { readonly label: string; readonly news: string }

/** The seat whose draft the user read first. `readFrom` names the last one, below which they wrote on. */
export function firstDraftSlot(version: VersionState): SeatSlot | undefined {
  const { readFrom, initial } = version
  const isCut = readFrom !== undefined && initial[readFrom] === undefined
  return isCut ? readFrom : firstInSight(version)
}

/**
 * Whether a second draft has taken the place of the first: in a deep question until the answer is made of both, in a quick one
 * where the check of the first never came.
 */
export function hadSecondDraft(view: QuestionView, version: VersionState): boolean {
  const { chosen, snapshot, checked } = version
  if (chosen !== undefined) return chosen !== firstDraftSlot(version)
  const isDecided = checked !== null && !isBeingDecided(view, version)
  return snapshot.tier === 'deep' && isDecided && draftOf(view, version)?.slot !== firstDraftSlot(version)
}

/**
 * What stands above a draft as soon as one AI knows better. That AI is quoted, since the other AI may refute it. Above a
 * second draft, the user is first told what to do about the first one.
 */
export function faultsSoFar(t: Translate, view: QuestionView, version: VersionState): readonly Told[] {
  const quoted = (draft: 'this' | 'first' | 'either', slot: SeatSlot | undefined) =>
    told(view, version, slot ? faultsOfSeat[slot](version) : [], (_, reviewer) =>
      t(`chat.draft.soFar.${draft}`, { reviewer }),
    ).map(({ label, news }) => ({ label, news: t('chat.draft.soFar.quoted', { news }) }))
  const [first, read] = [firstDraftSlot(version), draftOf(view, version)?.slot]
  if (draftsTold(view, version).length > 1) return quoted('either', first)
  const isOfFirst = first && hadSecondDraft(view, version) && hasSeenDraft(view, version, first)
  return [...(isOfFirst ? quoted('first', first) : []), ...quoted('this', read)]
}

/**
 * What stands above the text of a version that is decided or has ended.
 * - Where the draft itself is still what is read, everybody is told.
 * - Where another text has taken its place, only a user who has had the draft in view can have acted on it (`hasSeenDraft`).
 */
export function faultsAbove(t: Translate, view: QuestionView, version: VersionState): readonly Told[] {
  const slot = firstDraftSlot(version)
  if (slot === undefined) return []
  const second = otherSlot(slot)
  // After a stop the second draft may be what is read, or what was until the question went on.
  const isSecondRead = isDraftRead(view, version, second) || version.chosen === second
  const ofSecond = isSecondRead ? inWords(t, view, version, faultsOfSeat[second](version), 'only') : []
  const isSeen = [slot, ...draftsTold(view, version)].some((each) => hasSeenDraft(view, version, each))
  if (!isSeen && !isDraftRead(view, version, slot)) return ofSecond
  // The user's next message refutes nothing: what stood above the draft stays while an AI is still asked.
  if (isBeingAsked(view, version, slot, version.closedAs === 'superseded'))
    return faultsSoFar(t, view, version)
  const drafts = draftsTold(view, version)
  const isFirst = ofSecond.length > 0 || hadSecondDraft(view, version)
  const draft = drafts.length > 1 ? 'either' : isFirst ? 'first' : 'only'
  return [
    ...inWords(t, view, version, faultsOfSeat[slot](version), draft),
    ...refutedInWords(t, view, version, slot),
    ...ofSecond,
  ]
}

/** Whether the text that is read is a draft with a warning of its own. */
export function isReadRefuted(view: QuestionView, version: VersionState): boolean {
  return SEAT_SLOTS.some((slot) => isDraftRead(view, version, slot) && faultsOfSeat[slot](version).length > 0)
}

/** The drafts whose mistakes the user is told. The writer of a deep answer speaks of both drafts. */
export function draftsTold(view: QuestionView, version: VersionState): readonly SeatSlot[] {
  const [first, second] = draftsInMind(version)
  // Where only a warning was wrong, nobody needs to see the draft again.
  if (first === undefined || faultsOfSeat[first](version).length === 0) return []
  const isOfBoth = writtenAnswer(version)?.news && (second || hadSecondDraft(view, version))
  return isOfBoth ? [first, otherSlot(first)] : [first]
}

export const faultsOfSeat = {
  A: once((version) => faultsOf(version, 'A', false)),
  B: once((version) => faultsOf(version, 'B', false)),
} as const satisfies Record<SeatSlot, unknown>

/**
 * What stands below the user's next message, if they wrote on while they read a draft.
 * `isAwaited`: when the message was first drawn, more was still to come about the draft. So a call that has not begun is
 * about to begin.
 */
export function faultsBelow(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  isAwaited: boolean,
): readonly Told[] {
  const [first, second] = draftsInMind(version)
  if (first === undefined || isBeingAsked(view, version, first, isAwaited)) return []
  const [ofFirst = [], ofSecond = []] = faultsOfBoth(version)
  if (draftsTold(view, version).length > 1) return inWords(t, view, version, ofFirst, 'either')
  return [
    ...inWords(t, view, version, ofFirst, second ? 'first' : 'earlier'),
    ...(second ? inWords(t, view, version, ofSecond, 'earlier') : []),
    ...refutedInWords(t, view, version, first),
  ]
}

/** Whether an AI is still being asked about a change of the draft that has a warning (`news`) for the user. */
export function isNewsAwaited(view: QuestionView, version: VersionState, isAwaited: boolean): boolean {
  const [first] = draftsInMind(version)
  if (first === undefined || !allChanges(version, first).some(({ news }) => news)) return false
  return isBeingAsked(view, version, first, isAwaited)
}

// A finished answer says itself what is held against it.
const faultsOfBoth = once((version) =>
  draftsInMind(version).map((slot) => faultsOf(version, slot, !version.committed)),
)

/** A user who writes on below a second draft may still follow the first one. */
function draftsInMind(version: VersionState): readonly SeatSlot[] {
  const drafts = [firstDraftSlot(version), version.readFrom]
  return [...new Set(drafts.flatMap((slot) => slot ?? []))]
}

/** Whether a check or a judge is still at work on the draft. Until then it may be right in what one AI calls wrong. */
function isBeingAsked(
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
  isAwaited: boolean,
): boolean {
  const { snapshot, checked, crossChecks } = version
  const callsOf = (phase: SeatPhase) => phasesOf(view, version).filter((call) => call.phase === phase)
  const isRunning = ({ endedAt }: PhaseRow) => endedAt === null
  if (checked === null) {
    const hasBoth = SEAT_SLOTS.every((slot) => crossChecks[slot] !== undefined)
    return isAwaited && (hasBoth || callsOf('cross_check').some(isRunning))
  }
  if (snapshot.tier !== 'quick') return false
  const unheard = allChanges(version, slot).filter((edit) => !hasSpoken(edit))
  const judges = new Set(unheard.map(({ isOwn }) => (isOwn ? otherSlot(slot) : slot)))
  return seatsToHear(version).some((judge) => {
    const words = callsOf('source_confirm').filter((call) => call.slot === judge)
    const isToCome = isAwaited && isToBeChecked(version)
    return judges.has(judge) && (words.length === 0 ? isToCome : words.some(isRunning))
  })
}

function faultsOf(
  version: VersionState,
  slot: SeatSlot | undefined,
  withRead: boolean,
): readonly DraftFault[] {
  // What to choose is not said before it was checked.
  const isHeldBack = version.snapshot.outputScope.kind === 'choice' && version.checked === null
  return slot === undefined || isHeldBack ? [] : faultsOfDraft(version, slot, withRead)
}

const STANDINGS = ['wrong', 'doubtful', 'disputed'] as const satisfies DraftFault['standing'][]

/** `draft`: which of the drafts that the user has read is meant. */
function inWords(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  faults: readonly DraftFault[],
  draft: 'only' | 'either' | 'first' | 'earlier',
): Told[] {
  return told(view, version, faults, (standing, reviewer) =>
    t(`chat.draft.${draft}.${standing}`, { reviewer }),
  )
}

/** The wrong warnings that the user has seen, and may have followed. If there were others too, the wrong one is quoted. */
function refutedInWords(t: Translate, view: QuestionView, version: VersionState, slot: SeatSlot): Told[] {
  const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
  const isOnly = allChanges(version, slot).filter(({ news }) => news).length === 1
  const seen = revealOf(revealKey(view.questionId, version.snapshot.questionVersion))?.warnings ?? []
  return withdrawnWarnings(version, slot)
    .filter(({ warning }) => seen.includes(warning))
    .map(({ warning, news }) => ({
      label: t(`chat.draft.warning.${isOnly ? 'only' : 'quoted'}`, { reviewer, warning }),
      news,
    }))
}

function told(
  view: QuestionView,
  version: VersionState,
  faults: readonly DraftFault[],
  labelOf: (standing: DraftFault['standing'], reviewer: string) => string,
): Told[] {
  const known = new Set<string>()
  const newsBy = new Map<string, string[]>()
  for (const { news, standing, by } of STANDINGS.flatMap((each) =>
    faults.filter((fault) => fault.standing === each),
  )) {
    if (known.has(news)) continue
    known.add(news)
    const role = news === writtenAnswer(version)?.news ? 'organize' : 'check'
    const label = labelOf(standing, seatProduct(view, version, by, role))
    newsBy.set(label, [...(newsBy.get(label) ?? []), news])
  }
  return [...newsBy].map(([label, news]) => ({ label, news: news.join(' ') }))
}
