/**
 * Which objections of the checks have ended: the AI that raised one has given it up, or its mistake was put right. All that
 * tells of an objection asks here first, since the verdict of a check stays as it was.
 */
import { says } from '../../../markdown/difference'
import type { AnswerEdit, CheckFinding, ClaimMark, CrossCheckRecord } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { claimById } from '../../claim-ids'
import { isFact } from '../../claim-nature'
import { correctedClaimIds, organisedAnswer, textClaimIds } from '../../deep-answer'
import {
  allFindings,
  isContested,
  refutes,
  type SettledTargets,
  type Settlement,
} from '../../verdicts/check-verdicts'
import { givesWay, otherDecision } from '../changes/beginnings'
import { editsThatAre } from '../changes/fates'
import { changesByOther, hasSpoken, isInBeginning, writtenText } from '../changes/proposed'
import { speaksOf } from '../changes/remarks'
import { claimsGivenUp } from '../changes/reversals'
import { claimsOfUnnamed } from '../changes/unnamed-claims'
import { upheldEdits } from '../changes/upheld'
import {
  changesAboutWhole,
  hasTakenAllBack,
  isAcceptedByOther,
  isCalledWrong,
  isRefuted,
  otherKeepsItsBeginning,
} from '../changes/whole-objections'
import { DIFFERING } from '../reply/edited-reply'
import { unheardSeats } from '../reply/judges'
import { leadingReplies, type SeatReply } from '../reply/leading-reply'

export function settledTargets(version: VersionState): SettledTargets {
  return version.snapshot.tier === 'deep' ? settledInDeep(version) : settledInQuick(version)
}

/**
 * In a deep answer an objection to a claim has ended if the AI that had to give way wrote that answer or has approved it.
 * That is
 * - the AI that objected, if the claim stands in the answer
 * - the author of the claim, if it was corrected or left out.
 * An objection to a whole reply ends with those to its claims. None has ended that the answer names as a disagreement.
 */
function settledInDeep(version: VersionState): SettledTargets {
  const { answer, checked, conclusionChecks } = version
  const organised = organisedAnswer(answer)
  if (!organised) return new Map()
  const { structure, review, organizer } = organised
  const items = structure ? [...structure.insights, ...structure.proposals, ...structure.risks] : []
  const given = new Set([...textClaimIds(organised), ...items.flatMap(({ claimIds }) => claimIds)])
  const corrected = correctedClaimIds(organised)
  const settled = new Map<string, Settlement>()
  for (const { claim, owner, mark } of checked ?? []) {
    const end = corrected.has(claim.claimId) ? 'corrected' : given.has(claim.claimId) ? 'kept' : 'dropped'
    const gaveWay = end === 'kept' ? otherSlot(owner) : owner
    // An AI that accepts a claim has not given up its condition on it, nor judged a claim that it could not judge.
    if (end === 'kept' && !isContested(mark)) continue
    // The answer may still say it without naming the claim, and its reviewer still objects to something.
    if (end === 'dropped' && review === 'open_items') continue
    if (review === 'approved' || gaveWay === organizer) settled.set(claim.claimId, end)
  }
  for (const id of structure?.disagreements.flatMap(({ claimIds }) => claimIds) ?? []) settled.delete(id)
  for (const slot of SEAT_SLOTS) {
    const target = conclusionChecks?.[slot]?.finding?.targetClaimId
    const end = endOfWhole(version, slot, settled)
    if (target && end) settled.set(target, end)
  }
  return settled
}

function settledInQuick(version: VersionState): SettledTargets {
  const read = version.checked === null ? [] : leadingReplies(version)
  const [first, rival] = read
  if (first === undefined) return new Map()
  const claims = settledClaims(version, read)
  const wholes = SEAT_SLOTS.flatMap((slot) => {
    const target = version.conclusionChecks?.[slot]?.finding?.targetClaimId
    const isRead = read.some((reply) => reply.slot === slot)
    // Both replies are read because neither author has given up what it holds against the other reply.
    const end = rival && isRefuted(version, slot) ? null : endOfWhole(version, slot, claims, isRead)
    return target && end ? [[target, end === 'corrected' && !isRead ? 'dropped' : end] as const] : []
  })
  const settled = new Map([...claims, ...wholes])
  const left = rival ? [] : leftBehind(version, first, settled)
  return new Map([...settled, ...left.map((id) => [id, 'dropped'] as const)])
}

/**
 * Claims of the unread answer for which nobody fights any more: the other AI calls them wrong, and their author finds no
 * fault with the answer that is read. Still open are
 * - claims that the author defended when it was asked, or whose correction rests on something that it accepts only on a
 *   condition
 * - claims on which its own changes of the answer that is read rest
 * - claims of opinion, if it would still decide otherwise.
 */
