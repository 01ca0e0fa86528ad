/** The reply that is read, as it was stored with the answer or as it stands so far. */
import type { QuickAnswer } from '../../../question/answer/quick-answer'
import type { ClaimMark, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { standsAsWritten } from '../../deep-answer'
import { boldPointText, userNumbering, wholeReply, withUserNumbers } from '../../summaries'
import { groupedByMatter, matterOf } from '../changes/matters'
import { hasEveryChangeAWord, hasSpoken, openingChanges } from '../changes/proposed'
import type { Speakers } from './disputed-places'
import { DIFFERING, type EditedReply, editedReply, type ReadEdit } from './edited-reply'
import { leavesLead, markOf, sayTheOpposite, slotsInOrder } from './order'

/** A seat's reply as it is read. */
export type SeatReply = EditedReply & { readonly slot: SeatSlot; readonly mark: ClaimMark }

/** The author of the reply that is read first. */
export function leadingSlot(version: VersionState): SeatSlot | undefined {
  return storedReplies(version)[0]?.slot ?? slotsInOrder(version)[0]
}

/**
 * The reply that is read and, where the other one says the opposite and both authors stand by their word, that one behind it.
 * Until a quick answer is laid out they stand as they were written. So do the replies of a deep answer that nobody organised.
 */
export function leadingReplies(version: VersionState): readonly SeatReply[] {
  const stored = storedReplies(version)
  if (stored.length > 0) return stored
  return slotsToRead(version).map((slot) => asWritten(version, slot))
}

/** While a deep answer is made, only the beginning of a reply is read. Where it ended without one, the whole reply is. */
function asWritten(version: VersionState, slot: SeatSlot): SeatReply {
  const { answer, closedAs, initial, snapshot } = version
  const written = initial[slot]
  const isLeft = answer === null && closedAs !== null
  const isWhole = snapshot.tier === 'deep' && (isLeft || standsAsWritten(answer))
  return {
    ...editedReply(version, slot, null),
    ...(isWhole && written && { summary: wholeReply(written) }),
    ...headOf(version, slot),
  }
}

/**
 * What a quick answer stores of the replies that are read: the text with the changes that both AIs agree to, and with the
 * disputes in it. Of two replies each is a point, below the name of its model.
 */
export function replyToStore(
  version: VersionState,
  names: Readonly<Record<'authors' | 'reviewers', Readonly<Record<SeatSlot, string>>>>,
  idOf: Speakers['idOf'] = () => null,
): Pick<QuickAnswer, 'summary' | 'summaryFrom' | 'summaryEdits'> {
  const slots = slotsToRead(version)
  const [slot] = slots
  if (slot === undefined) return {}
  const markers = userNumbering(version.snapshot)
  const replies = slots.map((each) => {
    const voices = { author: names.authors[each], reviewer: names.reviewers[otherSlot(each)], idOf }
    return editedReply(version, each, voices, slots.length > 1)
  })
  const [reply] = replies
  const summaryEdits = replies.flatMap(({ edits }) => asStored(edits))
  if (reply && slots.length === 1)
    return { summary: withUserNumbers(reply.summary, markers), summaryFrom: slots, summaryEdits }
  const points = replies.map(({ summary }, place) => {
    const { lead, points } = withUserNumbers(summary, markers)
    const author = names.authors[slots[place] ?? slot]
    return { heading: author, text: [lead, ...points.map(boldPointText)].join('\n\n') }
  })
  return {
    summary: { lead: '', points },
    summaryFrom: slots,
    summaryEdits,
  }
}

/**
 * A stored change has no id. `follows` names the change that its matter starts from, by its place in the list of the same reply.
 */
function asStored(edits: readonly ReadEdit[]): readonly ShownEdit[] {
  return edits.map((edit) => {
    const { id: _, matter: __, twin: ___, sameAs: ____, ...stored } = edit
    const end = matterOf(edit, edits)
    const follows = end === edit ? null : edits.indexOf(end)
    return stored.word ? { ...stored, word: { ...stored.word, follows } } : stored
  })
}

function storedReplies(version: VersionState): SeatReply[] {
  const { answer } = version
  if (answer?.tier === 'deep') return (answer.replyFrom ?? []).map((slot) => asWritten(version, slot))
  if (answer?.tier !== 'quick' || !answer.summary || !answer.summaryFrom) return []
  const { summary, summaryFrom, summaryEdits = [] } = answer
  return summaryFrom.map((slot, place) => ({
    ...headOf(version, slot),
    summary: summaryFrom.length === 1 ? summary : { lead: summary.points[place]?.text ?? '', points: [] },
    edits: groupedByMatter(
      summaryEdits.filter((edit) => edit.slot === slot),
      ({ kind }) => DIFFERING.has(kind),
      slot,
    ),
  }))
}

/** Nothing is decided before both AIs have spoken. */
function slotsToRead(version: VersionState): SeatSlot[] {
  const isOpen = hasEveryChangeAWord(version) && sayTheOpposite(version) && !hasNewerViews(version)
  return slotsInOrder(version).filter((slot, place) => place === 0 || (isOpen && !leavesLead(version, slot)))
}

/**
 * Whether neither author could be asked, and each check would have the other reply begin otherwise. Then that is each AI's
 * latest word, and its own reply is older: the two may have arrived at the same since.
 */
function hasNewerViews(version: VersionState): boolean {
  const openings = SEAT_SLOTS.map((slot) => openingChanges(version, slot))
  return openings.every((edits) => edits.length > 0 && !edits.some(hasSpoken))
}

function headOf(version: VersionState, slot: SeatSlot): Pick<SeatReply, 'slot' | 'mark'> {
  return { slot, mark: markOf(version, slot) }
}
