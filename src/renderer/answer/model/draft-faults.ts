/** What was wrong with a draft that this user has read, in words. */
import { withoutKnownDoubts } from '../../../shared/markdown/doubt-lines'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { says, wordsIn } from '../../../shared/rules/dispute/difference'
import { type DraftFault, faultsOfDraft } from '../../../shared/rules/dispute/draft-faults'
import { canHarm } from '../../../shared/rules/dispute/points'
import { firstInSight } from '../../../shared/rules/what-was-read'
import { once } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { wasReadLive } from '../draft/frame-store'
import { authorsReply } from './objections'
import { seatProduct } from './seats'
import { draftOf, isBeingDecided } from './verdict'

/** Whose draft stood there first. By the time that its reader writes on, they may have another one in mind. */
export function firstDraftSlot(version: VersionState): SeatSlot | undefined {
  const { readFrom, initial } = version
  const isCut = readFrom !== undefined && initial[readFrom] === undefined
  return isCut ? readFrom : firstInSight(version)
}

function slotInMind(version: VersionState): SeatSlot | undefined {
  return version.readFrom ?? firstInSight(version)
}

/** Whether there was a second draft: of a deep question another one is read until the answer is made of both. */
export function hadSecondDraft(view: QuestionView, version: VersionState): boolean {
  const { snapshot, checked } = version
  const isDecided = checked !== null && !isBeingDecided(view, version)
  return snapshot.tier === 'deep' && isDecided && draftOf(view, version)?.slot !== firstDraftSlot(version)
}

/** For whoever was there while it was written: until the application closes, nobody else has acted on it. */
export function faultsReadLive(view: QuestionView, version: VersionState): readonly DraftFault[] {
  return wasReadLive(view, version) ? faultsAbove(version) : []
}

/** A reason that stands above the reply is not read again in a small line in it. */
export function withoutToldDoubts(
  view: QuestionView,
  version: VersionState,
  { lead, points }: Summary,
): Summary {
  const told = faultsReadLive(view, version).flatMap(({ reason }) => wordsIn(reason) || [])
  const read = (text: string) =>
    withoutKnownDoubts(text, (doubt) => told.some((reason) => says(wordsIn(doubt), reason)))
  return { lead: read(lead), points: points.map(({ heading, text }) => ({ heading, text: read(text) })) }
}

const faultsAbove = once((version) => faultsWith(version, firstDraftSlot(version), false))

/** For whoever has written on. A finished answer says itself what is held against it. */
export const faultsBelow = once((version) => faultsWith(version, slotInMind(version), !version.committed))

function faultsWith(
  version: VersionState,
  slot: SeatSlot | undefined,
  withRead: boolean,
): readonly DraftFault[] {
  // What to choose is not said before it was checked.
  const isHeldBack = version.snapshot.outputScope.kind === 'choice'
  return slot === undefined || isHeldBack ? [] : faultsOfDraft(version, slot, withRead)
}

/** `isFirst`: there was a second one. */
export function faultsLabel(t: Translate, [worst]: readonly DraftFault[], isFirst = false): string {
  if (isFirst) return t(`chat.draft.${worst?.isCertain ? 'firstWrong' : 'firstDoubtful'}`)
  return t(`chat.draft.${worst?.isCertain ? 'wrong' : 'doubtful'}`)
}

/** With what is right: the reply that says so is out of view by then. */
export function faultsTold(t: Translate, view: QuestionView, version: VersionState): string {
  const faults = faultsBelow(version)
  const slot = slotInMind(version) ?? 'A'
  const author = seatProduct(view, version, slot)
  const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
  const said = faults.flatMap(({ reason, instead, word }, place) => {
    // What hangs on another fault has its reason, and its words alone would be a scrap.
    const isNews = faults.findIndex((each) => each.reason === reason) === place
    const words = instead && isNews ? t('chat.reply.wouldSay', { reviewer, text: instead }) : ''
    return [words, authorsReply(t, author, word, () => !canHarm({ word }))]
  })
  return [...reasonsOf(faults), [...new Set(said)].filter(Boolean).join(t('chat.dot'))].join(' ').trim()
}

/** Several changes may have one reason. */
export function reasonsOf(faults: readonly DraftFault[]): readonly string[] {
  return [...new Set(faults.map(({ reason }) => reason))]
}