function leftBehind(version: VersionState, read: SeatReply, settled: SettledTargets): readonly string[] {
  const author = otherSlot(read.slot)
  const { [author]: own, [read.slot]: corrections } = version.crossChecks
  if (!own || !corrections || unheardSeats(version).length > 0) return []
  const openIn = (check: CrossCheckRecord) =>
    allFindings(check).filter(({ targetClaimId }) => !settled.has(targetClaimId))
  const limited = idsOf(openIn(own).filter(({ verdict }) => verdict === 'conditional'))
  const refused = editsThatAre('refused', version, author)
  const kept = refused.filter(
    (edit) => edit.word?.right === 'passage' || ownClaimsOf([edit]).some((id) => limited.includes(id)),
  )
  // New words for which the author names none of its own claims are a third answer.
  const isThird = ({ claimIds = [], ownClaimIds = [] }: AnswerEdit) =>
    claimIds.length > 0 && ownClaimIds.length === 0
  const changing = read.edits.filter((edit) => edit.kind !== 'added' && !edit.isOwn && !isThird(edit))
  const upheld = [
    ...kept.map(({ claimIds = [] }) => claimIds),
    ...changing.map(({ ownClaimIds = [] }) => ownClaimIds),
  ]
  // A change that names no claim may be about any.
  if (openIn(own).some(refutes) || upheld.some((ids) => ids.length === 0)) return []
  const left = idsOf(openIn(corrections).filter(refutes)).filter((id) => !upheld.flat().includes(id))
  return otherDecision(version, author) === null ? left : left.filter((id) => isFact(claimById(version, id)))
}

function idsOf(findings: readonly CheckFinding[]): string[] {
  return findings.map(({ targetClaimId }) => targetClaimId)
}

/**
 * How the objections to single claims have ended, by what has become of the changes that name them. Each step overrules those
 * before it:
 * 1. A change was taken back: the claim that it would correct is `kept`, those that it rests on are `dropped`.
 * 2. A change was accepted: the claims that it rests on are `kept`.
 * 3. The claim that it corrects is `corrected`, or `dropped` if that reply is not read. What an author corrects itself is
 *    `amended`.
 * 4. A `kept` claim that its own author did not uphold is `dropped`.
 * 5. A claim that no step has settled so far is `amended` if its author calls the same claim wrong in the other reply.
 * 6. A claim that a refused change names is open again, since it may say two things.
 */
function settledClaims(version: VersionState, read: readonly SeatReply[]): SettledTargets {
  const settled = new Map<string, Settlement>()
  const settle = (ids: readonly string[], end: Settlement) => {
    for (const id of ids) settled.set(id, end)
  }
  for (const slot of SEAT_SLOTS) {
    const takenBack = editsThatAre('takenBack', version, slot)
    settle(ownClaimsOf(takenBack), 'dropped')
    settle([...claimsOf(takenBack), ...claimsOfUnnamed(version, slot, takenBack)], 'kept')
  }
  const refused: AnswerEdit[] = []
  const changed: (readonly [ids: readonly string[], end: Settlement])[] = []
  for (const slot of SEAT_SLOTS) {
    const reply = read.find((each) => each.slot === slot)
    const edits = reply?.edits.filter(({ isOwn }) => !isOwn)
    const own = reply
      ? reply.edits.filter(({ isOwn, kind }) => isOwn && !DIFFERING.has(kind))
      : upheldEdits(version, slot).filter(({ isOwn, isAgreed }) => isOwn && isAgreed)
    changed.push([claimsOf(own), 'amended'])
    if (!reply) changed.push([claimsMistaken(version, slot), 'amended'])
    // A change without a place in the text is agreed to all the same.
    const inReply = edits?.filter(({ kind }) => !DIFFERING.has(kind))
    const agreed = inReply ?? agreedEdits(version, slot)
    const ended = [...claimsOfUnnamed(version, slot, agreed), ...claimsOf(agreed)]
    changed.push([ended, reply ? 'corrected' : 'dropped'])
    const judged = edits ?? editsThatAre('refused', version, slot)
    refused.push(...judged.filter((edit) => !agreed.includes(edit)))
    settle(
      agreed.filter(hasSpoken).flatMap((edit) => acceptedBy(version, edit)),
      'kept',
    )
  }
  for (const [ids, end] of changed) settle(ids, end)
  for (const id of SEAT_SLOTS.flatMap((slot) => claimsGivenUp(version, slot)))
    if (settled.get(id) === 'kept') settled.set(id, 'dropped')
  settle(
    claimsLeftAlone(version, read).filter((id) => !settled.has(id)),
    'amended',
  )
  for (const id of claimsOf(refused)) settled.delete(id)
  return settled
}

/** The claims of an unread reply that make a mistake which their author has corrected in the other reply. */
function claimsMistaken(version: VersionState, slot: SeatSlot): readonly string[] {
  const mistakes = editsThatAre('agreed', version, otherSlot(slot)).flatMap(
    ({ ownPassage }) => ownPassage || [],
  )
  const claims = version.initial[slot]?.claims ?? []
  return claims
    .filter(({ text }) => mistakes.some((words) => says(text, words)))
    .map(({ claimId }) => claimId)
}

/**
 * An AI that calls a claim of the other AI wrong no longer stands by a claim of its own that says the same, unless that one
 * is read.
 */
function claimsLeftAlone({ answer, checked }: VersionState, read: readonly SeatReply[]): readonly string[] {
  const pairs = answer?.tier === 'quick' ? (answer.equivalentClaims ?? []) : []
  const entryOf = (id: string) => checked?.find(({ claim }) => claim.claimId === id)
  return pairs
    .flatMap(([one, other]) => [[one, other] as const, [other, one] as const])
    .flatMap(([own, other]) => {
      const { owner, mark } = entryOf(own) ?? {}
      const isRead = read.some(({ slot }) => slot === owner)
      return !isRead && mark === 'agreed' && entryOf(other)?.mark === 'disputed' ? own : []
    })
}

/**
 * The claims on which an agreed change rests. The judge accepts them with the change, whatever its check had said of them.
 * Only where it had accepted a claim on a condition, that condition stands, unless the change takes out the very words that
 * say it.
 */
function acceptedBy(version: VersionState, edit: AnswerEdit): readonly string[] {
  const undone = { passage: edit.text, text: edit.passage }
  return ownClaimsOf([edit]).filter((id) => {
    const { owner, mark, finding } = version.checked?.find(({ claim }) => claim.claimId === id) ?? {}
    if (!owner || !finding || mark !== 'conditional') return true
    const remark = finding.proposedCorrection ?? finding.checkableReason
    return speaksOf(remark, writtenText(version, owner))(undone)
  })
}

function claimsOf(edits: readonly AnswerEdit[]): string[] {
  return edits.flatMap(({ claimIds = [] }) => claimIds)
}

function ownClaimsOf(edits: readonly AnswerEdit[]): string[] {
  return edits.flatMap(({ ownClaimIds = [] }) => ownClaimIds)
}

/**
 * The changes of this answer that its author agrees to. If the answer is not read, the author is not asked. Then it counts as
 * agreed if its own check has confirmed all claims on which the change rests.
 */
function agreedEdits(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const agreed = editsThatAre('agreed', version, slot)
  if (unheardSeats(version).includes(slot)) return agreed
  const confirmed = (version.crossChecks[slot]?.findings ?? []).flatMap(({ verdict, targetClaimId }) =>
    verdict === 'supported' ? targetClaimId : [],
  )
  const unasked = changesByOther(version, slot).filter(
    ({ word, ownClaimIds = [] }) =>
      !hasSpoken({ word }) && ownClaimIds.length > 0 && ownClaimIds.every((id) => confirmed.includes(id)),
  )
  return [...agreed, ...unasked]
}

/** How the other AI's objection to a whole answer has ended; null while it stands. */
function endOfWhole(
  version: VersionState,
  slot: SeatSlot,
  settled: SettledTargets,
  isRead = false,
): Settlement | null {
  const isWrong = isCalledWrong(version, slot)
  if (isWrong && givesWay(version, slot)) return 'corrected'
  if (isWrong && isAcceptedByOther(version, slot)) return 'kept'
  // A condition ends if the other AI has taken back all its changes, one of them at the beginning. It does not end if that AI
  // has taken back only details, or has come round to the reply: it may still accept it on that condition only.
  const isOnBeginning = changesByOther(version, slot).some((edit) => isInBeginning(version, slot, edit))
  if (!isWrong && isOnBeginning && hasTakenAllBack(version, slot)) return 'kept'
  if (isWrong && otherKeepsItsBeginning(version, slot)) return null
  const changes = changesAboutWhole(version, slot)
  const agreed = isRead ? editsThatAre('agreed', version, slot) : agreedEdits(version, slot)
  const takenBack = editsThatAre('takenBack', version, slot)
  const ends = [
    ...changes.map((edit) =>
      agreed.includes(edit) ? 'corrected' : takenBack.includes(edit) ? 'kept' : null,
    ),
    ...claimsLikeWhole(version, slot).map((id) => settled.get(id) ?? null),
  ]
  if (ends.length === 0 || ends.includes(null)) return null
  if (ends.every((end) => end === 'kept')) return 'kept'
  // A corrected claim does not end a condition on the whole answer, unless a change speaks of that condition.
  return isWrong || changes.length > 0 ? 'corrected' : null
}

/** The claims with the same fault as the whole answer: it may have been called wrong, or right on a condition, for these. */
export function claimsLikeWhole({ checked, conclusionChecks }: VersionState, slot: SeatSlot): string[] {
  const { mark: whole = 'agreed' } = conclusionChecks?.[slot] ?? {}
  const isLike = (mark: ClaimMark) => (isContested(whole) ? isContested(mark) : mark === whole)
  return (checked ?? []).flatMap(({ owner, mark, claim }) =>
    owner === slot && isLike(mark) ? claim.claimId : [],
  )
}
